/*
 * Turns text into glyph numbers, offsets and shapes, from a font whose tables lie in one block of
 * memory, or from the system's fonts for characters that it lacks. JUCE gets the numbers from
 * getGlyphPositions and hands them back for a path or an edge table, so they must mean the same in
 * each method: an index into the font's glyphs below other_fonts, a character from there on. Both
 * kinds of shape start in outlineOf, but only the edge table is fitted to pixels.
 */
#include "gui/window/typeface.h"

#include "gui/window/system_glyph.h"

#include <algorithm>
#include <map>
#include <span>

namespace
{
// Added to the character, so that subtracting gives it back: U+4E2D is glyph 0x14E2D.
constexpr int other_fonts = 0x10000; // glyphs from here on are characters in fonts of the system
constexpr float slant = 0.2f;        // of italics

// The tables that follow a font's head.
std::span<const OutlineFont::Glyph> glyphs_of(const OutlineFont& font)
{
    // Glyphs, characters, kernings and outlines follow each other without gaps. Each table is
    // found at the end of the one before, so their order here must be that of the font's data.
    return {reinterpret_cast<const OutlineFont::Glyph*>(&font + 1), font.glyph_count};
}
std::span<const OutlineFont::Character> characters_of(const OutlineFont& font)
{
    const auto glyphs = glyphs_of(font);
    return {reinterpret_cast<const OutlineFont::Character*>(glyphs.data() + glyphs.size()),
            font.character_count};
}
std::span<const OutlineFont::Kerning> kernings_of(const OutlineFont& font)
{
    const auto characters = characters_of(font);
    return {reinterpret_cast<const OutlineFont::Kerning*>(characters.data() + characters.size()),
            font.kerning_count};
}
const std::int16_t* outlines_of(const OutlineFont& font)
{
    const auto kernings = kernings_of(font);
    return reinterpret_cast<const std::int16_t*>(kernings.data() + kernings.size());
}

const SystemGlyph& system_glyph(juce::juce_wchar character)
{
    // Failed searches are kept too, with width 0, so no character is looked for twice. References
    // into a std::map stay valid as it grows.
    static std::map<juce::juce_wchar, SystemGlyph> known;
    const auto [glyph, is_new] = known.try_emplace(character);
    if (is_new) glyph->second = find_system_glyph(character);
    return glyph->second;
}
}

static constexpr const char* style_names[] = {"Regular", "Bold", "Italic", "Bold Italic"};

// heightOf reads font, scale and italic by way of outlineOf, so these must stay declared before
// the two heights. With an ascent of 1000 and a descent of 250, scale is 1/1250.
OutlineTypeface::OutlineTypeface(const OutlineFont& font, const juce::String& name, bool bold, bool italic)
    : Typeface(name, style_names[bold + 2 * italic]), font(font),
      scale(1.f / float(font.ascent + font.descent)), italic(italic), smallHeight(heightOf('x')),
      capitalHeight(heightOf('H'))
{
}

float OutlineTypeface::getAscent() const
{
    return float(font.ascent) * scale;
}
float OutlineTypeface::getDescent() const
{
    return 1.f - getAscent();
}
float OutlineTypeface::getHeightToPointsFactor() const
{
    return em();
}

int OutlineTypeface::glyphOf(juce::juce_wchar character) const
{
    const auto characters = characters_of(font);
    const auto wanted = character < ' ' ? ' ' : std::uint32_t(character);
    // The table has to be sorted by character. What isn't in it is sought in the system's fonts,
    // and replaced by a question mark if they have no width for it.
    const auto found = std::ranges::lower_bound(characters, wanted, {}, &OutlineFont::Character::character);
    if (found != characters.end() && found->character == wanted) return int(found->glyph);
    return system_glyph(character).width > 0.f ? other_fonts + int(character) : glyphOf('?');
}

float OutlineTypeface::widthOf(int glyph) const
{
    if (glyph >= other_fonts) return system_glyph(juce::juce_wchar(glyph - other_fonts)).width * em();
    return float(glyphs_of(font)[std::size_t(glyph)].width) * scale;
}

float OutlineTypeface::kerningBetween(int left, int right) const
{
    const auto kernings = kernings_of(font);
    const std::pair pair(left, right);
    const auto of = [](const OutlineFont::Kerning& k) { return std::pair(int(k.left), int(k.right)); };
    // Needs the pairs sorted by left glyph, then by right one.
    const auto found = std::ranges::lower_bound(kernings, pair, {}, of);
    return found != kernings.end() && of(*found) == pair ? float(found->distance) * scale : 0.f;
}

float OutlineTypeface::getStringWidth(const juce::String& text)
{
    juce::Array<int> glyphs;
    juce::Array<float> x_offsets;
    getGlyphPositions(text, glyphs, x_offsets);
    return x_offsets.getLast();
}

