#include "gui/window/typeface.h"

#include <algorithm>
#include <map>
#include <span>
#include <vector>

namespace
{
constexpr int other_typefaces = 0x10000; // glyphs from here on are characters of the system's fonts
constexpr float slant = 0.2f;            // of italics

// The tables that follow a font's head.
std::span<const OutlineFont::Glyph> glyphs_of(const OutlineFont& font)
{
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

// One character as another typeface has it.
struct ForeignGlyph
{
    explicit ForeignGlyph(juce::juce_wchar character) : typeface(system_typeface_with(character))
    {
        if (typeface) typeface->getGlyphPositions(juce::String::charToString(character), glyphs, x_offsets);
    }
    float width() const { return x_offsets.size() > 1 ? x_offsets[1] : 0.f; }
    bool outline(juce::Path& path) const
    {
        return !glyphs.isEmpty() && typeface->getOutlineForGlyph(glyphs[0], path);
    }
    // Its letters get the size of ours, not its lines.
    float scale(const juce::Typeface& ours) const
    {
        return ours.getHeightToPointsFactor() / typeface->getHeightToPointsFactor();
    }

    juce::Typeface* typeface;
    juce::Array<int> glyphs;
    juce::Array<float> x_offsets;
};
}

OutlineTypeface::OutlineTypeface(const OutlineFont& font, const juce::String& name, bool bold, bool italic)
    : Typeface(name, juce::String(bold     ? "Bold"
                                  : italic ? ""
                                           : "Regular") +
                         (bold && italic ? " " : "") + (italic ? "Italic" : "")),
      font(font), scale(1.f / float(font.ascent + font.descent)), bold(bold), italic(italic)
{
}

bool OutlineTypeface::isSuitableForFont(const juce::Font& wanted) const
{
    return wanted.isBold() == bold && wanted.isItalic() == italic;
}

float OutlineTypeface::getAscent() const
{
    return float(font.ascent) * scale;
}
float OutlineTypeface::getDescent() const
{
    return float(font.descent) * scale;
}
float OutlineTypeface::getHeightToPointsFactor() const
{
    return float(font.units_per_em) * scale;
}

int OutlineTypeface::glyph_of(juce::juce_wchar character) const
{
    const auto characters = characters_of(font);
    const auto wanted = character < ' ' ? ' ' : std::uint32_t(character);
    const auto found = std::ranges::lower_bound(characters, wanted, {}, &OutlineFont::Character::character);
    if (found != characters.end() && found->character == wanted) return int(found->glyph);
    return system_typeface_with(character) ? other_typefaces + int(character) : glyph_of('?');
}

float OutlineTypeface::width_of(int glyph)
{
    if (glyph < other_typefaces) return float(glyphs_of(font)[std::size_t(glyph)].width) * scale;
    const ForeignGlyph foreign(juce::juce_wchar(glyph - other_typefaces));
    return foreign.typeface ? foreign.width() * foreign.scale(*this) : 0.f;
}

float OutlineTypeface::kerning_between(int left, int right) const
{
    const auto kernings = kernings_of(font);
    const std::pair pair(left, right);
    const auto of = [](const OutlineFont::Kerning& k) { return std::pair(int(k.left), int(k.right)); };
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
        const int glyph = glyph_of(character.getAndAdvance());
        if (!glyphs.isEmpty()) x += kerning_between(glyphs.getLast(), glyph);
        glyphs.add(glyph);
        x_offsets.add(x);
        x += width_of(glyph);
    }
    x_offsets.add(x);
}

bool OutlineTypeface::getOutlineForGlyph(int glyph, juce::Path& path)
{
    if (glyph >= other_typefaces) {
        const ForeignGlyph foreign(juce::juce_wchar(glyph - other_typefaces));
        if (!foreign.typeface || !foreign.outline(path)) return false;
        path.applyTransform(juce::AffineTransform::scale(foreign.scale(*this)));
        return true;
    }

    const std::int16_t* next = outlines_of(font) + glyphs_of(font)[std::size_t(glyph)].outline;
    const auto point = [&] {
        const float x = float(*next++) * scale, y = float(*next++) * scale;
        return juce::Point(italic ? x + slant * y : x, -y);
    };
    while (const auto step = *next++) {
        if (step == OutlineFont::move) {
            path.closeSubPath();
            path.startNewSubPath(point());
        }
        else if (step == OutlineFont::line) {
            path.lineTo(point());
        }
        else {
            const auto by = point();
            path.quadraticTo(by, point());
        }
    }
    path.closeSubPath();
    return true;
}

// As they are: JUCE would stretch them to whole pixels, so that letters of nearly the same size differed.
juce::EdgeTable* OutlineTypeface::getEdgeTableForGlyph(int glyph, const juce::AffineTransform& transform, float)
{
    juce::Path path;
    if (!getOutlineForGlyph(glyph, path) || path.isEmpty()) return nullptr;
    const auto bounds = path.getBoundsTransformed(transform).getSmallestIntegerContainer().expanded(1, 0);
    return new juce::EdgeTable(bounds, path, transform);
}

// Fonts show some box for what they lack: the same one as for a character that doesn't exist.
static bool has_character(juce::Typeface& typeface, juce::juce_wchar character)
{
    const auto outline_of = [&](juce::juce_wchar c) {
        juce::Array<int> glyphs;
        juce::Array<float> x_offsets;
        juce::Path path;
        typeface.getGlyphPositions(juce::String::charToString(c), glyphs, x_offsets);
        if (!glyphs.isEmpty()) typeface.getOutlineForGlyph(glyphs[0], path);
        return path;
    };
    const auto outline = outline_of(character);
    return !outline.isEmpty() && outline != outline_of(0x10fffd);
}

juce::Typeface* system_typeface_with(juce::juce_wchar character)
{
    static std::map<juce::juce_wchar, juce::Typeface*> known;
    static std::vector<juce::Typeface::Ptr> typefaces; // those that were looked into
    if (const auto found = known.find(character); found != known.end()) return found->second;

    static const auto names = juce::Font::findAllTypefaceNames();
    for (int i = 0; i < names.size(); ++i) {
        if (std::size_t(i) == typefaces.size())
            typefaces.push_back(juce::Typeface::createSystemTypefaceFor(juce::Font(names[i], 10.f, 0)));
        if (const auto& typeface = typefaces[std::size_t(i)]; typeface && has_character(*typeface, character))
            return known[character] = typeface.get();
    }
    return known[character] = nullptr;
}
