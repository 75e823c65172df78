/*
 * Finds a glyph for one character among the system's fonts. The families are tried in their order,
 * and the first that really has the character gives the outline and width. Both are measured in
 * ems, so they don't depend on the font size asked for here.
 */
#include "gui/window/system_glyph.h"

#include <array>

// Every Windows has these, for all the scripts that it knows.
static constexpr std::array families = {"Segoe UI",      "Microsoft YaHei UI", "Yu Gothic UI",
                                        "Malgun Gothic", "Nirmala UI",         "Leelawadee UI",
                                        "Ebrima",        "Segoe UI Symbol"};

static SystemGlyph glyph_of(juce::Typeface& typeface, juce::juce_wchar character)
{
    juce::Array<int> numbers;
    juce::Array<float> x_offsets;
    typeface.getGlyphPositions(juce::String::charToString(character), numbers, x_offsets);
    SystemGlyph glyph;
    if (numbers.isEmpty() || !typeface.getOutlineForGlyph(numbers[0], glyph.outline)) return glyph;
    // JUCE measures in font heights. With a factor of 0.75, a width of 0.6 heights becomes 0.8 em.
    const float em = 1.f / typeface.getHeightToPointsFactor();
    glyph.outline.applyTransform(juce::AffineTransform::scale(em));
    // The second offset is where the first glyph ends, thus its advance.
    glyph.width = x_offsets[1] * em;
    return glyph;
}

SystemGlyph find_system_glyph(juce::juce_wchar character)
{
    // Kept between calls; each font is opened when a search first gets that far.
    static std::array<juce::Typeface::Ptr, families.size()> typefaces;
    constexpr juce::juce_wchar nobodys = 0x10fffd; // fonts draw the same box for all that they lack
    for (std::size_t i = 0; i < families.size(); ++i) {
        if (!typefaces[i])
            typefaces[i] =
                juce::Typeface::createSystemTypefaceFor(juce::Font(families[i], 10.f, juce::Font::plain));
        if (!typefaces[i]) continue;
        auto glyph = glyph_of(*typefaces[i], character);
        if (glyph.width > 0.f && glyph.outline != glyph_of(*typefaces[i], nobodys).outline) return glyph;
    }
    return {};
}