void OutlineTypeface::getGlyphPositions(const juce::String& text, juce::Array<int>& glyphs,
                                        juce::Array<float>& x_offsets)
{
    float x = 0.f;
    for (auto character = text.getCharPointer(); !character.isEmpty();) {
        const int glyph = glyphOf(character.getAndAdvance());
        // Widths of 0.5 and 0.4 with a kerning of -0.1 give the offsets 0, 0.4 and 0.8.
        if (!glyphs.isEmpty()) x += kerningBetween(glyphs.getLast(), glyph);
        glyphs.add(glyph);
        x_offsets.add(x);
        x += widthOf(glyph);
    }
    // The end of the text, one offset more than there are glyphs: getStringWidth reads it, and
    // gets 0 for an empty text.
    x_offsets.add(x);
}

bool OutlineTypeface::getOutlineForGlyph(int glyph, juce::Path& path)
{
    path = outlineOf(glyph);
    return true;
}

juce::Path OutlineTypeface::outlineOf(int glyph) const
{
    juce::Path path;
    if (glyph >= other_fonts) {
        path = system_glyph(juce::juce_wchar(glyph - other_fonts)).outline;
        path.applyTransform(juce::AffineTransform::scale(em()));
        return path;
    }

    const std::int16_t* next = outlines_of(font) + glyphs_of(font)[std::size_t(glyph)].outline;
    const auto point = [&] {
        const float x = float(*next++) * scale, y = float(*next++) * scale;
        // The font counts upwards, JUCE downwards. The slant uses y before its sign changes: in
        // italics (0, 0.5) becomes (0.1, -0.5).
        return juce::Point(italic ? x + slant * y : x, -y);
    };
    // Each step is followed by its points, two numbers apiece; 0 ends the glyph.
    while (const auto step = *next++) {
        if (step == OutlineFont::move) {
            path.closeSubPath();
            path.startNewSubPath(point());
        }
        else if (step == OutlineFont::line) {
            path.lineTo(point());
        }
        else {
            // Read in a statement of its own, as C++ doesn't fix the order in which arguments are
            // evaluated and the control point comes first.
            const auto by = point();
            path.quadraticTo(by, point());
        }
    }
    path.closeSubPath();
    return path;
}

float OutlineTypeface::heightOf(juce::juce_wchar letter) const
{
    return -outlineOf(glyphOf(letter)).getBounds().getY();
}

namespace
{
// Small letters are blurred where they end between two pixels, and the dot of an i runs into its stem. So
// both the small ones and the capitals are stretched to whole pixels, and what is beside them along with
// them. JUCE's own way would stretch each letter by itself.
struct WholePixels
{
    float small, capital; // in pixels, as the font has them
    float small_to = std::max(1.f, std::round(small));
    // Uses small_to, which must stay declared before it. Heights of 5.4 and 7.6 pixels become 5
    // and 7.
    float capital_to = small_to + std::max(2.f, std::round(capital - small));

    float operator()(float y) const // downwards, from the line that letters stand on
    {
        if (y >= 0.f) return y;
        if (-y <= small) return y * small_to / small;
        if (-y >= capital) return y + capital - capital_to;
        // Only reached between the two heights, so the divisor is above 0. The pieces join without
        // a jump: with 5.4 and 7.6, -6.5 becomes -6.
        return -small_to + (y + small) * (capital_to - small_to) / (capital - small);
    }
};

juce::Path stretched(const juce::Path& path, const WholePixels& fit)
{
    juce::Path result;
    for (juce::Path::Iterator step(path); step.next();) {
        switch (step.elementType) {
        case juce::Path::Iterator::startNewSubPath:
            result.startNewSubPath(step.x1, fit(step.y1));
            break;
        case juce::Path::Iterator::lineTo:
            result.lineTo(step.x1, fit(step.y1));
            break;
        case juce::Path::Iterator::quadraticTo:
            result.quadraticTo(step.x1, fit(step.y1), step.x2, fit(step.y2));
            break;
        case juce::Path::Iterator::cubicTo:
            result.cubicTo(step.x1, fit(step.y1), step.x2, fit(step.y2), step.x3, fit(step.y3));
            break;
        case juce::Path::Iterator::closePath:
            result.closeSubPath();
            break;
        }
    }
    return result;
}
}

juce::EdgeTable* OutlineTypeface::getEdgeTableForGlyph(int glyph, const juce::AffineTransform& transform,
                                                       float)
{
    auto path = outlineOf(glyph);
    if (path.isEmpty()) return nullptr;
    path.applyTransform(transform);
    // The fit counts from y = 0, so turned, sheared or vertically shifted glyphs stay as they are.
    // So do those of other fonts, as the heights are those of this typeface's x and H.
    const bool is_upright = transform.mat01 == 0.f && transform.mat10 == 0.f && transform.mat12 == 0.f;
    if (is_upright && glyph < other_fonts)
        path = stretched(path, {smallHeight * transform.mat11, capitalHeight * transform.mat11});
    const auto bounds = path.getBounds().getSmallestIntegerContainer().expanded(1, 0);
    return new juce::EdgeTable(bounds, path, {});
}
