/*
 * Translates between the stored filter numbers, which are fixed by patches, and the order in which
 * menus show them. One constant list holds that order; positions are searched in it and
 * total_order walks it, while names and groups come from the filter type table.
 */
#include "common/parameters/filter_selector_mapper.h"

#include "common/parameters/filter_types.h"

#include <algorithm>
#include <array>

namespace
{
constexpr std::array<int, filter_type_count> menu_order = {
    0,                                      // off
    1,  2,  3,  10, 13, 15, 11, 12, 16, 28, // lowpass
    6,  23, 22, 19, 31,                     // bandpass
    4,  5,  14, 20, 17, 29,                 // highpass
    7,  24, 21, 18, 30,                     // notch
    26, 27, 32, 8,  25, 9,                  // effect
};
static_assert(
    [] {
        for (int type = 0; type < filter_type_count; ++type)
            if (std::ranges::count(menu_order, type) != 1) return false;
        return true;
    }(),
    "each type has a place");
}

// Type 10 stands fifth in the list, so its position is 4. A number that isn't listed gets the
// position of off.
int FilterSelectorMapper::position(int value) const
{
    const auto found = std::find(menu_order.begin(), menu_order.end(), value);
    return found == menu_order.end() ? 0 : int(found - menu_order.begin());
}

std::string FilterSelectorMapper::name(int value) const
{
    // The short name is enough, since the group above it already says lowpass or notch.
    return filter_type_info(value).short_name;
}

std::string FilterSelectorMapper::group(int value) const
{
    return filter_type_info(value).group;
}

std::vector<std::pair<int, std::string>> FilterSelectorMapper::total_order() const
{
    std::vector<std::pair<int, std::string>> order;
    for (int type : menu_order) order.emplace_back(type, group(type));
    return order;
}
