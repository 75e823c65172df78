#pragma once

#include <algorithm>
#include <array>

// What the host said while the engine stood still. Wheels, pedals and automated parameters are where they are
// also after a load, so the engine catches up with them: a bend that ended meanwhile has ended. Notes are
// over. Audio thread only.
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
            parameter
        } kind;
        int channel, number; // of the controller or the parameter
        float value;
    };

    bool empty() const { return count == 0; }
    void clear() { count = 0; }
    const Message* begin() const { return list.data(); }
    const Message* end() const { return list.data() + count; }

    void add(const Message& message)
    {
        if (!is_part_of_a_sequence(message)) {
            const auto is_older = [&](const Message& other) {
                return other.kind == message.kind && other.channel == message.channel &&
                       other.number == message.number;
            };
            count = int(std::remove_if(list.begin(), list.begin() + count, is_older) - list.begin());
        }
        if (count < int(list.size())) list[count++] = message;
    }

private:
    // Numbers and data of registered parameters mean something only in their order.
    static bool is_part_of_a_sequence(const Message& message)
    {
        return message.kind == Message::controller && (message.number == 6 || message.number == 38 ||
                                                       (message.number >= 98 && message.number <= 101));
    }

    std::array<Message, 256> list;
    int count = 0;
};
