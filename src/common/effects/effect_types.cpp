/*
 * Finds the class and the description that belong to a type number, in one constant table. Numbers
 * outside the table act like the type that is off: no description, no latency, no effect.
 * Declaring a slot's parameters and asking for its latency need just the description, so both work
 * before any effect exists.
 */
#include "common/effects/effect_types.h"

#include "common/effects/chorus.h"
#include "common/effects/combulator.h"
#include "common/effects/conditioner.h"
#include "common/effects/distortion.h"
#include "common/effects/dual_delay.h"
#include "common/effects/ensemble.h"
#include "common/effects/eq_3_band.h"
#include "common/effects/exciter.h"
#include "common/effects/flanger.h"
#include "common/effects/freqshift.h"
#include "common/effects/graphic_eq.h"
#include "common/effects/neuron.h"
#include "common/effects/nimbus.h"
#include "common/effects/phaser.h"
#include "common/effects/resonator.h"
#include "common/effects/reverb1.h"
#include "common/effects/reverb2.h"
#include "common/effects/ring_modulator.h"
#include "common/effects/rotary_speaker.h"
#include "common/effects/strandel.h"
#include "common/effects/tape.h"
#include "common/effects/tarn.h"
#include "common/effects/treemonster.h"
#include "common/effects/vocoder.h"
#include "common/patch/slot_types.h"

#include <type_traits>

namespace
{
struct Type
{
    const EffectDescription* description;
    std::unique_ptr<Effect> (*create)(SoundContext*, FxStorage*, const ParameterValue*, int member);
};

// One constant for each class. The lambda captures nothing, so it converts to the plain function
// pointer that Type holds.
template <class Class>
constexpr Type made_of{
    &Class::description,
    [](SoundContext* storage, FxStorage* slot, const ParameterValue* values,
       int member) -> std::unique_ptr<Effect> {
        // Decided at compile time: a class whose constructor takes a member gets it, and for the
        // others the number is dropped.
        if constexpr (std::is_constructible_v<Class, SoundContext*, FxStorage*, const ParameterValue*, int>)
            return std::make_unique<Class>(storage, slot, values, member);
        else
            return std::make_unique<Class>(storage, slot, values);
    }};

constexpr Type none{};

// The index is the type number, so moving an entry would make stored settings name another effect.
// The assertion below notices a wrong count, but not two entries that were swapped.
constexpr Type types[] = {
    none, // off
    made_of<DualDelayEffect>,
    made_of<Reverb1Effect>,
    made_of<PhaserEffect>,
    made_of<RotarySpeakerEffect>,
    made_of<DistortionEffect>,
    made_of<Eq3BandEffect>,
    made_of<FreqshiftEffect>,
    made_of<ConditionerEffect>,
    made_of<ChorusEffect>,
    made_of<VocoderEffect>,
    made_of<Reverb2Effect>,
    made_of<FlangerEffect>,
    made_of<RingModulatorEffect>,
    made_of<StrandelEffect>,
    made_of<tarndsp::NeuronEffect>,
    made_of<GEQ11Effect>,
    made_of<ResonatorEffect>,
    made_of<tarndsp::TARNEffect>,
    made_of<tarndsp::ExciterEffect>,
    made_of<BBDEnsembleEffect>,
    made_of<CombulatorEffect>,
    made_of<NimbusEffect>,
    made_of<tarndsp::TapeEffect>,
    made_of<TreemonsterEffect>,
};
static_assert(std::size(types) == n_fx_types, "each type has a class");

const Type& type_of(int number)
{
    return number >= 0 && number < n_fx_types ? types[number] : none;
}
}

const EffectDescription* effect_description(int type)
{
    return type_of(type).description;
}

int effect_latency(const FxStorage& slot, float samplerate)
{
    const EffectDescription* type = effect_description(slot.type.value.i);
    return type && type->latency ? type->latency(std::span(slot.p), samplerate) : 0;
}

int Effect::latency() const
{
    // Follows the type and values that the slot has now, not the class of this object.
    return effect_latency(*slot, storage->samplerate);
}

std::unique_ptr<Effect> create_effect(int type, SoundContext* storage, FxStorage* slot,
                                      const ParameterValue* values, int member)
{
    const auto create = type_of(type).create;
    return create ? create(storage, slot, values, member) : nullptr;
}

void declare_effect(FxStorage& slot, DeclareOptions options)
{
    const EffectDescription* type = effect_description(slot.type.value.i);
    if (!type) return;
    const std::span<Parameter> parameters = slot.p;
    // What the type leaves undeclared ends up without a control type, whatever the slot held
    // before.
    for (Parameter& parameter : parameters) {
        parameter.modulatable = true;
        parameter.set_type(ct_none);
    }
    declare_parameters(parameters, type->parameters);
    if (type->adjust) type->adjust(parameters);

    if (options.upgrade_from_revision >= 0)
        upgrade_parameters(parameters, type->upgrades, options.upgrade_from_revision);
    if (options.set_defaults) {
        // The general defaults go first, so that values which the type's own table sets can
        // replace them.
        for (Parameter& parameter : parameters) parameter.value = parameter.default_value;
        set_declared_values(parameters, type->parameters);
    }
    if (!type->declare_member) return;
    // Has to stand there before declare_member(), which reads it to know whose controls to
    // declare.
    if (options.member >= 0) parameters[0].value.i = options.member;
    type->declare_member(parameters);
    // Defaults of the member's controls exist just since the call above, so they are copied now.
    // The first parameter is left out, or its default would replace the chosen member.
    if (options.member >= 0)
        for (Parameter& parameter : parameters.subspan(1)) parameter.value = parameter.default_value;
}
