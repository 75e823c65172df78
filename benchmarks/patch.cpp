/*
 * Times building a patch, saving and loading it, and copying its parameter values as done for a
 * block. The file benchmarks share one recipe for a heavily filled patch and prepare it outside
 * the timed loop. The XML yardsticks run the library on the text of that same patch, and a single
 * memcpy is the yardstick for the value copies.
 */
#include "common/patch/patch.h"
#include "common/base/xml.h"
#include "common/patch/slot_types.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <memory>

// What an instance pays when it opens, loads a patch and is saved with its project; and for its values in
// every block.

namespace
{
// Every effect slot and a wavetable in use, so that nothing is left out.
std::unique_ptr<OvrinPatch> full_patch()
{
    auto patch = std::make_unique<OvrinPatch>(nullptr);
    for (int i = 0; i < n_fx_slots; ++i) {
        // Gives each slot a different type: slot 0 gets type 1, slot 1 type 2 and so on.
        patch->fx[i].type.value.i = i + 1;
        declare_effect(patch->fx[i], {.set_defaults = true});
    }
    OscillatorStorage& osc = patch->scene[0].osc[0];
    osc.type.value.i = ot_wavetable;
    // The type was written directly, so the parameters of the oscillator must be brought in line
    // with it afterwards.
    patch->refresh_control_types(&osc);
    // 2048 * 32 samples have to match the header below, which announces 32 tables of 2048 samples
    // in 16 bits: 131072 bytes.
    const std::vector<std::int16_t> samples(2048 * 32, 1000);
    osc.wt.build_from_data(std::as_bytes(std::span(samples)),
                           {{}, 2048, 32, WavetableHeader::samples_are_int16}, false);
    return patch;
}

void build(benchmark::State& state)
{
    for (auto _ : state) benchmark::DoNotOptimize(std::make_unique<OvrinPatch>(nullptr));
}

void write_container(benchmark::State& state)
{
    const auto patch = full_patch();
    for (auto _ : state) benchmark::DoNotOptimize(patch->save_patch_data());
    // Saves once more after the loop just to learn the size, so this call isn't timed.
    state.SetBytesProcessed(state.iterations() * std::int64_t(patch->save_patch_data().size()));
}

void read_container(benchmark::State& state)
{
    const auto patch = full_patch();
    const auto container = patch->save_patch_data();
    // Loads into the patch that was saved, so each pass replaces contents with equal ones.
    for (auto _ : state) benchmark::DoNotOptimize(patch->load_patch_data(container, {}));
    state.SetBytesProcessed(state.iterations() * std::int64_t(container.size()));
}

void read_xml(benchmark::State& state)
{
    const auto patch = full_patch();
    const auto text = patch->save_xml();
    for (auto _ : state) benchmark::DoNotOptimize(patch->load_xml(text, {}));
}

// What the XML library alone takes for the same text.
void yardstick_parse_xml(benchmark::State& state)
{
    const auto text = full_patch()->save_xml();
    for (auto _ : state) {
        TiXmlDocument document;
        benchmark::DoNotOptimize(xml::parse(document, text));
    }
}

void yardstick_print_xml(benchmark::State& state)
{
    TiXmlDocument document;
    // Parsed once beforehand, so that only printing is timed.
    xml::parse(document, full_patch()->save_xml());
    for (auto _ : state) benchmark::DoNotOptimize(xml::print(document));
}

void copy_block_values(benchmark::State& state)
{
    const auto patch = full_patch();
    for (auto _ : state) {
        patch->copy_global_values(patch->global_values());
        // One pass copies the global values and those of every scene, not just of one that sounds.
        for (int s = 0; s < n_scenes; ++s) patch->copy_scene_values(patch->scene_values(s), s);
        benchmark::ClobberMemory();
    }
}

void yardstick_copy_flat_values(benchmark::State& state)
{
    const auto patch = full_patch();
    // As many elements as the destination has, so the memcpy stays within both arrays; make_unique
    // sets them to zero.
    const auto from = std::make_unique<ParameterValue[]>(std::size(patch->block_values));
    for (auto _ : state) {
        std::memcpy(patch->block_values, from.get(), sizeof patch->block_values);
        benchmark::ClobberMemory();
    }
}
}

BENCHMARK(build)->Unit(benchmark::kMicrosecond);
BENCHMARK(write_container)->Unit(benchmark::kMicrosecond);
BENCHMARK(read_container)->Unit(benchmark::kMicrosecond);
BENCHMARK(read_xml)->Unit(benchmark::kMicrosecond);
BENCHMARK(yardstick_parse_xml)->Unit(benchmark::kMicrosecond);
BENCHMARK(yardstick_print_xml)->Unit(benchmark::kMicrosecond);
// These two keep the default unit of nanoseconds, as they do far less than the others.
BENCHMARK(copy_block_values);
BENCHMARK(yardstick_copy_flat_values);
