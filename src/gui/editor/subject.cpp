/*
 * Takes down what an id stands for at one moment, so that a later record compares equal only if
 * patch number, control type, owner type, member and label are all the same.
 */
#include "gui/editor/subject.h"

#include "common/effects/effect_slot.h"

static bool is_among(const Parameter& parameter, std::span<const Parameter> controls)
{
    // Works on ids alone, so the controls must not be empty and their ids must rise without gaps.
    return parameter.id >= controls.front().id && parameter.id <= controls.back().id;
}

Subject::Subject(const OvrinPatch& patch, unsigned patch_number, int id)
    : id(id), patch_number(patch_number), control_type(-1)
{
    if (id >= n_total_params) return; // macros are always the same
    const Parameter& parameter = *patch.param_ptr[std::size_t(id)];
    control_type = parameter.control_type;
    if (!parameter.supports_dynamic_name()) label = parameter.get_label(); // else values beside it rename it
    const int entry = parameter.control_group_entry;
    if (parameter.control_group == ControlGroup::effect && is_among(parameter, patch.fx[entry].p)) {
        const FxStorage& effect = patch.fx[entry];
        owner_type = effect.type.value.i;
        // The parameter that picks the member is left out, or changing it would turn it into
        // another subject.
        if (has_members(owner_type) && id != effect.p[0].id) member = effect.p[0].value.i;
    }
    if (parameter.control_group == ControlGroup::oscillator)
        if (const auto& osc = patch.scene[parameter.scene - 1].osc[entry]; is_among(parameter, osc.p))
            owner_type = osc.type.value.i;
    if (control_type == ct_filter_subtype)
        owner_type = patch.scene[parameter.scene - 1].filterunit[entry].type.value.i;
}
