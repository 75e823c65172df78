/*
 * Applies tables of rows to a span of parameters, in three separate passes: declaring them, giving
 * them their starting values, and repairing what an older patch stored. Declaring comes before the
 * values, because these are read by the kind and range that the control type fixes. A row's index
 * goes unchecked into the span.
 */
#include "common/parameters/declaration.h"

#include <cmath>

namespace
{
void set_active(Parameter& parameter, Activity activity)
{
    if (activity != Activity::unchanged) parameter.deactivated = activity == Activity::off;
}

template <class Value> void set_number(Value& word, ValueKind kind, float number)
{
    switch (kind) {
    case ValueKind::integer:
        // Drops the fraction toward zero: 2.9 becomes 2 and -2.9 becomes -2.
        word.i = int(number);
        break;
    case ValueKind::boolean:
        word.i = number != 0.f;
        break;
    case ValueKind::floating:
        word.f = number;
        break;
    }
}

void set_value(Parameter& parameter, const DeclarationDetails& details)
{
    // Unchanged is NaN, which equals nothing, itself included, so a comparison would let it
    // through to set_number.
    if (std::isnan(details.value)) return;
    if (details.value == at_minimum)
        parameter.value = parameter.min_value;
    else if (details.value == at_maximum)
        parameter.value = parameter.max_value;
    else
        set_number(parameter.value, parameter.value_kind, details.value);
}
}

void declare_parameters(std::span<Parameter> parameters, std::span<const ParameterDeclaration> table)
{
    for (const auto& row : table) {
        Parameter& parameter = parameters[row.index];
        parameter.set_label(row.label);
        // Has to come before the default below, which is stored by the type's kind and replaces
        // the type's own. That default must be a plain number, as at_minimum and at_maximum are
        // resolved only in set_value.
        parameter.set_type(row.control_type);
        parameter.pos_y_offset = row.details.row;
        if (row.details.is_default)
            set_number(parameter.default_value, parameter.value_kind, row.details.value);
    }
}

void set_declared_values(std::span<Parameter> parameters, std::span<const ParameterDeclaration> table)
{
    for (const auto& row : table) {
        set_value(parameters[row.index], row.details);
        set_active(parameters[row.index], row.details.activity);
    }
}

void upgrade_parameters(std::span<Parameter> parameters, std::span<const ParameterUpgrade> table,
                        int patch_revision)
{
    // Rows run in table order, so a new control type belongs ahead of a value meant for it.
    for (const auto& row : table) {
        // With a last_revision of 5, patches of revision 5 and older are changed and those of 6
        // are left alone.
        if (patch_revision > row.last_revision) continue;
        Parameter& parameter = parameters[row.index];
        switch (row.what) {
        case ParameterUpgrade::set_value:
            set_value(parameter, {.value = row.to});
            break;
        case ParameterUpgrade::set_control_type:
            parameter.set_type(int(row.to));
            break;
        case ParameterUpgrade::set_active:
            parameter.deactivated = row.to == 0.f;
            break;
        case ParameterUpgrade::set_extended:
            parameter.extend_range = row.to != 0.f;
            break;
        case ParameterUpgrade::set_absolute:
            parameter.absolute = row.to != 0.f;
            break;
        }
    }
}
