#pragma once

#include <algorithm>
#include <cstdint>

// Small operations on blocks of samples, aligned to 16 bytes. Lengths are quads: groups of four floats.

void clear_block(float* dst, int quads);
void clear_block_antidenormal(float* dst, int quads); // -1e-15, -1e-15, 1e-15, 1e-15, ...
void copy_block(const float* src, float* dst, int quads);
void accumulate_block(const float* src, float* dst, int quads);
void add_block(const float* a, const float* b, float* out, int quads);
void mul_block(const float* a, const float* b, float* out, int quads);
void mul_block_scalar(const float* src, float factor, float* dst, int quads);
void hardclip_block(float* block, int quads);  // to +-1
void hardclip_block8(float* block, int quads); // to +-8
void softclip_block(float* block, int quads);
float get_absmax_block(const float* block, int quads);

// 16-bit samples hold 16384 for full scale. Lengths are samples.
void float_to_int16_block(const float* src, std::int16_t* dst, int count);
void int16_to_float_block(const std::int16_t* src, float* dst, int count);
void halve_int16_block(const std::int16_t* src, std::int16_t* dst, int count);

// clang-format off
inline int limit_range(int x, int low, int high) { return std::max(std::min(x, high), low); }
inline float limit_range(float x, float low, float high) { return x > high ? high : x < low ? low : x; }
inline double limit_range(double x, double low, double high) { return x > high ? high : x < low ? low : x; }
