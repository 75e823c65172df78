// Makes an outline font of a TrueType font, on the machine that builds: make_outline_font FONT.ttf OUTPUT
#include "gui/window/outline_font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cstdio>
#include <map>
#include <vector>

namespace
{
using Outlines = std::vector<std::int16_t>;

template <typename... Points> int add_step(void* outlines, OutlineFont::Step step, Points... points)
{
    auto& numbers = *static_cast<Outlines*>(outlines);
    numbers.push_back(step);
    for (const FT_Vector* point : {points...}) {
        numbers.push_back(std::int16_t(point->x));
        numbers.push_back(std::int16_t(point->y));
    }
    return 0;
}

const FT_Outline_Funcs steps = {
    [](const FT_Vector* to, void* outlines) { return add_step(outlines, OutlineFont::move, to); },
    [](const FT_Vector* to, void* outlines) { return add_step(outlines, OutlineFont::line, to); },
    [](const FT_Vector* by, const FT_Vector* to, void* outlines) {
        return add_step(outlines, OutlineFont::curve, by, to);
    },
    [](const FT_Vector*, const FT_Vector*, const FT_Vector*, void*) { return 1; }, // TrueType has none
    0,
    0};

template <typename Item> void write(const std::vector<Item>& items, std::FILE* file)
{
    std::fwrite(items.data(), sizeof(Item), items.size(), file);
}
}

int main(int argc, char** argv)
{
    FT_Library library;
    FT_Face face;
    if (argc != 3 || FT_Init_FreeType(&library) || FT_New_Face(library, argv[1], 0, &face)) {
        std::fprintf(stderr, "make_outline_font FONT.ttf OUTPUT\n");
        return 1;
    }

    std::vector<OutlineFont::Glyph> glyphs;
    std::vector<OutlineFont::Character> characters;
    Outlines outlines;
    std::map<FT_UInt, std::uint16_t> numbers; // ours, of those that some character shows
    FT_UInt found;
    for (FT_ULong c = FT_Get_First_Char(face, &found); found; c = FT_Get_Next_Char(face, c, &found)) {
        const auto [glyph, is_new] = numbers.try_emplace(found, std::uint16_t(glyphs.size()));
        characters.push_back({std::uint32_t(c), glyph->second});
        if (!is_new) continue;
        if (FT_Load_Glyph(face, found, FT_LOAD_NO_SCALE)) return 1;
        glyphs.push_back({std::uint32_t(outlines.size()), std::int32_t(face->glyph->metrics.horiAdvance)});
        if (FT_Outline_Decompose(&face->glyph->outline, &steps, &outlines)) return 1;
        outlines.push_back(OutlineFont::end);
    }

    std::vector<OutlineFont::Kerning> kernings;
    for (const auto [left, our_left] : numbers)
        for (const auto [right, our_right] : numbers) {
            FT_Vector distance;
            if (!FT_Get_Kerning(face, left, right, FT_KERNING_UNSCALED, &distance) && distance.x)
                kernings.push_back({our_left, our_right, std::int32_t(distance.x)});
        }
    std::ranges::sort(kernings, {}, [](const OutlineFont::Kerning& k) { return std::pair(k.left, k.right); });

    const auto* lines = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(face, FT_SFNT_HHEA));
    if (!lines) return 1;
    const OutlineFont head{std::uint32_t(glyphs.size()),
                           std::uint32_t(characters.size()),
                           std::uint32_t(kernings.size()),
                           face->units_per_EM,
                           lines->Ascender,
                           -lines->Descender};
    std::FILE* file = std::fopen(argv[2], "wb");
    if (!file) return 1;
    std::fwrite(&head, sizeof head, 1, file);
    write(glyphs, file);
    write(characters, file);
    write(kernings, file);
    write(outlines, file);
    return std::fclose(file) ? 1 : 0;
}
