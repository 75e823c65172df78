#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/character_filter.h"
#include "common/dsp/step_fade.h"
#include "common/parameters/declaration.h"
#include "common/patch/sound_context.h"

#include <cstddef>
#include <initializer_list>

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

// How a note begins.
struct NoteStart
{
    float pitch;     // semitones, 60 = middle C
    bool is_display; // draws one cycle: one voice, always the same
    bool from_zero;  // in phase 0: with retrigger, and for the display. Else anywhere in the cycle
    bool adrift;     // already a little off its pitch
};

// A sound source of a voice: renders one engine block as 64 samples at twice the sample rate. A type says how
// its notes start and what they sound like; what all types share stands here.
class Oscillator
{
    OscillatorCharacterFilter character_filter; // first: the voices of the types then lie well in the cache

public:
    alignas(16) float output_left[BLOCK_SIZE_OVERSAMPLED] = {};
    alignas(16) float output_right[BLOCK_SIZE_OVERSAMPLED] = {}; // written by stereo blocks only

    // values: the 271 words of the slot's scene, indexed by a parameter's scene_index.
    Oscillator(SoundContext* storage, OscillatorStorage* osc_storage, const ParameterValue* values)
        : storage(storage), osc_storage(osc_storage), values(values)
    {
    }
    virtual ~Oscillator() = default;

    // Voices start on the audio thread: oscillators live in memory that is kept for the next ones.
    static void* operator new(std::size_t size);
    static void operator delete(void* memory, std::size_t size) noexcept;

    void init(float pitch, bool is_display = false, bool nonzero_init_drift = false);
    void render_block(float pitch, float drift = 0.f, bool stereo = false, bool fm = false,
                      float fm_depth = 0.f);
    virtual bool has_waveform_display() const { return true; }

    // The note goes on with this one, or with another modulator: the next block leads over from the last one.
    void lead_over_from(const Oscillator& before);

    void set_fm_source(const float* block) { fm_source = block; }
    void set_gate(bool on) { gate = on; }

protected:
    virtual void start_note(const NoteStart&) = 0;
    virtual void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) = 0;
    // Whether the patch's "Character" colours what the type renders.
    virtual bool has_character() const { return false; }
    // Whether the note sounds the same in both channels: then it is rendered once.
    virtual bool is_mono() const { return false; }

    // For render_sound, before it writes: all that is chosen and can't glide, like a wave, as one number.
    // Where it is another one under a note, the sound leads over.
    void lead_over_to(int choice);

    // For start_note: how many of the chosen voices sound, and where in its cycle one begins, 0 to 1.
    static int voices_of(const NoteStart& start, int chosen) { return start.is_display ? 1 : chosen; }
    double first_phase(const NoteStart&) const;

    float value(int parameter) const { return values[osc_storage->p[parameter].scene_index].f; }
    int int_value(int parameter) const { return values[osc_storage->p[parameter].scene_index].i; }

    static constexpr float highest_pitch = 148.f; // of the types that must have an end
    double cycles_per_sample(float note) const;
    // What is meant in hertz for middle notes, as semitones at this pitch: fewer the higher it is.
    float semitones_of_absolute(float detuning, float pitch) const;

    SoundContext* storage;
    OscillatorStorage* osc_storage;
    const ParameterValue* values;
    const float* fm_source = nullptr;
    bool gate = true;

private:
    int last_choice = -1;
    StepFade steps;
};
