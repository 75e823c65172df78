// Becomes the end of JUCE's graphics module, whose inner classes version 8 wants.
#include "drawn_typeface.h"

#if JUCE_MAJOR_VERSION < 8

DrawnTypeface::DrawnTypeface(const juce::String& name, const juce::String& style, float ascent, float em)
    : Typeface(name, style), ascent(ascent), em(em)
{
}

// The last offset is the end of the text. There is one even for an empty text, whose width is thus
// 0.
float DrawnTypeface::getStringWidth(const juce::String& text)
{
    juce::Array<int> glyphs;
    juce::Array<float> x_offsets;
    getGlyphPositions(text, glyphs, x_offsets);
    return x_offsets.getLast();
}

// Gives one offset more than glyphs. With widths 0.5 and 0.6 and a kerning of -0.1 between them,
// the offsets are 0, 0.4 and 1.
void DrawnTypeface::getGlyphPositions(const juce::String& text, juce::Array<int>& glyphs,
                                      juce::Array<float>& x_offsets)
{
    float x = 0.f;
    for (auto character = text.getCharPointer(); !character.isEmpty();) {
        const int glyph = glyphOf(character.getAndAdvance());
        // Must come before the offset is stored, since kerning moves the right glyph of a pair.
        if (!glyphs.isEmpty()) x += kerningBetween(glyphs.getLast(), glyph);
        glyphs.add(glyph);
        x_offsets.add(x);
        x += widthOf(glyph);
    }
    x_offsets.add(x);
}

bool DrawnTypeface::getOutlineForGlyph(int glyph, juce::Path& path)
{
    path = outlineOf(glyph);
    return true;
}

juce::EdgeTable* DrawnTypeface::getEdgeTableForGlyph(int glyph, const juce::AffineTransform& transform, float)
{
    const auto path = pixelsOf(glyph, transform);
    // Blanks have nothing to fill; for the others the caller takes over the new table.
    if (path.isEmpty()) return nullptr;
    // One more pixel on the left and right. pixelsOf has already applied the transform, so the
    // table gets the identity.
    return new juce::EdgeTable(path.getBounds().getSmallestIntegerContainer().expanded(1, 0), path, {});
}

#else

// Lets HarfBuzz, which shapes texts for JUCE 8, ask this object for glyphs and widths instead of
// reading a font file.
DrawnTypeface::DrawnTypeface(const juce::String& name, const juce::String& style, float ascent, float em)
    : Typeface(name, style), ascent(ascent), em(em)
{
    static constexpr unsigned units = 1 << 16; // of an em
    // Static, so the callbacks can use it without a capture; HarfBuzz takes plain function
    // pointers. With an em of 0.8 a width of 0.4 becomes 32768 units.
    static const auto in_units = [](const DrawnTypeface& typeface, float length) {
        return hb_position_t(std::lround(length / typeface.em * units));
    };
    static const auto self = [](void* typeface) -> const DrawnTypeface& {
        return *static_cast<const DrawnTypeface*>(typeface);
    };
    // One table of callbacks serves all typefaces and is kept until the process ends. Which
    // typeface is asked comes in as the data pointer.
    static hb_font_funcs_t* const answers = [] {
        hb_font_funcs_t* const made = hb_font_funcs_create();
        hb_font_funcs_set_nominal_glyph_func(
            made,
            [](hb_font_t*, void* typeface, hb_codepoint_t character, hb_codepoint_t* glyph,
               void*) -> hb_bool_t {
                *glyph = hb_codepoint_t(self(typeface).glyphOf(juce::juce_wchar(character)));
                // Every character counts as found, whatever number glyphOf returns.
                return true;
            },
            nullptr, nullptr);
        hb_font_funcs_set_glyph_h_advance_func(
            made,
            [](hb_font_t*, void* typeface, hb_codepoint_t glyph, void*) {
                return in_units(self(typeface), self(typeface).widthOf(int(glyph)));
            },
            nullptr, nullptr);
        hb_font_funcs_set_glyph_h_kerning_func(
            made,
            [](hb_font_t*, void* typeface, hb_codepoint_t left, hb_codepoint_t right, void*) {
                return in_units(self(typeface), self(typeface).kerningBetween(int(left), int(right)));
            },
            nullptr, nullptr);
        hb_font_funcs_set_glyph_extents_func( // which only tell blanks from letters
            made,
            [](hb_font_t*, void* typeface, hb_codepoint_t glyph, hb_glyph_extents_t* extents,
               void*) -> hb_bool_t {
                // HarfBuzz measures upwards from the baseline, so a box that starts at its top
                // edge has a negative height. A blank gets an empty box.
                const int size = self(typeface).isBlank(int(glyph)) ? 0 : units;
                *extents = {0, size, size, -size};
                return true;
            },
            nullptr, nullptr);
        return made;
    }();

    // The face has no font tables, so the units per em and the number of glyphs must be set by
    // hand.
    hb_face_t* const face = hb_face_create_for_tables(
        [](hb_face_t*, hb_tag_t, void*) -> hb_blob_t* { return nullptr; }, nullptr, nullptr);
    hb_face_set_upem(face, units);
    hb_face_set_glyph_count(face, 0x10000);
    shaper = {hb_font_create(face), hb_font_destroy};
    // Drops only our reference; the font holds its own.
    hb_face_destroy(face);
    // The font keeps this pointer, so it may be used only while the typeface lives at the same
    // address.
    hb_font_set_funcs(shaper.get(), answers, this, nullptr);
}

juce::Typeface::Native DrawnTypeface::getNativeDetails() const
{
    // HarfBuzz's lengths are in ems, so these are divided too: ascent 0.8 and em 0.8 give 1 and
    // 0.25.
    return {shaper.get(), {ascent / em, (1.f - ascent) / em}};
}

std::vector<juce::GlyphLayer> DrawnTypeface::layersOf(int glyph, const juce::AffineTransform& transform) const
{
    const auto path = pixelsOf(glyph, transform);
    if (path.isEmpty()) return {};
    // The empty second member sets no colour of its own, so the layer takes that of the text.
    return {{juce::ColourLayer{
        juce::EdgeTable(path.getBounds().getSmallestIntegerContainer().expanded(1, 0), path, {}), {}}}};
}

#endif
