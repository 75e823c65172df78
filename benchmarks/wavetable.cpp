#include "common/wavetable/wavetable.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

// Building happens once per load, on a thread of its own: a large table may take some blocks, not a second.

namespace
{
std::vector<std::byte> noise(int tables, int size)
{
    std::vector<float> samples(std::size_t(tables) * size);
    std::uint32_t state = 1;
    for (float& sample : samples)
        sample = float(std::int32_t(state = state * 1664525u + 1013904223u)) / 2147483648.f;
    std::vector<std::byte> bytes(samples.size() * sizeof(float));
    std::memcpy(bytes.data(), samples.data(), bytes.size());
    return bytes;
}

void build(benchmark::State& state)
{
    const int tables = int(state.range(0)), size = int(state.range(1));
    const auto samples = noise(tables, size);
    const WavetableHeader header{{}, std::uint32_t(size), std::uint16_t(tables), 0};
    Wavetable wavetable;
    for (auto _ : state) wavetable.build_from_data(samples, header, false);
    state.SetBytesProcessed(std::int64_t(state.iterations()) * samples.size());
}
BENCHMARK(build)->Args({1, 2048})->Args({64, 2048})->Args({512, 4096})->Unit(benchmark::kMillisecond);

// The yardstick: one plain 63-tap filter over the same samples, which makes the first of the halved copies.
void plain_filter(benchmark::State& state)
{
    const std::size_t count = std::size_t(state.range(0) * state.range(1));
    std::vector<float> samples(count + 63, 0.5f), halved(count / 2), taps(63, 1.f / 63.f);
    for (auto _ : state) {
        for (std::size_t i = 0; i < halved.size(); ++i) {
            float sum = 0.f;
            for (int k = 0; k < 63; ++k) sum += taps[k] * samples[2 * i + k];
            halved[i] = sum;
        }
        benchmark::DoNotOptimize(halved.data());
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(std::int64_t(state.iterations()) * count * sizeof(float));
}
BENCHMARK(plain_filter)->Args({64, 2048})->Args({512, 4096})->Unit(benchmark::kMillisecond);
}
