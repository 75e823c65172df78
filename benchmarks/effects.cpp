#include "../tests/support/effect_player.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <ctime>

// What each type costs with its defaults, in a slot at 48 kHz.
//   play: one block. core% is the share of one core that this type takes while it runs.
//   silence: the same half a minute after the last sound.
//   take over: what a change of the slot's type costs the audio thread, first block included. block% is its
//   share of a block's length. reset: the same of a reset. memcpy: the yardstick, copying as many samples as
//   a block of 16 delay lines has.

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
        player.place.process(sides[0], sides[1], true);
        benchmark::DoNotOptimize(sides);
    }
    state.counters["core%"] = share_of_blocks(state, start);
}

void stay_silent(benchmark::State& state, int type)
{
    EffectPlayer player(type);
    alignas(16) float sides[2][BLOCK_SIZE];
    const auto play_block = [&](float sample, bool is_active) {
        std::fill_n(sides[0], 2 * BLOCK_SIZE, sample);
        player.place.process(sides[0], sides[1], is_active);
    };
    play_block(0.1f, true);
    for (int block = 0; block < 30 * 1500; ++block) play_block(0.f, false);
    const std::clock_t start = std::clock();
    for (auto _ : state) play_block(0.f, false);
    state.counters["core%"] = share_of_blocks(state, start);
}

// Times one step of each round only.
template <class Step> void time_step(benchmark::State& state, double& seconds, Step&& step)
{
    const auto start = std::chrono::steady_clock::now();
    step();
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(taken.count());
    seconds += taken.count();
}

void play_noise(EffectPlayer& player, int blocks)
{
    alignas(16) float sides[2][BLOCK_SIZE];
    std::uint32_t noise = 1;
    for (; blocks > 0; --blocks) {
        for (float& x : sides[0]) x = float(std::int32_t(noise = noise * 1664525u + 1013904223u)) * 1e-10f;
        std::copy_n(sides[0], BLOCK_SIZE, sides[1]);
        player.place.process(sides[0], sides[1], true);
    }
}

void take_over(benchmark::State& state, int type)
{
    EffectPlayer player(type);
    const EffectSetting setting = EffectSetting::of(player.slot);
    double seconds = 0.;
    for (auto _ : state) {
        player.place.request({});
        player.place.finish();
        player.place.request(setting);
        player.place.work();
        time_step(state, seconds, [&] {
            player.place.update();
            play_noise(player, 1);
        });
    }
    state.counters["block%"] = 100. * seconds / (block_seconds * double(state.iterations()));
}

void reset(benchmark::State& state, int type)
{
    EffectPlayer player(type);
    double seconds = 0.;
    for (auto _ : state) {
        play_noise(player, 9000); // six seconds: every line is full
        time_step(state, seconds, [&] { player.place.reset(); });
    }
    state.counters["block%"] = 100. * seconds / (block_seconds * double(state.iterations()));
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
        benchmark::RegisterBenchmark(("silence/" + name).c_str(), stay_silent, type);
        benchmark::RegisterBenchmark(("take over/" + name).c_str(), take_over, type)
            ->UseManualTime()
            ->Iterations(50);
        benchmark::RegisterBenchmark(("reset/" + name).c_str(), reset, type)->UseManualTime()->Iterations(5);
    }
    return true;
}();
}
