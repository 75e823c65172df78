#include "common/effects/effect.h"

#include "common/patch/patch.h"
#include "common/patch/slot_types.h"

bool Effect::process_with_ringout(float* left, float* right, bool input_active)
{
    silent_blocks = input_active ? 0 : silent_blocks + 1;
    const int ringout = ringout_blocks();
    if (ringout >= 0 && silent_blocks >= ringout && silent_blocks != 0) {
        process_controls_only();
        return false;
    }
    process(left, right);
    return true;
}

void Effect::init_ctrltypes()
{
    for (Parameter& parameter : slot->p) {
        parameter.modulatable = true;
        parameter.set_type(ct_none);
    }
    declare_parameters(slot->p, parameters());
    attach_functions();
}

void Effect::set_default_values() { set_declared_values(slot->p, parameters()); }

void Effect::apply_revision_fixups(int patch_revision, int)
{
    upgrade_parameters(slot->p, upgrades(), patch_revision);
}

const char* Effect::group_name(int group) const
{
    return group >= 0 && group < int(headings().size()) ? headings()[group].text : nullptr;
}

int Effect::group_name_row(int group) const
{
    return group >= 0 && group < int(headings().size()) ? headings()[group].row : 0;
}

std::unique_ptr<Effect> create_effect(int, OvrinStorage*, FxStorage*, const ParameterValue*) { return nullptr; }

void declare_effect(FxStorage& slot, DeclareOptions options)
{
    const auto type = create_effect(slot.type.value.i, nullptr, &slot, nullptr);
    if (!type) return;
    type->init_ctrltypes();
    if (options.upgrade_from_revision >= 0)
        type->apply_revision_fixups(options.upgrade_from_revision, OvrinPatch::current_revision);
    if (options.set_defaults) {
        for (Parameter& parameter : slot.p) parameter.value = parameter.default_value;
        type->set_default_values();
    }
}
