/*
 * Renders up to 16 sine voices from 32-bit phases and sums them into the outputs. render_sound
 * clears the outputs, sets the phase steps and then takes one of two ways: render_legacy, which
 * accumulates modulation in the phase, or render, which adds it as an offset and may feed the wave
 * back. Both call add_voice for each voice and move the phases on once, at the end of the block.
 * The wave functions are templates picked from tables by shape, so the shape must be checked
 * before the lookup. The cut filters run last, on the sum.
 */
#include "common/oscillators/sine_oscillator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/phase.h"
#include "common/dsp/sine_shapes.h"
#include "common/parameters/control_types.h"
#include "common/patch/patch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace
{
enum SineParameter
{
    p_shape,
    p_feedback,
    p_behavior,
    p_low_cut,
    p_high_cut,
    p_unison_detune,
    p_unison_voices
};

// Where the shapes of revision 12 and before are now.
constexpr int renumbered_shapes[] = {0, 8, 9, 10, 1, 11, 4, 12, 13, 2, 3, 5, 6, 7, 14, 15, 16, 17, 18, 19};

// Takes a voice from silence to full level in exactly one block.
constexpr float fade_within_block = 1.f / BLOCK_SIZE_OVERSAMPLED;
constexpr float cycles_per_radian = float(0.5 / std::numbers::pi);

// ---- The waves

constexpr bool reads_cosine(int shape)
{
    // These shapes are given zeros in place of the cosine, so one whose formula needs it must not
    // be listed here.
    for (const int plain : {0, 2, 8, 14, 17, 24})
        if (shape == plain) return false;
    return true;
}

template <int shape> inline f4 wave(f4 cycles)
{
    if constexpr (reads_cosine(shape)) {
        f4 sine, cosine;
        fast_sin_cos_2pi(cycles, sine, cosine);
        return shape_from_sin_cos<shape>(sine, cosine);
    }
    else
        return shape_from_sin_cos<shape>(fast_sin_2pi(cycles), f4::zero());
}

using Block = float[BLOCK_SIZE_OVERSAMPLED];

// One voice, four samples at a time.
template <int shape>
void render_wave(std::uint32_t phase, std::uint32_t step, const Block& offset, Block& out)
{
    i4 phases = four_phases(phase, step);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        wave<shape>(to_cycles(phases) + f4::load(offset + i)).store(out + i);
        // The vector holds four neighbouring samples, so it moves by four steps at a time.
        // Overflow is the wrap into the next cycle.
        phases = phases + i4(4 * step);
    }
}

// Feedback needs one sample after the other, so here four voices go side by side.
struct FeedbackVoices
{
    // Groups of four voices. The last may be partly unused, yet its four entries are read in full,
    // so the arrays must reach to the end of it.
    int quads;
    std::uint32_t *phase, *step;
    float* memory;
};

// Amounts below 0 feed back the squared wave.
template <int shape>
void render_feedback(const FeedbackVoices& voices, const Block& offset, const Block& amount,
                     f4 (*out)[BLOCK_SIZE_OVERSAMPLED])
{
    i4 phase[4], step[4];
    f4 memory[4];
    for (int q = 0; q < voices.quads; ++q) {
        phase[q] = i4::load_unaligned(voices.phase + 4 * q);
        step[q] = i4::load_unaligned(voices.step + 4 * q);
        memory[q] = f4::load(voices.memory + 4 * q);
    }
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        // The sign only picks the kind of feedback, the size is its strength. For a wave value of
        // -0.8, an amount of 0.5 stores -0.4 and an amount of -0.5 stores 0.8 * 0.8 * 0.5 = 0.32.
        const f4 signed_amount = amount[i], squared = signed_amount < 0.f, level = abs(signed_amount);
        for (int q = 0; q < voices.quads; ++q) {
            // memory still holds what the sample before left there; this dependence is why samples
            // can't be computed side by side.
            const f4 x = wave<shape>(memory[q] + (to_cycles(phase[q]) + offset[i]));
            memory[q] = x * level * select(squared, x, 1.f);
            phase[q] = phase[q] + step[q];
            out[q][i] = x;
        }
    }
    // Only the memory goes back to the oscillator. The phases here were copies, and advance_phases
    // moves the real ones.
    for (int q = 0; q < voices.quads; ++q) memory[q].store(voices.memory + 4 * q);
}

template <int... shape> constexpr auto wave_renderers(std::integer_sequence<int, shape...>)
{
    return std::array{render_wave<shape>...};
}
template <int... shape> constexpr auto feedback_renderers(std::integer_sequence<int, shape...>)
{
    return std::array{render_feedback<shape>...};
}
constexpr auto every_shape = std::make_integer_sequence<int, sine_shape_count>{};
// One function for each shape, made at compile time and indexed by its number, so no sample has to
// ask for the shape.
constexpr auto render_wave_of = wave_renderers(every_shape);
constexpr auto render_feedback_of = feedback_renderers(every_shape);

