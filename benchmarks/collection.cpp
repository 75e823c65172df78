/*
 * Registers two benchmarks for each entry of the registry during static initialization. Both run
 * play(), which creates one member from its sheet, feeds it a prepared buffer of noise four frames
 * at a time and turns processor time into a share of real time. The moving variant also sets the
 * controls before each call.
 */
#include "common/effects/collection/registry.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <vector>

// What each member of the effect collection costs at 48 kHz, with its controls halfway up. core% is its share
// of one core: standing with controls at rest, moving while they glide.

namespace
{
void play(benchmark::State& state, const DataSheet& sheet, bool moving)
{
    const std::unique_ptr<StrandelBaseClass> member = sheet.create(48000);
    for (int i = 0; i < sheet.parameter_count(); ++i)
        if (!sheet.controls[i].is_choice()) member->set_parameter(i, 0.5f);

    constexpr int frames = 4096;
    std::vector<float> input(2 * frames);
    std::uint32_t noise = 1;
    // Signed 32-bit integers times 3e-10 stay within about ±0.644.
    for (float& x : input) x = float(std::int32_t(noise = noise * 1664525u + 1013904223u)) * 3e-10f;

    const std::clock_t start = std::clock();
    float value = 0.5f;
    for (auto _ : state) {
        for (std::size_t i = 0; i < 2 * frames; i += 8) {
            float left[4], right[4];
            std::copy_n(&input[i], 4, left);
            std::copy_n(&input[i + 4], 4, right);
            if (moving) {
                // Climbs from 0.5 to 0.6 in about 10000 calls, or 40000 frames, then jumps back.
                value = value < 0.6f ? value + 1e-5f : 0.5f;
                for (int p = 0; p < sheet.parameter_count(); ++p)
                    if (!sheet.controls[p].is_choice()) member->set_parameter(p, value);
            }
            member->process_float(left, right);
            benchmark::DoNotOptimize(left);
            benchmark::DoNotOptimize(right);
        }
    }
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    // 1000 rounds in one second would be 4096000 frames, 85.3 seconds of sound, so about 1.17.
    state.counters["core%"] = 100 * seconds * 48000 / (frames * double(state.iterations()));
}

[[maybe_unused]] const bool registered = [] {
    for (const StrandelRegistration& member : strandel_registry()) {
        const std::string name = member.sheet.name;
        benchmark::RegisterBenchmark((name + "/standing").c_str(), play, std::cref(member.sheet), false);
        benchmark::RegisterBenchmark((name + "/moving").c_str(), play, std::cref(member.sheet), true);
    }
    return true;
}();
}
