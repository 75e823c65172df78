#pragma once

// The control type fixes a parameter's kind, range, default, slider speed and display.
// Patches store values in these units, so numbers and ranges never change.
enum ControlType : int
{
    ct_none = 0,
#define OVRIN_CONTROL_TYPE(number, name) ct_##name = number,
#include "common/parameters/control_type_list.h"
#undef OVRIN_CONTROL_TYPE
    control_type_count = 138
};
