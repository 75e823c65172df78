#include "common/dsp/sine_shapes.h"

#include <array>
#include <utility>

using Shaper = f4 (*)(f4 sine, f4 cosine);

template <int... shape> static constexpr auto all_shapes(std::integer_sequence<int, shape...>)
{
    return std::array<Shaper, sizeof...(shape)>{shape_from_sin_cos<shape>...};
}

float shape_from_sin_cos(float sine, float cosine, int shape)
{
    static constexpr auto shapers = all_shapes(std::make_integer_sequence<int, sine_shape_count>{});
    return shape >= 0 && shape < sine_shape_count ? shapers[shape](sine, cosine).first() : 0.f;
}
