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
    p_feedback
};

constexpr ParameterDeclaration declarations[] = {
    {p_m1_amount, "M1 Amount", ct_percent, {.value = 0.f}},
    {p_m1_ratio, "M1 Ratio", ct_fm_ratio, {.value = 1.f}},
    {p_m2_amount, "M2 Amount", ct_percent, {.value = 0.f}},
    {p_m2_ratio, "M2 Ratio", ct_fm_ratio, {.value = 1.f}},
    {p_m3_amount, "M3 Amount", ct_percent, {.value = 0.f}},
    {p_m3_frequency, "M3 Frequency", ct_frequency_audible, {.value = 0.f}},
    {p_feedback, "Feedback", ct_percent_bipolar_extend_four, {.value = 0.f}},
};

constexpr ParameterUpgrade repairs[] = {
    {12, p_feedback, ParameterUpgrade::set_control_type, ct_percent_extend_four},
    {13, p_m1_ratio, ParameterUpgrade::set_absolute, 0.f},
    {13, p_m2_ratio, ParameterUpgrade::set_absolute, 0.f},
};

constexpr float middle_of_ratios = 16.f; // 440 Hz, or a ratio of 1 in the extended range

// In cycles.
double depth_of(float amount)
{
    return 16. * amount * amount * amount;
}
}

std::span<const ParameterDeclaration> FM3Oscillator::parameters() const
{
    return declarations;
}
std::span<const ParameterUpgrade> FM3Oscillator::upgrades() const
{
    return repairs;
}

void FM3Oscillator::init_ctrltypes(int scene, int osc)
{
    FmOscillator::init_ctrltypes(scene, osc);
    name_ratios();
}

void FM3Oscillator::apply_revision_fixups(int patch_revision, int current_revision)
{
    FmOscillator::apply_revision_fixups(patch_revision, current_revision);
    name_ratios();
}

void FM3Oscillator::name_ratios()
{
    Parameter* const p = osc_storage->p;
    p[p_m1_ratio].set_label(p[p_m1_ratio].absolute ? "M1 Frequency" : "M1 Ratio");
    p[p_m2_ratio].set_label(p[p_m2_ratio].absolute ? "M2 Frequency" : "M2 Ratio");
}

void FM3Oscillator::set_default_values()
{
    FmOscillator::set_default_values();
    for (const int ratio : {p_m1_ratio, p_m2_ratio}) {
        Parameter& parameter = osc_storage->p[ratio];
        if (parameter.absolute || parameter.extend_range) parameter.value.f = middle_of_ratios;
    }
}

void FM3Oscillator::init(float, bool is_display, bool nonzero_init_drift)
{
    const double phase = choose_phase(is_display);
    start_carrier(phase, nonzero_init_drift);
    for (Modulator* modulator : {&m1, &m2, &m3}) modulator->start(phase);
}

double FM3Oscillator::ratio_step(int parameter, double carrier_step) const
{
    Parameter& setting = osc_storage->p[parameter];
    if (setting.absolute)
        return step_of(69.f + 69.f * (value(parameter) - middle_of_ratios) / middle_of_ratios);
    const float ratio = setting.apply_extended_range(value(parameter));
    return carrier_step * (ratio < 0.f ? -1.f / ratio : ratio); // negative: one to so many
}

void FM3Oscillator::modulate(Block& offset, double carrier_step)
{
    m1.add_to(offset, ratio_step(p_m1_ratio, carrier_step), depth_of(value(p_m1_amount)));
    m2.add_to(offset, ratio_step(p_m2_ratio, carrier_step), depth_of(value(p_m2_amount)));
    m3.add_to(offset, step_of(value(p_m3_frequency) + 60.f), depth_of(value(p_m3_amount)));
}
