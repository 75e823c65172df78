/*
 * Sweeps four short delays on each side of a stereo sound and blends them with the input, all at
 * once or one after the other as an arpeggio. update_controls() sets goals for the end of the
 * block; run_combs() then moves delays and gains towards them sample by sample, while it feeds the
 * sum of the combs back into the lines. process() mixes, limits and widens the result. One write
 * position serves both lines, and one phase drives the waves and the arpeggio.
 */
#include "common/effects/flanger.h"

#include "common/dsp/block_ops.h"
#include "common/effects/shared/effect_lfo.h"

#include <cmath>

// clang-format off
constinit const EffectDescription FlangerEffect::description = {
    .name = "flanger",
    .parameters = {
        {mode, "Mode", ct_comb_mix_mode, {.row = 23}},
        {waveform, "Waveform", ct_modulator_waveform, {.row = -1}},
        {rate, "Rate", ct_lfo_rate, {.row = -1, .value = -2.f}},
        {depth, "Depth", ct_percent, {.row = -1, .value = 1.f}},
        {count, "Count", ct_count_small, {.row = 1, .value = 4.f}},
        {base_pitch, "Base Pitch", ct_note_pitch, {.row = 1, .value = 60.f}},
        {spacing, "Spacing", ct_spacing_semitones, {.row = 1, .value = 0.f}},
        {feedback, "Feedback", ct_percent, {.row = 3, .value = 0.f}},
        {low_damping, "LF Damping", ct_percent, {.row = 3, .value = 0.1f}},
        {width, "Width", ct_decibel_narrow, {.row = 7, .value = 0.f}},
        {mix, "Mix", ct_percent_bipolar, {.row = 7, .value = 0.8f}},
    },
    .headings = {{"Modulation", 1}, {"Combs", 9}, {"Feedback", 17}, {"Output", 23}},
};
// clang-format on

static double fraction(double x)
{
    // Rounds down below zero as well: -0.25 gives 0.75.
    return x - std::floor(x);
}

void FlangerEffect::init()
{
    phase = 0.;
    reset();
}

void FlangerEffect::reset()
{
    for (Channel& channel : channels) {
        // Clears just the places written since the last reset, as the others are still zero. The
        // count may be set back only after this.
        std::fill_n(channel.line.data(), written, 0.f);
        std::fill_n(channel.wave, 4, 0.f);
        std::fill_n(channel.held_random, 4, 0.f);
    }
    position = written = 0;
    note.restart();
    for (auto* ramp : {&feedback_gain, &damping, &wet_gain, &dry_gain, &loudness, &width_gain})
        ramp->restart();
    howl_limit.restart();
    choice_change.restart();
    lows = f4::zero();
    is_first_block = true;
}

// The oscillators stand a quarter of a cycle apart, those of the right an eighth behind. In an arpeggio all
// of a channel move as one.
void FlangerEffect::move_waves(Channel& channel, int side, double cycles)
{
    for (int k = 0; k < 4; ++k) {
        const double own = phase + 0.25 * k + 0.125 * side;
        float& wave = channel.wave[k];
        if (EffectLfo::is_random(shape)) {
            float& held = channel.held_random[k];
            // A new random value is due when the oscillator passes a whole cycle within the block,
            // as from 0.99 to 1.01. Noise then glides towards it, while the other random shape
            // jumps.
            if (std::floor(own + cycles) != std::floor(own)) held = storage->rand_01() - 1.f;
            wave += (shape == EffectLfo::noise ? EffectLfo::noise_share(float(cycles)) : 1.f) * (held - wave);
        }
        else
            wave =
                EffectLfo::wave(shape, float(fraction((is_arpeggio() ? phase + 0.5 * side : own) + cycles)));
    }
}

f4 FlangerEffect::comb_gains(double cycles) const
{
    // A count of 2.5 gives gains of 1, 1, 0.5 and 0, so combs fade in as the count rises.
    if (!is_arpeggio()) return clamp(limit_range(value(count), 1.f, 4.f) - f4(0.f, 1.f, 2.f, 3.f), 0.f, 1.f);

    // The last tenth of each comb's cycle belongs to the next as well.
    const int comb = int(cycles) & 3;
    // At 2.95 cycles the share is 0.5, and combs 2 and 3 both get 0.707. The roots keep the summed
    // power at 1.
    const float share = limit_range(10.f * float(fraction(cycles)) - 9.f, 0.f, 1.f);
    alignas(16) float gains[4] = {};
    gains[comb] = std::sqrt(1.f - share);
    gains[(comb + 1) & 3] = std::sqrt(share);
    return f4::load(gains);
}

