#include "common/oscillators/oscillator.h"

#include "common/oscillators/audio_input_oscillator.h"
#include "common/oscillators/classic_oscillator.h"
#include "common/oscillators/fm2_oscillator.h"
#include "common/oscillators/fm3_oscillator.h"
#include "common/oscillators/modern_oscillator.h"
#include "common/oscillators/recycled_memory.h"
#include "common/oscillators/sample_hold_oscillator.h"
#include "common/oscillators/sine_oscillator.h"
#include "common/oscillators/string_oscillator.h"
#include "common/oscillators/wavetable_oscillator.h"
#include "common/oscillators/window_oscillator.h"
#include "common/patch/patch.h"
#include "common/patch/slot_types.h"
#include "common/storage/storage.h"

void Oscillator::init(float, bool, bool) {}

void Oscillator::render_block(float, float, bool, bool, float) {}

void Oscillator::init_ctrltypes(int, int)
{
    declare_parameters(osc_storage->p, parameters());
}

void Oscillator::set_default_values()
{
    set_declared_values(osc_storage->p, parameters());
}

void Oscillator::reset_extra_data()
{
    osc_storage->extra.count = 0;
}

void Oscillator::apply_revision_fixups(int patch_revision, int)
{
    upgrade_parameters(osc_storage->p, upgrades(), patch_revision);
}

// ---- The types

namespace
{
struct OscillatorClass
{
    std::unique_ptr<Oscillator> (*create)(OvrinStorage*, OscillatorStorage*, const ParameterValue*);
    std::size_t size;
};

template <class Type>
constexpr OscillatorClass made_of{
    [](OvrinStorage* storage, OscillatorStorage* slot, const ParameterValue* values) {
        return std::unique_ptr<Oscillator>(new Type(storage, slot, values));
    },
    sizeof(Type)};

constexpr auto silence = made_of<Oscillator>; // without parameters

constexpr OscillatorClass classes[n_osc_types] = {
    made_of<ClassicOscillator>,
    made_of<SineOscillator>,
    made_of<WavetableOscillator>,
    made_of<SampleAndHoldOscillator>,
    made_of<AudioInputOscillator>,
    made_of<FM3Oscillator>,
    made_of<FM2Oscillator>,
    made_of<WindowOscillator>,
    made_of<ModernOscillator>,
    made_of<StringOscillator>,
    silence, // twist
    silence, // alias
};

const OscillatorClass& class_of(int type)
{
    return classes[type >= 0 && type < n_osc_types ? type : ot_sine];
}
}

std::unique_ptr<Oscillator> create_oscillator(int type, OvrinStorage* storage, OscillatorStorage* osc_storage,
                                              const ParameterValue* values)
{
    const bool lacks_windows = type == ot_window && storage && !storage->window_wavetable.ready;
    return class_of(lacks_windows ? ot_sine : type).create(storage, osc_storage, values);
}

void* Oscillator::operator new(std::size_t size)
{
    return recycled_memory::take(size);
}

void Oscillator::operator delete(void* memory, std::size_t size) noexcept
{
    recycled_memory::give_back(memory, size);
}

void Oscillator::reserve(int type, int count)
{
    recycled_memory::reserve(class_of(type).size, count);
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
