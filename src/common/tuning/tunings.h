#pragma once

#include "common/dsp/rate_tables.h"

#include <array>
#include <exception>
#include <iosfwd>
#include <string>
#include <vector>

// Scala scales and keyboard mappings, and the pitches that they give to the keys.
//
// Every reader throws TuningError for a text that it can't use; the message is meant for the user.
namespace Tunings
{
class TuningError : public std::exception
{
public:
    explicit TuningError(std::string text) : message(std::move(text)) {}
    const char* what() const noexcept override { return message.c_str(); }

private:
    std::string message;
};

// One degree of a scale.
struct Tone
{
    int kind = 1; // 0 given in cents, 1 given as a ratio
    double cents = 0.;
    int ratio_denominator = 1;
    int ratio_numerator = 1;
    std::string text = "1/1"; // the line as read
    double value = 1.;        // 1 + octaves above the root
};

// The last tone is the period; the root is not listed.
struct Scale
{
    std::string name = "empty scale";
    std::string description;
    std::string raw_text; // all lines as read
    int note_count = 0;
    std::vector<Tone> tones;
};

struct KeyboardMapping
{
    int map_size = 0; // 0: every key is the next degree
    int first_midi_note = 0;
    int last_midi_note = 127;
    int middle_note = 60; // plays the root
    int reference_note = 60;
    double reference_frequency = 261.62556530059874; // Hz
    double reference_pitch = 32.;
    int formal_octave_degree = 0;
    std::vector<int> keys; // degree of each key of the map, -1 unmapped
    std::string raw_text;
    std::string name;

    KeyboardMapping();
};

Scale read_scl_stream(std::istream&);
Scale parse_scl_text(const std::string&);
Scale read_scl_file(const std::string& path); // UTF-8
Scale even_temperament_12_scale();
KeyboardMapping read_kbm_stream(std::istream&);
KeyboardMapping parse_kbm_text(const std::string&);
KeyboardMapping read_kbm_file(const std::string& path);

// Every key is the next degree, the root is on the middle note and the reference note has
// that frequency in Hz.
KeyboardMapping mapping_for_note_frequency(int middle_note, int reference_note, double frequency);
std::string describe_keyboard_mapping(const KeyboardMapping&);

Tone tone_from_string(const std::string& line, int line_number = -1);
double text_to_double(const std::string&); // in every locale; 0 for a text that doesn't begin with a number

// The pitch of every note from -256 to 255: entry i stands for note i - 256.
class Tuning
{
public:
    static constexpr int notes = 512;

    Tuning(); // 12-tone equal temperament
    Tuning(const Scale&, const KeyboardMapping&);

    Scale scale;
    KeyboardMapping mapping;
    std::array<double, notes> pitch_table;
    std::array<double, notes> log_pitch_table; // log2 of it: octaves above MIDI note 0
};
}
