/*
 * Builds its voices from waves with smoothed corners, read off phase counters. For each block
 * prepare moves the lags and fills a Mix that all voices share; render_voices turns each voice's
 * SyncedTone into phases and then waves, softens the sync steps and spreads the result over the
 * outputs; the sub-oscillator, if chosen, adds the third wave last. It relies on the drift that
 * the first voice has just drawn, so it cannot go first. sync_lag moves only after both have read
 * it.
 */
#include "common/oscillators/modern_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/oscillators/modern_waves.h"
#include "common/parameters/control_types.h"

#include <algorithm>

namespace
{
enum ModernParameter
{
    p_sawtooth,
    p_pulse,
    p_third_wave,
    p_width,
    p_sync,
    p_unison_detune,
    p_unison_voices
};

// These are the low four bits of deform_type, so a new wave belongs right before n_third_waves:
// moving the others would change what a stored word means. The names below are indexed the same
// way.
enum ThirdWave
{
    tw_triangle,
    tw_square,
    tw_sine,
    n_third_waves
};

struct ThirdWaveName final : ParameterDynamicNameFunction
{
    const char* name(const Parameter& parameter) const override
    {
        static constexpr const char* names[2][n_third_waves + 1] = {
            {"Triangle", "Square", "Sine", "Unknown"},
            {"Triangle Sub", "Square Sub", "Sine Sub", "Unknown Sub"}};
        // A word of 1025 picks "Square Sub"; waves from 3 to 15 all end at the last name.
        const int shape = parameter.deform_type & ModernOscillator::third_wave_mask;
        const bool sub = parameter.deform_type & ModernOscillator::sub_oscillator;
        return names[sub][std::min(shape, int(n_third_waves))];
    }
};
constexpr ThirdWaveName third_wave_name;

using Block = float[BLOCK_SIZE_OVERSAMPLED];
using Phases = std::uint32_t[BLOCK_SIZE_OVERSAMPLED];

// What the waves are made from. They are seen one sample late, in the middle of their window.
struct WaveCourse
{
    alignas(16) Phases phase;
    alignas(16) Block inverse; // samples for each cycle

    WaveCourse(const ToneBlock& tone, const Phases& fm_offset)
    {
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            const f4 increment = f4::load(tone.increment + i);
            // Goes back by one sample. An increment of 0.01 at phase 0.004 gives -0.006: the
            // corner is still 0.6 samples away from the window's centre, and its rounding has
            // already begun.
            const i4 now = i4::load_unaligned(tone.phase + i) + i4::load_unaligned(fm_offset + i);
            (now - to_int_nearest(increment * float(whole_cycle))).store_unaligned(phase + i);
            (1.f / increment).store(inverse + i);
        }
    }
};

// Adds wave (phase, inverse, index of the first of four samples) times its level.
template <class Wave> void add_wave(const WaveCourse& course, const Block& level, Block& out, Wave wave)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 x = wave(i4::load_unaligned(course.phase + i), f4::load(course.inverse + i), i);
        (f4::load(out + i) + x * f4::load(level + i)).store(out + i);
    }
}

void add_third_wave(int shape, const WaveCourse& course, const Block& level, Block& out)
{
    using namespace modern_wave;
    switch (shape) {
    case tw_triangle:
        return add_wave(course, level, out, [](i4 p, f4 n, int) { return triangle(p, n); });
    case tw_square:
        return add_wave(course, level, out, [](i4 p, f4 n, int) { return square(p, n); });
    case tw_sine:
        return add_wave(course, level, out, [](i4 p, f4 n, int) { return parabolic_sine(p, n); });
    }
}
}

// What all voices of one block share.
struct ModernOscillator::Mix
{
    int third_wave;
    bool with_sub, sub_ignores_sync;
    bool synced;
    bool has_saw, has_pulse, has_third;
    alignas(16) Block saw, pulse, third; // levels
    alignas(16) Phases width;            // from a pulse's end to the next one's start
    alignas(16) Phases fm_offset;
};

// ---- Set-up

