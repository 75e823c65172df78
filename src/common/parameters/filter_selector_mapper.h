/*
 * Lets a parameter's menu show filter types in an order and grouping of their own, while the
 * parameter keeps its stored number; the class itself holds no state.
 */
#pragma once

#include "common/parameters/parameter.h"

// Puts the filter types into menu order and groups.
class FilterSelectorMapper final : public ParameterDiscreteIndexRemapper
{
public:
    int position(int value) const override;
    std::string name(int value) const override;
    bool has_groups() const override { return true; }
    std::string group(int value) const override;
    bool sorts_within_groups() const override { return true; }
    bool has_total_order() const override { return true; }
    std::vector<std::pair<int, std::string>> total_order() const override;
};
