/*
 * Generates the signals for both strings block by block: noise from one random number sequence,
 * waves from a phase for each string. start() seeds the noise and tunes the filter that colours
 * it; the steps must be set before waves are rendered or skipped. Phases carry on from block to
 * block and stand still during noise.
 */
#include "common/oscillators/string_exciter.h"

#include "common/dsp/approximations.h"
#include "common/dsp/phase.h"
#include "common/dsp/rate_tables.h"

namespace
{
constexpr float wave_level = 0.707f, pink_level = 1.7f;

// From 0 up to 1, for phases from -1/2 to 1/2.
f4 from_start_of_cycle(f4 cycles)
{
    // The comparison gives a mask that lets 1 through for negative phases: -0.25 becomes 0.75,
    // while 0.25 stays.
    return cycles + ((cycles < 0.f) & 1.f);
}
}

void StringExciter::start(std::uint64_t seed, double samplerate)
{
    noise = seed;
    colour.coeff_lowpass_corrected(omega_of_hertz(1760., 1. / samplerate), 0.9);
    Block settling;
    // This block is dropped: it runs the filter in, so that pink noise doesn't begin with its
    // onset. Seed and coefficients have to be there before.
    render(pink_noise, settling);
}

void StringExciter::set_phase(int string, double cycles)
{
    phase[string] = to_phase(cycles);
}
void StringExciter::set_step(int string, double cycles_per_sample)
{
    step[string] = to_phase(cycles_per_sample);
}

void StringExciter::skip(int samples)
{
    // The product wraps at 2^32 like the phase, so a negative count, as strike() may pass, winds
    // back correctly.
    for (int string : {0, 1}) phase[string] += samples * step[string];
}

// One number makes the noise of both strings: from its upper half and from the bits below.
void StringExciter::render_noise(Block& out)
{
    constexpr float scale = 1.f / 2147483648.f;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        noise = noise * 6364136223846793005u + 1442695040888963407u;
        out[0][i] = float(std::int32_t(noise >> 32)) * scale;
        // Bits 8 to 39; the lowest eight are left out, as they repeat soonest in such a generator.
        out[1][i] = float(std::int32_t(noise >> 8)) * scale;
    }
}

template <class Wave> void StringExciter::render_wave(Block& out, Wave wave)
{
    for (int string : {0, 1}) {
        i4 phases = four_phases(phase[string], step[string]);
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            (wave(to_cycles(phases)) * wave_level).store_unaligned(out[string] + i);
            phases = phases + i4(4 * step[string]);
        }
        // The loop advanced a copy four samples at a time; this moves the stored phase by the same
        // amount.
        phase[string] += BLOCK_SIZE_OVERSAMPLED * step[string];
    }
}

void StringExciter::render(Signal signal, Block& out)
{
    switch (signal) {
    case white_noise:
        return render_noise(out);
    case pink_noise:
        render_noise(out);
        colour.process(out[0], out[1], BLOCK_SIZE_OVERSAMPLED);
        for (auto& string : out)
            for (float& x : string) x *= pink_level;
        return;
    case sine:
        return render_wave(out, [](f4 x) { return fast_sin_2pi(x); });
    case triangle:
        return render_wave(out, [](f4 x) { return 4.f * abs(x) - 1.f; });
    case ramp:
        return render_wave(out, [](f4 x) { return 2.f * from_start_of_cycle(x) - 1.f; });
    case square:
        return render_wave(out, [](f4 x) { return select(x < 0.f, 1.f, -1.f); });
    case sweep: // from endlessly high down to the string's pitch
        // The pitch falls with the square of the phase: four times the string's at half a cycle,
        // equal to it at the end. The lower limit keeps the division finite at the start.
        return render_wave(out, [](f4 x) { return fast_sin_2pi(1.f / max(from_start_of_cycle(x), 1e-5f)); });
    case n_signals:
        break;
    }
}
