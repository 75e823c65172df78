#pragma once

#include "common/dsp/block_size.h"
#include "common/parameters/declaration.h"
#include "common/patch/records.h"

#include <cstddef>
#include <initializer_list>

class OvrinStorage;

// What a type of oscillator says of itself before there is one: the parameters of its slot. Each oscillator
// class has a constant of this kind; its lists live as long as it.
struct OscillatorDescription
{
    std::initializer_list<ParameterDeclaration> parameters;
    std::initializer_list<ParameterDeclaration> scene_b_parameters = {}; // that it has there besides
    std::initializer_list<ParameterUpgrade> upgrades = {};

    // What the tables can't say, each called after the table did its part.
    void (*adjust)(OscillatorStorage&) = nullptr;
    void (*upgrade)(OscillatorStorage&, int patch_revision) = nullptr;
    void (*set_defaults)(OscillatorStorage&) = nullptr;
};

// A sound source of a voice: renders one engine block as 64 samples at twice the sample rate.
class Oscillator
{
public:
    alignas(16) float output_left[BLOCK_SIZE_OVERSAMPLED] = {};
    alignas(16) float output_right[BLOCK_SIZE_OVERSAMPLED] = {}; // written by stereo blocks only

    // values: the 271 words of the slot's scene, indexed by a parameter's scene_index.
    Oscillator(OvrinStorage* storage, OscillatorStorage* osc_storage, const ParameterValue* values)
        : storage(storage), osc_storage(osc_storage), values(values)
    {
    }
    virtual ~Oscillator() = default;

    // Voices start on the audio thread: oscillators live in memory that is kept for the next ones.
    static void* operator new(std::size_t size);
    static void operator delete(void* memory, std::size_t size) noexcept;

    // pitch in semitones, 60 = middle C. is_display draws one cycle: one voice, no random phase.
    virtual void init(float pitch, bool is_display = false, bool nonzero_init_drift = false) = 0;
    virtual void render_block(float pitch, float drift = 0.f, bool stereo = false, bool fm = false,
                              float fm_depth = 0.f) = 0;
    virtual bool has_waveform_display() const { return true; }

    void set_fm_source(const float* block) { fm_source = block; }
    void set_gate(bool on) { gate = on; }

protected:
    float value(int parameter) const { return values[osc_storage->p[parameter].scene_index].f; }
    int int_value(int parameter) const { return values[osc_storage->p[parameter].scene_index].i; }

    OvrinStorage* storage;
    OscillatorStorage* osc_storage;
    const ParameterValue* values;
    const float* fm_source = nullptr;
    bool gate = true;
};
