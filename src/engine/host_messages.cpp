// What the host says between two blocks. While the engine stands still, it waits.

#include "engine/audio_gate.h"
#include "engine/synthesizer.h"

namespace
{
bool is_channel(int channel)
{
    // LateMessages uses the channel as an index without checking it, so bad ones must stop here.
    return channel >= 0 && channel < 16;
}
bool is_key(int channel, int key)
{
    // Within these limits channel * 128 + key stays inside the 2048 bits of LateMessages: the last
    // is 15 * 128 + 127 = 2047.
    return is_channel(channel) && key >= 0 && key < 128;
}
}

void OvrinSynthesizer::play_note(int channel, int key, int velocity, float detune_cents)
{
    if (is_key(channel, key)) receive({HostMessage::press, channel, key, float(velocity), detune_cents});
}

void OvrinSynthesizer::release_note(int channel, int key, int velocity)
{
    if (is_key(channel, key)) receive({HostMessage::release, channel, key, float(velocity)});
}

void OvrinSynthesizer::poly_aftertouch(int channel, int key, int value)
{
    if (is_key(channel, key)) receive({HostMessage::touch, channel, key, float(value)});
}

void OvrinSynthesizer::channel_controller(int channel, int controller, int value)
{
    if (is_channel(channel)) receive({HostMessage::controller, channel, controller, float(value)});
}

void OvrinSynthesizer::channel_aftertouch(int channel, int value)
{
    // Pressure and bend have no number of their own. The constant 0 lets a newer late one replace
    // the older of the same channel.
    if (is_channel(channel)) receive({HostMessage::pressure, channel, 0, float(value)});
}

void OvrinSynthesizer::pitch_bend(int channel, int value)
{
    if (is_channel(channel)) receive({HostMessage::bend, channel, 0, float(value)});
}

void OvrinSynthesizer::automate_parameter(int id, float normalised, float way, bool is_due)
{
    // The id travels as the number, on channel 0, so that a late value replaces an older one of
    // the same parameter.
    receive({.kind = HostMessage::automation,
             .channel = 0,
             .number = id,
             .value = normalised,
             .way = way,
             .is_due = is_due});
}

void OvrinSynthesizer::all_notes_off()
{
    receive({HostMessage::all_notes_off});
}

void OvrinSynthesizer::receive(const HostMessage& message)
{
    await_patch();
    // This comes before the message may be stored, and also for those carried out at once: add
    // needs the present pedals to tell whether a released key's note is still held.
    late_messages.follow(message);
    const AudioGate::Running running(gate, renders_offline);
    // Keys also wait while the patches are changing, even if the engine runs. Controllers, bends
    // and automation don't.
    if (!running || is_for_next_patch(message)) return late_messages.add(message);
    const std::lock_guard lock(storage.engine_mutex);
    // What waited is older, so it has to be carried out before this message.
    catch_up();
    carry_out(message);
}

// It will play the keys that go down while it is on its way.
bool OvrinSynthesizer::is_for_next_patch(const HostMessage& message) const
{
    return message.is_key() && patches.is_changing();
}

// Before anything newer, in a call that keeps the engine from standing still.
void OvrinSynthesizer::catch_up()
{
    // These two steps are taken on each call, even when no message waits.
    finish_stopping();
    controllers.follow_mpe_switch();
    if (late_messages.empty()) return;
    // receive already holds this mutex when it calls, so it must be one that a thread can lock
    // twice.
    const std::lock_guard lock(storage.engine_mutex);
    // take empties the list and keeps the pedals. carry_out may therefore put a key message back
    // while the taken copy is being walked through.
    late_messages.take().each([this](const HostMessage& message) { carry_out(message); });
}

void OvrinSynthesizer::carry_out(const HostMessage& message)
{
    // Another patch may have been chosen just now: what ends a note waits with what begins it.
    if (is_for_next_patch(message)) return late_messages.add(message);
    // The names are bound by position, so they must follow the order of the fields in HostMessage.
    const auto [kind, channel, number, value, detune, way, is_due] = message;
    switch (kind) {
    case HostMessage::press:
        return press_key(channel, number, int(value), detune);
    case HostMessage::release:
        return release_key(channel, number, int(value));
    case HostMessage::touch:
        return touch_key(number, int(value));
    case HostMessage::controller:
        controllers.move(channel, number, int(value));
        // The controllers take the new position first. The players are then called for each pedal
        // message, whether it goes down or up.
        if (message.is_pedal())
            for (ScenePlayer& player : players) player.release_sustained();
        return;
    case HostMessage::pressure:
        return controllers.press(channel, int(value));
    case HostMessage::bend:
        return controllers.bend(channel, int(value));
    case HostMessage::automation:
        return parameters.automate_parameter(number, value, way, is_due);
    case HostMessage::all_notes_off:
        return finish_playing();
    }
}
