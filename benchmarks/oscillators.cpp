#include "../tests/support/oscillator_player.h"
#include "platform/threads.h"

#include <benchmark/benchmark.h>

// What each type costs with one voice and with sixteen: a block of 64 samples at twice the rate, with its
// default settings. items_per_second counts samples.

namespace
{
struct Sound
{
    int type;
    float pitch = 60.f;
    bool stereo = false, fm = false;
};

void play(benchmark::State& state, Sound sound)
{
    const FlushDenormals as_on_the_audio_thread;
    OscillatorPlayer player(sound.type);
    if (player.slot.p[6].control_type == ct_unison_voices ||
        player.slot.p[6].control_type == ct_unison_voices_wavetable)
        player.set_int(6, int(state.range(0)));
    player.start(sound.pitch);
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) source[i] = std::sin(0.1f * float(i));
    player.oscillator->set_fm_source(source);
    for (auto _ : state) {
        player.oscillator->render_block(sound.pitch, 0.1f, sound.stereo, sound.fm, 0.4f);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}

#define PLAY(name, ...) BENCHMARK_CAPTURE(play, name, Sound{__VA_ARGS__})->Arg(1)->Arg(16)
PLAY(classic, ot_classic);
PLAY(classic_stereo, ot_classic, 60.f, true);
PLAY(classic_fm, ot_classic, 60.f, false, true);
PLAY(classic_c7, ot_classic, 96.f);
PLAY(wavetable, ot_wavetable);
PLAY(wavetable_stereo, ot_wavetable, 60.f, true);
PLAY(wavetable_fm, ot_wavetable, 60.f, false, true);
PLAY(window, ot_window);
PLAY(window_stereo, ot_window, 60.f, true);
PLAY(window_fm, ot_window, 60.f, false, true);
PLAY(sample_and_hold, ot_sample_hold);
PLAY(audio_input, ot_audio_input);
PLAY(sine, ot_sine);
PLAY(modern, ot_modern);

// The audio thread does this for each note of a chord within one block.
void start(benchmark::State& state, int type)
{
    const FlushDenormals as_on_the_audio_thread;
    OscillatorPlayer player(type);
    player.set_int(6, int(state.range(0)));
    for (auto _ : state) {
        player.start(60.f);
        player.oscillator->render_block(60.f);
    }
}
#define START(name, type) BENCHMARK_CAPTURE(start, name, type)->Arg(1)->Arg(16)
START(classic, ot_classic);
START(wavetable, ot_wavetable);
START(window, ot_window);

// The yardstick: as many sines from the library, in single precision.
void std_sin(benchmark::State& state)
{
    float phase[16] = {}, out[BLOCK_SIZE_OVERSAMPLED];
    benchmark::DoNotOptimize(&phase);
    benchmark::DoNotOptimize(&out);
    for (auto _ : state) {
        for (float& x : out) {
            x = 0.f;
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
BENCHMARK(std_sin)->Arg(1)->Arg(16);
}
