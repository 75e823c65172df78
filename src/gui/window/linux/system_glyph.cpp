/*
 * Turns a character into an outline and a width, taken from a font installed on the system.
 * Fontconfig names the font file, FreeType opens it and walks the glyph's contours, and the
 * callbacks in steps rebuild them as a juce::Path. Opened faces stay in a table without a lock and
 * are shared by later calls, so calls must not overlap. Whatever fails on the way ends in an empty
 * glyph.
 */
#include "gui/window/system_glyph.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <map>
#include <memory>

namespace
{
// The key under which opened faces are kept; the comparison gives the map its order.
struct FontFile
{
    std::string path;
    int face = 0; // which of those in the file
    auto operator<=>(const FontFile&) const = default;
};

// JUCE would look into every font there is, and doesn't know those that most distributions have for Chinese
// and Japanese.
FontFile best_font_for(juce::juce_wchar character)
{
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> wanted(FcPatternCreate(), FcPatternDestroy);
    const std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> characters(FcCharSetCreate(),
                                                                             FcCharSetDestroy);
    FcCharSetAddChar(characters.get(), FcChar32(character));
    FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get());
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>("sans-serif"));
    // Fontconfig expects both substitutions before a match: they bring in the user's rules and
    // fill in what the pattern leaves open.
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    FcResult result;
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> found(
        FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8* path = nullptr;
    FontFile file;
    // The path belongs to the found pattern, so it is copied before that is destroyed. Without a
    // match the path stays empty, and open_font gets no face from it.
    if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &path) != FcResultMatch) return file;
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &file.face);
    file.path = reinterpret_cast<const char*>(path);
    return file;
}

FT_Face open_font(const FontFile& file)
{
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    static std::map<FontFile, FT_Face> open; // few, and kept
    const auto [known, is_new] = open.try_emplace(file, nullptr);
    // FreeType returns zero for success. A failure is kept as null, so the same file isn't tried
    // again for each character.
    if (is_new && (!library || FT_New_Face(library, file.path.c_str(), file.face, &known->second)))
        known->second = nullptr;
    return known->second;
}

juce::Path& path_of(void* path)
{
    return *static_cast<juce::Path*>(path);
}
juce::Point<float> point(const FT_Vector* at)
{
    // FreeType's y axis points up, JUCE's down.
    return {float(at->x), -float(at->y)};
}
const FT_Outline_Funcs steps = {
    [](const FT_Vector* to, void* path) {
        // FreeType doesn't report the end of a contour, so each new one closes the one before. On
        // the still empty path this does nothing.
        path_of(path).closeSubPath();
        path_of(path).startNewSubPath(point(to));
        return 0;
    },
    [](const FT_Vector* to, void* path) {
        path_of(path).lineTo(point(to));
        return 0;
    },
    [](const FT_Vector* by, const FT_Vector* to, void* path) {
        path_of(path).quadraticTo(point(by), point(to));
        return 0;
    },
    [](const FT_Vector* by, const FT_Vector* and_by, const FT_Vector* to, void* path) {
        path_of(path).cubicTo(point(by), point(and_by), point(to));
        return 0;
    },
    0,
    0};
}

SystemGlyph find_system_glyph(juce::juce_wchar character)
{
    const FT_Face face = open_font(best_font_for(character));
    // Fontconfig returns the nearest font even if it lacks the character; index 0 means that it
    // does.
    const FT_UInt number = face ? FT_Get_Char_Index(face, FT_ULong(character)) : 0;
    if (!number || FT_Load_Glyph(face, number, FT_LOAD_NO_SCALE)) return {};

    SystemGlyph glyph;
    FT_Outline_Decompose(&face->glyph->outline, &steps, &glyph.outline);
    // No further contour follows to close the last one.
    glyph.outline.closeSubPath();
    // Unscaled glyphs come in font units. With 1000 units to the em, an advance of 500 becomes a
    // width of 0.5.
    const float em = 1.f / float(face->units_per_EM);
    glyph.outline.applyTransform(juce::AffineTransform::scale(em));
    glyph.width = float(face->glyph->metrics.horiAdvance) * em;
    return glyph;
}