// Wide, quick sweeps and few combs bear more feedback.
float FlangerEffect::feedback_scale(float average_delay, float cycles) const
{
    // Samples swept in a second: cycles per second times the mean delay times the depth. The root
    // below turns it into 0.23 for slow sweeps and up to 0.38 for quick ones; a single comb adds
    // 0.45, four add nothing.
    const float sweep = storage->samplerate * cycles / float(BLOCK_SIZE) * average_delay *
                        limit_range(value(depth), 0.f, 2.f);
    float scale = 0.4f * std::sqrt((limit_range(sweep, 2.f, 60.f) + 30.f) / 100.f);
    if (is_arpeggio())
        scale += present_mode == dry_and_arpeggio ? 0.3f : 0.5f;
    else
        scale += 0.15f * (4.f - limit_range(value(count), 1.f, 4.f));
    return shape == EffectLfo::sawtooth || shape == EffectLfo::sample_and_hold ? 0.7f * scale : scale;
}

void FlangerEffect::update_controls()
{
    const float cycles = cycles_per_block(rate), swing = limit_range(value(depth), 0.f, 2.f);
    // Two steps of the lag in each block let the pitch follow faster than one would.
    note.new_value(value(base_pitch));
    note.process();
    note.process();

    alignas(16) float periods[4];
    for (int k = 0; k < 4; ++k) {
        // For note 60 in standard tuning this is 0.00382 s, or 183 samples at 48 kHz. The limit
        // below leaves room in the line for the longest swing.
        const float seconds =
            storage->note_to_pitch_inverse(note.value + float(k) * value(spacing)) * 0.1223122f;
        periods[k] = std::min(seconds * storage->samplerate, 0.999f * float(line_size) / (1.f + swing));
    }
    const f4 period = f4::load(periods);

    for (int side = 0; side < 2; ++side) {
        Channel& c = channels[side];
        move_waves(c, side, cycles);
        // Starts from the exact goal of the last block and not from where the added steps ended,
        // so rounding errors don't pile up.
        c.delay = c.delay_target;
        c.gain = c.gain_target;
        // One sample more than the period, as all patches know it: high combs sound a little flat.
        c.delay_target = clamp((f4::load(c.wave) * swing + 1.f) * period + 1.f, 0.f, float(line_size - 2));
        c.gain_target = comb_gains(phase + 0.5 * side + cycles);
        if (is_first_block) {
            // There is no earlier goal to glide from yet.
            c.delay = c.delay_target;
            c.gain = c.gain_target;
        }
        c.delay_step = (c.delay_target - c.delay) * (1.f / BLOCK_SIZE);
        c.gain_step = (c.gain_target - c.gain) * (1.f / BLOCK_SIZE);
    }
    // Wraps after four cycles and not after one, because the arpeggio needs to know which of the
    // four combs is on. It moves on only after both sides have used the old phase.
    phase = 4. * fraction((phase + cycles) * 0.25);
    is_first_block = false;

    // The root makes a quarter on the control a gain of a half. Beyond 1 it would lower the value,
    // so it is left out there; below 0 the feedback is off.
    const float asked = value(feedback), amount = asked > 0.f && asked < 1.f ? std::sqrt(asked) : asked;
    feedback_gain.set_target(std::max(amount, 0.f) * feedback_scale(0.25f * sum(period), cycles));
    // 32 seconds, counted in blocks.
    ringout = asked > 0.f ? int(32.f * storage->samplerate / float(BLOCK_SIZE)) : 1024;
    damping.set_target(limit_range(0.4f * value(low_damping), 0.01f, 0.99f));
    wet_gain.set_target(value(mix));
    dry_gain.set_target(present_mode == dry_and_combs || present_mode == dry_and_arpeggio ? 1.f : 0.f);

    static constexpr float parts[4] = {7.f, 8.f, 6.f, 7.f}; // what is summed, less the combs in a sum of them
    const float combs = is_arpeggio() ? 0.f : limit_range(value(count), 1.f, 4.f);
    // The root can't fail: the least that is left is 6 - 4 = 2. For the first mode with four combs
    // and a mix of 0.8 the result is 1 - 0.056 - 0.577, about 0.37.
    loudness.set_target(1.f - 0.07f * value(mix) - 1.f / std::sqrt(parts[present_mode & 3] - combs));
    width_gain.set_target_smoothed(db_to_linear(value(width)) / 3.f);
}

