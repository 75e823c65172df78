/*
 * Turns controller, bend and pressure messages into moves of modulation sources, state kept per
 * channel, and learned parameters and macros. In move(), a case that returns keeps its message
 * from being learned, while one that breaks goes on to apply_learned(). Registered and
 * unregistered numbers take several messages: the selection and the data bytes wait in the
 * channel's state until a data byte acts on them. Whether MPE is on decides if bends, pressure,
 * pan and timbre belong to one channel or to the whole instrument.
 */
#include "engine/controllers.h"

#include "common/storage/storage.h"
#include "engine/editor_sync.h"
#include "engine/instrument.h"
#include "engine/parameters.h"
#include "engine/scene_sources.h"

#include <utility>

namespace
{
float midi_to_bipolar(int value)
{
    // The two halves differ in length, so each has its own divisor: 0 gives -1, 64 gives 0 and 127
    // gives 1.
    if (value > 64) return float(value - 64) / 63.f;
    return float(value - 64) / 64.f;
}
}

Controllers::Controllers(OvrinStorage& storage, SceneSources& sources, InstrumentParameters& parameters,
                         EditorSync& editor)
    : storage(storage), sources(sources), parameters(parameters), editor(editor)
{
}

void Controllers::move(int channel, int controller, int value)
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
        sources.move(ms_modwheel, x);
        break;
    case breath:
        sources.move(ms_breath, x);
        break;
    case expression:
        sources.move(ms_expression, x);
        break;
    case sustain:
        sources.move(ms_sustain, x);
        // The pedal is down from 64 on.
        state.sustain = value > 63;
        return;
    case pan:
        // Without MPE this is a controller like others, free to be learned.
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
        // Kept for the low byte, which completes the value. Sent alone, the high byte moves
        // nothing that was learned.
        state.selected().data_msb = value;
        return configure(channel, value);
    case data_lsb: {
        auto& selected = state.selected();
        selected.data_lsb = value;
        // High byte 64 and low byte 0 give 8192 / 16384 = 0.5; two bytes of 127 stay just below 1.
        return apply_learned((state.nrpn_selected ? nrpn_id : rpn_id) | selected.number(),
                             float(selected.data_msb * 128 + selected.data_lsb) / 16384.f);
    }
    }
    apply_learned(controller, x);
}

void Controllers::release_pedals()
{
    for (MidiChannelState& channel : channel_state) channel.sustain = false;
}

void Controllers::centre_channels()
{
    for (MidiChannelState& channel : channel_state) {
        channel.pitch_bend = 0;
        channel.pan = channel.timbre = 0.f;
    }
}

// MPE is on while one of its zones has members. What only MPE can move would stay where it is for good.
void Controllers::set_zones(Zones next)
{
    // The exchange returns the old zones, so channels are centred only when the last zone goes,
    // not when one of two does.
    if (std::exchange(zones, next).any() && !next.any()) centre_channels();
}

void Controllers::follow_mpe_switch()
{
    // Only on and off are compared: an upper zone set up by message survives here as long as the
    // switch stays on.
    if (const bool mpe = storage.mpe_enabled; mpe != zones.any()) set_zones({.lower = mpe});
}

// By the registered parameters that mean the instrument itself.
void Controllers::configure(int channel, int value)
{
    const MidiChannelState& state = channel_state[channel];
    if (state.nrpn_selected) return;
    constexpr int pitch_bend_sensitivity = 0, mpe_configuration = 6, upper_main_channel = 15;
    if (state.rpn.number() == mpe_configuration) {
        Zones next = zones;
        (channel == upper_main_channel ? next.upper : next.lower) = value > 0;
        // Before the switch is written, so that both agree when follow_mpe_switch() compares them.
        set_zones(next);
        storage.mpe_enabled = next.any();
    }
    else if (state.rpn.number() == pitch_bend_sensitivity && channel == 1)
        storage.set_mpe_pitch_bend_range(value);
}

void Controllers::apply_learned(int controller_id, float value)
{
    for (int n = 0; n < n_macros; ++n)
        if (storage.controllers[n] == controller_id)
            parameters.follow_controller(Instrument::first_macro_id + n, value);

    learn(controller_id); // the message that teaches a parameter moves it too; a macro waits for the next one

    const OvrinPatch& patch = storage.get_patch();
    const auto move = [&](int first, int count) {
        for (int id = first; id < first + count; ++id)
            if (patch.param_ptr[id]->midictrl == controller_id) parameters.follow_controller(id, value);
    };
    move(0, n_global_params);
    // Both scenes may have learned the controller, but only the active one follows it.
    move(OvrinPatch::scene_start[patch.scene_active.value.i], n_scene_params);
}

// A parameter learns for both scenes.
void Controllers::learn(int controller_id)
{
    // Taking the request also clears it, so one message answers it and the next only moves what
    // was taught.
    const int id = editor.learn_param.exchange(-1), macro = editor.learn_macro.exchange(-1);
    if (id >= 0) storage.get_patch().set_controller(id, controller_id);
    if (macro >= 0 && macro < n_macros) storage.controllers[macro] = controller_id;
    if (id >= 0 || macro >= 0) editor.project_changed = true;
}

void Controllers::bend(int channel, int value)
{
    // Channel 0 still bends the whole instrument under MPE.
    if (storage.mpe_enabled && channel != 0) {
        channel_state[channel].pitch_bend = value;
        return;
    }
    // A bend of 4096 becomes 0.5, and -8192 becomes -1.
    storage.pitch_bend = float(value) / 8192.f;
    sources.move(ms_pitchbend, storage.pitch_bend);
}

void Controllers::press(int channel, int value)
{
    const float pressure = float(value) / 127.f;
    // Kept per channel in either mode, though under MPE only channel 0 also moves the shared
    // source.
    channel_state[channel].pressure = pressure;
    if (!storage.mpe_enabled || channel == 0) sources.move(ms_aftertouch, pressure);
}
