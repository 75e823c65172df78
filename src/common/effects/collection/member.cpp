/*
 * Changes to a member's settings are only noted here: the setters store a new value and raise
 * settings_changed, and the next process_float() has the member work out what follows.
 */
#include "common/effects/collection/member.h"

void StrandelBaseClass::set_sample_rate(double hertz)
{
    if (settings.sample_rate == hertz) return;
    settings.sample_rate = hertz;
    settings.overall_scale = hertz / 44100;
    settings_changed = true;
}

void StrandelBaseClass::set_parameter(int index, float value)
{
    if (settings.values[index] == value) return;
    settings.values[index] = value;
    settings_changed = true;
}

std::unique_ptr<StrandelBaseClass> DataSheet::create(double sample_rate) const
{
    std::unique_ptr<StrandelBaseClass> member = construct();
    member->set_sample_rate(sample_rate);
    for (int i = 0; i < parameter_count(); ++i) member->set_parameter(i, controls[i].initial);
    return member;
}

// create() takes this count as the limit of its index, so the named controls must come first,
// without a gap.
int DataSheet::parameter_count() const
{
    return int(
        std::ranges::count_if(controls, [](const Control& control) { return control.name != nullptr; }));
}