// Modulation that nobody can hear any more must not leave the numbers either.
float bounded(float cycles)
{
    // The order of the arguments matters: a NaN compares false with everything, so max returns its
    // first argument and the result is -5e5.
    return std::min(std::max(-5e5f, cycles), 5e5f);
}
}

// ---- Set-up

// clang-format off
constinit const OscillatorDescription SineOscillator::description = {
    .parameters = {
        {p_shape, "Shape", ct_sine_wave_shape, {.value = 0.f}},
        {p_feedback, "Feedback", ct_percent_bipolar_extend_four, {.value = 0.f}},
        {p_behavior, "Behavior", ct_feedback_mode, {.value = 1.f}},
        {p_low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.value = at_minimum, .activity = Activity::off}},
        {p_high_cut, "High Cut", ct_frequency_audible_deactivatable, {.value = at_maximum, .activity = Activity::off}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.1f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices, {.value = 1.f}},
    },
    .upgrades = {
        {9, p_shape, ParameterUpgrade::set_value, at_minimum},
        {10, p_feedback, ParameterUpgrade::set_value, 0.f},
        {10, p_behavior, ParameterUpgrade::set_value, 0.f},
        {12, p_low_cut, ParameterUpgrade::set_value, at_minimum},
        {12, p_low_cut, ParameterUpgrade::set_active, 0.f},
        {12, p_high_cut, ParameterUpgrade::set_value, at_maximum},
        {12, p_high_cut, ParameterUpgrade::set_active, 0.f},
    },
    .upgrade = [](OscillatorStorage& osc, int revision) {
        if (revision <= 12) {
            // Shape 4 becomes 1, for example, and a number outside the table becomes 0.
            auto& shape = osc.p[p_shape].value.i;
            shape = shape >= 0 && shape < int(std::size(renumbered_shapes)) ? renumbered_shapes[shape] : 0;
        }
        if (revision <= 15) osc.retrigger.value.b = true;
    },
};
// clang-format on

void SineOscillator::start_note(const NoteStart& start)
{
    unison.set_voices(voices_of(start, osc_storage->p[p_unison_voices].value.i));
    // Goes through all 16 entries, not just the voices that sound, because feedback reads whole
    // groups of four: with 5 voices, entries 5 to 7 are read too.
    for (int i = 0; i < max_voices; ++i) {
        const bool sounds = i < unison.voices;
        phase[i] = sounds ? to_phase(first_phase(start)) : 0;
        feedback_memory[i] = 0.f;
        fade_level[i] = i == 0 ? 1.f : 0.f;
        drift_noise[i].start(start.adrift && sounds);
    }
    fades_in = start.from_zero;

    cut_filters.start(*storage, values, osc_storage->p[p_low_cut], osc_storage->p[p_high_cut]);
}

bool SineOscillator::has_character() const
{
    return storage->get_patch().sines_have_character;
}

// ---- Rendering

