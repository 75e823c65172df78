#pragma once

#include "gui/window/outline_font.h"

#include <drawn_typeface.h>

// Draws a linked font.
class OutlineTypeface final : public DrawnTypeface
{
public:
    OutlineTypeface(const OutlineFont&, const juce::String& name, bool bold, bool italic);

private:
    int glyphOf(juce::juce_wchar) const override; // those of other fonts lie above ours
    float widthOf(int glyph) const override;
    float kerningBetween(int left, int right) const override;
    bool isBlank(int glyph) const override;
    juce::Path outlineOf(int glyph) const override;
    juce::Path pixelsOf(int glyph, const juce::AffineTransform&) const override;
    float heightOf(juce::juce_wchar letter) const;

    const OutlineFont& font;
    const float scale; // from the font's units
    const bool italic;
    const float smallHeight, capitalHeight; // of letters
};
