#pragma once

#include <cstdint>

// Lookup tables that depend on nothing: built once per process, when the module is loaded.
// They take the place of pow, exp, sin and tanh in audio code.

float db_to_linear(float db); // limited to -384 to 127
float portamento_curve_exp(float progress);
float portamento_curve_log(float progress);

// Waveshaper rows by type: 0 off, 1 soft, 2 hard, 3 asymmetric, 4 sine, 5 digital; x = (i - 512) / 32.
extern const float (&waveshapers)[6][1024];
float lookup_waveshape(int type, float x); // +-1 outside -16 to 16

// Windowed-sinc rows for a fraction of r / 256 of a sample.
extern const float (&sinc_table)[257][24]; // 12 taps, then their deltas x 2^-16 to the next row; aligned
extern const float (&sinc_table_delay)[257][12];    // 12 taps with a wider band, for delay lines
extern const std::int16_t (&sinc_table_16)[257][8]; // 8 taps x 16384

// Equal temperament: RateTables looks notes up here.
struct EqualTemperament
{
    float ratio[512], inverse[512];             // of note i - 256
    float fine_ratio[1001], fine_inverse[1001]; // of j thousandths of a semitone
};
extern const EqualTemperament& equal_temperament;

// Builds every table unless that is done. Only what runs while modules are being loaded must call it.
void build_tables();
