#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace host
{
struct MidiMessage
{
    double seconds; // from the start of the song
    std::uint8_t status, data1, data2;
};

// The channel messages of all tracks of a standard MIDI file, in order. Throws std::runtime_error when it is
// none.
std::vector<MidiMessage> read_midi_file(std::span<const std::byte>);
}
