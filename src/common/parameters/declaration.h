#pragma once

#include "common/parameters/parameter.h"

#include <limits>
#include <span>

// Oscillator and effect types describe their parameters in tables of rows like these:
//
//   {0, "Time", ct_chorus_time, {.row = 7, .value = -6.f}},
//   {4, "Low Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = -36.f, .activity = Activity::on}},

// The parameter's switch: on means not deactivated.
enum class Activity
{
    unchanged,
    on,
    off
};

// Values that the control type decides
inline constexpr float at_minimum = -std::numeric_limits<float>::infinity();
inline constexpr float at_maximum = std::numeric_limits<float>::infinity();

struct DeclarationDetails
{
    static constexpr float unchanged = std::numeric_limits<float>::quiet_NaN();

    int row = 0;             // how far the control moves down in its panel
    float value = unchanged; // of a new oscillator or effect
    Activity activity = Activity::unchanged;
    bool is_default = false; // value also becomes the parameter's default
};

struct ParameterDeclaration
{
    int index;
    const char* label;
    int control_type;
    DeclarationDetails details = {};
};

// One repair of a patch that an older revision wrote.
struct ParameterUpgrade
{
    enum What
    {
        set_value,
        set_control_type,
        set_active,
        set_extended,
        set_absolute
    };

    int last_revision; // applies to patches up to this one
    int index;
    What what;
    float to;
};

void declare_parameters(std::span<Parameter>, std::span<const ParameterDeclaration>);
void set_declared_values(std::span<Parameter>, std::span<const ParameterDeclaration>);
void upgrade_parameters(std::span<Parameter>, std::span<const ParameterUpgrade>, int patch_revision);
