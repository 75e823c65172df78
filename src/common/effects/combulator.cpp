/*
 * Sends the input through three parallel combs at twice the sample rate, mixes them into stereo
 * and colours the result. init() must come first, as it provides the delay lines and clears the
 * state. process() then adds noise, tunes the combs, silences old sound within their reach, runs
 * and mixes them, and goes back to the plain rate for the tone filters and the mix with the dry
 * signal. Controls are smoothed once a block, so each lag may be advanced only once there.
 */
#include "common/effects/combulator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/effects/shared/table_shaper.h"
#include "common/parameters/filter_types.h"
#include "common/patch/patch.h"

#include <algorithm>
#include <cmath>

// Amplitudes are cubed before use, and 0.7937 cubed is 0.5.
static constexpr float minus_6_db = 0.7937005f;

// clang-format off
constinit const EffectDescription CombulatorEffect::description = {
    .name = "Combulator",
    .parameters = {
        {extra_noise, "Extra Noise", ct_percent, {.row = 1, .value = 0.f}},
        {centre, "Center", ct_frequency_audible_very_low, {.row = 3, .value = -9.f}},
        {offset_1, "Offset 1", ct_pitch_semitones_wide, {.row = 3, .value = 0.25f}},
        {offset_2, "Offset 2", ct_pitch_semitones_wide, {.row = 3, .value = -0.25f}},
        {feedback, "Feedback", ct_percent_bipolar, {.row = 3, .value = 0.75f}},
        {tone, "Tone", ct_percent_bipolar, {.row = 3, .value = 0.f}},
        {comb_1, "Comb 1", ct_amplitude, {.row = 5, .value = minus_6_db}},
        {comb_2, "Comb 2", ct_amplitude, {.row = 5, .value = minus_6_db}},
        {comb_3, "Comb 3", ct_amplitude, {.row = 5, .value = minus_6_db}},
        {pan_2, "Pan 2", ct_percent_bipolar_stereo, {.row = 7, .value = 0.25f}},
        {pan_3, "Pan 3", ct_percent_bipolar_stereo, {.row = 7, .value = -0.25f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f}},
    },
    .headings = {{"Input", 1}, {"Combs", 5}, {"Mix", 17}, {"Output", 25}},
    .latency = [](std::span<const Parameter>, float samplerate) {
        constexpr float colouring = 42e-6f; // seconds that the tone's low-pass takes, where it is highest
        // At 48 kHz the filter adds int(2.016) = 2 frames to those of the resampling.
        return LateMix::resampling + int(colouring * samplerate);
    },
};
// clang-format on

void CombulatorEffect::init()
{
    // The lines depend on the sample rate, so they are allocated anew only when their size
    // changes. Fresh ones are all zero, hence nothing in them is stale.
    if (const int size = comb_line_size(storage->samplerate, true); size != line_size) {
        line_size = size;
        written = stale = 0;
        delay_lines = ZeroedArray<float>(6 * std::size_t(size + comb_line_tail));
        combs.attach_delay_lines(delay_lines.data(), size);
    }
    // Keeps how far any earlier sound has filled the lines, for written starts again at 0. The
    // lines themselves are left as they are until silence_lines() needs a part of them.
    stale = std::max(stale, written);
    written = silenced = 0;
    combs.restart();
    upsampler.reset();
    downsampler.reset();
    for (CombControls& comb : controls) comb = {};
    for (auto* lag : {&feedback_lag, &noise_lag, &tone_lag}) lag->restart();
    noise_ramp.restart();
    envelope[0] = envelope[1] = 0.f;
    envelope_keep = std::pow(0.01f, storage->samplerate_inv / 0.01f); // 1 % after 5 ms at twice the rate
    gains[0] = gains[1] = 0.f;
    tone_lowpass.reset();
    tone_highpass.reset();
    output.restart();
}

// Megabytes would take too long at once: before the combs read what lies before the new sound, it is cleared
// as far back as they reach.
void CombulatorEffect::silence_lines(int reach)
{
    // The combs reach back past the new sound into the end of the line. With a line of 10000
    // frames, a reach of 3000 and nothing written, frames 7000 to 9999 are cleared. If the reach
    // is 4000 after 64 written frames, wanted is 3936 and only frames 6064 to 6999 are added.
    const int wanted = std::min(reach, line_size) - written, from = line_size - wanted;
    if (wanted <= silenced) return;
    // What lies beyond the old sound is still zero and needs no clearing.
    if (from < stale)
        for (int i = 0; i < 6; ++i)
            std::fill_n(&delay_lines[i * (line_size + comb_line_tail) + from], wanted - silenced, 0.f);
    silenced = wanted;
}

void CombulatorEffect::process(float* left, float* right)
{
    alignas(16) float wet[2][BLOCK_SIZE_OVERSAMPLED];
    upsampler.upsample_block(left, right, wet[0], wet[1], BLOCK_SIZE_OVERSAMPLED);
    add_noise(wet[0], wet[1]);

    tune_combs();
    // Between tuning and running: the reach depends on the new delays, and the combs must not read
    // before the old sound is gone.
    silence_lines(int(combs.longest_delay()) + 2 * comb_line_tail);
    FilterTrio::Outputs filtered;
    combs.process(wet[0], wet[1], filtered);
    written = std::min(written + BLOCK_SIZE_OVERSAMPLED, line_size);

    mix_combs(filtered, wet[0], wet[1]);
    downsampler.downsample_block(wet[0], wet[1], BLOCK_SIZE_OVERSAMPLED);
    colour(wet[0], wet[1]);
    output.set(limited_value(mix), latency());
    output.process(wet[0], wet[1], left, right);
}

