/*
 * Answers where a source's button stands, which help page it has and what it is called, all from
 * the source's number. The table of rows decides the places, so moving an entry there moves its
 * button.
 */
#include "gui/controls/modulation_sources.h"

#include <algorithm>

namespace
{
// Macros stand above, ten sources in each row below them.
constexpr int rows[][10] = {
    {ms_velocity, ms_releasevelocity, ms_polyaftertouch, ms_aftertouch, ms_pitchbend, ms_modwheel, ms_breath,
     ms_expression, ms_sustain, ms_timbre},
    {ms_lfo1, ms_lfo1 + 1, ms_lfo1 + 2, ms_lfo1 + 3, ms_lfo1 + 4, ms_lfo6, ms_filtereg, ms_ampeg,
     ms_random_bipolar, ms_alternate_bipolar},
    {ms_slfo1, ms_slfo1 + 1, ms_slfo1 + 2, ms_slfo1 + 3, ms_slfo1 + 4, ms_slfo6, ms_keytrack, ms_lowest_key,
     ms_highest_key, ms_latest_key},
};
}

juce::Rectangle<int> modulation_source_place(int source)
{
    // Buttons 92 wide at steps of 93 leave a gap of one pixel: the third macro starts at 187.
    if (is_macro(source)) return {1 + 93 * (source - ms_macro1), 0, 92, 22};
    int y = 24;
    for (const auto& row : rows) {
        // A source missing from the row gives column 10, which matches no case, and the search
        // goes on 16 pixels lower. The outer columns are two pixels wider, so that the rows end at
        // 744 like the eighth macro.
        const int column = int(std::ranges::find(row, source) - row);
        if (column == 0) return {1, y, 75, 14};
        if (column < 9) return {3 + 74 * column, y, 73, 14};
        if (column == 9) return {669, y, 75, 14};
        y += 16;
    }
    return {};
}

const char* modulation_source_help(int source)
{
    if (is_macro(source)) return "macro-modbutton";
    if (is_lfo(source)) return "lfo-modbutton";
    // The second test takes in every source numbered between these two, so their order in the
    // enumeration matters.
    const bool is_internal = source == ms_ampeg || source == ms_filtereg ||
                             (source >= ms_random_bipolar && source <= ms_alternate_unipolar);
    return is_internal ? "internalmod-modbutton" : "other-modbutton";
}

std::string modulator_name(int source, NameLength length, int lfo_shape, std::string_view macro_label)
{
    // Must come before the names are looked up with this number.
    if (source < 0 || source >= n_modsources) return "";
    const bool is_brief = length == NameLength::brief;
    const char *short_name = modulation_source_info(source).short_name,
               *long_name = modulation_source_info(source).long_name;
    if (is_macro(source) && macro_label != "-") return std::string(macro_label) + " (" + long_name + ")";

    // Other shapes leave this null, and the LFO keeps its ordinary name.
    const char* kind = lfo_shape == ls_envelope || lfo_shape == ls_function ? (is_brief ? "ENV" : "Envelope")
                       : lfo_shape == ls_step_sequencer ? (is_brief ? "SEQ" : "Step Sequencer")
                       : lfo_shape == ls_mseg           ? "MSEG"
                                                        : nullptr;
    if (!is_lfo(source) || !kind) return is_brief ? short_name : long_name;
    const bool is_of_scene = source >= ms_slfo1;
    const char* owner = is_of_scene ? (is_brief ? "S-" : "Scene ") : (is_brief ? "" : "Voice ");
    // Scene LFOs are numbered on from the six voice ones, so the remainder restarts their count:
    // the second scene LFO as a step sequencer is "S-SEQ 2" in brief.
    return owner + std::string(kind) + " " + std::to_string((source - ms_lfo1) % 6 + 1);
}
