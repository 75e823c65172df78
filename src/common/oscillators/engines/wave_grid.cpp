#include "common/oscillators/engines/wave_grid.h"

#include "common/dsp/approximations.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace quenna
{
namespace
{
constexpr int length = WaveGrid::length, side = WaveGrid::side, harmonics = 64;

// ---- Tones: a family in each row, brighter to the right

enum Family
{
    triangle,
    square,
    sawtooth,
    reed, // from square to sawtooth
    octaves,
    organ,
    strings,
    resonance, // higher to the right
};

float tone(Family family, int harmonic, int column)
{
    const bool odd = harmonic % 2 == 1;
    const float n = float(harmonic);
    const float edge = std::exp2(0.8f * float(column)), over = n / edge;
    const float darkness = 1.f / (1.f + over * over * over * over);
    switch (family) {
    case triangle:
        return odd ? darkness / (n * n) * (harmonic % 4 == 1 ? 1.f : -1.f) : 0.f;
    case square:
        return odd ? darkness / n : 0.f;
    case sawtooth:
        return darkness / n;
    case reed:
        return (odd ? 1.f : float(column) / float(side - 1)) / n;
    case octaves:
        return std::has_single_bit(unsigned(harmonic)) ? darkness / std::sqrt(n) : 0.f;
    case organ:
        return harmonic == 1 || harmonic == 3 || harmonic % 2 == 0 ? darkness / std::sqrt(n) : 0.f;
    case strings:
        return darkness / n * (odd ? 1.f : harmonic % 4 == 0 ? 3.f : 2.f); // an octave and another above
    case resonance: {
        const float peak = std::exp2(0.65f * float(column)), distance = (n - peak) / (0.3f * peak);
        return 1.f / n + 1.5f / std::sqrt(peak) / (1.f + distance * distance);
    }
    }
    return 0.f;
}

// ---- Voices: a vowel in each column, sung higher from row to row

struct Vowel
{
    float formants[3]; // Hz
};
constexpr Vowel vowels[side] = {
    {{300, 870, 2240}},  // boot
    {{450, 800, 2830}},  // boat
    {{570, 840, 2410}},  // bought
    {{730, 1090, 2440}}, // father
    {{660, 1720, 2410}}, // bat
    {{530, 1840, 2480}}, // bet
    {{390, 1990, 2550}}, // bit
    {{270, 2290, 3010}}, // beat
};

float voice(const Vowel& vowel, int harmonic, int row)
{
    const float n = float(harmonic), frequency = n * 80.f * std::exp2(float(row) / 3.5f);
    float sum = 0.f, loudness = 1.f;
    for (const float formant : vowel.formants) {
        const float distance = (frequency - formant) / (50.f + 0.05f * formant);
        sum += loudness / (1.f + distance * distance);
        loudness *= 0.5f;
    }
    return (sum + 0.01f) / std::sqrt(n);
}

// ---- Bells: a sine bends another, more to the right; their ratio is 8 in the first row and 1 in the last

void bell(int row, int column, float* wave)
{
    const float ratio = float(side - row), index = 0.07f * float(column + 1);
    for (int i = 0; i < length; i += 4) {
        const f4 phase = (float(i) + f4(0.f, 1.f, 2.f, 3.f)) * (1.f / length);
        fast_sin_2pi(phase + index * fast_sin_2pi(ratio * phase)).store_unaligned(wave + i);
    }
}

// About equally loud, within full scale, then summed up. Neither the wave nor its sum has an offset.
void store(const float* wave, float* sums)
{
    float mean = 0.f, peak = 0.f, power = 0.f;
    for (int i = 0; i < length; ++i) mean += wave[i] / length;
    for (int i = 0; i < length; ++i) {
        const float x = wave[i] - mean;
        peak = std::max(peak, std::fabs(x));
        power += x * x / length;
    }
    const float gain = std::min(0.5f / std::sqrt(power), 1.f / peak) / length;
    float sum = 0.f, mean_sum = 0.f;
    for (int i = 0; i < length; ++i) {
        sums[i] = sum;
        mean_sum += sum / length;
        sum += gain * (wave[i] - mean);
    }
    for (int i = 0; i < length; ++i) sums[i] -= mean_sum;
    std::copy_n(sums, 4, sums + length);
}

// All harmonics begin upwards: waves that are mixed must not cancel each other.
template <class Amplitude> void add_up(Amplitude amplitude_of, float* wave)
{
    float amplitudes[harmonics + 1];
    for (int n = 1; n <= harmonics; ++n) amplitudes[n] = amplitude_of(n);
    for (int i = 0; i < length; i += 4) {
        f4 harmonic, turn, sum = f4::zero(), before = f4::zero();
        fast_sin_cos_2pi((float(i) + f4(0.f, 1.f, 2.f, 3.f)) * (1.f / length), harmonic, turn);
        for (int n = 1; n <= harmonics; ++n) {
            sum += amplitudes[n] * harmonic;
            const f4 next = 2.f * turn * harmonic - before;
            before = harmonic;
            harmonic = next;
        }
        sum.store_unaligned(wave + i);
    }
}

WaveGrid grid;

const WaveGrid& fill_grid()
{
    float wave[length];
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            float(*sums)[length + 4] = grid.sums + side * row + column;
            add_up([=](int n) { return tone(Family(row), n, column); }, wave);
            store(wave, sums[0]);
            add_up([=](int n) { return voice(vowels[column], n, row); }, wave);
            store(wave, sums[WaveGrid::per_bank]);
            bell(row, column, wave);
            store(wave, sums[2 * WaveGrid::per_bank]);
        }
    return grid;
}
}

const WaveGrid& wave_grid = fill_grid();
}
