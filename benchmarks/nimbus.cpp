#include "../tests/support/effect_player.h"

#include "common/dsp/macro/rate_converter.h"

#include <benchmark/benchmark.h>

// What the modes of the granular effect cost for each block of 32 samples at 48 kHz; 6.67 us are one percent
// of a core. conversion: the yardstick, to the rate of the processor and back without it.

namespace
{
void fill_with_noise(float* samples, int count, std::uint32_t& state)
{
    for (int i = 0; i < count; ++i)
        samples[i] = float(std::int32_t(state = state * 1664525u + 1013904223u)) * 1e-10f;
}

void play(benchmark::State& state, std::vector<Sound::Setting> settings)
{
    EffectPlayer player(fxt_nimbus, settings);
    std::uint32_t noise = 1;
    alignas(16) float sides[2][BLOCK_SIZE];
    for (auto _ : state) {
        fill_with_noise(sides[0], 2 * BLOCK_SIZE, noise);
        player.place.process(sides[0], sides[1], true);
    }
}

void convert(benchmark::State& state)
{
    RateConverter there(RateConverter::band_limited, 2), back(RateConverter::band_limited, 2);
    std::uint32_t noise = 1;
    float frames[2 * BLOCK_SIZE], fewer[512], result[512];
    for (auto _ : state) {
        fill_with_noise(frames, 2 * BLOCK_SIZE, noise);
        const int count = there.process(frames, BLOCK_SIZE, fewer, 256, 32. / 48.);
        benchmark::DoNotOptimize(back.process(fewer, count, result, 256, 48. / 32.));
    }
}
BENCHMARK(convert)->Name("conversion");

// Mode, quality, position, size, pitch, density ... freeze
BENCHMARK_CAPTURE(play, grains, {{0, 0}, {5, 0.6f}});
BENCHMARK_CAPTURE(play, all_grains, {{0, 0}, {3, 1.f}, {5, 1.f}});
BENCHMARK_CAPTURE(play, pitch_shifter, {{0, 1}, {4, 7.f}});
BENCHMARK_CAPTURE(play, looping_delay, {{0, 2}, {2, 0.5f}, {4, 7.f}});
BENCHMARK_CAPTURE(play, frozen_loop, {{0, 2}, {2, 0.5f}, {8, 1.f}});
BENCHMARK_CAPTURE(play, spectral, {{0, 3}, {4, 7.f}});
}
