#pragma once

#include "common/dsp/block_size.h"
#include "common/parameters/declaration.h"
#include "common/patch/records.h"

#include <cstddef>
#include <memory>
#include <span>

class OvrinStorage;

// A sound source of a voice: renders one engine block as 64 samples at twice the sample rate.
// Instances without storage and values only declare the parameters of their slot and touch nothing else.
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

    // Voices start on the audio thread: oscillators live in memory that is kept for the next ones. The engine
    // reserves what a patch can need when it is loaded or another type is chosen, and then no note asks the
    // system for any.
    static void* operator new(std::size_t size);
    static void operator delete(void* memory, std::size_t size) noexcept;
    static void reserve(int type, int count);

    // pitch in semitones, 60 = middle C. is_display draws one cycle: one voice, no random phase.
    virtual void init(float pitch, bool is_display = false, bool nonzero_init_drift = false);
    virtual void render_block(float pitch, float drift = 0.f, bool stereo = false, bool fm = false,
                              float fm_depth = 0.f);
    virtual bool has_waveform_display() const { return true; }

    void set_fm_source(const float* block) { fm_source = block; }
    void set_gate(bool on) { gate = on; }

    // Set-up of the slot's seven parameters, from the type's tables.
    virtual void init_ctrltypes(int scene, int osc);
    virtual void set_default_values();
    virtual void reset_extra_data();
    virtual void apply_revision_fixups(int patch_revision, int current_revision);

protected:
    virtual std::span<const ParameterDeclaration> parameters() const { return {}; }
    virtual std::span<const ParameterUpgrade> upgrades() const { return {}; }

    float value(int parameter) const { return values[osc_storage->p[parameter].scene_index].f; }
    int int_value(int parameter) const { return values[osc_storage->p[parameter].scene_index].i; }

    OvrinStorage* storage;
    OscillatorStorage* osc_storage;
    const ParameterValue* values;
    const float* fm_source = nullptr;
    bool gate = true;
};

// Never null: an unknown type is a sine.
std::unique_ptr<Oscillator> create_oscillator(int type, OvrinStorage*, OscillatorStorage*,
                                              const ParameterValue* values);
