#include "../tests/support/effect_player.h"

#include <benchmark/benchmark.h>

#include <ctime>

// What each type costs with its defaults, in a slot at 48 kHz.
//   play: one block. core% is the share of one core that this type takes while it runs.
//   create: as a change of the slot's type does it while sound plays. block% is its share of a block's
//   length. memcpy: the yardstick, copying as many samples as a block of 16 delay lines has.

namespace
{
constexpr double block_seconds = BLOCK_SIZE / 48000.;

// In percent of the length of as many blocks as there were rounds.
double share_of_blocks(const benchmark::State& state, std::clock_t start)
{
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    return 100. * seconds / (block_seconds * double(state.iterations()));
}

void play(benchmark::State& state, int type)
{
    EffectPlayer player(type);
    constexpr int blocks = 256;
    std::vector<float> input(2 * blocks * BLOCK_SIZE);
    std::uint32_t noise = 1;
    for (float& x : input) x = float(std::int32_t(noise = noise * 1664525u + 1013904223u)) * 1e-10f;

    int block = 0;
    const std::clock_t start = std::clock();
    for (auto _ : state) {
        alignas(16) float sides[2][BLOCK_SIZE];
        std::copy_n(&input[std::size_t(block++ % blocks) * 2 * BLOCK_SIZE], 2 * BLOCK_SIZE, sides[0]);
        player.effect->process_with_ringout(sides[0], sides[1], true);
        benchmark::DoNotOptimize(sides);
    }
    state.counters["core%"] = share_of_blocks(state, start);
}

void create(benchmark::State& state, int type)
{
    EffectPlayer player(type);
    const std::clock_t start = std::clock();
    for (auto _ : state) {
        player.effect = nullptr;
        player.start();
        alignas(16) float sides[2][BLOCK_SIZE] = {};
        player.effect->process(sides[0], sides[1]);
    }
    state.counters["block%"] = share_of_blocks(state, start);
}

void copy(benchmark::State& state)
{
    std::vector<float> from(16 * BLOCK_SIZE, 1.f), to(from.size());
    for (auto _ : state) {
        std::copy(from.begin(), from.end(), to.begin());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(copy)->Name("memcpy");

[[maybe_unused]] const bool registered = [] {
    for (int type = 0; type < n_fx_types; ++type) {
        const EffectDescription* description = effect_description(type);
        if (!description) continue;
        const std::string name = description->name;
        benchmark::RegisterBenchmark(("play/" + name).c_str(), play, type);
        benchmark::RegisterBenchmark(("create/" + name).c_str(), create, type);
    }
    return true;
}();
}
