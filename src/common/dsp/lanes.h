#pragma once

#include <cstdint>
#include <emmintrin.h>

// clang-format off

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
inline int count(f4 mask)
{
    const int bits = _mm_movemask_ps(mask.v);
    return (bits & 1) + (bits >> 1 & 1) + (bits >> 2 & 1) + (bits >> 3);
}
inline unsigned lane_bits(f4 mask) { return unsigned(_mm_movemask_ps(mask.v)); } // 1, 2, 4 and 8 for the lanes
inline float lane(f4 x, int number)
{
    alignas(16) float lanes[4];
    x.store(lanes);
    return lanes[number];
}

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

inline float largest_lane(f4 x)
{
    const f4 pairs = max(x, _mm_movehl_ps(x.v, x.v));
    return max(pairs, _mm_shuffle_ps(pairs.v, pairs.v, 1)).first();
}

// Lanes 0 and 2, or 1 and 3, of a, then those of b.
inline f4 even_lanes(f4 a, f4 b) { return _mm_shuffle_ps(a.v, b.v, _MM_SHUFFLE(2, 0, 2, 0)); }
inline f4 odd_lanes(f4 a, f4 b) { return _mm_shuffle_ps(a.v, b.v, _MM_SHUFFLE(3, 1, 3, 1)); }
inline f4 low_lanes(f4 a, f4 b) { return _mm_movelh_ps(a.v, b.v); } // a0 a1 b0 b1
inline f4 high_lanes(f4 a, f4 b) { return _mm_movehl_ps(b.v, a.v); } // a2 a3 b2 b3
inline f4 alternate_low(f4 a, f4 b) { return _mm_unpacklo_ps(a.v, b.v); } // a0 b0 a1 b1
inline f4 alternate_high(f4 a, f4 b) { return _mm_unpackhi_ps(a.v, b.v); } // a2 b2 a3 b3
template <int a0, int a1, int b0, int b1> inline f4 pick(f4 a, f4 b)
{
    return _mm_shuffle_ps(a.v, b.v, _MM_SHUFFLE(b1, b0, a1, a0));
}

// The sum of a's lanes in the first lane, that of b's in the second, and so on.
inline f4 sums(f4 a, f4 b, f4 c, f4 d)
{
    const f4 ab = even_lanes(a, b) + odd_lanes(a, b), cd = even_lanes(c, d) + odd_lanes(c, d);
    return even_lanes(ab, cd) + odd_lanes(ab, cd);
}
// One lane further up; the first comes from the other.
inline f4 shift_in(f4 first, f4 x) { return _mm_move_ss(_mm_shuffle_ps(x.v, x.v, _MM_SHUFFLE(2, 1, 0, 0)), first.v); }
// n lanes further up; zeros come in.
template <int n> inline f4 shift_lanes(f4 x) { return _mm_castsi128_ps(_mm_slli_si128(_mm_castps_si128(x.v), 4 * n)); }
inline f4 last_lane_everywhere(f4 x) { return _mm_shuffle_ps(x.v, x.v, _MM_SHUFFLE(3, 3, 3, 3)); }

// a, a + b, a + b + c, a + b + c + d
inline f4 running_sum(f4 x)
{
    x = x + shift_lanes<1>(x);
    return x + shift_lanes<2>(x);
}

inline void transpose(f4& a, f4& b, f4& c, f4& d) { _MM_TRANSPOSE4_PS(a.v, b.v, c.v, d.v); }

// A mask from four words: 0 or -1 for each lane.
inline f4 lane_mask(const std::int32_t* four_words)
{
    return _mm_castsi128_ps(_mm_loadu_si128(reinterpret_cast<const __m128i*>(four_words)));
}

// Four whole numbers, mostly on their way to or from an f4.
struct i4
{
    __m128i v;

    i4() = default;
    i4(__m128i x) : v(x) {}
    i4(std::int32_t x) : v(_mm_set1_epi32(x)) {}
    i4(std::int32_t a, std::int32_t b, std::int32_t c, std::int32_t d) : v(_mm_setr_epi32(a, b, c, d)) {}
    operator __m128i() const { return v; }

    static i4 load_unaligned(const void* p) { return _mm_loadu_si128(static_cast<const __m128i*>(p)); }
    std::int32_t first() const { return _mm_cvtsi128_si32(v); }
    void store_unaligned(void* p) const { _mm_storeu_si128(static_cast<__m128i*>(p), v); }
};

inline i4 operator+(i4 a, i4 b) { return _mm_add_epi32(a.v, b.v); }
inline i4 operator-(i4 a, i4 b) { return _mm_sub_epi32(a.v, b.v); }
inline i4 operator&(i4 a, i4 b) { return _mm_and_si128(a.v, b.v); }
inline i4 operator^(i4 a, i4 b) { return _mm_xor_si128(a.v, b.v); }
inline i4 operator>(i4 a, i4 b) { return _mm_cmpgt_epi32(a.v, b.v); } // a mask, like those of f4
inline i4 operator<<(i4 a, int bits) { return _mm_slli_epi32(a.v, bits); }
inline i4 operator>>(i4 a, int bits) { return _mm_srai_epi32(a.v, bits); } // keeps the sign

