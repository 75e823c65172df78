#include "common/oscillators/oscillator.h"

#include "common/oscillators/modern_oscillator.h"
#include "common/oscillators/sine_oscillator.h"
#include "common/patch/patch.h"
#include "common/patch/slot_types.h"

void Oscillator::init(float, bool, bool) {}

void Oscillator::render_block(float, float, bool, bool, float) {}

void Oscillator::init_ctrltypes(int, int) { declare_parameters(osc_storage->p, parameters()); }

void Oscillator::set_default_values() { set_declared_values(osc_storage->p, parameters()); }

void Oscillator::reset_extra_data() { osc_storage->extra.count = 0; }

void Oscillator::apply_revision_fixups(int patch_revision, int)
{
    upgrade_parameters(osc_storage->p, upgrades(), patch_revision);
}

std::unique_ptr<Oscillator> create_oscillator(int type, OvrinStorage* storage, OscillatorStorage* osc_storage,
                                              const ParameterValue* values)
{
    if (type < 0 || type >= n_osc_types) type = ot_sine;
    switch (type) {
    case ot_sine: return std::make_unique<SineOscillator>(storage, osc_storage, values);
    case ot_modern: return std::make_unique<ModernOscillator>(storage, osc_storage, values);
    default: return std::make_unique<Oscillator>(storage, osc_storage, values);
    }
}

void declare_oscillator(OscillatorStorage& slot, int scene, int osc, DeclareOptions options)
{
    for (Parameter& parameter : slot.p) parameter.set_type(ct_none);
    const auto type = create_oscillator(slot.type.value.i, nullptr, &slot, nullptr);
    type->init_ctrltypes(scene, osc);
    if (options.upgrade_from_revision >= 0)
        type->apply_revision_fixups(options.upgrade_from_revision, OvrinPatch::current_revision);
    if (options.set_defaults) {
        for (Parameter& parameter : slot.p) parameter.value = parameter.default_value;
        type->set_default_values();
        type->reset_extra_data();
    }
}
