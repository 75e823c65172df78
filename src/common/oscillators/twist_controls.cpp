/*
 * Gives controls of a Twist slot names and polarity that depend on the engine chosen beside them.
 * Attaching only stores pointers to constant objects in the parameters. When a name or range is
 * asked for, the object finds the parameter's slot through its storage pointer, reads the engine
 * number there and looks up a table row, so a change of engine needs no update here. The gate's
 * decay looks up its switch in the same slot.
 */
#include "common/oscillators/twist_controls.h"

#include "common/parameters/control_types.h"
#include "common/parameters/highest_choice.h"
#include "common/patch/patch.h"

#include <cstdint>
#include <iterator>

namespace
{
// What an engine makes of a control; * where it goes to both sides of a middle.
struct EngineControls
{
    const char *harmonics, *timbre, *morph;
    const char *second_sound, *second_sound_panned;
};
constexpr EngineControls engine_controls[] = {
    {"*Detune", "*Square Shape", "*Saw Shape", "Sync Mix", "Main<>Sync Pan"},
    {"*Waveshaper", "Fold", "Asymmetry", "Variation Mix", "Main<>Variation Pan"},
    {"Ratio", "Amount", "*Feedback", "Sub Mix", "Main<>Sub Pan"},
    {"Ratio/Type", "Formant", "Shape", "PD Mix", "Main<>PD Pan"},
    {"Bump", "Peak", "Shape", "Organ Mix", "Main<>Organ Pan"},
    {"*Bank", "Morph X", "Morph Y", "Lo-Fi Mix", "Main<>Lo-Fi Pan"},
    {"Type", "*Inversion", "*Shape", "Root Mix", "Main<>Root Pan"},
    {"Speak", "*Species", "Segment", "Raw Mix", "Main<>Raw Pan"},
    {"Pitch Random", "Grain Density", "Grain Duration", "Sine Mix", "Main<>Sine Pan"},
    {"Type", "Clock Frequency", "Resonance", "Dual Peak Mix", "Main<>Dual Peak Pan"},
    {"Freq Random", "Density", "*Filter Type", "Raw Mix", "Main<>Raw Pan"},
    {"Inharmonicity", "Brightness", "Decay Time", "Exciter Mix", "Main<>Exciter Pan"},
    {"Material", "Brightness", "Decay Time", "Exciter Mix", "Main<>Exciter Pan"},
    {"Sharpness", "Brightness", "Decay Time", "Variation Mix", "Main<>Variation Pan"},
    {"*Tone<>Noise", "Model", "Decay Time", "Variation Mix", "Main<>Variation Pan"},
    {"*Tone<>Noise", "Low Cut", "Decay Time", "Variation Mix", "Main<>Variation Pan"},
};
// The engine number is the row index, so rows must stand in the order of the engine numbers. This
// check notices a missing or surplus row, not a swapped one.
static_assert(std::size(engine_controls) == highest_choice(ct_twist_engine) + 1, "each engine has a row");

// Parameters count scenes from 1, the patch from 0. The storage pointer is followed unchecked, so
// callers test it first.
OscillatorStorage& slot_of(const Parameter& parameter)
{
    return parameter.storage->get_patch().scene[parameter.scene - 1].osc[parameter.control_group_entry];
}

// Null while another type or a patch of a later version is there.
const EngineControls* controls_beside(const Parameter& parameter)
{
    if (!parameter.storage) return nullptr;
    const OscillatorStorage& slot = slot_of(parameter);
    const Parameter& engine = slot.p[p_engine];
    const std::int32_t number = engine.value.i;
    // The number counts as an engine only if both the slot and its first parameter are of the
    // Twist kind. The range check then keeps the lookup inside the table.
    const bool known = slot.type.value.i == ot_twist && engine.control_type == ct_twist_engine &&
                       number >= 0 && number < std::int32_t(std::size(engine_controls));
    return known ? &engine_controls[number] : nullptr;
}

// The member pointer picks the column of the row, so one class serves harmonics, timbre and morph.
struct EngineControlMeaning final : ParameterDynamicNameFunction, ParameterDynamicBoolFunction
{
    const char* EngineControls::*text;

    constexpr explicit EngineControlMeaning(const char* EngineControls::*text) : text(text) {}
    const char* name(const Parameter& parameter) const override
    {
        const EngineControls* controls = controls_beside(parameter);
        if (!controls) return "ERROR";
        const char* name = controls->*text;
        // The star is a mark, not part of the name: "*Detune" is shown as "Detune", while "Ratio"
        // stays as it is.
        return *name == '*' ? name + 1 : name;
    }
    bool value(const Parameter& parameter) const override // whether it is bipolar
    {
        const EngineControls* controls = controls_beside(parameter);
        // Without a row the control counts as unipolar.
        return controls && *(controls->*text) == '*';
    }
};

// The second sound is mixed in, or both are panned.
struct SecondSoundMeaning final : ParameterDynamicNameFunction, ParameterDynamicBoolFunction
{
    const char* name(const Parameter& parameter) const override
    {
        const EngineControls* controls = controls_beside(parameter);
        if (!controls) return "ERROR";
        // With the third row this gives "Main<>Sub Pan" when extended and "Sub Mix" when not.
        return parameter.extend_range ? controls->second_sound_panned : controls->second_sound;
    }
    bool value(const Parameter& parameter) const override
    {
        return controls_beside(parameter) && parameter.extend_range;
    }
};

// Decay is greyed out together with the gate's response, whose parameter is also handed out as the
// driver.
struct FollowsGate final : ParameterDynamicDeactivationFunction
{
    bool value(const Parameter& decay) const override
    {
        // A parameter without storage counts as active.
        return decay.storage && slot_of(decay).p[p_lpg_response].deactivated;
    }
    Parameter* driver(const Parameter& decay) const override
    {
        return decay.storage ? &slot_of(decay).p[p_lpg_response] : nullptr;
    }
};

// Parameters keep the addresses of these objects, so they must have static lifetime.
constexpr EngineControlMeaning harmonics(&EngineControls::harmonics), timbre(&EngineControls::timbre),
    morph(&EngineControls::morph);
constexpr SecondSoundMeaning second_sound;
constexpr FollowsGate follows_gate;

// One object fills both roles; each assignment converts its address to another base class, so
// Meaning must derive from both.
template <class Meaning> void attach(Parameter& parameter, const Meaning& meaning)
{
    parameter.dynamic_name = &meaning;
    parameter.dynamic_bipolar = &meaning;
}
}

void attach_engine_meanings(OscillatorStorage& slot)
{
    attach(slot.p[p_harmonics], harmonics);
    attach(slot.p[p_timbre], timbre);
    attach(slot.p[p_morph], morph);
    attach(slot.p[p_aux_mix], second_sound);
    slot.p[p_lpg_decay].dynamic_deactivation = &follows_gate;
}