// clang-format off
constinit const OscillatorDescription ModernOscillator::description = {
    .parameters = {
        {p_sawtooth, "Sawtooth", ct_percent_bipolar, {.value = 0.5f}},
        {p_pulse, "Pulse", ct_percent_bipolar, {.value = 0.f}},
        {p_third_wave, "--DYNAMIC-NAME--", ct_percent_bipolar_deform, {.value = 0.f}},
        {p_width, "Width", ct_percent, {.value = 0.5f, .is_default = true}},
        {p_sync, "Sync", ct_pitch_semitones_positive, {.value = 0.f}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.2f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices, {.value = 1.f}},
    },
    .adjust = [](OscillatorStorage& osc) { osc.p[p_third_wave].dynamic_name = &third_wave_name; },
    .set_defaults = [](OscillatorStorage& osc) { osc.p[p_third_wave].deform_type = tw_triangle; },
};
// clang-format on

void ModernOscillator::start_note(const NoteStart& start)
{
    width_lag.set_rate(0.001);
    sync_lag.set_rate(0.064);
    unison.set_voices(voices_of(start, osc_storage->p[p_unison_voices].value.i));
    // Each voice asks for a first phase of its own. Its sync step is cleared as well, or a
    // softening still due from the last note would bend the first sample of this one.
    for (int i = 0; i < unison.voices; ++i) {
        tones[i].start(to_phase(first_phase(start)));
        sync_steps[i] = {};
        drift_noise[i].start(start.adrift);
    }
    sub_tone.start(0);
}

// ---- Rendering

