#pragma once

#include "common/patch/records.h"

// The modulation sources, by the numbers that patches store.
enum ModulationSourceId
{
    ms_off = 0,
    ms_velocity = 1,
    ms_keytrack = 2,
    ms_polyaftertouch = 3,
    ms_aftertouch = 4,
    ms_pitchbend = 5,
    ms_modwheel = 6,
    ms_macro1 = 7,
    ms_macro8 = 14,
    ms_ampeg = 15,
    ms_filtereg = 16,
    ms_lfo1 = first_lfo_source,
    ms_lfo6 = 22,
    ms_slfo1 = 23, // of the scene
    ms_slfo6 = 28,
    ms_timbre = 29,
    ms_releasevelocity = 30,
    ms_random_bipolar = 31,
    ms_random_unipolar = 32,
    ms_alternate_bipolar = 33,
    ms_alternate_unipolar = 34,
    ms_breath = 35,
    ms_expression = 36,
    ms_sustain = 37,
    ms_lowest_key = 38,
    ms_highest_key = 39,
    ms_latest_key = 40
};
static_assert(ms_latest_key + 1 == n_modsources);

// What there is to know of one before it plays.
struct ModulationSourceInfo
{
    enum Group // in the menu that offers them
    {
        nowhere,
        macros,
        voice_lfos,
        scene_lfos,
        envelopes,
        midi,
        internal
    };
    enum Level // at which its routings are applied: once for the scene, or for every voice
    {
        scene,
        voice
    };
    enum Sides
    {
        positive,
        both,
        chosen // by the user
    };

    int number;
    const char *short_name, *long_name;
    Group group;
    Level level;
    Sides sides;

    // Moved from outside its scene's voices, and smoothed
    bool is_scene_controller() const { return group == midi && level == scene; }
};
extern const ModulationSourceInfo modulation_sources[n_modsources]; // in the order of the menu
const ModulationSourceInfo& modulation_source_info(int source);

inline bool is_scene_level_source(int source)
{
    return modulation_source_info(source).level == ModulationSourceInfo::scene;
}