// Reads four places behind the newest sample and moves delays and gains one step on. A delay of
// 2.25 takes three quarters of the sample 2 back and one quarter of the one 3 back. The newer
// sample may lie just past the end, where run_combs() keeps a copy of place 0.
f4 FlangerEffect::Channel::read(int position)
{
    const i4 whole = to_int_truncated(delay);
    const f4 between = delay - to_float(whole);
    std::int32_t back[4];
    whole.store_unaligned(back);
    const float* x[4]; // the older one of the two samples around each place
    for (int k = 0; k < 4; ++k) x[k] = line.data() + ((position - back[k] - 1) & (line_size - 1));
    const f4 newer = f4(x[0][1], x[1][1], x[2][1], x[3][1]), older = f4(x[0][0], x[1][0], x[2][0], x[3][0]);
    const f4 out = (newer + between * (older - newer)) * gain;
    delay += delay_step;
    gain += gain_step;
    return out;
}

// Lanes of what is fed back: left, right.
void FlangerEffect::run_combs(const float* left, const float* right, float (&wet)[2][BLOCK_SIZE])
{
    alignas(16) float drive[BLOCK_SIZE], damped[BLOCK_SIZE];
    feedback_gain.store_block(drive, BLOCK_QUADS);
    // Divided here and multiplied again in the curve below, the ceiling leaves quiet feedback
    // nearly as it is and lowers just the level at which it flattens out.
    if (feedback_ceiling < 1.f) mul_block_scalar(drive, 1.f / feedback_ceiling, drive, BLOCK_QUADS);
    damping.store_block(damped, BLOCK_QUADS);
    const f4 linear = 1.5f * feedback_ceiling, cubic = 0.5f * feedback_ceiling;
    f4 lows_now = lows;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        // Both lines are read before the new sample is written, since that sample contains this
        // output.
        const f4 out = sums(channels[0].read(position), channels[1].read(position), f4::zero(), f4::zero());
        const f4 driven = clamp(out * drive[i], -1.f, 1.f);
        const f4 returned = driven * (linear - cubic * driven * driven);
        // A lowpass follows the feedback, and only the rest goes back into the lines, so low tones
        // and a constant offset don't build up in the loop.
        lows_now += damped[i] * (returned - lows_now);

        alignas(16) float sides[4], fed[4];
        out.store(sides);
        (returned - lows_now).store(fed);
        wet[0][i] = sides[0];
        wet[1][i] = sides[1];
        position = (position + 1) & (line_size - 1);
        channels[0].line[position] = left[i] - fed[0];
        channels[1].line[position] = right[i] - fed[1];
        // Place 0 has just been written, so its copy at the end has to be renewed now.
        if (position == 0)
            for (Channel& channel : channels) channel.line[line_size] = channel.line[0]; // reads never wrap
    }
    lows = lows_now;
    // The count runs slightly ahead of what is written, which costs reset() a few more zeros but
    // leaves no old sound behind.
    written = std::min(written + BLOCK_SIZE + 1, line_size + 1); // place 0 is written last
}

void FlangerEffect::process(float* left, float* right)
{
    // A new mode or waveform waits for its moment in the fade that the last line of this method
    // puts on the output, dry sound included.
    if (choice_change.is_time(int_value(mode) != present_mode || int_value(waveform) != shape)) {
        present_mode = int_value(mode);
        shape = int_value(waveform);
    }
    update_controls();
    // Takes the level of the input, so it has to come before left and right are written over.
    feedback_ceiling = howl_limit.next(left, right, storage->samplerate_inv);
    alignas(16) float wet[2][BLOCK_SIZE], wet_level[BLOCK_SIZE], dry_level[BLOCK_SIZE], level[BLOCK_SIZE];
    run_combs(left, right, wet);

    wet_gain.store_block(wet_level, BLOCK_QUADS);
    loudness.store_block(level, BLOCK_QUADS);
    dry_gain.store_block(dry_level, BLOCK_QUADS);
    float* sides[2] = {left, right};
    for (int side = 0; side < 2; ++side)
        for (int i = 0; i < BLOCK_SIZE; i += 4) {
            float* x = sides[side] + i;
            const f4 mixed = f4::load(wet[side] + i) * f4::load(wet_level + i) +
                             f4::load_unaligned(x) * f4::load(dry_level + i);
            // The curve is flat where the clamp sets in, so the limit has no corner: 0.5 becomes
            // 0.69, and 1 stays 1.
            const f4 y = clamp(mixed * f4::load(level + i), -1.f, 1.f);
            (y * (1.5f - 0.5f * y * y)).store_unaligned(x);
        }
    scale_side(left, right, width_gain);
    choice_change.level.multiply_2_blocks(left, right, BLOCK_QUADS);
}
