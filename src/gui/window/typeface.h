#pragma once

#include "gui/window/outline_font.h"

#include <juce_graphics/juce_graphics.h>

// Draws a linked font; lengths are those of JUCE, where the height of a line is 1.
class OutlineTypeface final : public juce::Typeface
{
public:
    OutlineTypeface(const OutlineFont&, const juce::String& name, bool bold, bool italic);

    float getAscent() const override;
    float getDescent() const override;
    float getHeightToPointsFactor() const override;
    float getStringWidth(const juce::String&) override;
    void getGlyphPositions(const juce::String&, juce::Array<int>& glyphs,
                           juce::Array<float>& x_offsets) override;
    bool getOutlineForGlyph(int glyph, juce::Path&) override;
    juce::EdgeTable* getEdgeTableForGlyph(int glyph, const juce::AffineTransform&, float height) override;

private:
    int glyphOf(juce::juce_wchar) const; // those of other fonts lie above ours
    float widthOf(int glyph) const;
    float kerningBetween(int left, int right) const;
    juce::Path outlineOf(int glyph) const;
    float heightOf(juce::juce_wchar letter) const;
    float em() const { return float(font.units_per_em) / float(font.ascent + font.descent); }

    const OutlineFont& font;
    const float scale; // from the font's units
    const bool italic;
    const float smallHeight, capitalHeight; // of letters
};
