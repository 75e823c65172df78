/*
 * Gives the shared FM carrier two modulators at whole multiples of its step, shifted by equal
 * amounts in opposite directions. start_note sets all three phases once. After that the base class
 * calls modulate for each block, which writes the smoothed phase setting and has both modulators
 * add their sines to it.
 */
#include "common/oscillators/fm2_oscillator.h"

#include "common/parameters/control_types.h"

#include <cmath>
#include <numbers>

namespace
{
enum FM2Parameter
{
    p_m1_amount,
    p_m1_ratio,
    p_m2_amount,
    p_m2_ratio,
    p_offset,
    p_phase,
    // Has to stay at index 6, where the base class reads it.
    p_feedback
};

// In cycles: a quarter of FM3's.
double depth_of(float amount)
{
    return 4. * amount * amount * amount;
}
}

// clang-format off
constinit const OscillatorDescription FM2Oscillator::description = {
    .parameters = {
        {p_m1_amount, "M1 Amount", ct_percent, {.value = 0.f}},
        {p_m1_ratio, "M1 Ratio", ct_fm_ratio_int, {.value = 1.f}},
        {p_m2_amount, "M2 Amount", ct_percent, {.value = 0.f}},
        {p_m2_ratio, "M2 Ratio", ct_fm_ratio_int, {.value = 1.f}},
        {p_offset, "M1/2 Offset", ct_frequency_shift, {.value = 0.f}},
        {p_phase, "M1/2 Phase", ct_percent, {.value = 0.f}},
        {p_feedback, "Feedback", ct_percent_bipolar_extend_four, {.value = 0.f}},
    },
    .upgrade = [](OscillatorStorage& osc, int revision) {
        if (revision <= 15) osc.retrigger.value.b = true;
    },
};
// clang-format on

// The carrier makes up for where the modulators start, so that a note begins near zero.
void FM2Oscillator::start_note(const NoteStart& start)
{
    const double phase = value(p_phase) + first_phase(start);
    const double depth = depth_of(value(p_m1_amount)) + depth_of(value(p_m2_amount));
    m1.start(phase);
    m2.start(phase);
    // With M1 Amount at 0.5, Phase at 0.25 and a first phase of 0, depth is 0.5 and the sine 1:
    // the carrier starts at -0.75, and the offset of 0.25 + 0.5 brings the sum to 0.
    start_carrier(-phase - std::sin(2. * std::numbers::pi * phase) * depth, start);
}

void FM2Oscillator::modulate(Block& offset, double carrier_step)
{
    phase_offset_lag.new_value(value(p_phase));
    // Overwrites the block, so it must come before the modulators, which add to it.
    phase_offset_lag.process_block(offset);
    const double apart = value(p_offset) * storage->dsamplerate_inv * 0.5 / std::numbers::pi;
    m1.add_to(offset, int_value(p_m1_ratio) * carrier_step + apart, depth_of(value(p_m1_amount)));
    m2.add_to(offset, int_value(p_m2_ratio) * carrier_step - apart, depth_of(value(p_m2_amount)));
}
