/*
 * Turns the type number of a slot into a class. A constant table holds a description, a factory
 * and an object size for each type, and creating, reserving and declaring all look it up through
 * type_of, which answers an unknown number with the sine. Declaring a slot goes in a fixed order:
 * control types first, then upgrades of stored values, then defaults.
 */
#include "common/oscillators/oscillator_types.h"

#include "common/oscillators/alias_oscillator.h"
#include "common/oscillators/audio_input_oscillator.h"
#include "common/oscillators/classic_oscillator.h"
#include "common/oscillators/fm2_oscillator.h"
#include "common/oscillators/fm3_oscillator.h"
#include "common/oscillators/modern_oscillator.h"
#include "common/oscillators/recycled_memory.h"
#include "common/oscillators/sample_hold_oscillator.h"
#include "common/oscillators/sine_oscillator.h"
#include "common/oscillators/string_oscillator.h"
#include "common/oscillators/twist_oscillator.h"
#include "common/oscillators/wavetable_oscillator.h"
#include "common/oscillators/window_oscillator.h"
#include "common/patch/slot_types.h"

namespace
{
struct Type
{
    const OscillatorDescription* description;
    std::unique_ptr<Oscillator> (*create)(SoundContext*, OscillatorStorage*, const ParameterValue*);
    std::size_t size;
};

// The size must be that of the finished class: operator new asks for the same number of bytes, and
// the recycled memory finds its free blocks by size.
template <class Class>
constexpr Type made_of{&Class::description,
                       [](SoundContext* storage, OscillatorStorage* slot,
                          const ParameterValue* values) -> std::unique_ptr<Oscillator> {
                           return std::make_unique<Class>(storage, slot, values);
                       },
                       sizeof(Class)};

// The position in the table is the type number. The assertion below compares only the counts, so
// the order has to be kept by hand.
constexpr Type types[] = {
    made_of<ClassicOscillator>,       made_of<SineOscillator>,       made_of<WavetableOscillator>,
    made_of<SampleAndHoldOscillator>, made_of<AudioInputOscillator>, made_of<FM3Oscillator>,
    made_of<FM2Oscillator>,           made_of<WindowOscillator>,     made_of<ModernOscillator>,
    made_of<StringOscillator>,        made_of<TwistOscillator>,      made_of<AliasOscillator>,
};
static_assert(std::size(types) == n_osc_types, "each type has a class");

const Type& type_of(int number)
{
    return types[number >= 0 && number < n_osc_types ? number : ot_sine];
}
}

std::unique_ptr<Oscillator> create_oscillator(int type, SoundContext* storage, OscillatorStorage* slot,
                                              const ParameterValue* values)
{
    // Until the window table is ready, a window oscillator is replaced by a sine.
    const bool lacks_windows = type == ot_window && !storage->window_wavetable.ready;
    return type_of(lacks_windows ? ot_sine : type).create(storage, slot, values);
}

void reserve_oscillators(int type, int count)
{
    recycled_memory::reserve(type_of(type).size, count);
}

// Works on control types that are already declared, so it has to follow declare_parameters.
static void keep_unipolar_feedback(OscillatorStorage& slot)
{
    for (Parameter& parameter : slot.p)
        if (parameter.control_type == ct_percent_bipolar_extend_four)
            parameter.set_type(ct_percent_extend_four);
}

void declare_oscillator(OscillatorStorage& slot, DeclareOptions options)
{
    const OscillatorDescription& type = *type_of(slot.type.value.i).description;
    const bool in_scene_b = slot.type.scene == 2;
    if (options.set_defaults) slot.extra.has_unipolar_feedback = false;
    // Revision 12 gives true and 13 gives false. Without an upgrade or defaults the flag stays as
    // it was, so declaring a slot again keeps its kind of feedback.
    if (options.upgrade_from_revision >= 0)
        slot.extra.has_unipolar_feedback = options.upgrade_from_revision <= 12;
    // Clears what the previous type declared, as the new one may use fewer parameters.
    for (Parameter& parameter : slot.p) parameter.set_type(ct_none);
    declare_parameters(slot.p, type.parameters);
    if (in_scene_b) declare_parameters(slot.p, type.scene_b_parameters);
    if (slot.extra.has_unipolar_feedback) keep_unipolar_feedback(slot);
    if (type.adjust) type.adjust(slot);

    if (options.upgrade_from_revision >= 0) {
        upgrade_parameters(slot.p, type.upgrades, options.upgrade_from_revision);
        if (type.upgrade) type.upgrade(slot, options.upgrade_from_revision);
    }
    if (options.set_defaults) {
        // From general to particular: the default of the control type, then the declared values,
        // then the type's own function. Where an upgrade is asked for as well, these values
        // replace the upgraded ones.
        for (Parameter& parameter : slot.p) parameter.value = parameter.default_value;
        slot.extra.count = 0;
        set_declared_values(slot.p, type.parameters);
        if (in_scene_b) set_declared_values(slot.p, type.scene_b_parameters);
        if (type.set_defaults) type.set_defaults(slot);
    }
}
