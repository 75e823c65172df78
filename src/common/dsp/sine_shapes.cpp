/*
 * Keeps a compile-time table with one function for each shape, so that a shape chosen at run time
 * costs one lookup. The version for a single angle runs the same function and takes its first
 * lane.
 */
#include "common/dsp/sine_shapes.h"

#include <algorithm>
#include <array>
#include <utility>

template <int... shape> static constexpr auto all_shapes(std::integer_sequence<int, shape...>)
{
    return std::array<SineShapeFunction, sizeof...(shape)>{shape_from_sin_cos<shape>...};
}

SineShapeFunction get_sine_shape_function(int shape)
{
    static constexpr auto functions = all_shapes(std::make_integer_sequence<int, sine_shape_count>{});
    return functions[std::clamp(shape, 0, sine_shape_count - 1)];
}

float shape_from_sin_cos(float sine, float cosine, int shape)
{
    // Tested here because the lookup clamps: shape 28 would sound like 27.
    return shape >= 0 && shape < sine_shape_count ? get_sine_shape_function(shape)(sine, cosine).first()
                                                  : 0.f;
}
