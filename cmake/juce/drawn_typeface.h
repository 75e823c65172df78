#pragma once

#include <juce_graphics/juce_graphics.h>

struct hb_font_t;

// Where JUCE before and from version 8 on differ: what a typeface that draws its letters itself has to tell,
// and how texts are measured.

// Lengths are those of JUCE, where the height of a line is 1.
class DrawnTypeface : public juce::Typeface
{
public:
    DrawnTypeface(const juce::String& name, const juce::String& style, float ascent, float em);

    // Glyphs are numbers from 1 to 65535.
    virtual int glyphOf(juce::juce_wchar) const = 0;
    virtual float widthOf(int glyph) const = 0;
    virtual float kerningBetween(int left, int right) const = 0;
    virtual bool isBlank(int glyph) const = 0;
    virtual juce::Path outlineOf(int glyph) const = 0;
    virtual juce::Path pixelsOf(int glyph,
                                const juce::AffineTransform&) const = 0; // the outline to be filled

#if JUCE_MAJOR_VERSION < 8
    float getAscent() const override
    {
        return ascent;
    }
    float getDescent() const override
    {
        return 1.f - ascent;
    }
    float getHeightToPointsFactor() const override
    {
        return em;
    }
    float getStringWidth(const juce::String&) override;
    void getGlyphPositions(const juce::String&, juce::Array<int>& glyphs,
                           juce::Array<float>& x_offsets) override;
    bool getOutlineForGlyph(int glyph, juce::Path&) override;
    juce::EdgeTable* getEdgeTableForGlyph(int glyph, const juce::AffineTransform&, float height) override;
#else
    std::vector<juce::GlyphLayer> layersOf(int glyph, const juce::AffineTransform&) const;
    Native getNativeDetails() const override;
    juce::Typeface::Ptr createSystemFallback(const juce::String&, const juce::String&) const override
    {
        return {};
    }
#endif

protected:
    const float ascent, em;

private:
    std::shared_ptr<hb_font_t> shaper; // from version 8 on
};

#if JUCE_MAJOR_VERSION < 8
inline juce::Font font_with(juce::Typeface::Ptr typeface)
{
    return juce::Font(typeface);
}
inline float width_of(const juce::Font& font, const juce::String& text)
{
    return font.getStringWidthFloat(text);
}
#else
inline juce::Font font_with(juce::Typeface::Ptr typeface)
{
    return juce::FontOptions(typeface);
}
inline float width_of(const juce::Font& font, const juce::String& text)
{
    return juce::GlyphArrangement::getStringWidth(font, text);
}
#endif