void SineOscillator::render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth)
{
    const int shape = int_value(p_shape);
    const bool legacy = int_value(p_behavior) == 0;
    // Shape in the low five bits, behavior above them: shape 3 is 3, or 35 with the old behavior.
    // The mask keeps the number from being negative, as -1 means that there was no choice yet.
    lead_over_to((shape & 31) + (legacy ? 32 : 0));
    // Voices are added to the outputs, so these must start at zero. An unknown shape leaves them
    // silent.
    std::fill_n(output_left, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if (stereo) std::fill_n(output_right, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if (shape >= 0 && shape < sine_shape_count) {
        set_steps(pitch, drift, !legacy || fm); // old sounds have no absolute detuning without modulation
        if (legacy)
            render_legacy(shape, stereo, fm, fm_depth);
        else
            render(shape, stereo, fm, fm_depth);
    }
    cut_filters.process(output_left, stereo ? output_right : nullptr);
}

void SineOscillator::set_steps(float pitch, float drift, bool may_be_absolute)
{
    Parameter& detune = osc_storage->p[p_unison_detune];
    const float spread = detune.apply_extended_range(value(p_unison_detune));
    const float semitones =
        detune.absolute && may_be_absolute ? semitones_of_absolute(spread, pitch) : spread;
    // Drift moves on once for each sounding voice and block, so the pitch is constant within a
    // block.
    for (int i = 0; i < unison.voices; ++i) {
        float note = pitch + drift_noise[i].step() * drift;
        if (unison.voices > 1) note += semitones * unison.detune(i);
        // At most half a cycle for each sample, which also keeps the number within 32 bits. Adding
        // 0.5 rounds: 0.01 cycles are 42949672.96 units and become 42949673.
        step[i] = std::uint32_t(std::min(cycles_per_sample(note), 0.5) * whole_cycle + 0.5);
    }
}

void SineOscillator::advance_phases(std::uint32_t offset)
{
    // Unsigned overflow drops whole cycles and keeps the place within the cycle. The offset is the
    // modulation that the old behavior gathered during the block.
    for (int i = 0; i < unison.voices; ++i) phase[i] += BLOCK_SIZE_OVERSAMPLED * step[i] + offset;
}

// Without modulation this wave runs backwards from half a cycle; with it, the phase collects what comes in.
void SineOscillator::render_legacy(int shape, bool stereo, bool fm, float fm_depth)
{
    alignas(16) Block offset = {}, wave;
    // At 44100 Hz this is 0.02, so a voice is at full level after 50 samples.
    const float fade_step = 882.f * storage->samplerate_inv;
    double sum = 0.;
    feedback_lag.new_value(0.); // glides in when the behavior changes
    feedback_lag.instantize();
    if (fm) {
        fm_depth_lag.new_value(fm_depth);
        fm_depth_lag.process_block(offset);
        // The array starts as the smoothed depth and is overwritten with phase offsets, so each
        // depth is read before its place is reused. A sample gets the sum from before its own
        // modulation. Taking off the nearest whole number keeps the sum within half a cycle, 0.7
        // becoming -0.3, so it stays precise as a float.
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
            const float change = bounded(fm_source[i] * offset[i] * cycles_per_radian);
            offset[i] = float(sum);
            sum += change;
            sum -= std::rint(sum);
        }
    }
    for (int i = 0; i < unison.voices; ++i) {
        // Backwards means a negated step, which wraps like any other. Sample n lies at half a
        // cycle - phase - (n + 1) * step, so once the phase has grown by a block of steps, the
        // next block joins on without a gap.
        if (fm)
            render_wave_of[shape](phase[i], step[i], offset, wave);
        else
            render_wave_of[shape](0x80000000u - phase[i] - step[i], -step[i], offset, wave);
        add_voice(i, wave, fade_step, stereo);
    }
    // Carries the gathered modulation into the next block; without modulation the sum is 0.
    advance_phases(to_phase(sum));
}

void SineOscillator::render(int shape, bool stereo, bool fm, float fm_depth)
{
    alignas(16) Block offset, wave;
    // The cube gives fine control at small depths: 0.5 makes 16 * 0.125 = 2 cycles.
    fm_depth_lag.new_value(limit_range(16.f * fm_depth * fm_depth * fm_depth, -159155.f, 159155.f)); // cycles
    fm_depth_lag.process_block(offset);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) offset[i] = fm ? bounded(fm_source[i] * offset[i]) : 0.f;
    // Voices that begin at random places in the cycle don't peak together, so they sound in full
    // at once.
    if (!fades_in) std::fill_n(fade_level, max_voices, 1.f);

    const float feedback = osc_storage->p[p_feedback].apply_extended_range(value(p_feedback));
    // From radians to cycles, the unit of the phase offsets: an amount of 1 becomes about 0.159.
    feedback_lag.new_value(feedback * cycles_per_radian);
    // Without feedback no sample depends on the one before, so the faster way of four samples at a
    // time will do.
    if (feedback_lag.is_silent()) {
        for (int i = 0; i < unison.voices; ++i) {
            render_wave_of[shape](phase[i], step[i], offset, wave);
            add_voice(i, wave, fade_within_block, stereo);
        }
    }
    else
        render_with_feedback(shape, stereo, offset);
    advance_phases();
}

void SineOscillator::render_with_feedback(int shape, bool stereo, const Block& offset)
{
    alignas(16) Block feedback, wave[4];
    f4 waves[max_voices / 4][BLOCK_SIZE_OVERSAMPLED];
    feedback_lag.process_block(feedback);
    // Rounds up: 5 voices need 2 groups, and the three spare places of the second are computed but
    // not added below.
    const int quads = (unison.voices + 3) / 4;
    render_feedback_of[shape]({quads, phase, step, feedback_memory}, offset, feedback, waves);

    for (int q = 0; q < quads; ++q) {
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            f4* four = waves[q] + i;
            // Before this a vector holds one sample of four voices, afterwards four samples of one
            // voice, which is the layout that add_voice takes.
            transpose(four[0], four[1], four[2], four[3]);
            for (int voice = 0; voice < 4; ++voice) four[voice].store(wave[voice] + i);
        }
        for (int voice = 4 * q; voice < std::min(4 * q + 4, unison.voices); ++voice)
            add_voice(voice, wave[voice % 4], fade_within_block, stereo);
    }
}

// Fades the voice in where it has to, and adds it to the output at its place between the channels.
void SineOscillator::add_voice(int voice, Block& wave, float fade_step, bool stereo)
{
    // A reference, so a fade longer than a block goes on in the next one: at 96000 Hz the old
    // behavior needs about 109 samples.
    float& level = fade_level[voice];
    if (level < 1.f) {
        for (float& x : wave) {
            x *= level;
            level = std::min(level + fade_step, 1.f);
        }
    }
    unison.add_voice(voice, wave, output_left, stereo ? output_right : nullptr, BLOCK_QUADS_OVERSAMPLED);
}