void ModernOscillator::render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth)
{
    const int mode_word = osc_storage->p[p_third_wave].deform_type;
    lead_over_to(mode_word & (third_wave_mask | sub_oscillator | ModernOscillator::sub_ignores_sync));
    // Voices and sub-oscillator add to the output, and an unknown wave returns early, so both
    // cases need cleared channels.
    std::fill_n(output_left, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if (stereo) std::fill_n(output_right, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if ((mode_word & third_wave_mask) >= n_third_waves) return; // of a later version: silence

    Mix mix;
    mix.third_wave = mode_word & third_wave_mask;
    mix.with_sub = mode_word & sub_oscillator;
    mix.sub_ignores_sync = mode_word & ModernOscillator::sub_ignores_sync;
    prepare(mix, fm, fm_depth);
    render_voices(mix, pitch, drift, stereo);
    if (mix.with_sub) render_sub_oscillator(mix, pitch, drift, stereo);
    // One step for each block, once voices and sub-oscillator have used the same value.
    sync_lag.process();
}

void ModernOscillator::prepare(Mix& mix, bool fm, float fm_depth)
{
    sync_lag.new_value(std::max(value(p_sync), 0.f));
    // Asks the gliding value and not the setting: after sync is turned down, resets go on until
    // the glide has all but reached zero.
    mix.synced = sync_lag.value > 0.0001;

    auto prepare_level = [this](OnePoleLag<double>& lag, int parameter, Block& level) {
        lag.new_value(0.5f * limit_range(value(parameter), -2.f, 2.f));
        // Asked before process_block moves the lag on, so that the answer holds for the block
        // about to be played.
        const bool sounds = !lag.is_silent();
        lag.process_block(level);
        return sounds;
    };
    mix.has_saw = prepare_level(saw_level, p_sawtooth, mix.saw);
    mix.has_pulse = prepare_level(pulse_level, p_pulse, mix.pulse);
    mix.has_third = prepare_level(third_level, p_third_wave, mix.third);

    alignas(16) Block width, depth;
    // A setting of 0.75 becomes 0.25. At 0 or 1 the two sawtooths of the pulse would coincide and
    // cancel, so the ends are cut off.
    width_lag.new_value(limit_range(1.f - value(p_width), 0.01f, 0.99f));
    width_lag.process_block(width);
    fm_depth_lag.new_value(16.f * fm_depth * fm_depth * fm_depth);
    fm_depth_lag.process_block(depth);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 offset = fm ? f4::load_unaligned(fm_source + i) * f4::load(depth + i) : f4::zero();
        to_phase(offset).store_unaligned(mix.fm_offset + i);
        to_phase(f4::load(width + i)).store_unaligned(mix.width + i);
    }
}

double ModernOscillator::increment_of(float note, double part) const
{
    // A part of 0.5 is an octave down. Above half a cycle a sample, the window around a corner
    // would reach farther than the half cycle to either side that a signed phase can tell.
    return std::min(part * cycles_per_sample(note), 0.5);
}

void ModernOscillator::render_voices(const Mix& mix, float pitch, float drift, bool stereo)
{
    const float detune = osc_storage->p[p_unison_detune].apply_extended_range(value(p_unison_detune));
    ToneBlock tone;
    for (int i = 0; i < unison.voices; ++i) {
        float note = pitch + drift * drift_noise[i].step();
        if (unison.voices > 1) note += detune * unison.detune(i);
        tones[i].set_increments(increment_of(note), increment_of(note + float(sync_lag.value)));
        tones[i].run(tone, mix.synced, SyncedTone::every_second_cycle);

        alignas(16) Block wave = {};
        const WaveCourse course(tone, mix.fm_offset);
        if (mix.has_saw)
            add_wave(course, mix.saw, wave, [](i4 p, f4 n, int) { return modern_wave::sawtooth(p, n); });
        if (mix.has_pulse)
            add_wave(course, mix.pulse, wave, [&](i4 p, f4 n, int s) {
                // Two sawtooths, shifted against each other, leave a pulse with a mean of zero: an
                // offset of 0.25 gives 0.5 for three quarters of the cycle and -1.5 for the rest.
                return modern_wave::sawtooth(p + i4::load_unaligned(mix.width + s), n) -
                       modern_wave::sawtooth(p, n);
            });
        if (mix.has_third && !mix.with_sub) add_third_wave(mix.third_wave, course, mix.third, wave);
        // Must see the voice alone, before it joins the mix, as it compares neighbouring samples
        // of one wave.
        sync_steps[i].soften(wave, tone, mix.synced);
        unison.add_voice(i, wave, output_left, stereo ? output_right : nullptr, BLOCK_QUADS_OVERSAMPLED);
    }
}

void ModernOscillator::SyncStep::soften(Block& wave, const ToneBlock& tone, bool synced)
{
    // A reset on the last sample of the previous block left its softening to this one. It is done
    // even if sync has ended since.
    if (is_due) wave[0] = 0.5f * (wave[0] + held_value);
    is_due = false;
    for (int r = 0; synced && r < tone.n_resets; ++r) {
        const int i = tone.resets[r];
        const float before = i > 0 ? wave[i - 1] : previous_output;
        // A jump from 0.8 to -0.6 at an increment of 0.01 holds -0.586, and the next sample
        // becomes the mean of that and itself.
        held_value = wave[i] + (before - wave[i]) * tone.increment[i];
        is_due = i + 1 == BLOCK_SIZE_OVERSAMPLED;
        if (!is_due) wave[i + 1] = 0.5f * (wave[i + 1] + held_value);
    }
    // Kept without sync too, for a reset on sample 0 of the next block.
    previous_output = wave[BLOCK_SIZE_OVERSAMPLED - 1];
}

// In the middle, at its own level whatever the number of voices, with the drift of the first.
void ModernOscillator::render_sub_oscillator(const Mix& mix, float pitch, float drift, bool stereo)
{
    // Reads the drift that render_voices drew for this block; another call of step would move the
    // first voice's noise on twice.
    const float note = pitch + drift * drift_noise[0].last;
    const bool synced = mix.synced && !mix.sub_ignores_sync;
    ToneBlock tone;
    sub_tone.set_increments(increment_of(note, 0.5), increment_of(note + float(sync_lag.value), 0.5));
    sub_tone.run(tone, synced, SyncedTone::every_cycle);
    const WaveCourse course(tone, mix.fm_offset);
    add_third_wave(mix.third_wave, course, mix.third, output_left);
    if (stereo) add_third_wave(mix.third_wave, course, mix.third, output_right);
}
