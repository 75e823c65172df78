/*
 * Holds the names of the filter types and their subtypes in constant tables and looks them up by
 * number. A type's row is found by its position, so the rows have to follow the enum in
 * filter_types.h. Rows with the same choice of subtypes share one list of names, and each row
 * gives its own count of how many apply. Lookups return references and pointers into these tables,
 * which last as long as the program.
 */
#include "common/parameters/filter_types.h"

#include <algorithm>
#include <iterator>

namespace
{
using Names = const char* const[];

// The place in each of these lists is the subtype's number, so reordering one renames the subtypes
// of the types that share it. A row's count must not exceed the length of its list.
constexpr Names drives = {"Clean", "Driven", "Smooth"};
constexpr Names depths = {"Standard", "Mild"};
constexpr Names pushes = {"Standard", "Pushed"};
constexpr Names slopes = {"6 dB", "12 dB", "18 dB", "24 dB"};
constexpr Names mixes = {"50% Wet", "100% Wet"};
constexpr Names ladders = {"Type 1", "Type 1 Compensated", "Type 2", "Type 2 Compensated"};
constexpr Names saturations = {"No Saturation", "Mild Saturation", "Moderate Saturation", "Heavy Saturation",
                               "Extreme Saturation"};
// Four stage counts for each of three shapes: subtype 5 is 4 + 1, the second shape with 2 stages.
// Rows with a count of 8 take only the first two shapes, so the third has to stay last.
constexpr Names warps = {"1 Stage tanh",       "2 Stages tanh",      "3 Stages tanh",
                         "4 Stages tanh",      "1 Stage Soft Clip",  "2 Stages Soft Clip",
                         "3 Stages Soft Clip", "4 Stages Soft Clip", "1 Stage Halden",
                         "2 Stages Halden",    "3 Stages Halden",    "4 Stages Halden"};

// clang-format off
constexpr FilterTypeInfo types[] = {
    {"Off",               "Off",                    "",          0, nullptr},
    {"LP 12 dB",          "12 dB",                  "Lowpass",   3, drives},
    {"LP 24 dB",          "24 dB",                  "Lowpass",   3, drives},
    {"LP Legacy Ladder",  "Legacy Ladder",          "Lowpass",   4, slopes},
    {"HP 12 dB",          "12 dB",                  "Highpass",  3, drives},
    {"HP 24 dB",          "24 dB",                  "Highpass",  3, drives},
    {"BP 12 dB",          "12 dB",                  "Bandpass",  3, drives},
    {"N 12 dB",           "12 dB",                  "Notch",     2, depths},
    {"FX Comb +",         "Comb +",                 "Effect",    2, mixes},
    {"FX Sample & Hold",  "Sample & Hold",          "Effect",    0, nullptr},
    {"LP Vintage Ladder", "Vintage Ladder",         "Lowpass",   4, ladders},
    {"LP Kestrix 12 dB",  "Kestrix 12 dB",          "Lowpass",   2, pushes},
    {"LP Kestrix 24 dB",  "Kestrix 24 dB",          "Lowpass",   4, slopes},
    {"LP K35",            "K35",                    "Lowpass",   5, saturations},
    {"HP K35",            "K35",                    "Highpass",  5, saturations},
    {"LP Diode Ladder",   "Diode Ladder",           "Lowpass",   4, slopes},
    {"LP Cutoff Warp",    "Cutoff Warp",            "Lowpass",  12, warps},
    {"HP Cutoff Warp",    "Cutoff Warp",            "Highpass", 12, warps},
    {"N Cutoff Warp",     "Cutoff Warp",            "Notch",    12, warps},
    {"BP Cutoff Warp",    "Cutoff Warp",            "Bandpass", 12, warps},
    {"HP Kestrix 12 dB",  "Kestrix 12 dB",          "Highpass",  2, pushes},
    {"N Kestrix 12 dB",   "Kestrix 12 dB",          "Notch",     2, pushes},
    {"BP Kestrix 12 dB",  "Kestrix 12 dB",          "Bandpass",  2, pushes},
    {"BP 24 dB",          "24 dB",                  "Bandpass",  3, drives},
    {"N 24 dB",           "24 dB",                  "Notch",     2, depths},
    {"FX Comb -",         "Comb -",                 "Effect",    2, mixes},
    {"FX Allpass",        "Allpass",                "Effect",    0, nullptr},
    {"FX Cutoff Warp AP", "Cutoff Warp Allpass",    "Effect",   12, warps},
    {"LP Res Warp",       "Resonance Warp",         "Lowpass",   8, warps},
    {"HP Res Warp",       "Resonance Warp",         "Highpass",  8, warps},
    {"N Res Warp",        "Resonance Warp",         "Notch",     8, warps},
    {"BP Res Warp",       "Resonance Warp",         "Bandpass",  8, warps},
    {"FX Res Warp AP",    "Resonance Warp Allpass", "Effect",    8, warps},
};
// clang-format on
static_assert(std::size(types) == filter_type_count, "each type has a row");
}

// A number outside the enum gets the nearest end: -1 reads as off and 40 as type 32. The index is
// therefore within the table for whatever a caller passes.
const FilterTypeInfo& filter_type_info(int type)
{
    return types[std::clamp(type, 0, filter_type_count - 1)];
}

const char* filter_subtype_name(int type, int subtype)
{
    const FilterTypeInfo& info = filter_type_info(type);
    // The count is tested before the list is touched, because types with a count of 0 have a null
    // list. Type 3 with subtype 2 gives "18 dB"; off gives "None" even for subtype 0.
    return subtype >= 0 && subtype < info.subtype_count ? info.subtype_names[subtype] : "None";
}