void CombulatorEffect::add_noise(float* left, float* right)
{
    static constexpr float inaudible = 1e-6f;
    noise_ramp.set_target(noise_lag.next(limited_value(extra_noise)));
    // The target counts, not the ramp's present value. Meanwhile the envelopes stand still.
    if (noise_ramp.target < inaudible) return;

    alignas(16) float amount[BLOCK_SIZE_OVERSAMPLED];
    noise_ramp.store_block(amount, BLOCK_QUADS_OVERSAMPLED);
    float left_level = envelope[0], right_level = envelope[1];
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        // A lowpass on the signal itself, not on its size; the sign hardly matters, as the noise
        // has either sign. It has to read the sample before noise is added to it.
        left_level = envelope_keep * (left_level - left[i]) + left[i];
        right_level = envelope_keep * (right_level - right[i]) + right[i];
        left[i] += 3.f * amount[i] * left_level * storage->rand_pm1();
        right[i] += 3.f * amount[i] * right_level * storage->rand_pm1();
    }
    envelope[0] = left_level;
    envelope[1] = right_level;
}

void CombulatorEffect::tune_combs()
{
    const float amount = feedback_lag.next(value(feedback)), centre_note = value(centre);
    // The root spreads the low settings and the sign is kept: 0.25 becomes 0.5, and -0.25 becomes
    // -0.5.
    const float resonance = std::copysign(std::sqrt(std::fabs(amount)), amount);
    const float offsets[] = {0.f, value(offset_1), value(offset_2)};
    const bool retune = slot->p[centre].extend_range;
    combs.set_type(filter_comb_positive, comb_long + 1); // only what the combs add
    combs.set_correctly_tuned_combs(storage->get_patch().correctly_tuned_comb_filter);
    for (int i = 0; i < 3; ++i)
        combs.set(i, controls[i].pitch.next(centre_note + offsets[i]), resonance, *storage, retune);
}

// The first comb is in the middle; the place of the two others scales them in each channel.
void CombulatorEffect::mix_combs(const FilterTrio::Outputs& filtered, float* left, float* right)
{
    const auto level_of = [this](int i) {
        // This and the pans below count on from comb_1 and pan_2, so those parameters must stay
        // consecutive.
        const float x = limit_range(value(comb_1 + i), 0.f, 2.f);
        return controls[i].level.next(x * x * x);
    };
    const auto place_of = [this](int i) {
        return 0.5f + 0.5f * controls[i].place.next(limited_value(pan_2 + i - 1));
    };
    const auto towards = [](float place) { // 0 to 1
        // In the middle this is about 1, as for the first comb: the root of 0.5 * 0.707 is 0.595.
        // At the far end it is 1.69, at the other 0. The max() keeps a slightly negative
        // approximated sine from the root.
        return std::sqrt(std::max(place * fast_sin_2pi(0.25f * place), 0.f)) / 0.59f;
    };
    const f4 levels(level_of(0), level_of(1), level_of(2), 0.f);
    const float second = place_of(1), third = place_of(2);
    const f4 targets[] = {levels * f4(1.f, towards(1.f - second), towards(1.f - third), 0.f),
                          levels * f4(1.f, towards(second), towards(third), 0.f)};

    const TableShaper soft(1);
    float* const out[] = {left, right};
    for (int side : {0, 1}) {
        f4 gain = gains[side];
        const f4 step = (targets[side] - gain) * (1.f / BLOCK_SIZE_OVERSAMPLED);
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            f4 combs[4];
            // Each vector holds one frame with a comb in each lane, and the gains move on with
            // every frame. The sums then turn four such vectors into four successive frames of
            // output.
            for (int k = 0; k < 4; ++k) combs[k] = filtered[side][i + k] * (gain += step);
            soft(sums(combs[0], combs[1], combs[2], combs[3])).store(out[side] + i);
        }
        // Set to the exact target, so that rounding in the ramp doesn't add up over blocks.
        gains[side] = targets[side];
    }
}

// Darker below 0, brighter above.
void CombulatorEffect::colour(float* left, float* right)
{
    const float amount = tone_lag.next(limited_value(tone));
    const auto omega = [this](float note) { return omega_of_note(note, storage->dsamplerate_inv); };
    // At 0 the two filters stand at notes 43 and -57. Downwards only the lowpass moves, to -36 at
    // the end; upwards only the highpass, to 43.
    tone_lowpass.coeff_lowpass(omega(43.f + 79.f * std::min(amount, 0.f)), 0.707);
    tone_highpass.coeff_highpass(omega(-57.f + 100.f * std::max(amount, 0.f)), 0.707);
    tone_lowpass.process_block(left, right);
    tone_highpass.process_block(left, right);
}
