/*
 * Makes single cycles of sound and stores them as a wavetable file. A cycle is either added up
 * from sines or sampled from a drawn shape on a finer grid and filtered down, so that neither way
 * folds high harmonics back into the audible ones. Levels are free until even_out scales a wave;
 * this belongs before writing, which doesn't limit samples.
 */
#include "wave.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <numbers>
#include <numeric>
#include <stdexcept>

namespace
{
constexpr double pi = std::numbers::pi;

void remove_offset(Wave& wave)
{
    const double mean = std::accumulate(wave.begin(), wave.end(), 0.) / double(wave.size());
    for (double& sample : wave) sample -= mean;
}
}

Wave from_harmonics(const std::function<double(int harmonic)>& amplitude)
{
    // Made once. Harmonic k reads every k-th entry and wraps around, which is exact because each
    // harmonic fits the cycle a whole number of times.
    static const Wave sine = [] {
        Wave table(wave_size);
        for (int i = 0; i < wave_size; ++i) table[i] = std::sin(2. * pi * i / wave_size);
        return table;
    }();
    constexpr int fading = 512, highest = 768;

    Wave wave(wave_size);
    for (int harmonic = 1; harmonic < highest; ++harmonic) {
        double weight = amplitude(harmonic);
        // Half a cosine from 1 at harmonic 512 to 0 at 768; harmonic 640 keeps half its weight.
        if (harmonic > fading) weight *= 0.5 + 0.5 * std::cos(pi * (harmonic - fading) / (highest - fading));
        if (weight == 0.) continue;
        for (int i = 0; i < wave_size; ++i) wave[i] += weight * sine[harmonic * i % wave_size];
    }
    return wave;
}

Wave from_shape(const std::function<double(double x)>& shape)
{
    // In steps of the fine grid: 384 to each side, or 24 samples of the result.
    constexpr int finer = 16, reach = 24 * finer, fine_size = wave_size * finer;
    static const Wave filter = [] { // a windowed sinc that ends at two thirds of the band
        Wave taps(2 * reach + 1);
        for (int t = -reach; t <= reach; ++t) {
            const double x = 2. / 3. * pi * t / finer;
            taps[t + reach] = (t ? std::sin(x) / x : 1.) * (0.5 + 0.5 * std::cos(pi * t / reach));
        }
        // With a sum of 1 the filter leaves the level of slow changes as it is.
        const double sum = std::accumulate(taps.begin(), taps.end(), 0.);
        for (double& tap : taps) tap /= sum;
        return taps;
    }();

    Wave fine(fine_size), wave(wave_size);
    // Taken at the middle of each fine step, so the shape is never asked for exactly 0 or 1.
    for (int i = 0; i < fine_size; ++i) fine[i] = shape((i + 0.5) / fine_size);
    // The cycle repeats, so the filter reads across its ends. Adding fine_size keeps the index
    // from going negative: sample 0 starts at 32384.
    for (int i = 0; i < wave_size; ++i)
        for (int t = -reach; t <= reach; ++t)
            wave[i] += filter[t + reach] * fine[(i * finer + t + fine_size) % fine_size];
    remove_offset(wave);
    return wave;
}

void even_out(Wave& wave)
{
    constexpr double loudness = 0.5; // root of the mean square
    double power = 0., peak = 0.;
    for (double sample : wave) {
        power += sample * sample / double(wave.size());
        peak = std::max(peak, std::abs(sample));
    }
    // The peak has the last word: a spiky wave with a mean of 0.1 and a peak of 1 stays as it is.
    // The wave must not be silent, as both divisors would be 0.
    const double gain = std::min(loudness / std::sqrt(power), 1. / peak);
    for (double& sample : wave) sample *= gain;
}

void write_wavetable(const std::filesystem::path& path, const std::vector<Wave>& tables)
{
    std::filesystem::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    const auto write = [&](auto number) { // little-endian
        for (std::size_t byte = 0; byte < sizeof number; ++byte) file.put(char(number >> 8 * byte));
    };
    constexpr std::uint16_t int16_samples = 4;
    file.write("mowt", 4);
    // The header takes its length from the first table, so all must be equally long. An empty list
    // throws here.
    write(std::uint32_t(tables.at(0).size()));
    write(std::uint16_t(tables.size()));
    write(int16_samples);
    for (const Wave& table : tables)
        for (double sample : table) write(std::uint16_t(std::int16_t(std::lround(sample * 16384.))));
    // Also reports a file that couldn't be opened, since the stream keeps its failed state.
    if (!file.flush()) throw std::runtime_error("can't write " + path.string());
}
