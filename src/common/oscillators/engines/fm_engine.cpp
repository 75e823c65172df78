/*
 * Renders a sine whose phase is bent by another sine, computing four inner samples for each one
 * put out. The public render() turns the controls into targets and picks one of two variants of
 * the template, which glides from the values kept in the members to those targets. In the variant
 * with feedback, a smoothed copy of the result acts back on the modulator. Both variants advance
 * the same phases and keep that copy current, so they can take turns from call to call.
 */
#include "common/oscillators/engines/fm_engine.h"

#include "common/dsp/phase.h"
#include "common/oscillators/engines/building_blocks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace quenna
{
namespace
{
// From the modulator's ratio to a staircase over the way of the control: wide steps at ratios that sound
// good, and even ramps between them. In semitones.
std::array<float, 130> make_ratio_staircase()
{
    constexpr double cents_16 = 1.0092846, root_2 = std::numbers::sqrt2, root_3 = std::numbers::sqrt3,
                     pi = std::numbers::pi;
    constexpr double ratios[] = {0.5,
                                 0.5 * cents_16,
                                 root_2 / 2.,
                                 pi / 4.,
                                 1.,
                                 cents_16,
                                 root_2,
                                 pi / 2.,
                                 1.75,
                                 2.,
                                 2. * cents_16,
                                 2.25,
                                 2.75,
                                 2. * root_2,
                                 3.,
                                 pi,
                                 2. * root_3,
                                 4.,
                                 3. * root_2,
                                 1.5 * pi,
                                 5.,
                                 4. * root_2,
                                 8.};
    std::vector<float> steps;
    // Three equal points in a row make the flat part of a step. The 23 ratios fill 69 of the 128
    // points this way. They have to be listed in ascending order, because the gaps below are
    // measured between neighbours.
    for (const double ratio : ratios) steps.insert(steps.end(), 3, float(12. * std::log2(ratio)));
    while (steps.size() < 128) {
        // Each remaining point halves the widest gap there is. The first one falls between 4 *
        // root_2 and 8, which are 30 and 36 semitones, and becomes 33. A gap is named by its upper
        // end, so the search begins at 1.
        std::size_t widest = 1;
        for (std::size_t i = 1; i < steps.size(); ++i)
            if (steps[i] - steps[i - 1] > steps[widest] - steps[widest - 1]) widest = i;
        steps.insert(steps.begin() + std::ptrdiff_t(widest), 0.5f * (steps[widest - 1] + steps[widest]));
    }
    std::array<float, 130> staircase;
    staircase.fill(steps.back()); // the end of the way, and what it is looked up with
    std::ranges::copy(steps, staircase.begin());
    return staircase;
}
const auto ratio_staircase = make_ratio_staircase();

// Four samples become one: a symmetric low-pass over the last eight.
const f4 rising_taps(0.02442415f, 0.09297315f, 0.16712938f, 0.21547332f);
// Each half of the filter adds up to 0.5, so a constant signal keeps its level.
const f4 falling_taps(0.21547332f, 0.16712938f, 0.09297315f, 0.02442415f);

constexpr float smoothing = 0.05f, kept = 1.f - smoothing; // of the carrier on its way back
}

struct FMEngine::Targets
{
    float carrier_frequency, modulator_frequency, amount, feedback;
};

void FMEngine::render(const EngineParameters& parameters, float* out, float* aux, int size)
{
    // Everything runs at four times the rate, so two octaves down.
    const float note = parameters.note - 24.f;
    const float modulator_note = note + look_up(ratio_staircase.data(), 128.f * parameters.harmonics);
    // Less modulation for high modulators, whose side bands would reach too far up: all of it up
    // to note 72, none from 112. At 92 taming is 0.5, and with Timbre at 1 the amount is 2 * 0.5 *
    // 0.5 = 0.5 cycles.
    const float taming = std::clamp(1.f - 0.025f * (modulator_note - 72.f), 0.f, 1.f);
    const float amount_root = parameters.timbre * taming;
    const Targets targets = {note_to_frequency(note), std::min(note_to_frequency(modulator_note), 0.5f),
                             2.f * amount_root * amount_root, 2.f * parameters.morph - 1.f};
    // The stored feedback counts too: while it still glides back to 0, the slower variant has to
    // finish the ramp.
    if (feedback == 0.f && targets.feedback == 0.f)
        render<false>(targets, out, aux, size);
    else
        render<true>(targets, out, aux, size);
}

template <bool feeds_back> void FMEngine::render(const Targets& targets, float* out, float* aux, int size)
{
    ParameterRamp carrier_step(carrier_frequency, targets.carrier_frequency, size);
    ParameterRamp modulator_step(modulator_frequency, targets.modulator_frequency, size);
    ParameterRamp depth(amount, targets.amount, size), feedback_depth(feedback, targets.feedback, size);

    for (int i = 0; i < size; ++i) {
        const float index = depth.next();
        const std::uint32_t step = to_phase(carrier_step.next());
        const f4 carrier_phases = to_cycles(four_phases(carrier_phase + step, step));
        const f4 sub_phases = to_cycles(four_phases(sub_phase + step / 2, step / 2));
        carrier_phase += 4 * step;
        // Not 2 * step: for an odd step the halving drops a bit, and the phase has to move by
        // exactly the four steps just rendered.
        sub_phase += 4 * (step / 2);

        f4 carrier;
        const float modulator_cycles = modulator_step.next();
        if constexpr (feeds_back) {
            const float depth = feedback_depth.next();
            const float to_frequency = depth < 0.f ? 0.5f * depth * depth : 0.f;
            const float to_its_phase = depth > 0.f ? 0.25f * depth * depth : 0.f;
            alignas(16) float samples[4];
            carrier_phases.store(samples);
            // One sample after the other, because each needs the feedback_sample that the one
            // before it left behind.
            for (float& sample : samples) {
                modulator_phase += to_phase((1.f + feedback_sample * to_frequency) * modulator_cycles);
                const float modulator =
                    fast_sin_2pi(float(std::int32_t(modulator_phase)) * float(1. / whole_cycle) +
                                 to_its_phase * feedback_sample);
                // The entry held the phase of the carrier and now becomes its sound.
                sample = fast_sin_2pi(sample + index * modulator);
                feedback_sample += smoothing * (sample - feedback_sample);
            }
            carrier = f4::load(samples);
        }
        else {
            const std::uint32_t step = to_phase(modulator_cycles);
            carrier = fast_sin_2pi(
                carrier_phases + index * fast_sin_2pi(to_cycles(four_phases(modulator_phase + step, step))));
            modulator_phase += 4 * step;
            // Four rounds of the smoothing above in one formula: the old value is kept 0.95^4 =
            // 0.81 times, and the newest sample weighs most. Without it, feedback would set in
            // from a stale value when Morph leaves the middle.
            feedback_sample = kept * kept * kept * kept * feedback_sample +
                              sum(carrier * f4(smoothing * kept * kept * kept, smoothing * kept * kept,
                                               smoothing * kept, smoothing));
        }
        const f4 sub = fast_sin_2pi(sub_phases + 0.25f * index * carrier);
        alignas(16) float decimated[4];
        // These four samples count twice: with the falling taps as the newer half of this output,
        // and with the rising taps as the older half of the next one. The rests must therefore be
        // added before they are overwritten.
        sums(carrier * falling_taps, sub * falling_taps, carrier * rising_taps, sub * rising_taps)
            .store(decimated);
        out[i] = carrier_rest + decimated[0];
        aux[i] = sub_rest + decimated[1];
        carrier_rest = decimated[2];
        sub_rest = decimated[3];
    }
}
}
