/*
 * Plays each sound of a table through an oscillator player and pipes the plots to gnuplot as text.
 * A row of the picture belongs to one sound, with the waveform on the left and the spectrum on the
 * right. The same recording serves both: its first samples are drawn as they are, then all of it
 * is windowed, transformed and shown in decibels. The order of the writes matters, because gnuplot
 * fills the cells of the layout as the plots come.
 */
#include "../support/oscillator_player.h"

#include <cstdio>

// Draws three cycles and the spectrum of a sound of each type, with gnuplot. What lies between the harmonics
// is what the type adds of its own.

namespace
{
constexpr float pitch = 72.f;
// 32768, a power of two, as the transform halves its input down to single values.
constexpr int samples = 1 << 15;

const Sound sounds[] = {
    {"classic: sawtooth", ot_classic},
    {"classic: pulse and sub-oscillator in sync", ot_classic, {{0, -0.7f}, {1, 0.3f}, {3, 0.4f}, {4, 7.f}}},
    {"sine: 5th shape with feedback", ot_sine, {{0, 4}, {1, 0.3f}}},
    {"wavetable: sawtooth", ot_wavetable, {{0, 0.5f}}},
    {"wavetable: sine, formant, skew", ot_wavetable, {{3, 9.f}, {4, 0.6f}}},
    {"sample and hold", ot_sample_hold},
    {"FM3", ot_fm3, {{0, 0.4f}, {2, 0.3f}}},
    {"FM2", ot_fm2, {{0, 0.4f}, {2, 0.3f}}},
    {"window: sine in a triangle, formant", ot_window, {{1, 19.f}}},
    {"modern: sawtooth", ot_modern},
    {"string", ot_string},
    {"twist: waveforms", ot_twist, {{0, 0}}},
    {"twist: waveshaper", ot_twist, {{0, 1}}},
    {"twist: two-operator FM", ot_twist, {{0, 2}}},
    {"twist: formants", ot_twist, {{0, 3}}},
    {"twist: partials", ot_twist, {{0, 4}}},
    {"twist: wavetable", ot_twist, {{0, 5}}},
    {"twist: chord", ot_twist, {{0, 6}}},
    {"twist: speech", ot_twist, {{0, 7}}},
    {"twist: granular cloud", ot_twist, {{0, 8}}},
    {"twist: filtered noise", ot_twist, {{0, 9}}},
    {"twist: particles", ot_twist, {{0, 10}}},
    {"twist: string", ot_twist, {{0, 11}}},
    {"twist: modal resonator", ot_twist, {{0, 12}}},
    {"twist: kick", ot_twist, {{0, 13}}},
    {"twist: snare", ot_twist, {{0, 14}}},
    {"twist: hi-hat", ot_twist, {{0, 15}}},
    {"alias: sine", ot_alias, {{0, 0}}},
    {"alias: ramp up and down", ot_alias, {{0, 1}}},
    {"alias: ramp, wrapped and masked", ot_alias, {{0, 1}, {1, 0.2f}, {2, 0.1f}, {3, 1.f}}},
    {"alias: pulse", ot_alias, {{0, 2}, {3, 0.75f}}},
    {"alias: noise", ot_alias, {{0, 3}, {3, 0.f}}},
    {"alias: its own memory", ot_alias, {{0, 4}}},
    {"alias: memory of the oscillator", ot_alias, {{0, 5}}},
    {"alias: memory of the scene", ot_alias, {{0, 6}}},
    {"alias: memory of the project", ot_alias, {{0, 7}}},
    {"alias: memory of the sequences", ot_alias, {{0, 8}}},
    {"alias: audio input", ot_alias, {{0, 9}}},
    {"alias: TX 2", ot_alias, {{0, 10}}},
    {"alias: TX 3", ot_alias, {{0, 11}}},
    {"alias: TX 4", ot_alias, {{0, 12}}},
    {"alias: TX 5", ot_alias, {{0, 13}}},
    {"alias: TX 6", ot_alias, {{0, 14}}},
    {"alias: TX 7", ot_alias, {{0, 15}}},
    {"alias: TX 8", ot_alias, {{0, 16}}},
    {"alias: additive", ot_alias, {{0, 17}}},
    {"alias: additive, 3 bits", ot_alias, {{0, 17}, {4, 3.f}}},
};

// Replaces x by its discrete Fourier transform, by way of the transforms of its even and its odd
// entries. The length must be a power of two: an odd length above 1 would lose its last entry, and
// an empty x would never reach the end of the recursion.
void transform(std::vector<std::complex<double>>& x)
{
    const size_t n = x.size();
    if (n == 1) return;
    std::vector<std::complex<double>> even(n / 2), odd(n / 2);
    for (size_t i = 0; i < n / 2; ++i) even[i] = x[2 * i], odd[i] = x[2 * i + 1];
    transform(even);
    transform(odd);
    // The factor for bin i + n / 2 is the negative of that for bin i, so one product serves two
    // bins. With n = 2 the factor is 1, and {a, b} becomes {a + b, a - b}.
    for (size_t i = 0; i < n / 2; ++i) {
        const auto turned = std::polar(1., -2. * M_PI * double(i) / double(n)) * odd[i];
        x[i] = even[i] + turned;
        x[i + n / 2] = even[i] - turned;
    }
}

// Sends two plots with their data inline. A line with "e" ends the data of a plot, and the first
// of them opens the text that sets up the second plot.
void draw(std::FILE* gnuplot, const Sound& sound)
{
    OscillatorPlayer player(sound);
    OvrinPatch& patch = player.context.get_patch();
    patch.copy_scene_values(patch.scene_values(0), 0);
    // The input is a sine of 0.1 radians a sample, about 63 samples a cycle, so that sounds made
    // from audio input have something to work on.
    for (float* channel : player.context.audio_in)
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) channel[i] = std::sin(0.1f * float(i));
    player.start(pitch);
    // The first 300 blocks let the sound settle. Their output is dropped, so the recording starts
    // at index 0 with what follows.
    player.play(pitch, 300);
    player.left.clear();
    player.play(pitch, samples / BLOCK_SIZE_OVERSAMPLED);

