/*
 * Plays two snare drums side by side from the same controls: resonances that a pulse excites on
 * out, and bent triangles with falling levels on aux. Both split their loudness between shell and
 * wires. Each has two ways through render: one for strikes that die away, and one that returns
 * early and holds a level while nothing can strike. The state of both lasts from call to call, and
 * they draw from the same random source, one after the other.
 */
#include "common/oscillators/engines/snare_drum_engine.h"

#include <cmath>

namespace quenna
{
namespace
{
float lengthened(float decay)
{
    // 0 and 1 stay as they are, and what lies between gets smaller: 0.5 becomes 0.375.
    return decay * (1.f + decay * (decay - 1.f));
}

// At the ends of the control only one of the two is left.
float share_of_wires(float noisiness)
{
    // Up to about 0.045 there are no wires, from about 0.955 on there is no shell.
    return std::clamp(1.1f * noisiness - 0.05f, 0.f, 1.f);
}

struct ShellLevels
{
    float lowest;
    f4 overtones;
};
ShellLevels shell_levels(float tone)
{
    const float up = 3.f * tone - 2.f;
    // Both halves meet at a tone of 2/3, with 1.5 for the lowest and 2.15 for the first overtone.
    // Below it the lowest rises to 6, above it the three highest come in.
    if (up < 0.f) {
        const float rest = 1.f - 1.5f * tone;
        return {1.5f + 4.5f * rest * rest, f4(0.15f + 3.f * tone, 0.f, 0.f, 0.f)};
    }
    return {1.5f - 0.5f * up, f4(2.15f - 0.7f * up, up, up * up, up * up * up * up)};
}
}

void AnalogSnareDrum::render(const DrumCourse& course, float noisiness, SharedRandom& random, float* out,
                             int size)
{
    if (course.is_struck()) {
        pulse.strike();
        wires = 2.f;
    }
    const ShellLevels levels = shell_levels(course.tone);
    const f4 frequencies = min(course.frequency * f4(2.f, 3.18f, 4.16f, 5.62f), 0.499f);
    const float lowest_frequency = std::min(course.frequency, 0.499f);
    const float wires_share = share_of_wires(noisiness);
    const float wires_frequency = std::min(16.f * course.frequency, 0.499f);
    noise_filter.set_damping(tan_fast(wires_frequency), 1.f / (1.f + 1.5f * wires_frequency));

    // Both ways through render use this, so the noise filter is set before they part. Only the
    // shell is clipped; the wires are added afterwards.
    const auto mix = [&](float shell, float wires_level) {
        const float noise = std::max(2.f * random.next_float() - 1.f, 0.f);
        return (1.f - wires_share) * soft_clip(shell) +
               noise_filter.process(2.f * wires_level * wires_share * noise).band;
    };

    if (course.never_stops()) {
        ParameterRamp held(level, held_level(course), size);
        for (int i = 0; i < size; ++i) {
            lowest_phase += lowest_frequency;
            overtone_phases += frequencies;
            lowest_phase -= std::floor(lowest_phase);
            // One subtraction is enough, as no frequency is above 0.499.
            overtone_phases -= (overtone_phases >= 1.f) & f4(1.f);
            const float now = held.next();
            const float shell = levels.lowest * fast_sin_2pi(lowest_phase) +
                                sum(levels.overtones * fast_sin_2pi(overtone_phases));
            out[i] = mix(0.25f * now * shell, now);
        }
        return;
    }

    const float q = 2000.f * semitones_to_ratio(84.f * lengthened(course.decay));
    // The quality grows with the frequency, so the time it rings hardly depends on the note. The
    // overtones get a quarter of q and ring about a quarter as long.
    lowest.set_damping(tan_fast(lowest_frequency), 1.f / (1.f + lowest_frequency * q));
    overtones.set_damping(tan_fast(frequencies), 1.f / (1.f + 0.25f * q * frequencies));
    const float wires_kept = 1.f - 0.0017f * semitones_to_ratio(-course.decay * (50.f + 10.f * noisiness));
    const float leak = 0.1f * noisiness * (2.f - noisiness); // of the pulse itself
    for (int i = 0; i < size; ++i) {
        const float strike = pulse.next(0.7916667f);
        follow(smooth_pulse, strike, 0.75f);
        // The lowest resonance gets mostly the sudden changes of the pulse, the overtones the
        // pulse itself, but much weaker.
        const float edge = strike - smooth_pulse + 0.006f * strike, press = 0.026f * strike;
        const float shell = levels.lowest * (lowest.process(edge).band + leak * edge) +
                            sum(levels.overtones * (overtones.process(press).band + leak * press));
        wires *= wires_kept;
        out[i] = mix(shell, wires);
    }
}

void SyntheticSnareDrum::render(const DrumCourse& course, float noisiness, SharedRandom& random, float* out,
                                int size)
{
    const float f = course.frequency, tone2 = course.tone * course.tone;
    if (course.is_struck()) {
        bend = 1.f;
        shell = wires = 0.3f + 0.7f * accent;
        phases[0] = phases[1] = 0.f;
        // The wires keep their level for 40 to 70 ms before they begin to fall.
        hold = int((0.04f + 0.03f * course.decay) * sample_rate);
    }
    const float wires_share = share_of_wires(noisiness);
    // Square roots keep the power of both together the same wherever the control is.
    const float shell_gain = std::sqrt(1.f - wires_share), wires_gain = std::sqrt(wires_share);
    wires_filter.set_damping(tan_fast(std::min(35.f * f, 0.5f)), 1.f / (0.5f + 2.f * wires_share));
    wires_without_lows.set(tan_fast(std::min(10.f * f, 0.5f)));
    shell_filter.set(tan_fast(3.f * f));

    // Shaken hard, both triangles turn back where they should have started over.
    const float shaking = std::clamp(8.f * (0.125f - f), 0.f, 1.f), shake = shaking * shaking * tone2;
    const auto sound = [&] {
        // Each triangle moves the point where both turn back, by up to 0.05 of a cycle either way.
        const float turn =
            0.025f * shake * ((phases[0] > 0.5f ? -1.f : 1.f) + (phases[1] > 0.5f ? -1.f : 1.f));
        // Right after a strike, with the tone at 1, the pitch is five times as high, and it falls
        // along with bend.
        const float step = f * (1.f + 4.f * bend * tone2);
        phases[0] += step;
        phases[1] += 1.47f * step;
        float bent[2];
        for (int i = 0; i < 2; ++i) {
            if (shake > 0.1f) {
                // Turning back makes no jump, because p and 1 - p give the same triangle: 0.97
                // becomes 0.03, and 1.02 becomes -0.02.
                if (phases[i] >= 1.f + turn) phases[i] = 1.f - phases[i];
            }
            else if (phases[i] >= 1.f)
                phases[i] -= 1.f;
            const float triangle = 4.f * std::min(phases[i], 1.f - phases[i]) - 1.3f;
            bent[i] = 2.f * triangle / (1.f + std::fabs(triangle));
        }
        const float skin = (0.6f * bent[0] - 0.1f + 0.25f * bent[1]) * shell * shell_gain;
        // The random numbers have a mean above zero, which the high-pass takes away.
        const float noise = wires_without_lows.high_pass(wires_filter.process(random.next_float()).low);
        return (wires + bend) * (noise + 0.1f) * wires_gain + shell_filter.low_pass(skin);
    };

    if (course.never_stops()) {
        ParameterRamp held(level, held_level(course), size);
        // What is left of an earlier strike would otherwise keep the pitch and the wires raised,
        // since bend doesn't fall in this loop.
        bend = 0.f;
        for (int i = 0; i < size; ++i) {
            shell = wires = held.next();
            out[i] = sound();
        }
        return;
    }

    const float shell_kept =
        1.f - semitones_to_ratio(7.f * noisiness - 72.f * lengthened(course.decay) - 12.f * tone2) / 720.f;
    // Two samples at this factor lose as much as one at shell_kept.
    const float end_kept = std::sqrt(shell_kept); // the last 30 dB take twice as long
    const float wires_kept = 1.f - semitones_to_ratio(-60.f * course.decay - 7.f * noisiness) / 480.f;
    for (int i = 0; i < size; ++i) {
        shell *= shell > 0.03f ? shell_kept : end_kept;
        if (hold > 0)
            --hold;
        else
            wires *= wires_kept;
        // A loss of 1/336 in each sample: after 336 samples about 37% is left.
        bend *= 0.9970238f;
        out[i] = sound();
    }
}

void SnareDrumEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const DrumCourse course = {p.trigger, note_to_frequency(p.note), p.timbre, p.morph};
    analog.render(course, p.harmonics, random, out, size);
    synthetic.render(course, p.harmonics, random, aux, size);
}
}
