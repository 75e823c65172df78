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

// Whether routings from a source are applied once for the scene, not for every voice.
constexpr bool is_scene_level_source(int source)
{
    return !((source >= ms_velocity && source <= ms_polyaftertouch) ||
             (source >= ms_ampeg && source <= ms_lfo6) ||
             (source >= ms_timbre && source <= ms_alternate_unipolar));
}