    // gnuplot keeps its settings from plot to plot, so the ranges left by the spectrum of the
    // sound before must be set anew.
    std::fprintf(gnuplot, "set title '%s'\nset xrange [*:*]\nset yrange [-1.5:1.5]\nplot '-' with lines\n",
                 sound.name);
    // Three periods, each of rate / frequency samples.
    for (int i = 0; i < 3. * OscillatorPlayer::rate / frequency_of(pitch); ++i)
        std::fprintf(gnuplot, "%d %g\n", i, player.left[i]);

    std::vector<std::complex<double>> spectrum(samples);
    // The window falls to about 0.0002 at the ends, which keeps a cycle cut off there from
    // smearing over the spectrum. Its mean is 1, and a sine of amplitude 1 adds up to samples / 2
    // in its bin, so the factor 2 / samples brings it to 1, which is 0 dB.
    for (int i = 0; i < samples; ++i) {
        const double turn = 2. * M_PI * i / samples;
        const double window = 1. - 1.3610871 * std::cos(turn) + 0.3938118 * std::cos(2. * turn) -
                              0.0325575 * std::cos(3. * turn);
        spectrum[i] = window * player.left[i] * 2. / samples;
    }
    transform(spectrum);
    std::fprintf(gnuplot,
                 "e\nset title 'dB at kHz'\nset xrange [0:48]\nset yrange [-130:5]\nplot '-' with lines\n");
    // The input is real, so the upper half of the bins would only mirror the lower. Bin i lies at
    // i * rate / samples Hz, divided by 1000 for the axis in kHz.
    for (int i = 0; i < samples / 2; ++i)
        std::fprintf(gnuplot, "%g %g\n", i * OscillatorPlayer::rate / samples / 1000.,
                     decibels(std::abs(spectrum[i])));
    std::fprintf(gnuplot, "e\n");
}
}

int main(int count, char** arguments)
{
    std::FILE* const gnuplot = count == 2 ? ::popen("gnuplot", "w") : nullptr;
    if (!gnuplot) return std::fprintf(stderr, "usage: draw_oscillators FILE.png (needs gnuplot)\n"), 1;
    // Each sound has a row 240 pixels high, so the picture grows with the table: 47 sounds make
    // 11280 pixels.
    std::fprintf(gnuplot, "set terminal png size 1500,%d\nset output '%s'\nset grid\nunset key\n",
                 240 * int(std::size(sounds)), arguments[1]);
    std::fprintf(gnuplot, "set multiplot layout %d,2\n", int(std::size(sounds)));
    for (const Sound& sound : sounds) draw(gnuplot, sound);
    std::fprintf(gnuplot, "unset multiplot\n");
    return ::pclose(gnuplot);
}
