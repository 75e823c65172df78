/*
 * Synthesises two hi-hats side by side in the first two lanes of the vectors. Each metallic source
 * passes a band-pass, is mixed with clocked noise, and then goes through an amplifier and a
 * high-pass. A strike sets the envelope that drives both amplifiers; without a trigger connection
 * a steady level takes its place.
 */
#include "common/oscillators/engines/hi_hat_engine.h"

#include "common/dsp/phase.h"

namespace quenna
{
void SquareNoise::set_frequency(float frequency)
{
    // Just under half a cycle, so that a step still fits a signed 32-bit lane.
    steps[0] = to_phase(min(frequency * f4(1.f, 1.304f, 1.466f, 1.787f), 0.499f));
    steps[1] = to_phase(min(frequency * f4(1.932f, 2.536f, 0.f, 0.f), 0.499f));
}
float SquareNoise::next()
{
    phases[0] = phases[0] + steps[0];
    phases[1] = phases[1] + steps[1];
    // The top bit of a phase, set in the second half of its cycle, serves as the square. Six
    // squares give 0 to 6, scaled to -1 to 0.98; the two idle lanes stay at 0 and don't count.
    return 0.33f * float(count(from_bits(phases[0])) + count(from_bits(phases[1]))) - 1.f;
}

// Almost the same for all notes but the lowest. The fourth pair is silent.
void RingModNoise::set_frequency(float frequency)
{
    const float share = frequency / (frequency + 0.005f);
    // The lower limit matters for the fourth lane, whose frequency is 0: next() divides by these
    // steps.
    square_steps = max(share * f4(200.f, 510.f, 730.f, 0.f) / sample_rate, 1e-6f);
    sawtooth_steps = max(share * f4(7530.f, 8075.f, 10500.f, 0.f) / sample_rate, 1e-6f);
}
float RingModNoise::next()
{
    BandLimited<f4> sample{0.f, next_squares};
    sample.advance();
    const f4 was_low = square_phases < 0.5f;
    square_phases += square_steps;
    // Lanes without an edge get a step of height 0. Both edges are found before the phases wrap,
    // because the rise is timed by the unwrapped phase.
    const f4 rises = was_low & (square_phases >= 0.5f), end = (square_phases >= 1.f) & f4(1.f);
    sample.step(rises & f4(1.f), (square_phases - 0.5f) / square_steps);
    square_phases -= end;
    sample.step(-end, square_phases / square_steps);
    next_squares = sample.next + ((square_phases >= 0.5f) & f4(1.f));

    const f4 squares = 2.f * sample.now - 1.f, are_heard = f4(1.f, 1.f, 1.f, 0.f);
    return sum(are_heard * squares * sawtooths.next(sawtooth_steps));
}

// How the amplifiers bend what is above and below 0, how soon they saturate, and what they let through of
// their control.
struct Amplifiers
{
    // For the main sound 0.5 becomes 5 and then 5/6, while -0.5 becomes only about -0.05. The
    // second lane passes unchanged, apart from the gain.
    f4 above = f4(10.f, 1.f, 0.f, 0.f), below = f4(0.1f, 1.f, 0.f, 0.f);
    f4 saturation = f4(1.f, 0.f, 0.f, 0.f), leak = f4(1.f, 0.f, 0.f, 0.f);

    f4 process(f4 x, float gain) const
    {
        const f4 bent = x * select(x > 0.f, above, below);
        return gain * (leak + bent / (1.f + saturation * abs(bent)));
    }
};

void HiHatEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float frequency = note_to_frequency(p.note);
    squares.set_frequency(2.f * frequency);
    rings.set_frequency(frequency);

    const float cutoff = semitones_to_ratio(72.f * p.timbre) * (150.f / sample_rate);
    const float main_damping = 1.f / (3.f + 6.f * p.timbre);
    colour.set_damping(tan_accurate(cutoff), f4(main_damping, 1.f, 1.f, 1.f));
    without_lows.set_damping(tan_accurate(cutoff), 2.f);

    const float noisiness = p.harmonics * p.harmonics;
    // At most half a cycle, so one subtraction per sample is enough to wrap the clock.
    const float clock = std::min((32.f - 16.f * noisiness) * frequency, 0.5f);

    // Fast at first, then slower.
    const float start_kept = 1.f - 0.003f * semitones_to_ratio(-84.f * p.morph);
    const float end_kept = 1.f - 0.0025f * semitones_to_ratio(-36.f * p.morph);
    // With Morph at 0 the envelope starts at 1.72 and keeps 0.997 per sample, then 0.9975 from 0.5
    // down. At 1 it starts at 1.29 and keeps about 0.99998, then 0.9997.
    if (p.trigger == Trigger::struck) envelope = (2.f - 0.5f * p.morph) * (0.3f + 0.7f * accent);
    const bool never_stops = p.trigger == Trigger::unconnected;
    ParameterRamp held(level, never_stops ? accent * p.morph : 0.f, size);

    const Amplifiers amplifiers;
    for (int i = 0; i < size; ++i) {
        noise_clock += clock;
        if (noise_clock >= 1.f) {
            noise_clock -= 1.f;
            // Two separate statements fix which draw goes to which sound; the noise then holds
            // until the clock wraps again.
            const float first = random.next_float(), second = random.next_float();
            noise = f4(first, second, 0.5f, 0.5f) - 0.5f;
        }
        const f4 metal = colour.process(f4(squares.next(), rings.next(), 0.f, 0.f)).band;
        const f4 source = metal + noisiness * (noise - metal);

        envelope *= envelope > 0.5f ? start_kept : end_kept;
        const float gain = held.next() + (never_stops ? 0.f : envelope);
        const f4 sound = without_lows.process(amplifiers.process(source, gain)).high;
        out[i] = sound.first();
        aux[i] = lane(sound, 1);
    }
}
}
