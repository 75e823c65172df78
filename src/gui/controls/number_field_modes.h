#pragma once

#include "common/parameters/integer_range.h"

#include <string>

// What a number field reads its text from.
struct NumberFieldReading
{
    float value = 0.f;
    int integer = 0; // the same, in the range of the mode
    int playing_voices = 0;
    int octave_offset = 1; // note 60 is C4
};

// How a number field shows its value. Skins know the modes by their numbers.
struct NumberFieldMode
{
    enum Number
    {
        inert = 0,
        note = 2,
        midi_channel = 11, // eight steps each
        pitch_bend = 14,
        polyphony = 35,
        yes_or_no = 39,
        off = 41, // takes no clicks
        horizontal_snap = 42,
        vertical_snap = 43,
    };

    std::string (*text)(const NumberFieldReading&);
    bool has_steps = false; // shows the integer
    IntegerRange range = {0, 127};

    static const NumberFieldMode& of(int number); // beyond the table: one that shows nothing
};
