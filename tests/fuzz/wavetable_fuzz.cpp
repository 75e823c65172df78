/*
 * Reads the input as a wavetable, builds the playable tables from it and exports these to .wav,
 * which must be readable again. A file without samples counts as refused. The seeds are factory
 * files, small tables with different header flags, and .wav files with other chunks put in front
 * of their samples.
 */
#include "common/wavetable/wavetable_file.h"
#include "fuzz.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

// Wavetables as files: .wav when the input begins like one, else .wt.

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const auto contents = std::as_bytes(std::span(data, size));
    // The R of RIFF. The size is tested first, as an empty input has no first byte.
    const bool is_wav = size > 0 && data[0] == 'R';
    const WavetableFile file = is_wav ? read_wav(contents, "a.wav") : read_wt(contents, "a.wt");
    if (file.samples.empty()) return 0;

    Wavetable wavetable;
    // What a reader lets through must be buildable.
    if (!wavetable.build_from_data(file.samples, file.header, file.append_silence)) std::abort();
    for (int level = 0; level < wavetable.levels; ++level) {
        const float* const samples = wavetable.table_f32(level, wavetable.n_tables - 1);
        // Each level has half the samples of the one before: a size of 64 leaves 16 at level 2.
        if (!std::all_of(samples, samples + (wavetable.size >> level),
                         [](float x) { return std::isfinite(x); }))
            std::abort();
    }
    const auto exported = wavetable_to_wav(wavetable);
    const WavetableFile again = read_wav(exported, "a.wav");
    // A table of a single sample is allowed to come back empty.
    if (again.samples.empty() && wavetable.size > 1) std::abort();
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    std::vector<std::string> seeds = factory_files(".wt");
    // Enough for 6 tables of 64 floats. The byte 0x3f repeated is about 0.75 as a float and 16191
    // as a 16-bit integer, so it gives usable samples either way.
    const std::vector<std::byte> samples(64 * 6 * 4, std::byte(0x3f));
    for (int flags : {0, 1, 4, 12}) {
        const WavetableHeader header{{'m', 'o', 'w', 't'}, 64, 6, std::uint16_t(flags)};
        seeds.emplace_back(reinterpret_cast<const char*>(&header), sizeof header);
        seeds.back().append(reinterpret_cast<const char*>(samples.data()), header.data_bytes());

        Wavetable wavetable;
        wavetable.build_from_data(samples, header, flags == 1);
        const auto wav = wavetable_to_wav(wavetable);
        seeds.emplace_back(reinterpret_cast<const char*>(wav.data()), wav.size());
    }
    // The other chunks that tell a frame's size, in front of the samples.
    const std::string wav = seeds.back();
    // The lengths are given because the texts contain zeros, at which a plain literal would end.
    for (const std::string_view chunk :
         {std::string_view("clm \x0c\0\0\0<!>2048 1000", 20), std::string_view("uhWT\0\0\0\0", 8),
          std::string_view("smpl\x3c\0\0\0", 8), std::string_view("cue \x34\0\0\0\2\0\0\0", 12)})
    {
        // The first 36 bytes are the RIFF header and the format chunk. The new chunk takes the
        // place of the 16 bytes after them.
        std::string seed = wav.substr(0, 36);
        seed += chunk;
        // Fills the chunk up to the length in its fifth byte: smpl says 60, has 8 bytes so far and
        // gets 60 zeros, while clm is complete and gets none.
        seed.append(8 + std::uint8_t(chunk[4]) - chunk.size(), '\0');
        seeds.push_back(seed + wav.substr(52));
    }
    return seeds;
}
