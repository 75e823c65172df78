#pragma once

// The numbers that patches store.
enum FilterType
{
    filter_off,
    filter_lp_12,
    filter_lp_24,
    filter_lp_legacy_ladder,
    filter_hp_12,
    filter_hp_24,
    filter_bp_12,
    filter_notch_12,
    filter_comb_positive,
    filter_sample_and_hold,
    filter_lp_vintage_ladder,
    filter_lp_kestrix_12,
    filter_lp_kestrix_24,
    filter_lp_k35,
    filter_hp_k35,
    filter_lp_diode_ladder,
    filter_lp_cutoff_warp,
    filter_hp_cutoff_warp,
    filter_notch_cutoff_warp,
    filter_bp_cutoff_warp,
    filter_hp_kestrix_12,
    filter_notch_kestrix_12,
    filter_bp_kestrix_12,
    filter_bp_24,
    filter_notch_24,
    filter_comb_negative,
    filter_allpass,
    filter_allpass_cutoff_warp,
    filter_lp_resonance_warp,
    filter_hp_resonance_warp,
    filter_notch_resonance_warp,
    filter_bp_resonance_warp,
    filter_allpass_resonance_warp,
    filter_type_count
};

constexpr bool is_comb(int type)
{
    return type == filter_comb_positive || type == filter_comb_negative;
}

// What is known of a filter type: its names, its place in menus and its subtypes.
struct FilterTypeInfo
{
    const char* full_name;  // "LP Vintage Ladder"
    const char* short_name; // "Vintage Ladder", as in its group
    const char* group;      // "Lowpass"; "" for off
    int subtype_count;
    const char* const* subtype_names;
};

const FilterTypeInfo& filter_type_info(int type);       // the type is limited to 0 to 32
const char* filter_subtype_name(int type, int subtype); // "None" past the count
