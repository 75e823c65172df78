#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/lanes.h"
#include "common/dsp/rate_tables.h"

#include <algorithm>
#include <cstdint>

// The filter stage of a scene, four voices at a time: each voice is one lane. Every ramped value has its step
// per sample beside it.

// What a group has for each of its voices. With Word = float it is a voice's own copy, in the same order.
template <class Word> struct FilterStageWords
{
    Word gain, feedback, mix_a, mix_b, drive;
    Word gain_delta, feedback_delta, mix_a_delta, mix_b_delta, drive_delta;
    Word out_gain_l, out_gain_r, out_gain_l_delta, out_gain_r_delta;
    Word out2_gain_l, out2_gain_r, out2_gain_l_delta, out2_gain_r_delta;
    Word ws_lowpass;
    Word feedback_line_l, feedback_line_r;
};

// One filter for four voices. Coefficients advance by their delta every sample.
struct QuadFilterUnitState
{
    static constexpr int registers = 12; // the largest unit has 9

    f4 coeff[8];
    f4 coeff_delta[8];
    f4 reg[registers];                  // zero when a voice starts
    float* delay_line[4];               // combs only; each voice's own
    std::int32_t line_size;             // of them: a power of two
    alignas(16) std::int32_t active[4]; // all bits set for a lane in use
    std::int32_t position[4];           // where a comb writes next
};

// One group of four voices.
struct QuadFilterState : FilterStageWords<f4>
{
    QuadFilterUnitState unit[4]; // filter A, filter B, and their right channels in "Wide"
    f4 input_l[BLOCK_SIZE_OVERSAMPLED], input_r[BLOCK_SIZE_OVERSAMPLED];
};

void reset_quad_filter_state(QuadFilterState&); // all but the units

using FilterUnitFunction = f4 (*)(QuadFilterUnitState&, f4 input);
using WaveshaperFunction = f4 (*)(f4 input, f4 drive);

// Null for no filter.
FilterUnitFunction get_filter_unit_function(int type, int subtype);
WaveshaperFunction get_waveshaper_function(int type);

// Starts lanes anew whose registers hold an invalid number. Who calls unit functions calls
// this after each block.
void drop_invalid_state(QuadFilterUnitState&);

// The delay line of a comb is so long that it reaches equally low at every rate. With the bit comb_long in
// its subtype a comb goes down to echoes.
inline constexpr int comb_long = 0x200;
inline constexpr int comb_input = 4;      // its coefficient: how much of the sound it hears
inline constexpr int comb_line_tail = 12; // a line repeats its first samples after its end
inline constexpr int largest_comb_line = 4 * 2048;
constexpr int comb_line_size(float samplerate, bool is_long)
{
    return std::min(line_multiple(samplerate), 4) * (is_long ? 131072 : 2048);
}

struct FilterStage
{
    int configuration;
    int type_a, subtype_a;
    int type_b, subtype_b;
    int waveshaper;

    bool operator==(const FilterStage&) const = default;
};

// Renders 64 samples of all groups of a scene, side by side, and adds them to its output.
void render_filter_groups(QuadFilterState* groups, int count, const FilterStage&, float* out_l, float* out_r);
