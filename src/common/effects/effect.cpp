#include "common/effects/effect.h"

#include "common/dsp/approximations.h"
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
#include "common/effects/tape.h"
#include "common/effects/tarn.h"
#include "common/effects/treemonster.h"
#include "common/effects/vocoder.h"
#include "common/patch/patch.h"
#include "common/patch/slot_types.h"
#include "common/storage/storage.h"

#include <algorithm>

// clang-format off
std::unique_ptr<Effect> create_effect(int type, OvrinStorage* storage, FxStorage* slot, const ParameterValue* values)
{
    switch (type) {
    case fxt_delay: return std::make_unique<DualDelayEffect>(storage, slot, values);
    case fxt_reverb1: return std::make_unique<Reverb1Effect>(storage, slot, values);
    case fxt_phaser: return std::make_unique<PhaserEffect>(storage, slot, values);
    case fxt_rotary: return std::make_unique<RotarySpeakerEffect>(storage, slot, values);
    case fxt_distortion: return std::make_unique<DistortionEffect>(storage, slot, values);
    case fxt_eq: return std::make_unique<Eq3BandEffect>(storage, slot, values);
    case fxt_freqshift: return std::make_unique<FreqshiftEffect>(storage, slot, values);
    case fxt_conditioner: return std::make_unique<ConditionerEffect>(storage, slot, values);
    case fxt_chorus: return std::make_unique<ChorusEffect>(storage, slot, values);
    case fxt_vocoder: return std::make_unique<VocoderEffect>(storage, slot, values);
    case fxt_reverb2: return std::make_unique<Reverb2Effect>(storage, slot, values);
    case fxt_flanger: return std::make_unique<FlangerEffect>(storage, slot, values);
    case fxt_ring_modulator: return std::make_unique<RingModulatorEffect>(storage, slot, values);
    case fxt_neuron: return std::make_unique<tarndsp::NeuronEffect>(storage, slot, values);
    case fxt_graphic_eq: return std::make_unique<GEQ11Effect>(storage, slot, values);
    case fxt_resonator: return std::make_unique<ResonatorEffect>(storage, slot, values);
    case fxt_tarn: return std::make_unique<tarndsp::TARNEffect>(storage, slot, values);
    case fxt_exciter: return std::make_unique<tarndsp::ExciterEffect>(storage, slot, values);
    case fxt_ensemble: return std::make_unique<BBDEnsembleEffect>(storage, slot, values);
    case fxt_combulator: return std::make_unique<CombulatorEffect>(storage, slot, values);
    case fxt_nimbus: return std::make_unique<NimbusEffect>(storage, slot, values);
    case fxt_tape: return std::make_unique<tarndsp::TapeEffect>(storage, slot, values);
    case fxt_treemonster: return std::make_unique<TreemonsterEffect>(storage, slot, values);
    default: return nullptr;
    }
}
// clang-format on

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

// Silences what is no number or beyond all levels. Returns whether there was any.
static bool remove_invalid(float* block)
{
    const f4 everywhere = f4::zero() == f4::zero();
    f4 found = f4::zero();
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 x = f4::load_unaligned(block + i), valid = abs(x) < 1e8f;
        (x & valid).store_unaligned(block + i);
        found = found | (valid ^ everywhere);
    }
    return any(found);
}

bool Effect::process_with_ringout(float* left, float* right, bool input_active)
{
    const int ringout = ringout_blocks();
    if (input_active || ringout == never)
        silent_blocks = 0; // what rings without end starts to fade when that changes
    else if (silent_blocks < long_silent)
        ++silent_blocks;

    if (ringout != never && silent_blocks >= ringout && silent_blocks != 0) {
        process_controls_only();
        return false;
    }
    remove_invalid(left);
    remove_invalid(right);
    process(left, right);
    const bool left_failed = remove_invalid(left), right_failed = remove_invalid(right);
    if (left_failed || right_failed) reset();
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

void Effect::set_default_values()
{
    set_declared_values(slot->p, parameters());
}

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

float Effect::limited_value(int parameter) const
{
    return std::clamp(value(parameter), slot->p[parameter].min_value.f, slot->p[parameter].max_value.f);
}

float Effect::hertz(int parameter) const
{
    return 440.f * RateTables::note_to_pitch_ignoring_tuning(value(parameter));
}

float Effect::seconds(int parameter) const
{
    return fast_exp2(value(parameter)) * (slot->p[parameter].temposync ? storage->temposyncratio_inv : 1.f);
}

float Effect::cycles_per_block(int parameter) const
{
    const float hertz =
        fast_exp2(value(parameter)) * (slot->p[parameter].temposync ? storage->temposyncratio : 1.f);
    return hertz * float(BLOCK_SIZE) * storage->samplerate_inv;
}
