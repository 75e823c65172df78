/*
 * Ring-modulates the input with up to sixteen carriers through a diode curve and blends the result
 * with the dry signal. Each block is upsampled into wet, bent in modulate(), brought back down,
 * scaled by the level of a carrier change, cut at both ends and mixed. set_carriers() has to run
 * before modulate(), which goes through as many carriers as voices says and moves their phases on
 * for the next block. The input stays untouched in left and right until the mix, which overwrites
 * it.
 */
#include "common/effects/ring_modulator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/phase.h"
#include "common/dsp/sine_shapes.h"

#include <algorithm>
#include <cmath>

// clang-format off
constinit const EffectDescription RingModulatorEffect::description = {
    .name = "ringmodulator",
    .parameters = {
        {shape, "Shape", ct_sine_wave_shape, {.row = 1, .value = 0.f}},
        {frequency, "Frequency", ct_note_frequency, {.row = 1, .value = 60.f}},
        {unison_detune, "Unison Detune", ct_detune_cents, {.row = 1, .value = 0.2f}},
        {unison_voices, "Unison Voices", ct_unison_voices, {.row = 1, .value = 1.f}},
        {forward_bias, "Forward Bias", ct_percent, {.row = 3, .value = 0.3f}},
        {linear_region, "Linear Region", ct_percent, {.row = 3, .value = 0.7f}},
        {low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = at_minimum, .activity = Activity::on}},
        {high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = at_maximum, .activity = Activity::on}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f}},
    },
    .upgrades = {
        {15, low_cut, ParameterUpgrade::set_active, 1.f},
        {15, high_cut, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Carrier", 1}, {"Diode", 11}, {"EQ", 17}, {"Output", 23}},
};
// clang-format on

void RingModulatorEffect::init()
{
    // process() asks for at least one voice, so a count of 0 differs from any request and makes
    // set_carriers() build the carriers anew.
    voices = 0;
    carrier_change.restart();
    detune_lag.restart();
    bias_lag.restart();
    limit_lag.restart();
    upsampler.reset();
    downsampler.reset();
    cuts.restart();
    mix_ramp.restart();
}

void RingModulatorEffect::process(float* left, float* right)
{
    alignas(16) float wet[2][BLOCK_SIZE_OVERSAMPLED];
    upsampler.upsample_block(left, right, wet[0], wet[1], BLOCK_SIZE_OVERSAMPLED);
    set_carriers(std::clamp(int_value(unison_voices), 1, max_voices), int_value(shape));
    modulate(wet[0], wet[1]);
    downsampler.downsample_block(wet[0], wet[1], BLOCK_SIZE_OVERSAMPLED);
    carrier_change.level.multiply_2_blocks(wet[0], wet[1], BLOCK_QUADS);

    cuts.set(value(low_cut), value(high_cut), storage->dsamplerate_inv);
    cuts.process(wet[0], wet[1], is_on(low_cut), is_on(high_cut));
    mix_ramp.set_target_smoothed(limited_value(mix));
    mix_ramp.fade_2_blocks_to(left, wet[0], right, wet[1], left, right, BLOCK_QUADS);
}

void RingModulatorEffect::set_carriers(int count, int new_wave)
{
    // Until the change may take place, the old carriers and the old wave play on.
    if (!carrier_change.is_time(count != voices || new_wave != wave)) return;
    wave = new_wave;
    // A new wave alone leaves the phases and the spread as they are.
    if (count == voices) return;
    voices = count;
    carriers[0] = {.phase = 0x80000000u, .detune = 0.f, .left = 1.f, .right = 1.f};
    // Three voices get places 0, 0.5 and 1: detunes of -1, 0 and 1, left gains of 0, 0.5 and 1,
    // right gains the reverse, and phases a third of a cycle apart. A single voice skips the loop,
    // which would divide by 0, and keeps full gain on both sides.
    for (int i = 0; i < count && count > 1; ++i) {
        const float place = float(i) / float(count - 1);
        carriers[i] = {.phase = 0x80000000u + to_phase(double(i) / count),
                       .detune = 2.f * place - 1.f,
                       .left = place,
                       .right = 1.f - place};
    }
}

std::uint32_t RingModulatorEffect::step_of(const Carrier& carrier, float detune) const
{
    Parameter& control = slot->p[unison_detune];
    const float away = control.apply_extended_range(carrier.detune * detune), note = value(frequency);
    // An absolute detune is added in hertz, after the conversion, and is equally wide at every
    // pitch. Otherwise it is added to the note in semitones, so its width in hertz grows with the
    // frequency.
    const double hertz = control.absolute ? midi_0_frequency * storage->note_to_pitch(note) + away
                                          : midi_0_frequency * storage->note_to_pitch(note + away);
    return to_phase(hertz * storage->dsamplerate_os_inv);
}

namespace
{
// A pair of diodes, one for each direction: lets nothing through up to the bias, bends over to the limit, and
// is straight above it. Below a bias of 0, which only modulation reaches, both conduct at the same time.
template <bool overlaps> struct DiodePair
{
    f4 bias, limit, span, bend;

    DiodePair(float bias, float limit)
        : bias(bias), limit(limit), span(limit - bias), bend(0.5f / (limit - bias))
    {
    }
    f4 one(f4 x) const
    {
        // The square reaches slope 1 exactly at the limit, where the straight part takes over
        // without a kink. With a bias of 0.3 and a limit of 0.7, an x of 0.5 gives 0.05, 0.7 gives
        // 0.2 and 1 gives 0.2 + 0.3 = 0.5.
        const f4 bent = clamp(x - bias, 0.f, span);
        return bent * bent * bend + max(x - limit, 0.f);
    }
    f4 both(f4 x) const
    {
        const f4 size = abs(x);
        // From a bias of 0 upwards one(-size) is 0, so leaving it out changes nothing but the
        // work.
        return overlaps ? one(size) + one(-size) : one(size);
    }
    f4 ring(f4 carrier, f4 input) const
    {
        const f4 half = 0.5f * input;
        // As both() is even, silence on either side gives 0, and a change of sign on either side
        // flips the result. With the bias and limit above, a carrier of 1 and an input of 0.4 give
        // 0.7 - 0.3 = 0.4.
        return both(carrier + half) - both(carrier - half);
    }
};
}

// Every carrier modulates both channels: the image comes from the carriers alone.
void RingModulatorEffect::modulate(float* left, float* right)
{
    // Sums of their own, since every carrier still has to read the input from left and right.
    f4 sum_left[quads] = {}, sum_right[quads] = {};
    const SineShapeFunction function = get_sine_shape_function(wave);
    const float detune = detune_lag.next(slot->p[unison_detune].value.f); // before any modulation
    const auto add_carriers = [&](auto diodes) {
        for (Carrier& carrier : std::span(carriers, voices)) {
            const std::uint32_t phase = carrier.phase, step = step_of(carrier, detune);
            i4 phases = four_phases(phase, step);
            for (int i = 0; i < quads; ++i) {
                f4 sine, cosine;
                fast_sin_cos_2pi(to_cycles(phases), sine, cosine);
                const f4 c = function(sine, cosine);
                const f4 ring =
                    diodes.ring(c, f4::load(left + 4 * i)) + diodes.ring(c, f4::load(right + 4 * i));
                sum_left[i] += carrier.left * ring;
                sum_right[i] += carrier.right * ring;
                phases = phases + i4(4 * step);
            }
            // Moves on by the whole block in one go; the overflow is the wrap to the next cycle.
            carrier.phase += BLOCK_SIZE_OVERSAMPLED * step;
        }
    };
    const float bias = bias_lag.next(value(forward_bias));
    // Keeps the span at 0.02 or more, as DiodePair divides by it: a bias of 0.3 with a linear
    // region of 0.1 gives a limit of 0.32.
    const float limit = std::max(limit_lag.next(value(linear_region)), bias + 0.02f);
    if (bias < 0.f)
        add_carriers(DiodePair<true>(bias, limit));
    else
        add_carriers(DiodePair<false>(bias, limit));

    // More voices are turned down, but by less than their number: 1 for one voice, 0.7 for four,
    // 0.55 for sixteen.
    const f4 level = 0.6f / std::sqrt(float(voices)) + 0.4f;
    const auto fold = [level](f4 sum) { // loud peaks come back down, to the other side at most
        // An x of 1 gives the peak of 1, and 2 gives 2 * (1.5 - 2) = -1. Beyond 2 the cubic would
        // run away, so the clamp is what keeps the output within -1 and 1.
        const f4 x = clamp(level * sum, -2.f, 2.f);
        return x * (1.5f - 0.5f * x * x);
    };
    for (int i = 0; i < quads; ++i) {
        fold(sum_left[i]).store(left + 4 * i);
        fold(sum_right[i]).store(right + 4 * i);
    }
}
