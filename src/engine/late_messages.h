#pragma once

#include <algorithm>
#include <array>
#include <bitset>
#include <cstddef>

// What the host said while the engine stood still, and what counts also afterwards: a bend that ended
// meanwhile has ended, a key that went up is up, and one that went down and still is sounds. Audio thread
// only.
class LateMessages
{
public:
    struct Message
    {
        enum Kind
        {
            controller,
            pressure,
            bend,
            parameter,
            note
        } kind;
        int channel, number; // of the controller, the parameter or the key
        float value;
        float detune = 0.f; // cents, of a note
    };

    bool empty() const { return !any; }
    void clear()
    {
        any = false;
        count = 0;
        released_keys.reset();
    }
    const Message* begin() const { return list.data(); }
    const Message* end() const { return list.data() + count; }

    void add(const Message& message)
    {
        if (!is_part_of_a_sequence(message)) {
            drop([&](const Message& older) {
                return older.kind == message.kind && older.channel == message.channel &&
                       older.number == message.number;
            });
        }
        if (count < int(list.size())) list[count++] = message;
        any = true;
    }
    void add_release(int channel, int key)
    {
        drop([=](const Message& message) {
            return message.kind == Message::note && message.channel == channel && message.number == key;
        });
        released_keys.set(std::size_t(channel * 128 + key));
        any = true;
    }
    void drop_notes()
    {
        drop([](const Message& message) { return message.kind == Message::note; });
    }
    template <class Release> void each_release(Release&& release) const
    {
        for (int channel = 0; channel < 16; ++channel)
            for (int key = 0; key < 128; ++key)
                if (released_keys[std::size_t(channel * 128 + key)]) release(channel, key);
    }

private:
    // Numbers and data of registered parameters mean something only in their order.
    static bool is_part_of_a_sequence(const Message& message)
    {
        return message.kind == Message::controller && (message.number == 6 || message.number == 38 ||
                                                       (message.number >= 98 && message.number <= 101));
    }

    template <class Condition> void drop(const Condition& condition)
    {
        count = int(std::remove_if(list.begin(), list.begin() + count, condition) - list.begin());
    }

    std::array<Message, 256> list;
    int count = 0;
    bool any = false;
    std::bitset<16 * 128> released_keys;
};
