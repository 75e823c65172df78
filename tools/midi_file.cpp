/*
 * Turns the bytes of a MIDI file into channel messages with times in seconds. Reader cuts pieces
 * off the front of the data and throws when too little is left. read_track gathers messages and
 * tempo changes in ticks, which start from 0 in each track. read_midi_file merges the tracks by
 * tick and only then works out seconds, because a tempo change in one track holds for all of them.
 */
#include "midi_file.h"

#include <algorithm>
#include <stdexcept>

namespace host
{
namespace
{
// A view that shrinks as it is read; it owns no bytes. A copy moves on its own without touching
// the original.
class Reader
{
public:
    explicit Reader(std::span<const std::byte> data) : data(data) {}

    bool at_end() const { return data.empty(); }
    std::span<const std::byte> take(std::size_t size)
    {
        if (size > data.size()) throw std::runtime_error("the MIDI file ends too early");
        const auto part = data.first(size);
        data = data.subspan(size);
        return part;
    }
    // Gives 0 at the end, which has no high bit and so doesn't look like a status.
    std::uint8_t peek() const { return at_end() ? 0 : std::uint8_t(data[0]); }
    // The highest byte comes first: 0x01 0xE0 gives 480. More than four bytes would not fit the
    // result.
    std::uint32_t number(int bytes)
    {
        std::uint32_t value = 0;
        for (const std::byte b : take(std::size_t(bytes))) value = value << 8 | std::uint32_t(b);
        return value;
    }
    // Seven bits to a byte, and a set high bit says that another follows: 0x81 0x48 gives 1 * 128
    // + 72 = 200.
    std::uint32_t variable_length()
    {
        std::uint32_t value = 0, byte;
        do value = value << 7 | ((byte = number(1)) & 0x7F);
        while (byte & 0x80);
        return value;
    }

private:
    std::span<const std::byte> data;
};

struct TimedMessage
{
    std::int64_t tick;
    std::uint32_t tempo; // microseconds for a quarter note, or 0 and a message:
    MidiMessage message;
};

constexpr std::uint32_t track_tag = 0x4D54726B, header_tag = 0x4D546864; // "MTrk", "MThd"

void read_track(Reader track, std::vector<TimedMessage>& out)
{
    std::int64_t tick = 0;
    std::uint8_t status = 0;
    while (!track.at_end()) {
        tick += track.variable_length();
        // Peeks so that a data byte stays in place: after 90 3C 64, a later 3E 64 is another note
        // with status 90.
        if (track.peek() & 0x80) status = std::uint8_t(track.number(1)); // else the last one goes on
        if (status == 0xFF) {
            const std::uint32_t type = track.number(1);
            // Takes the whole event by its stated length, so contents that aren't read here are
            // still passed over.
            Reader content(track.take(track.variable_length()));
            // A tempo of 0 would mark the entry as a message, so it is raised to 1.
            if (type == 0x51) out.push_back({tick, std::max(1u, content.number(3)), {}});
            if (type == 0x2F) return;
        }
        else if (status >= 0xF0) {
            track.take(track.variable_length());
        }
        else if (status >= 0x80) {
            const auto data1 = std::uint8_t(track.number(1) & 0x7F);
            // Statuses 0xC0 to 0xDF carry one data byte. Reading two would put the rest of the
            // track out of step.
            const bool two = status < 0xC0 || status >= 0xE0;
            const auto data2 = two ? std::uint8_t(track.number(1) & 0x7F) : std::uint8_t(0);
            out.push_back({tick, 0, {0., status, data1, data2}});
        }
        else {
            throw std::runtime_error("a track of the MIDI file starts without a status");
        }
    }
}
}

std::vector<MidiMessage> read_midi_file(std::span<const std::byte> data)
{
    Reader file(data);
    // 14 bytes are the tag, the length and the three numbers of the header.
    if (data.size() < 14 || file.number(4) != header_tag) throw std::runtime_error("this is no MIDI file");
    Reader header(file.take(file.number(4)));
    header.number(2); // all formats read alike
    header.number(2); // the tracks count themselves
    const std::uint32_t division = header.number(2);

    std::vector<TimedMessage> timed;
    while (!file.at_end()) {
        const std::uint32_t tag = file.number(4);
        const auto chunk = file.take(file.number(4));
        // Chunks with another tag have already been taken by their length and are skipped.
        if (tag == track_tag) read_track(Reader(chunk), timed);
    }
    // Stable, so entries on the same tick keep their order within a track, and earlier tracks go
    // first.
    std::stable_sort(timed.begin(), timed.end(), [](auto& a, auto& b) { return a.tick < b.tick; });

    // Ticks are parts of a quarter note, or of a film frame: then the tempo doesn't count.
    const bool film = division & 0x8000;
    // In film time the upper byte is the frame rate, negated: 0xE728 gives 256 - 231 = 25 frames
    // of 40 ticks, or 1000 ticks a second.
    const double ticks = film ? double(256 - (division >> 8)) * (division & 0xFF) : double(division);
    if (ticks <= 0.) throw std::runtime_error("the MIDI file has no time base");
    // Until a tempo is set, a quarter note lasts half a second.
    double seconds = 0., seconds_per_tick = (film ? 1. : 0.5) / ticks;
    std::int64_t now = 0;
    std::vector<MidiMessage> messages;
    for (TimedMessage& next : timed) {
        // Uses the tempo that held up to this entry; a change made below counts from here on. At
        // 480 ticks to a quarter note, 480 ticks add 0.5 s at first.
        seconds += double(next.tick - now) * seconds_per_tick;
        now = next.tick;
        if (next.tempo == 0) {
            next.message.seconds = seconds;
            messages.push_back(next.message);
        }
        else if (!film) {
            seconds_per_tick = next.tempo * 1e-6 / ticks;
        }
    }
    return messages;
}
}
