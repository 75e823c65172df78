#pragma once

// The control type fixes a parameter's kind, range, default, slider speed and display.
enum ControlType : int
{
    ct_none = 0,
#define CONTROL_TYPE(number, name, ...) ct_##name = number,
#include "common/parameters/control_type_list.h"
#undef CONTROL_TYPE
    control_type_count = 138
};
