// MIDI controllers, pitch bend, aftertouch and MPE, and the parameters and macros that learned a controller.

#include "engine/synthesizer.h"

namespace
{
// Learned controllers: 0 to 127, or the number of a parameter with one of these.
constexpr int nrpn_id = 0x10000;
constexpr int rpn_id = 0x20000;

float midi_to_bipolar(int value)
{
    if (value > 64) return float(value - 64) / 63.f;
    return float(value - 64) / 64.f;
}
}

// In both scenes.
void OvrinSynthesizer::move_source(int source, float target)
{
    for (const SceneStorage& scene : storage.get_patch().scene)
        static_cast<ControllerModulationSource*>(scene.modsources[source])->set_target(target);
}

void OvrinSynthesizer::move_controller(int channel, int controller, int value)
{
    using namespace midi_controller;
    MidiChannelState& state = channel_state[channel];
    const bool mpe = storage.mpe_enabled;
    const float x = float(value) * (1.f / 127.f);
    switch (controller) {
    case bank_msb:
    case bank_lsb:
    case all_sound_off:
    case midi_controller::all_notes_off:
        return;
    case modwheel:
        move_source(ms_modwheel, x);
        break;
    case breath:
        move_source(ms_breath, x);
        break;
    case expression:
        move_source(ms_expression, x);
        break;
    case sustain:
        move_source(ms_sustain, x);
        state.sustain = value > 63;
        for (ScenePlayer& player : players) player.release_sustained();
        return;
    case pan:
        if (!mpe) break;
        state.pan = midi_to_bipolar(value);
        return;
    case timbre:
        if (!mpe) break;
        state.timbre = midi_to_bipolar(value);
        return;
    case nrpn_lsb:
    case rpn_lsb:
        state.nrpn_selected = controller == nrpn_lsb;
        state.selected().lsb = value;
        return;
    case nrpn_msb:
    case rpn_msb:
        state.nrpn_selected = controller == nrpn_msb;
        state.selected().msb = value;
        return;
    case data_msb:
        state.selected().data_msb = value;
        return configure(channel, value);
    case data_lsb: {
        auto& selected = state.selected();
        selected.data_lsb = value;
        return apply_learned((state.nrpn_selected ? nrpn_id : rpn_id) | selected.number(),
                             float(selected.data_msb * 128 + selected.data_lsb) / 16384.f);
    }
    }
    apply_learned(controller, x);
}

// What only MPE can move would stay where it is for good.
void OvrinSynthesizer::centre_channels()
{
    for (MidiChannelState& channel : channel_state) {
        channel.pitch_bend = 0;
        channel.pan = channel.timbre = 0.f;
    }
}

// By the registered parameters that mean the instrument itself.
void OvrinSynthesizer::configure(int channel, int value)
{
    const MidiChannelState& state = channel_state[channel];
    if (state.nrpn_selected) return;
    constexpr int pitch_bend_sensitivity = 0, mpe_configuration = 6;
    if (state.rpn.number() == mpe_configuration)
        storage.mpe_enabled = value > 0;
    else if (state.rpn.number() == pitch_bend_sensitivity && channel == 1)
        storage.set_mpe_pitch_bend_range(value);
}

void OvrinSynthesizer::apply_learned(int controller_id, float value)
{
    OvrinPatch& patch = storage.get_patch();
    for (int n = 0; n < n_macros; ++n)
        if (storage.controllers[n] == controller_id) macro(n).set_target01(value);

    // The message that teaches a parameter moves it too; a macro waits for the next one.
    if (const int learns = editor.learn_param.exchange(-1); learns >= 0) {
        patch.param_ptr[learns]->midictrl = controller_id;
        const int scene = patch.param_ptr[learns]->scene;
        if (scene != 0)
            patch.param_ptr[learns + (scene == 1 ? n_scene_params : -n_scene_params)]->midictrl =
                controller_id;
    }
    if (const int learns = editor.learn_macro.exchange(-1); learns >= 0 && learns < n_macros)
        storage.controllers[learns] = controller_id;

    const auto move = [&](int first, int count) {
        for (int id = first; id < first + count; ++id) {
            if (patch.param_ptr[id]->midictrl != controller_id) continue;
            if (patch.param_ptr[id]->value_kind == ValueKind::floating)
                parameter_glides.start(id, value);
            else
                change_parameter(id, value, Origin::controller);
        }
    };
    move(0, n_global_params);
    move(OvrinPatch::scene_start[patch.scene_active.value.i], n_scene_params);
}

void OvrinSynthesizer::bend_channel(int channel, int value)
{
    if (storage.mpe_enabled && channel != 0) {
        channel_state[channel].pitch_bend = value;
        return;
    }
    storage.pitch_bend = float(value) / 8192.f;
    move_source(ms_pitchbend, storage.pitch_bend);
}

void OvrinSynthesizer::press_channel(int channel, int value)
{
    const float pressure = float(value) / 127.f;
    channel_state[channel].pressure = pressure;
    if (!storage.mpe_enabled || channel == 0) move_source(ms_aftertouch, pressure);
}

void OvrinSynthesizer::set_controller_smoothing_mode(int mode)
{
    storage.controller_smoothing_mode = mode;
    for (const SceneStorage& scene : storage.get_patch().scene)
        for (ModulationSource* source : scene.modsources)
            if (auto* controller = dynamic_cast<ControllerModulationSource*>(source))
                controller->set_smoothing_mode(mode);
}
