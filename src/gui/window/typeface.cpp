#include "gui/window/typeface.h"

#include "gui/window/system_glyph.h"

#include <algorithm>
#include <deque>
#include <map>
#include <span>

namespace
{
constexpr float slant = 0.2f; // of italics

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

// Characters from fonts of the system. They have the numbers above our font's, in the order that they came
// in.
std::deque<SystemGlyph> system_glyphs;

// -1: no font has it.
int number_of_system_glyph(juce::juce_wchar character)
{
    static std::map<juce::juce_wchar, int> numbers;
    const auto [number, is_new] = numbers.try_emplace(character, -1);
    if (!is_new) return number->second;
    auto glyph = find_system_glyph(character);
    if (glyph.width > 0.f && system_glyphs.size() < 0xf000) {
        number->second = int(system_glyphs.size());
        system_glyphs.push_back(std::move(glyph));
    }
    return number->second;
}

const SystemGlyph* system_glyph(const OutlineFont& font, int glyph)
{
    const int number = glyph - int(font.glyph_count);
    return number >= 0 ? &system_glyphs[std::size_t(number)] : nullptr;
}
}

static constexpr const char* style_names[] = {"Regular", "Bold", "Italic", "Bold Italic"};

OutlineTypeface::OutlineTypeface(const OutlineFont& font, const juce::String& name, bool bold, bool italic)
    : DrawnTypeface(name, style_names[bold + 2 * italic],
                    float(font.ascent) / float(font.ascent + font.descent),
                    float(font.units_per_em) / float(font.ascent + font.descent)),
      font(font), scale(1.f / float(font.ascent + font.descent)), italic(italic), smallHeight(heightOf('x')),
      capitalHeight(heightOf('H'))
{
}

int OutlineTypeface::glyphOf(juce::juce_wchar character) const
{
    const auto characters = characters_of(font);
    const auto wanted = character < ' ' ? ' ' : std::uint32_t(character);
    const auto found = std::ranges::lower_bound(characters, wanted, {}, &OutlineFont::Character::character);
    if (found != characters.end() && found->character == wanted) return int(found->glyph);
    const int number = number_of_system_glyph(character);
    return number >= 0 ? int(font.glyph_count) + number : glyphOf('?');
}

float OutlineTypeface::widthOf(int glyph) const
{
    if (const auto* other = system_glyph(font, glyph)) return other->width * em;
    return float(glyphs_of(font)[std::size_t(glyph)].width) * scale;
}

float OutlineTypeface::kerningBetween(int left, int right) const
{
    const auto kernings = kernings_of(font);
    const std::pair pair(left, right);
    const auto of = [](const OutlineFont::Kerning& k) { return std::pair(int(k.left), int(k.right)); };
    const auto found = std::ranges::lower_bound(kernings, pair, {}, of);
    return found != kernings.end() && of(*found) == pair ? float(found->distance) * scale : 0.f;
}

bool OutlineTypeface::isBlank(int glyph) const
{
    if (const auto* other = system_glyph(font, glyph)) return other->outline.isEmpty();
    return outlines_of(font)[glyphs_of(font)[std::size_t(glyph)].outline] == OutlineFont::end;
}

juce::Path OutlineTypeface::outlineOf(int glyph) const
{
    juce::Path path;
    if (const auto* other = system_glyph(font, glyph)) {
        path = other->outline;
        path.applyTransform(juce::AffineTransform::scale(em));
        return path;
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
    float capital_to = small_to + std::max(2.f, std::round(capital - small));

    float operator()(float y) const // downwards, from the line that letters stand on
    {
        if (y >= 0.f) return y;
        if (-y <= small) return y * small_to / small;
        if (-y >= capital) return y + capital - capital_to;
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

juce::Path OutlineTypeface::pixelsOf(int glyph, const juce::AffineTransform& transform) const
{
    auto path = outlineOf(glyph);
    path.applyTransform(transform);
    const bool is_upright = transform.mat01 == 0.f && transform.mat10 == 0.f && transform.mat12 == 0.f;
    if (!is_upright || system_glyph(font, glyph)) return path;
    return stretched(path, {smallHeight * transform.mat11, capitalHeight * transform.mat11});
}
