#include "sounds.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>

// The starter set: every wavetable is a family of its own, and its tables lead from the plain to the
// striking.

namespace
{
constexpr double pi = std::numbers::pi;

double blend(double from, double to, double share)
{
    return from + (to - from) * share;
}

// A value between the entries of a table, for a position from 0 to 1.
double along(std::span<const double> values, double position)
{
    const double place = position * double(values.size() - 1);
    const std::size_t below = std::min(std::size_t(place), values.size() - 2);
    return blend(values[below], values[below + 1], place - double(below));
}

// ---- Basic

double sawtooth(int harmonic)
{
    return 1. / harmonic;
}

Wave classic_shapes(double position)
{
    return from_harmonics([=](int k) {
        const bool odd = k % 2;
        const double sine = k == 1, triangle = odd ? (k % 4 == 1 ? 1. : -1.) / (k * k) : 0.;
        const double shapes[] = {sine, triangle, 0.8 * sawtooth(k), odd ? 1. / k : 0.};
        return along(shapes, position);
    });
}

Wave pulse_width(double position)
{
    const double width = 0.5 * std::pow(0.06, position);
    return from_shape([=](double x) { return x < width ? 1. : -1.; });
}

// A sawtooth through a resonant low-pass that opens.
Wave resonant_sweep(double position)
{
    const double cutoff = 1.5 * std::exp2(7. * position);
    return from_harmonics([=](int k) {
        const double ratio = k / cutoff, resonance = std::hypot(1. - ratio * ratio, ratio / 6.);
        return sawtooth(k) / (resonance * std::hypot(1., ratio));
    });
}

// ---- Digital

// The slave starts over with every cycle of the master.
Wave hard_sync(double position)
{
    const double ratio = std::exp2(2.6 * position);
    return from_shape([=](double x) { return 1. - 2. * std::fmod(x * ratio, 1.); });
}

Wave frequency_modulation(double position)
{
    const double depth = 6. * position * position;
    return from_shape([=](double x) {
        const double turn = 2. * pi * x;
        return std::sin(turn + depth * std::sin(2. * turn + 0.6 * position * std::sin(turn)));
    });
}

// A sine that starts over with every cycle and dies away within it, so it rings without a filter.
Wave phase_resonance(double position)
{
    const double ratio = 1. + 11. * position;
    return from_shape([=](double x) { return (1. - x) * std::sin(2. * pi * ratio * x); });
}

// ---- Keys

// Eight drawbars, from a soft flute over a jazz setting to everything pulled.
Wave drawbars(double position)
{
    static constexpr int pitches[] = {1, 2, 3, 4, 5, 6, 8, 10};
    static constexpr double settings[][5] = {{8, 8, 8, 7, 8}, {0, 4, 6, 6, 8}, {0, 0, 8, 6, 7},
                                             {0, 2, 2, 8, 8}, {0, 0, 0, 4, 6}, {0, 0, 1, 5, 6},
                                             {0, 0, 0, 6, 8}, {0, 0, 0, 0, 4}};
    return from_harmonics([=](int k) {
        for (int bar = 0; bar < 8; ++bar)
            if (pitches[bar] == k) return along(settings[bar], position) / 8.;
        return 0.;
    });
}

// A struck tine: round when played softly, with a bark and a bell when hit.
Wave electric_piano(double position)
{
    return from_shape([=](double x) {
        const double turn = 2. * pi * x, bell = 0.25 * position * std::sin(14. * turn);
        return std::sin(turn + 2.2 * position * std::sin(turn)) +
               0.3 * std::sin(2. * turn + bell) * (1. - position) + 0.2 * bell;
    });
}

// ---- Metal

// The partials of a bell, two octaves up; the tables go back from the stroke to what still hums at the end.
Wave bell(double position)
{
    static constexpr struct
    {
        int harmonic;
        double level;
    } partials[] = {{2, 0.7},   {4, 1.},    {5, 0.8},  {6, 0.5},   {8, 0.9},  {11, 0.5}, {13, 0.4},
                    {17, 0.45}, {22, 0.35}, {29, 0.3}, {37, 0.25}, {47, 0.2}, {59, 0.15}};
    return from_harmonics([=](int k) {
        for (const auto& partial : partials)
            if (partial.harmonic == k) return partial.level * std::exp(-0.22 * (k - 2) * (1. - position));
        return 0.;
    });
}

// ---- Strings

// A bowed string on a wooden body; the bow goes from the fingerboard to the bridge.
Wave bowed_string(double position)
{
    static constexpr double body[][3] = {
        {2.2, 0.5, 5.}, {4.3, 0.8, 6.}, {9., 3., 4.}, {16., 6., 5.}}; // harmonic, width, dB
    const double place = blend(0.31, 0.03, position);
    return from_harmonics([=](int k) {
        double decibels = -0.03 * k * (1. - position);
        for (const auto& [centre, width, gain] : body)
            decibels += gain * std::exp(-std::pow((k - centre) / width, 2.));
        return sawtooth(k) * (0.15 + std::abs(std::sin(pi * k * place))) * std::pow(10., decibels / 20.);
    });
}

// ---- Voices

struct Formant
{
    double hertz, width, decibels;
};

// What a formant lets through, for a voice that sings at 110 Hz.
double formant_gain(const Formant& formant, int harmonic)
{
    const double distance = (harmonic * 110. - formant.hertz) / formant.width;
    return std::pow(10., formant.decibels / 20.) / (1. + distance * distance);
}

// u, o, a, e, i
Wave vowels(double position)
{
    static constexpr double hertz[][5] = {{350, 400, 650, 400, 290},
                                          {600, 800, 1080, 1700, 1870},
                                          {2700, 2600, 2650, 2600, 2800},
                                          {2900, 2800, 2900, 3200, 3250}};
    static constexpr double decibels[][5] = {
        {0, 0, 0, 0, 0}, {-12, -8, -5, -12, -14}, {-18, -14, -9, -11, -16}, {-20, -16, -11, -14, -19}};
    static constexpr double widths[] = {70., 90., 130., 150.};
    return from_harmonics([=](int k) {
        double gain = 0.02;
        for (int n = 0; n < 4; ++n)
            gain += formant_gain({along(hertz[n], position), widths[n], along(decibels[n], position)}, k);
        return gain / std::sqrt(k);
    });
}

// One drone and above it a whistle that climbs the harmonics, a table for each.
Wave overtone_singing(double position)
{
    const double whistle = blend(4., 16., position) * 110.;
    return from_harmonics([=](int k) {
        return (formant_gain({220., 160., -4.}, k) + formant_gain({whistle, 40., 0.}, k)) / std::pow(k, 0.3) +
               0.004 / k;
    });
}

// Air around a pitch. Every table is another gust: best with a wandering position.
Wave breath(double position)
{
    std::uint32_t state = std::uint32_t(position * 1000.) * 2654435761u + 1u;
    const auto random = [&] {
        return double((state = state * 1664525u + 1013904223u) >> 8) / double(1 << 24);
    };
    std::array<double, 768> level;
    for (double& value : level) value = (random() + random() + random() - 1.5) * 1.6;
    return from_harmonics(
        [&](int k) { return k == 1 ? 0.5 : level[k] / std::pow(k, 0.7) * (k < 12 ? k / 12. : 1.); });
}
}

const std::vector<FactoryWavetable>& factory_wavetables()
{
    static const std::vector<FactoryWavetable> wavetables = {
        {"Basic", "Classic Shapes", 25, classic_shapes},
        {"Basic", "Pulse Width", 48, pulse_width},
        {"Basic", "Resonant Sweep", 48, resonant_sweep},
        {"Digital", "Frequency Modulation", 32, frequency_modulation},
        {"Digital", "Hard Sync", 64, hard_sync},
        {"Digital", "Phase Resonance", 64, phase_resonance},
        {"Keys", "Drawbars", 17, drawbars},
        {"Keys", "Electric Piano", 16, electric_piano},
        {"Metal", "Bell", 16, bell},
        {"Strings", "Bowed String", 24, bowed_string},
        {"Voices", "Breath", 16, breath},
        {"Voices", "Overtone Singing", 13, overtone_singing},
        {"Voices", "Vowels", 33, vowels},
    };
    return wavetables;
}
