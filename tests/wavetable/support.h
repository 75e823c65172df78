#pragma once

#include "common/wavetable/wavetable.h"

#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

template <class Sample> std::span<const std::byte> bytes_of(const std::vector<Sample>& samples)
{
    return std::as_bytes(std::span(samples));
}

// Tables of a function of their number and of the place in the cycle, 0 to 1.
inline std::vector<float> make_tables(int size, int count,
                                      const std::function<float(int table, double x)>& wave)
{
    std::vector<float> samples;
    for (int table = 0; table < count; ++table)
        for (int i = 0; i < size; ++i) samples.push_back(wave(table, double(i) / size));
    return samples;
}

// Amplitude of a harmonic in one cycle; its phase lies `shift` samples late.
template <class Sample> double harmonic(const Sample* cycle, int size, int number, double shift = 0.)
{
    double sine = 0., cosine = 0.;
    for (int i = 0; i < size; ++i) {
        const double angle = 2. * std::numbers::pi * number * (i - shift) / size;
        sine += cycle[i] * std::sin(angle) * 2. / size;
        cosine += cycle[i] * std::cos(angle) * 2. / size;
    }
    return std::abs(cosine) < 0.02 * std::abs(sine) ? sine : std::hypot(sine, cosine);
}
