#pragma once

#include <cstdint>

// A font as it is linked into the module: this head, then its glyphs, characters and kernings, the latter two
// in order, then the outlines. Lengths are in units of the font; y goes up.
struct OutlineFont
{
    std::uint32_t glyph_count, character_count, kerning_count;
    std::int32_t units_per_em, ascent, descent;

    struct Glyph
    {
        std::uint32_t outline; // which of the outlines' numbers is its first
        std::int32_t width;
    };
    struct Character
    {
        std::uint32_t character, glyph;
    };
    struct Kerning // moves the right glyph of a pair
    {
        std::uint16_t left, right;
        std::int32_t distance;
    };

    // An outline is a row of steps, each followed by its points as x and y.
    enum Step : std::int16_t
    {
        end,
        move, // to a point, where a new closed line begins
        line, // to a point
        curve // by a point to a point
    };
};
