#pragma once

#include "common/dsp/lanes.h"

inline constexpr int sine_shape_count = 28;

// The shaped-sine waves 0 to 27, made from the sine and cosine of one angle; any other shape is silent.
float shape_from_sin_cos(float sine, float cosine, int shape);

// The same for four angles with the shape chosen at compile time, bit for bit.
template <int shape> inline f4 shape_from_sin_cos(f4 s, f4 c);
using SineShapeFunction = f4 (*)(f4 sine, f4 cosine);
SineShapeFunction get_sine_shape_function(int shape); // the nearest there is

#include "common/dsp/sine_shapes_inline.h"
