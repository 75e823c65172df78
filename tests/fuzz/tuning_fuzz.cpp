/*
 * Gives the input to the parser of scales and to that of keyboard mappings, one after the other.
 * What is accepted must parse again from its own raw text and must yield a tuning whose pitches
 * are all finite. A scale is checked with the default mapping, a mapping with the standard scale.
 */
#include "common/tuning/tunings.h"
#include "fuzz.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

// Scales and keyboard mappings as text. Each input is tried as both.

namespace
{
void check(const Tunings::Scale& scale, const Tunings::KeyboardMapping& mapping)
{
    const Tunings::Tuning tuning(scale, mapping);
    if (!std::ranges::all_of(tuning.pitch_table, [](double pitch) { return std::isfinite(pitch); }))
        std::abort();
}
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static const Tunings::Scale standard = Tunings::even_temperament_12_scale();
    const std::string text(reinterpret_cast<const char*>(data), size);
    // A TuningError is a proper refusal. Any other exception leaves the function and counts as a
    // finding.
    try {
        const Tunings::Scale scale = Tunings::parse_scl_text(text);
        if (Tunings::parse_scl_text(scale.raw_text).tones.size() != scale.tones.size()) std::abort();
        check(scale, {});
    } catch (const Tunings::TuningError&) {
    }
    try {
        const Tunings::KeyboardMapping mapping = Tunings::parse_kbm_text(text);
        if (Tunings::parse_kbm_text(mapping.raw_text).keys != mapping.keys) std::abort();
        check(standard, mapping);
    } catch (const Tunings::TuningError&) {
    }
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    // The second is a scale with comments, Windows line ends and a text behind a ratio. The last
    // is a mapping of 7 keys, whose final x leaves a key without a note.
    std::vector<std::string> seeds = {
        Tunings::even_temperament_12_scale().raw_text,
        "! just\r\nJust\r\n 3\r\n!\r\n5/4\r\n3/2 fifth\r\n2\r\n",
        Tunings::KeyboardMapping().raw_text,
        Tunings::mapping_for_note_frequency(60, 69, 440.).raw_text,
        "7\n0\n127\n60\n69\n440.0\n12\n0\n2\n4\n5\n7\n9\nx\n",
    };
    for (const char* extension : {".scl", ".kbm"})
        for (std::string& file : factory_files(extension)) seeds.push_back(std::move(file));
    return seeds;
}
