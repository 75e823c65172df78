/*
 * Describes every modulation source in one constant table and finds a description by the source's
 * number. The table stands in the order of the menu, which differs from the order of the numbers,
 * so a second array, computed at compile time, leads from each number to its row. A static_assert
 * proves that the two fit together, and the lookup then needs only two array reads, with no search
 * and no failure value. As the lookup goes by number, a row can move within the menu without
 * changing what any number finds.
 */
#include "common/patch/modulation_sources.h"

#include <array>

using enum ModulationSourceInfo::Group;
using enum ModulationSourceInfo::Level;
using enum ModulationSourceInfo::Sides;

// clang-format off
constexpr ModulationSourceInfo modulation_sources[n_modsources] = {
    {ms_off,                "Off",           "Off",                   nowhere,    scene, positive},
    {ms_macro1,             "Macro 1",       "Macro 1",               macros,     scene, chosen},
    {ms_macro1 + 1,         "Macro 2",       "Macro 2",               macros,     scene, chosen},
    {ms_macro1 + 2,         "Macro 3",       "Macro 3",               macros,     scene, chosen},
    {ms_macro1 + 3,         "Macro 4",       "Macro 4",               macros,     scene, chosen},
    {ms_macro1 + 4,         "Macro 5",       "Macro 5",               macros,     scene, chosen},
    {ms_macro1 + 5,         "Macro 6",       "Macro 6",               macros,     scene, chosen},
    {ms_macro1 + 6,         "Macro 7",       "Macro 7",               macros,     scene, chosen},
    {ms_macro1 + 7,         "Macro 8",       "Macro 8",               macros,     scene, chosen},
    {ms_lfo1,               "LFO 1",         "Voice LFO 1",           voice_lfos, voice, chosen},
    {ms_lfo1 + 1,           "LFO 2",         "Voice LFO 2",           voice_lfos, voice, chosen},
    {ms_lfo1 + 2,           "LFO 3",         "Voice LFO 3",           voice_lfos, voice, chosen},
    {ms_lfo1 + 3,           "LFO 4",         "Voice LFO 4",           voice_lfos, voice, chosen},
    {ms_lfo1 + 4,           "LFO 5",         "Voice LFO 5",           voice_lfos, voice, chosen},
    {ms_lfo1 + 5,           "LFO 6",         "Voice LFO 6",           voice_lfos, voice, chosen},
    {ms_slfo1,              "S-LFO 1",       "Scene LFO 1",           scene_lfos, scene, chosen},
    {ms_slfo1 + 1,          "S-LFO 2",       "Scene LFO 2",           scene_lfos, scene, chosen},
    {ms_slfo1 + 2,          "S-LFO 3",       "Scene LFO 3",           scene_lfos, scene, chosen},
    {ms_slfo1 + 3,          "S-LFO 4",       "Scene LFO 4",           scene_lfos, scene, chosen},
    {ms_slfo1 + 4,          "S-LFO 5",       "Scene LFO 5",           scene_lfos, scene, chosen},
    {ms_slfo1 + 5,          "S-LFO 6",       "Scene LFO 6",           scene_lfos, scene, chosen},
    {ms_filtereg,           "Filter EG",     "Filter EG",             envelopes,  voice, positive},
    {ms_ampeg,              "Amp EG",        "Amp EG",                envelopes,  voice, positive},
    {ms_velocity,           "Velocity",      "Velocity",              midi,       voice, positive},
    {ms_releasevelocity,    "Rel Velocity",  "Release Velocity",      midi,       voice, positive},
    {ms_keytrack,           "Keytrack",      "Keytrack",              midi,       voice, both},
    {ms_lowest_key,         "Lowest Key",    "Lowest Key",            midi,       scene, both},
    {ms_highest_key,        "Highest Key",   "Highest Key",           midi,       scene, both},
    {ms_latest_key,         "Latest Key",    "Latest Key",            midi,       scene, both},
    {ms_polyaftertouch,     "Poly AT",       "Polyphonic Aftertouch", midi,       voice, positive},
    {ms_aftertouch,         "Channel AT",    "Channel Aftertouch",    midi,       scene, positive},
    {ms_modwheel,           "Modwheel",      "Modulation Wheel",      midi,       scene, positive},
    {ms_breath,             "Breath",        "Breath",                midi,       scene, positive},
    {ms_expression,         "Expression",    "Expression",            midi,       scene, positive},
    {ms_sustain,            "Sustain",       "Sustain Pedal",         midi,       scene, positive},
    {ms_pitchbend,          "Pitch Bend",    "Pitch Bend",            midi,       scene, both},
    {ms_timbre,             "MPE Timbre",    "MPE Timbre",            midi,       voice, both},
    {ms_alternate_bipolar,  "Alternate",     "Alternate Bipolar",     internal,   voice, both},
    {ms_alternate_unipolar, "Alternate Uni", "Alternate Unipolar",    internal,   voice, positive},
    {ms_random_bipolar,     "Random",        "Random Bipolar",        internal,   voice, both},
    {ms_random_unipolar,    "Random Uni",    "Random Unipolar",       internal,   voice, positive},
};
// clang-format on

static constexpr auto rows = [] {
    // The zeros matter: a source without a row stays at row 0, which describes ms_off, and so the
    // check below can notice it.
    std::array<int, n_modsources> rows{}; // by the source's number
    // Turns the table round: ms_velocity has the number 1 and stands in row 23, so rows[1] becomes
    // 23. A number outside the array would stop the compilation, as this runs in a constant
    // expression.
    for (int row = 0; row < n_modsources; ++row) rows[modulation_sources[row].number] = row;
    return rows;
}();
static_assert(
    [] {
        // Goes there and back for each number. If ms_breath had no row, rows[35] would be 0, and
        // row 0 has the number 0 instead of 35. A number used twice is caught as well: with as
        // many rows as sources, another source must then lack its own.
        for (int source = 0; source < n_modsources; ++source)
            if (modulation_sources[rows[source]].number != source) return false;
        return true;
    }(),
    "each source has a row");

// The number must lie from 0 to n_modsources - 1, as nothing is checked here. The reference leads
// into the constant table, so it stays valid and callers needn't copy the row.
const ModulationSourceInfo& modulation_source_info(int source)
{
    return modulation_sources[rows[source]];
}
