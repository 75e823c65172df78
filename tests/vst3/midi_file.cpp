/*
 * Writes a two-track MIDI file by hand and checks the messages read from it. chunk() builds each
 * part, read() hands the joined bytes to the reader, and the test compares times and values, or
 * expects an exception where the input is cut off.
 */
#include "midi_file.h"

#include <gtest/gtest.h>

#include <span>
#include <stdexcept>
#include <string>

using namespace std::string_literals;

static std::string chunk(const std::string& tag, const std::string& content)
{
    // A chunk's length is four bytes, highest first. Only the last is filled here, so content must
    // stay below 256 bytes.
    return tag + "\0\0\0"s + char(content.size()) + content;
}

static std::vector<host::MidiMessage> read(const std::string& file)
{
    return host::read_midi_file(std::as_bytes(std::span(file)));
}

TEST(MidiFile, GivesTheNotesOfAllTracksTheirTime)
{
    const std::string file = chunk("MThd", "\0\1\0\2\0\x60"s) +          // 96 ticks for a quarter note
                             chunk("MTrk", "\x60\xFF\x51\3\x0F\x42\x40"s // after the first at 120 bpm, 60 bpm
                                           "\0\xFF\3\4Song"s
                                           "\0\xFF\x2F\0"s) +
                             chunk("Else", "?") +
                             chunk("MTrk", "\0\xF0\2\1\xF7"s       // system exclusive
                                           "\x30\x90\x3C\x40"s     // half a quarter note later
                                           "\x30\x3C\0"s           // the same status again
                                           "\x81\x40\xE1\0\x40"s); // 192 ticks later
    // The tempo halves at tick 96, after 0.5 s. Tick 48 is thus 0.25 s, and the last message, 192
    // ticks of 60 bpm later, comes at 0.5 + 2 = 2.5.
    const struct
    {
        double seconds;
        int status, data1, data2;
    } expected[] = {{0.25, 0x90, 60, 64}, {0.5, 0x90, 60, 0}, {2.5, 0xE1, 0, 64}};
    const auto messages = read(file);
    ASSERT_EQ(messages.size(), std::size(expected));
    for (std::size_t i = 0; i < messages.size(); ++i) {
        EXPECT_NEAR(messages[i].seconds, expected[i].seconds, 1e-9);
        EXPECT_EQ(messages[i].status, expected[i].status);
        EXPECT_EQ(messages[i].data1, expected[i].data1);
        EXPECT_EQ(messages[i].data2, expected[i].data2);
    }
    for (const std::string& broken : {""s, "MThd"s, file.substr(0, 20), file.substr(0, file.size() - 1)})
        EXPECT_THROW(read(broken), std::runtime_error);
}
