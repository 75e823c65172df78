#pragma once

#include "common/filters/quad_filter.h"

// One sample of every group of voices through one unit. A filter waits for its own last result most of the
// time; the other groups' work fits in between.
using FilterLoop = void (*)(QuadFilterState* groups, int unit, f4* signal, int count);
using ShaperLoop = void (*)(const f4* drive, f4* signal, int count);

// Null for none.
FilterLoop get_filter_loop(int type, int subtype);
ShaperLoop get_shaper_loop(int type);
