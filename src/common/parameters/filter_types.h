#pragma once

inline constexpr int filter_type_count = 33;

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
