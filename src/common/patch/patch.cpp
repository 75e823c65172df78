#include "common/patch/patch.h"

#include "common/patch/lfo_functions.h"
#include "common/patch/mseg_model.h"
#include "common/patch/parameter_list.h"
#include "common/patch/slot_types.h"
#include "platform/files.h"

#include <cstring>

namespace
{
// Where a parameter stands in a new patch. Its default, the place that a double click
// returns to, moves along.
void set_float(Parameter& parameter, float value)
{
    parameter.value.f = parameter.default_value.f = value;
}

struct EnvelopeDefaults
{
    float decay, sustain, release;
    int attack_shape, decay_shape, release_shape;
};
constexpr EnvelopeDefaults envelope_defaults[n_envelopes] = {
    {-2.f, 1.f, -5.f, 1, 1, 2}, // amplitude
    {-2.f, 0.f, -2.f, 1, 1, 1}, // filter
};

void init_envelope(ADSRStorage& envelope, const EnvelopeDefaults& defaults)
{
    set_float(envelope.attack, envelope.attack.min_value.f);
    set_float(envelope.decay, defaults.decay);
    set_float(envelope.sustain, defaults.sustain);
    set_float(envelope.release, defaults.release);
    envelope.attack_shape.value.i = defaults.attack_shape;
    envelope.decay_shape.value.i = defaults.decay_shape;
    envelope.release_shape.value.i = defaults.release_shape;
}

void init_lfo(LFOStorage& lfo)
{
    set_float(lfo.delay, lfo.delay.min_value.f);
    set_float(lfo.attack, lfo.attack.min_value.f);
    set_float(lfo.sustain, lfo.sustain.max_value.f);
    set_float(lfo.release, lfo.release.max_value.f);
    set_float(lfo.magnitude, 1.f);
    lfo.hold.value.f = lfo.hold.min_value.f;
    lfo.decay.value.f = 0.f;
    lfo.trigmode.value.i = lt_note;
    lfo.rate.deactivated = false;
}

void init_oscillator(OscillatorStorage& osc)
{
    osc.type.value.i = ot_classic;
    osc.keytrack.value.i = true;
    osc.retrigger.value.i = false;
    osc.drop_requests();
}

void init_scene(SceneStorage& scene)
{
    for (OscillatorStorage& osc : scene.osc) init_oscillator(osc);

    scene.portamento.value = scene.portamento.min_value;
    for (Parameter* parameter : {&scene.send_fx[0], &scene.send_fx[1], &scene.lowcut}) {
        parameter->value = parameter->min_value;
        parameter->per_voice = false; // they work on the sum of the voices
    }
    scene.lowcut.deactivated = false;

    scene.fm_depth.value.f = -24.f;
    scene.ktrkroot.value.i = 60;
    scene.volume.value.f = 0.890899f;
    scene.pan2.value.f = 1.f;
    for (int m = 0; m < SceneStorage::n_mixer_sources; ++m) {
        scene.mixer[m].mute.value.i = m != SceneStorage::mix_o1;
        scene.mixer[m].route.value.i = 1;
    }
    scene.pbrange_up.value.i = scene.pbrange_dn.value.i = 2;

    for (int e = 0; e < n_envelopes; ++e) init_envelope(scene.adsr[e], envelope_defaults[e]);
    for (LFOStorage& lfo : scene.lfo) init_lfo(lfo);
}
}

OvrinPatch::OvrinPatch(ParameterContext* storage)
{
    build_parameter_list(*this, storage);
    fx_disable.min_value.i = 0; // a bit for each slot: the only parameter with a range and no control type
    fx_disable.max_value.i = (1 << n_fx_slots) - 1;

    init_default_values();
    for (int s = 0; s < n_scenes; ++s) {
        for (OscillatorStorage& osc : scene[s].osc) declare_oscillator(osc, {.set_defaults = true});
        for (FilterStorage& filter : scene[s].filterunit) filter.type.set_user_data(&filter_selector_mapper);
        for (LFOStorage& lfo : scene[s].lfo) {
            lfo.start_phase.dynamic_name = &lfo_phase_name;
            lfo.start_phase.dynamic_deactivation = &lfo_rate_phase_deactivation;
            lfo.rate.dynamic_deactivation = &lfo_rate_phase_deactivation;
        }
        for (int l = 0; l < n_lfos; ++l) init_mseg(msegs[s][l], l);
    }
}

void OvrinPatch::init_default_values()
{
    for (Parameter* parameter : param_ptr) {
        if (parameter == &volume || parameter == &fx_bypass || parameter == &polylimit) continue;
        parameter->value = parameter->default_value;
        parameter->reset_option_flags();
    }
    polylimit.value.i = 16;
    character.value.i = 1;
    for (int s = 0; s < n_scenes; ++s) {
        init_scene(scene[s]);
        for (StepSequencerStorage& sequence : stepsequences[s]) sequence = {};
    }
    for (char* label : custom_controller_label) std::strcpy(label, "-");
}

std::string OscillatorStorage::wavetable_name() const
{
    if (*wavetable_display_name) return wavetable_display_name;
    return platform::path_to_utf8(platform::path_from_utf8(wt.file).stem());
}

void OvrinPatch::init_mseg(MSEGStorage& mseg, int lfo)
{
    if (lfo < n_lfos_voice)
        MSEGModel::create_default_envelope(mseg);
    else
        MSEGModel::create_default_lfo(mseg);
}

void OvrinPatch::refresh_control_types(OscillatorStorage* osc_to_init)
{
    for (SceneStorage& s : scene)
        for (OscillatorStorage& osc : s.osc) declare_oscillator(osc, {.set_defaults = &osc == osc_to_init});
}

void OvrinPatch::declare_filter2_cutoff(SceneStorage& scene)
{
    const bool on = scene.f2_cf_is_offset.value.b;
    Parameter& cutoff = scene.filterunit[1].cutoff;
    cutoff.set_type(on ? ct_frequency_modulation : ct_frequency_audible_extendable);
    cutoff.set_label(on ? "Offset" : "Cutoff");
}

void OvrinPatch::set_controller(int id, int controller)
{
    const int scene = param_ptr[id]->scene;
    param_ptr[id]->midictrl = controller;
    if (scene != 0) param_ptr[id + (scene == 1 ? n_scene_params : -n_scene_params)]->midictrl = controller;
}

void OvrinPatch::clear_controllers()
{
    for (Parameter* parameter : param_ptr) parameter->midictrl = -1;
}

void OvrinPatch::copy_global_values(ParameterValue* out)
{
    copy_values(out, 0, n_global_params, copied_globals);
}

void OvrinPatch::copy_scene_values(ParameterValue* out, int s)
{
    copy_values(out, scene_start[s], n_scene_params, copied_scenes[s]);
}

void OvrinPatch::copy_values(ParameterValue* out, int first, int count, CopiedValues& copied)
{
    if (const unsigned changes = changes_of_values.load(std::memory_order_acquire); copied.changes != changes)
    {
        copied.changes = changes;
        for (int i = 0; i < count; ++i) copied.values[i] = param_ptr[first + i]->value;
    }
    std::copy_n(copied.values.data(), count, out);
}
