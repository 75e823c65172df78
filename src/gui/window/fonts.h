#pragma once

#include <juce_graphics/juce_graphics.h>

#include <string>
#include <string_view>

// The editor's texts are written in Lato, which is linked into the module. Characters that it lacks come from
// the system's fonts.
// The size is that of the letters: an em at a zoom of 100 %, in pixels. The style is one of juce::Font's.
juce::Font getLatoAtSize(float size, int style = juce::Font::plain);

inline juce::Font mainLabelFont() // most texts
{
    return getLatoAtSize(9);
}
inline juce::Font patchTitleFont()
{
    return getLatoAtSize(13);
}
inline juce::Font smallLabelFont() // in the displays of LFOs and their steps
{
    return getLatoAtSize(8);
}
inline juce::Font infoTextFont() // about box, and what lies over the editor
{
    return getLatoAtSize(10);
}

// For drawing. What isn't UTF-8 shows as "?".
juce::String drawable_text(std::string_view utf8);

// As much of a text as fits into a width, in whole characters, with "..." where something is missing.
std::string text_that_fits(std::string_view utf8, const juce::Font&, float width);

// Skins can't bring fonts of their own: says so on standard error.
void refuseFontSearchPath(const std::string& folder);