// a, a + b, a + b + c, a + b + c + d
inline i4 running_sum(i4 x)
{
    x = x + i4(_mm_slli_si128(x.v, 4));
    return x + i4(_mm_slli_si128(x.v, 8));
}
inline i4 last_lane_everywhere(i4 x) { return _mm_shuffle_epi32(x.v, _MM_SHUFFLE(3, 3, 3, 3)); }

// Products of eight 16-bit numbers, added in pairs.
inline i4 pair_products(const std::int16_t* a, const std::int16_t* b)
{
    return _mm_madd_epi16(i4::load_unaligned(a), i4::load_unaligned(b));
}
// The sum of a's lanes in the first lane, that of b's in the second, and so on.
inline i4 sums(i4 a, i4 b, i4 c, i4 d)
{
    const i4 ab = i4(_mm_unpacklo_epi32(a, b)) + i4(_mm_unpackhi_epi32(a, b));
    const i4 cd = i4(_mm_unpacklo_epi32(c, d)) + i4(_mm_unpackhi_epi32(c, d));
    return i4(_mm_unpacklo_epi64(ab, cd)) + i4(_mm_unpackhi_epi64(ab, cd));
}

inline i4 to_int_nearest(f4 x) { return _mm_cvtps_epi32(x.v); } // ties to even
inline i4 to_int_truncated(f4 x) { return _mm_cvttps_epi32(x.v); }
inline f4 to_float(i4 x) { return _mm_cvtepi32_ps(x.v); }
inline i4 bits_of(f4 x) { return _mm_castps_si128(x.v); }
inline f4 from_bits(i4 x) { return _mm_castsi128_ps(x.v); }

// Two doubles: both channels of a filter, or two voices.
struct d2
{
    __m128d v;

    d2() = default;
    d2(__m128d x) : v(x) {}
    d2(double x) : v(_mm_set1_pd(x)) {}
    d2(double a, double b) : v(_mm_setr_pd(a, b)) {}

    static d2 load(const double* aligned) { return _mm_load_pd(aligned); }
    static d2 load_unaligned(const double* p) { return _mm_loadu_pd(p); }
    void store(double* aligned) const { _mm_store_pd(aligned, v); }
    void store_unaligned(double* p) const { _mm_storeu_pd(p, v); }

    d2& operator+=(d2 b) { return v = _mm_add_pd(v, b.v), *this; }
    d2& operator-=(d2 b) { return v = _mm_sub_pd(v, b.v), *this; }
    d2& operator*=(d2 b) { return v = _mm_mul_pd(v, b.v), *this; }

    double first() const { return _mm_cvtsd_f64(v); }
    double second() const { return _mm_cvtsd_f64(_mm_unpackhi_pd(v, v)); }
};

inline d2 to_double(f4 x) { return _mm_cvtps_pd(x.v); } // the first two lanes
inline f4 to_float(d2 x) { return _mm_cvtpd_ps(x.v); }
inline d2 wide_mask(f4 mask) { return _mm_castps_pd(_mm_unpacklo_ps(mask.v, mask.v)); } // of the first two lanes

inline d2 operator+(d2 a, d2 b) { return _mm_add_pd(a.v, b.v); }
inline d2 operator-(d2 a, d2 b) { return _mm_sub_pd(a.v, b.v); }
inline d2 operator*(d2 a, d2 b) { return _mm_mul_pd(a.v, b.v); }
inline d2 operator/(d2 a, d2 b) { return _mm_div_pd(a.v, b.v); }
inline d2 operator-(d2 a) { return _mm_xor_pd(a.v, _mm_set1_pd(-0.)); }
inline d2 operator<(d2 a, d2 b) { return _mm_cmplt_pd(a.v, b.v); }
inline d2 operator<=(d2 a, d2 b) { return _mm_cmple_pd(a.v, b.v); }
inline d2 operator>(d2 a, d2 b) { return _mm_cmpgt_pd(a.v, b.v); }
inline d2 operator>=(d2 a, d2 b) { return _mm_cmpge_pd(a.v, b.v); }
inline d2 operator==(d2 a, d2 b) { return _mm_cmpeq_pd(a.v, b.v); }
inline d2 operator&(d2 a, d2 b) { return _mm_and_pd(a.v, b.v); }
inline d2 operator|(d2 a, d2 b) { return _mm_or_pd(a.v, b.v); }
inline d2 operator^(d2 a, d2 b) { return _mm_xor_pd(a.v, b.v); }
inline d2 select(d2 mask, d2 where_true, d2 where_false)
{
    return _mm_or_pd(_mm_and_pd(mask.v, where_true.v), _mm_andnot_pd(mask.v, where_false.v));
}
inline bool any(d2 mask) { return _mm_movemask_pd(mask.v) != 0; }
inline d2 min(d2 a, d2 b) { return _mm_min_pd(a.v, b.v); }
inline d2 max(d2 a, d2 b) { return _mm_max_pd(a.v, b.v); }
inline d2 abs(d2 x) { return _mm_andnot_pd(_mm_set1_pd(-0.), x.v); }
inline d2 clamp(d2 x, d2 low, d2 high) { return max(low, min(high, x)); } // what is no number stays none
inline d2 sqrt(d2 x) { return _mm_sqrt_pd(x.v); }
inline d2 swapped(d2 x) { return _mm_shuffle_pd(x.v, x.v, 1); }
