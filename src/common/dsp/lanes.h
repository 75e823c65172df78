#pragma once

#include <cstdint>
#include <emmintrin.h>

// Four floats that are worked on at once: four voices, or four samples of one block.
// Comparisons give a mask (all bits set where true) for select() and the bit operators.
struct f4
{
    __m128 v;

    f4() = default;
    f4(__m128 x) : v(x) {}
    f4(float x) : v(_mm_set1_ps(x)) {}
    f4(float a, float b, float c, float d) : v(_mm_setr_ps(a, b, c, d)) {}

    static f4 zero() { return _mm_setzero_ps(); }
    static f4 load(const float* aligned) { return _mm_load_ps(aligned); }
    static f4 load_unaligned(const float* p) { return _mm_loadu_ps(p); }
    static f4 load_single(float x) { return _mm_set_ss(x); }
    void store(float* aligned) const { _mm_store_ps(aligned, v); }
    void store_unaligned(float* p) const { _mm_storeu_ps(p, v); }

    f4& operator+=(f4 b) { return v = _mm_add_ps(v, b.v), *this; }
    f4& operator-=(f4 b) { return v = _mm_sub_ps(v, b.v), *this; }
    f4& operator*=(f4 b) { return v = _mm_mul_ps(v, b.v), *this; }

    float first() const { return _mm_cvtss_f32(v); }
};

inline f4 operator+(f4 a, f4 b) { return _mm_add_ps(a.v, b.v); }
inline f4 operator-(f4 a, f4 b) { return _mm_sub_ps(a.v, b.v); }
inline f4 operator*(f4 a, f4 b) { return _mm_mul_ps(a.v, b.v); }
inline f4 operator/(f4 a, f4 b) { return _mm_div_ps(a.v, b.v); }
inline f4 operator-(f4 a) { return _mm_xor_ps(a.v, _mm_set1_ps(-0.f)); }

inline f4 operator<(f4 a, f4 b) { return _mm_cmplt_ps(a.v, b.v); }
inline f4 operator<=(f4 a, f4 b) { return _mm_cmple_ps(a.v, b.v); }
inline f4 operator>(f4 a, f4 b) { return _mm_cmpgt_ps(a.v, b.v); }
inline f4 operator>=(f4 a, f4 b) { return _mm_cmpge_ps(a.v, b.v); }
inline f4 operator==(f4 a, f4 b) { return _mm_cmpeq_ps(a.v, b.v); }
inline f4 operator&(f4 a, f4 b) { return _mm_and_ps(a.v, b.v); }
inline f4 operator|(f4 a, f4 b) { return _mm_or_ps(a.v, b.v); }
inline f4 operator^(f4 a, f4 b) { return _mm_xor_ps(a.v, b.v); }

inline f4 select(f4 mask, f4 where_true, f4 where_false)
{
    return _mm_or_ps(_mm_and_ps(mask.v, where_true.v), _mm_andnot_ps(mask.v, where_false.v));
}
inline bool any(f4 mask) { return _mm_movemask_ps(mask.v) != 0; }

inline f4 min(f4 a, f4 b) { return _mm_min_ps(a.v, b.v); }
inline f4 max(f4 a, f4 b) { return _mm_max_ps(a.v, b.v); }
inline f4 clamp(f4 x, f4 low, f4 high) { return max(min(x, high), low); }
inline f4 abs(f4 x) { return _mm_andnot_ps(_mm_set1_ps(-0.f), x.v); }
inline f4 sqrt(f4 x) { return _mm_sqrt_ps(x.v); }

// Sum of the four lanes.
inline float sum(f4 x)
{
    const __m128 pairs = _mm_add_ps(x.v, _mm_movehl_ps(x.v, x.v));
    return _mm_cvtss_f32(_mm_add_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
}

// The nearest whole number, ties to even, as integers and as floats.
inline __m128i to_int_nearest(f4 x) { return _mm_cvtps_epi32(x.v); }
inline f4 to_float(__m128i x) { return _mm_cvtepi32_ps(x); }

// One bit of a lane mask for each lane in use.
inline f4 lane_mask(const std::int32_t* four_words)
{
    return _mm_castsi128_ps(_mm_loadu_si128(reinterpret_cast<const __m128i*>(four_words)));
}
