/*
 * Times single voices of the FM and string oscillators, in a sounding note and at its start,
 * beside plain sines from the library. The macros bind a sound and its playing values to voice,
 * which builds a player, lets it settle and times stereo blocks. note_start restarts one player
 * again and again instead. The sine loops make as many samples per iteration as a block, so their
 * item rates can be set against those of voice.
 */
#include "../tests/support/oscillator_player.h"
#include "platform/threads.h"

#include <benchmark/benchmark.h>

// One voice each; nanoseconds for a sample at twice the rate are the time shown / 64.

namespace
{
// Shared by the runs of voice; each refills it with the same values, so their order doesn't
// matter.
alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];

void voice(benchmark::State& state, Sound sound, float pitch = 60.f, float fm_depth = 0.f, float drift = 0.f)
{
    const FlushDenormals as_on_the_audio_thread;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) source[i] = std::sin(0.1f * float(i));
    OscillatorPlayer player(sound);
    player.start(pitch);
    player.oscillator->set_fm_source(source);
    // Only the pitch is passed while settling; drift, stereo and modulation are given from the
    // timed loop on.
    for (int i = 0; i < 300; ++i) player.oscillator->render_block(pitch); // everything has come to rest
    for (auto _ : state) {
        player.oscillator->render_block(pitch, drift, true, fm_depth > 0.f, fm_depth);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}

// Variadic because braces don't protect commas from the preprocessor: a Sound with settings
// arrives as several macro arguments and is joined again here.
#define VOICE(name, ...) BENCHMARK_CAPTURE(voice, name, __VA_ARGS__)
VOICE(fm2, Sound{"", ot_fm2, {{0, 0.4f}, {2, 0.3f}}});
VOICE(fm2_with_feedback, Sound{"", ot_fm2, {{0, 0.4f}, {2, 0.3f}, {6, 0.5f}}});
VOICE(fm3, Sound{"", ot_fm3, {{0, 0.4f}, {2, 0.3f}, {4, 0.2f}}});
VOICE(fm3_with_feedback, Sound{"", ot_fm3, {{0, 0.4f}, {2, 0.3f}, {4, 0.2f}, {6, 0.5f}}});
VOICE(fm3_modulated, Sound{"", ot_fm3, {{0, 0.4f}, {2, 0.3f}, {4, 0.2f}}}, 60.f, 0.3f);
VOICE(string, Sound{"", ot_string});
// The values after the sound are pitch, depth and drift by position, so the first two must be
// spelled out to reach drift.
VOICE(string_drifting, Sound{"", ot_string}, 60.f, 0.f, 0.5f);
VOICE(string_modulated, Sound{"", ot_string}, 60.f, 0.3f);
VOICE(string_stiff, Sound{"", ot_string, {{6, 0.4f}}});
VOICE(string_high, Sound{"", ot_string}, 115.f);
VOICE(string_in_noise, Sound{"", ot_string, {{0, 7}}});
VOICE(string_in_pink_noise, Sound{"", ot_string, {{0, 8}}});

// The audio thread does this for each voice of a chord within one block.
void note_start(benchmark::State& state, Sound sound)
{
    // Declared before the player, so it also covers the player's construction.
    const FlushDenormals as_on_the_audio_thread;
    OscillatorPlayer player(sound);
    const float pitch = float(state.range(0));
    for (auto _ : state) {
        player.start(pitch);
        player.oscillator->render_block(pitch);
    }
}
BENCHMARK_CAPTURE(note_start, fm3, Sound{"", ot_fm3})->Arg(60);
// The argument is the pitch. Steps of 24 semitones raise the frequency fourfold each time.
BENCHMARK_CAPTURE(note_start, string, Sound{"", ot_string})->Arg(12)->Arg(36)->Arg(60)->Arg(84);

// The yardsticks: a sine from the library, and one that modulates another with feedback.
void std_sin(benchmark::State& state)
{
    float phase = 0.f, out[BLOCK_SIZE_OVERSAMPLED];
    benchmark::DoNotOptimize(&phase);
    benchmark::DoNotOptimize(&out);
    for (auto _ : state) {
        for (float& x : out) {
            x = std::sin(phase);
            phase += 0.02f;
            if (phase > 3.1415927f) phase -= 6.2831853f;
        }
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}
BENCHMARK(std_sin);

void std_sin_fm_with_feedback(benchmark::State& state)
{
    float phase = 0.f, last = 0.f, out[BLOCK_SIZE_OVERSAMPLED];
    benchmark::DoNotOptimize(&phase);
    benchmark::DoNotOptimize(&out);
    for (auto _ : state) {
        for (float& x : out) {
            // Each sample needs the one before, so the loop can't compute several at once. From
            // rest the first three are 0, about 0.06 and about 0.149, the last being sin(0.04 + 2
            // sin(0.04) + 0.5 * 0.06).
            x = last = std::sin(phase + 2.f * std::sin(phase) + 0.5f * last);
            phase += 0.02f;
            if (phase > 3.1415927f) phase -= 6.2831853f;
        }
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}
BENCHMARK(std_sin_fm_with_feedback);
}
