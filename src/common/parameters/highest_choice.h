#pragma once

// The highest value of a control type with choices. Tables that have a row for each choice hold themselves to
// it, so that a new choice compiles when it is complete.
constexpr int highest_choice(int control_type)
{
    switch (control_type) {
#define CONTROL_TYPE(number, name, kind, min, max, ...)                                                      \
    case number:                                                                                             \
        return int(max);
#include "common/parameters/control_type_list.h"
#undef CONTROL_TYPE
    default:
        return -1;
    }
}
