#pragma once

#include "engine/midi_state.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstddef>
#include <utility>

// What the host says between two blocks.
struct HostMessage
{
    enum Kind
    {
        press,
        release,
        touch,
        controller,
        pressure,
        bend,
        automation,
        all_notes_off // and all pedals
    } kind;
    int channel = 0, number = 0; // of the key, the controller or the parameter
    float value = 0.f;           // as in MIDI; of a parameter normalised
    float detune = 0.f;          // cents, of a key
    float way = 1.f;             // to the value, of a parameter: gone by the end of the next block
    bool is_due = false;         // for a parameter that can't glide

    bool is_key() const { return kind == press || kind == release || kind == touch; }
    bool is_pedal() const { return kind == controller && number == midi_controller::sustain; }
};

// What the host said while the engine stood still, and what counts also afterwards: a bend that ended
// meanwhile has ended, a key that went up is up, and one that went down sounds if it still is, or if a pedal
// holds its note. In a flood, new notes and values may get lost, but never what would stay wrong for good:
// the ends of notes, pedals and bends. Audio thread only.
class LateMessages
{
public:
    bool empty() const { return !any; }

    // Also what isn't late: a key's note may sound on under a pedal.
    void follow(const HostMessage& message)
    {
        if (message.kind == HostMessage::all_notes_off) drop_notes();
        if (!message.is_pedal()) return;
        pedals[std::size_t(message.channel)] = message.value > 63.f;
        drop([this](const HostMessage& older) {
            return older.is_key() && sustained_keys[place_of(older)] && !pedal_holds(older.channel);
        });
    }

    void add(const HostMessage& message)
    {
        if (message.way < 1.f) return; // a newer one follows
        any = true;
        if (message.kind == HostMessage::all_notes_off) {
            ends_notes = true;
            return;
        }
        if (message.kind == HostMessage::release) {
            released_keys.set(place_of(message));
            if (pedal_holds(message.channel))
                sustained_keys.set(place_of(message));
            else
                drop([&](const HostMessage& older) {
                    return older.is_key() && is_same_place(older, message);
                });
            return;
        }
        if (message.kind == HostMessage::press) sustained_keys.reset(place_of(message));
        if (!is_part_of_a_sequence(message))
            drop([&](const HostMessage& older) {
                return older.kind == message.kind && is_same_place(older, message);
            });
        const bool has_a_place = message.is_pedal() || message.kind == HostMessage::bend;
        if (count < int(list.size()) - (has_a_place ? 0 : kept_places)) list[count++] = message;
    }
    void drop_notes() // and the pedals that would hold the next ones
    {
        drop([](const HostMessage& message) { return message.is_key() || message.is_pedal(); });
        pedals.reset();
    }

    LateMessages take()
    {
        LateMessages taken = std::exchange(*this, {});
        pedals = taken.pedals;
        return taken;
    }

    // What ends all notes came before those that are left. The keys that sound come last, and find everything
    // else as it is by then.
    template <class Receive> void each(const Receive& receive) const
    {
        const auto each_of = [&](bool keys) {
            for (int i = 0; i < count; ++i)
                if (list[i].is_key() == keys) receive(list[i]);
        };
        const auto release = [&](const Keys& keys) {
            for (int channel = 0; channel < 16; ++channel)
                for (int key = 0; key < 128; ++key)
                    if (keys[std::size_t(channel * 128 + key)])
                        receive({HostMessage::release, channel, key, 0.f});
        };
        if (ends_notes) receive({HostMessage::all_notes_off});
        each_of(false);
        release(released_keys);
        each_of(true);
        release(sustained_keys);
    }

private:
    using Keys = std::bitset<16 * 128>;
    static std::size_t place_of(const HostMessage& key)
    {
        return std::size_t(key.channel * 128 + key.number);
    }
    // With MPE, that of the first channel is everyone's.
    bool pedal_holds(int channel) const { return pedals[std::size_t(channel)] || pedals[0]; }

    static bool is_same_place(const HostMessage& a, const HostMessage& b)
    {
        return a.channel == b.channel && a.number == b.number;
    }
    // Numbers and data of registered parameters mean something only in their order.
    static bool is_part_of_a_sequence(const HostMessage& message)
    {
        using namespace midi_controller;
        return message.kind == HostMessage::controller &&
               (message.number == data_msb || message.number == data_lsb ||
                (message.number >= nrpn_lsb && message.number <= rpn_msb));
    }

    template <class Condition> void drop(const Condition& condition)
    {
        count = int(std::remove_if(list.begin(), list.begin() + count, condition) - list.begin());
    }

    static constexpr int kept_places = 2 * 16; // for a pedal and a bend of each channel
    std::array<HostMessage, 256> list;
    int count = 0;
    bool any = false, ends_notes = false;
    Keys released_keys;  // so many that the list might lose one, whose note would never end
    Keys sustained_keys; // those of them that a pedal held by then
    std::bitset<16> pedals;
};
