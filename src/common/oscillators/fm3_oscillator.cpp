/*
 * Gives the shared FM carrier three modulators. modulate turns the parameters into a step and a
 * depth for each, and the modulators add their sines to the block of phase offsets that the base
 * class then plays. For the first two, ratio_step decides whether the step comes from the carrier
 * or from a fixed frequency, and the labels of their parameters follow the same switch.
 */
#include "common/oscillators/fm3_oscillator.h"

#include "common/parameters/control_types.h"

namespace
{
enum FM3Parameter
{
    p_m1_amount,
    p_m1_ratio,
    p_m2_amount,
    p_m2_ratio,
    p_m3_amount,
    p_m3_frequency,
    // Has to stay at index 6, where the base class reads it.
    p_feedback
};

constexpr float middle_of_ratios = 16.f; // 440 Hz, or a ratio of 1 in the extended range

void name_ratios(OscillatorStorage& osc)
{
    osc.p[p_m1_ratio].set_label(osc.p[p_m1_ratio].absolute ? "M1 Frequency" : "M1 Ratio");
    osc.p[p_m2_ratio].set_label(osc.p[p_m2_ratio].absolute ? "M2 Frequency" : "M2 Ratio");
}

// In cycles.
double depth_of(float amount)
{
    // Half the amount gives 2 cycles, an eighth of the full 16.
    return 16. * amount * amount * amount;
}
}

// clang-format off
constinit const OscillatorDescription FM3Oscillator::description = {
    .parameters = {
        {p_m1_amount, "M1 Amount", ct_percent, {.value = 0.f}},
        {p_m1_ratio, "M1 Ratio", ct_fm_ratio, {.value = 1.f}},
        {p_m2_amount, "M2 Amount", ct_percent, {.value = 0.f}},
        {p_m2_ratio, "M2 Ratio", ct_fm_ratio, {.value = 1.f}},
        {p_m3_amount, "M3 Amount", ct_percent, {.value = 0.f}},
        {p_m3_frequency, "M3 Frequency", ct_frequency_audible, {.value = 0.f}},
        {p_feedback, "Feedback", ct_percent_bipolar_extend_four, {.value = 0.f}},
    },
    .upgrades = {
        {13, p_m1_ratio, ParameterUpgrade::set_absolute, 0.f},
        {13, p_m2_ratio, ParameterUpgrade::set_absolute, 0.f},
    },
    .adjust = name_ratios,
    .upgrade = [](OscillatorStorage& osc, int revision) {
        if (revision <= 15) osc.retrigger.value.b = true;
        name_ratios(osc);
    },
    .set_defaults = [](OscillatorStorage& osc) {
        for (const int ratio : {p_m1_ratio, p_m2_ratio}) {
            Parameter& parameter = osc.p[ratio];
            // With absolute set, the default of 1 would mean about note 4.3 instead of 69.
            if (parameter.absolute || parameter.extend_range) parameter.value.f = middle_of_ratios;
        }
    },
};
// clang-format on

void FM3Oscillator::start_note(const NoteStart& start)
{
    const double phase = first_phase(start);
    start_carrier(phase, start);
    for (Modulator* modulator : {&m1, &m2, &m3}) modulator->start(phase);
}

double FM3Oscillator::ratio_step(int parameter, double carrier_step) const
{
    Parameter& setting = osc_storage->p[parameter];
    // A value v becomes note 69 v / 16, so 16 gives 69 and 32 gives 138, whatever the carrier
    // does.
    if (setting.absolute)
        return cycles_per_sample(69.f + 69.f * (value(parameter) - middle_of_ratios) / middle_of_ratios);
    // A ratio of 4 gives four times the carrier's step, -4 a quarter of it.
    const float ratio = setting.apply_extended_range(value(parameter));
    return carrier_step * (ratio < 0.f ? -1.f / ratio : ratio); // negative: one to so many
}

void FM3Oscillator::modulate(Block& offset, double carrier_step)
{
    m1.add_to(offset, ratio_step(p_m1_ratio, carrier_step), depth_of(value(p_m1_amount)));
    m2.add_to(offset, ratio_step(p_m2_ratio, carrier_step), depth_of(value(p_m2_amount)));
    // A setting of 0 is note 60, whichever note is played.
    m3.add_to(offset, cycles_per_sample(value(p_m3_frequency) + 60.f), depth_of(value(p_m3_amount)));
}
