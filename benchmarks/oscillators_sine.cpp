/*
 * Measures the sine and modern oscillators as their unison grows from 1 to 4 to 16 voices, with
 * library sines in the same numbers for comparison. Each macro line packs its values into a
 * struct, which the benchmark writes into the player's parameters by index before it starts the
 * note. Only the rendering of blocks is timed.
 */
#include "../tests/support/oscillator_player.h"

#include <benchmark/benchmark.h>

// Nanoseconds for each sample at twice the rate are the time shown / 64.

namespace
{
// SINE fills this by position, so the order of the fields is part of every line that uses it.
struct Set
{
    int shape;
    float feedback;
    int behavior;
    bool fm, stereo;
};

void sine(benchmark::State& state, Set set)
{
    OscillatorPlayer player(ot_sine);
    player.set_int(0, set.shape);
    player.set(1, set.feedback);
    player.set_int(2, set.behavior);
    // Both oscillators take the number of voices at index 6, here from the benchmark's argument.
    player.set_int(6, int(state.range(0)));
    // Comes after the parameters, so that the note begins with them, the voice count included.
    player.start(60.f);
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) source[i] = std::sin(0.1f * float(i));
    player.oscillator->set_fm_source(source);
    for (auto _ : state) {
        player.oscillator->render_block(60.f, 0.1f, set.stereo, set.fm, 0.4f);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}

// One line gives three runs, such as sine/plain/1, sine/plain/4 and sine/plain/16.
#define SINE(name, ...) BENCHMARK_CAPTURE(sine, name, Set{__VA_ARGS__})->Arg(1)->Arg(4)->Arg(16)
SINE(plain, 0, 0.f, 1, false, false);
SINE(stereo, 0, 0.f, 1, false, true);
SINE(fm, 0, 0.f, 1, true, false);
SINE(shape_19, 19, 0.f, 1, false, false);
SINE(feedback, 0, 0.4f, 1, false, false);
SINE(feedback_of_shape_19, 19, 0.4f, 1, false, false);
// Differs from plain only in the third value, 0 instead of 1, which goes to parameter 2.
SINE(old_behavior, 0, 0.f, 0, false, false);

struct ModernSet
{
    float saw, pulse, third;
    int mode_word;
    float sync;
};

void modern(benchmark::State& state, ModernSet set)
{
    OscillatorPlayer player(ot_modern);
    player.set(0, set.saw);
    player.set(1, set.pulse);
    player.set(2, set.third);
    // Written straight into the slot, beside the value that set has just given the same parameter.
    player.slot.p[2].deform_type = set.mode_word;
    player.set(4, set.sync);
    player.set_int(6, int(state.range(0)));
    player.start(60.f);
    for (auto _ : state) {
        player.oscillator->render_block(60.f, 0.1f, true);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}

#define MODERN(name, ...) BENCHMARK_CAPTURE(modern, name, ModernSet{__VA_ARGS__})->Arg(1)->Arg(4)->Arg(16)
MODERN(saw, 0.5f, 0.f, 0.f, 0, 0.f);
MODERN(saw_pulse_and_triangle, 0.5f, 0.5f, 0.5f, 0, 0.f);
MODERN(saw_in_sync, 0.5f, 0.f, 0.f, 0, 7.f);
MODERN(saw_and_sub_sine, 0.5f, 0.f, 0.5f, 1024 + 2, 0.f);

// The yardstick: as many sines from the library, in single precision.
void std_sin(benchmark::State& state)
{
    float phase[16] = {}, out[BLOCK_SIZE_OVERSAMPLED];
    benchmark::DoNotOptimize(&phase);
    benchmark::DoNotOptimize(&out);
    for (auto _ : state) {
        for (float& x : out) {
            x = 0.f;
            // The argument may not exceed 16, the number of phases. Summing into x makes every
            // sine count towards the output.
            for (int i = 0; i < state.range(0); ++i) {
                x += std::sin(phase[i]);
                phase[i] += 0.02f;
                if (phase[i] > 3.1415927f) phase[i] -= 6.2831853f;
            }
        }
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}
BENCHMARK(std_sin)->Arg(1)->Arg(4)->Arg(16);
}
