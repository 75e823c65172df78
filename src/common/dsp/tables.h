#pragma once

#include <cstdint>

// Lookup tables that depend on nothing: built once per process, on first use or before audio starts.
// They take the place of pow, exp, sin and tanh in audio code.

float db_to_linear(float db);
float portamento_curve_exp(float progress);
float portamento_curve_log(float progress);

// Waveshaper rows by type: 0 off, 1 soft, 2 hard, 3 asymmetric, 4 sine, 5 digital; x = (i - 512) / 32.
extern const float (&waveshapers)[6][1024];
float lookup_waveshape(int type, float x);
float lookup_waveshape_fine(int type, float x);

// Windowed-sinc rows for a fraction of r / 256 of a sample.
extern const float (&sinc_table)[257][24];         // 12 taps, then their deltas x 2^-16 to the next row
extern const float (&sinc_table_delay)[257][12];   // 12 taps with a wider band, for delay lines
extern const std::int16_t (&sinc_table_16)[257][8]; // 8 taps x 16384

// Builds every table; constructors of instances call it so that audio never does.
void build_tables();
