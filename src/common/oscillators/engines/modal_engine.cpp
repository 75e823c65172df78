/*
 * Sends a filtered impulse, or a sprinkling of random ones, through 24 tuned resonances.
 * ModalEngine::render builds this excitation in aux, which is both the second sound and the input
 * of the body, so aux has to be finished before body.render reads it. ResonantBody::render works
 * out frequencies, dampings and gains anew in each call, four to a vector, while the filters keep
 * the ringing from one call to the next.
 */
#include "common/oscillators/engines/modal_engine.h"

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/excitation.h"

#include <array>
#include <cmath>

namespace quenna
{
namespace
{
// How much further apart each partial is than the one before, by 64ths of the material control.
std::array<float, 66> make_stiffnesses()
{
    constexpr float stiffest[] = {1.000038f, 1.005639f, 1.048005f, 1.183991f, 1.457101f, 2.f, 2.f, 2.f};
    std::array<float, 66> stiffnesses;
    // The entries rise from -0.0625 to -0.0039, rest at zero for four places, then follow a curve
    // that reaches 0.93 at 57, just below the 1.000038 that comes next. A material of 1 asks for
    // entry 64.
    for (int i = 0; i < 66; ++i)
        stiffnesses[i] = i < 16   ? float(i - 16) / 256.f
                         : i < 20 ? 0.f // as a string
                         : i < 58 ? float(0.01 * std::expm1(0.12022611 * (i - 19.2)))
                                  : stiffest[i - 58];
    return stiffnesses;
}
const std::array<float, 66> stiffnesses = make_stiffnesses();

// All of them are heard near one end of the body, where low ones are strongest.
std::array<f4, 6> make_loudnesses()
{
    alignas(16) float loudnesses[24];
    for (int i = 0; i < 24; ++i) loudnesses[i] = float(0.125 + 0.125 * std::cos(0.0848796 * i));
    std::array<f4, 6> fours;
    for (int i = 0; i < 6; ++i) fours[i] = f4::load(loudnesses + 4 * i);
    return fours;
}
const std::array<f4, 6> loudnesses = make_loudnesses();

// 1, x, x^2, x^3
f4 powers(float x)
{
    return f4(1.f, x, x * x, x * x * x);
}
}

void ResonantBody::render(const Course& course, const float* excitation, float* out, int size)
{
    const float stiffness = look_up(stiffnesses.data(), 64.f * course.material),
                easing = stiffness < 0.f ? 0.93f : 0.98f;
    // This divisor is the stretch of the third partial. With a stiffness of -0.0625 it is 0.879,
    // so the first partial lies at 1.137 times the frequency, the second at 2.13 and the third at
    // exactly 3.
    const float lowest = course.frequency / (1.f + stiffness + easing * stiffness); // the third is in tune
    const float ringing = semitones_to_ratio(79.7f * course.damping);
    const float dullness = course.brightness * (1.f - 0.3f * course.material) * (1.f - 0.3f * course.damping);
    const float loss = 0.15f + 0.85f * dullness * (2.f - dullness); // of quality, from mode to mode

    f4 numbers(1.f, 2.f, 3.f, 4.f);
    f4 qualities = 500.f * ringing * ringing * powers(loss);
    // Shifted by a lane, the sum leaves the first partial unstretched and gives each later one the
    // steps of those before it.
    f4 steps = stiffness * powers(easing), stretches = 1.f + shift_lanes<1>(running_sum(steps));
    const float loss4 = loss * loss * loss * loss, easing4 = easing * easing * easing * easing;
    const float four_steps = sum(powers(easing));

    f4 gains[6];
    for (int i = 0; i < 6; ++i) {
        const f4 frequencies = min(numbers * lowest * stretches, 0.499f);
        modes[i].set_damping(tan_fast(frequencies), 1.f / (1.f + frequencies * qualities));
        // Partials too high for the rate all end up at 0.499, where this factor is 0.002 and
        // nearly silences them.
        gains[i] = (1.f - 2.f * frequencies) * loudnesses[i];
        numbers += 4.f;
        qualities *= loss4;
        // Each lane goes on by four partials, so it needs the next four steps at once: its own
        // times 1 + easing + easing^2 + easing^3.
        stretches += steps * four_steps;
        steps *= easing4;
    }
    for (int i = 0; i < size; ++i) {
        f4 sounds = 0.f;
        for (int k = 0; k < 6; ++k) sounds += gains[k] * modes[k].process(excitation[i]).band;
        out[i] = sum(sounds);
    }
}

void ModalEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const bool dusts = p.trigger == Trigger::unconnected;
    const float frequency = note_to_frequency(p.note);
    const float brightness = accented(p.timbre), damping = accented(p.morph);
    const float bend = (2.f - brightness) * brightness - 0.5f;
    const float cutoff =
        std::min(frequency * (dusts ? 4.f : 2.f) * semitones_to_ratio(bend * (dusts ? 36.f : 60.f)), 0.499f);

    std::fill_n(aux, size, 0.f);
    if (dusts) {
        const Dust dust(p.timbre);
        const float level = (4.f - 3.f * dust.density) * accent;
        for (int i = 0; i < size; ++i) aux[i] = level * dust.next(random);
    }
    // A low-pass answers an impulse with a peak roughly in proportion to its cutoff. Dividing by
    // the cutoff keeps dull strikes about as strong as bright ones.
    if (p.trigger == Trigger::struck)
        aux[0] = semitones_to_ratio(24.f * cutoff * cutoff) * (1.f - 0.5f * damping) *
                 (0.12f + 0.08f * accent) / cutoff;
    strike.set(tan_fast(cutoff), dusts ? 0.7f : 1.5f);
    for (int i = 0; i < size; ++i) aux[i] = strike.process(aux[i]).low;

    // The first call goes the whole way from -1 to the control, later ones 1% of what is left.
    material += (material < 0.f ? 1.f : 0.01f) * (p.harmonics - material);
    body.render({frequency, material, brightness, damping}, aux, out, size);
}
}
