// Makes an outline font of a TrueType font, on the machine that builds: make_outline_font FONT.ttf OUTPUT
#include "gui/window/outline_font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

#include <algorithm>
#include <bit>
#include <cstdio>
#include <map>
#include <set>
#include <vector>

namespace
{
using Outlines = std::vector<std::int16_t>;

// Appends the code of the step and then x and y of each point, so a line takes three numbers and a
// curve five. The untyped pointer is the one main gives to FT_Outline_Decompose, and returning 0
// tells FreeType to go on.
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

// FreeType calls these in the order of an outline's steps. The 1 for cubic curves stops
// FT_Outline_Decompose with an error, which ends main; the two zeros at the end leave the
// coordinates unshifted.
const FT_Outline_Funcs steps = {
    [](const FT_Vector* to, void* outlines) { return add_step(outlines, OutlineFont::move, to); },
    [](const FT_Vector* to, void* outlines) { return add_step(outlines, OutlineFont::line, to); },
    [](const FT_Vector* by, const FT_Vector* to, void* outlines) {
        return add_step(outlines, OutlineFont::curve, by, to);
    },
    [](const FT_Vector*, const FT_Vector*, const FT_Vector*, void*) { return 1; }, // TrueType has none
    0,
    0};

// Newer fonts keep the distances of their letters in a table that FreeType doesn't read.
class PairPositions
{
public:
    explicit PairPositions(FT_Face face)
    {
        // The first call only asks for the size, the second fills the buffer. Without the table
        // the size stays 0, nothing is found and between() returns 0.
        FT_ULong size = 0;
        FT_Load_Sfnt_Table(face, TTAG_GPOS, 0, nullptr, &size);
        bytes.resize(size);
        if (!size || FT_Load_Sfnt_Table(face, TTAG_GPOS, 0, bytes.data(), &size)) return;

        const std::size_t features = u16(6), lookups = u16(8);
        // Several features, for different scripts, may name the same lookup. The set keeps it from
        // being added twice and puts the lookups in ascending order.
        std::set<int> kerning;
        for (int i = 0; i < u16(features); ++i) {
            // A record has a tag of four bytes and an offset of two, which counts from the start
            // of the feature list, not from the record.
            const std::size_t record = features + 2 + 6 * std::size_t(i),
                              feature = features + u16(record + 4);
            if (u32(record) != FT_MAKE_TAG('k', 'e', 'r', 'n')) continue;
            for (int j = 0; j < u16(feature + 2); ++j) kerning.insert(u16(feature + 4 + 2 * std::size_t(j)));
        }
        for (const int lookup : kerning) read_lookup(lookups + u16(lookups + 2 + 2 * std::size_t(lookup)));
    }

    // Adds up what the lookups say, but within one lookup the first table that decides the pair
    // ends the search.
    int between(FT_UInt left, FT_UInt right) const
    {
        int distance = 0;
        for (const auto& tables : found)
            for (const auto& table : tables) {
                const auto first = table.lefts.find(left);
                if (first == table.lefts.end()) continue;
                const auto pair = table.pairs.find({first->second, table.class_of(right)});
                if (pair != table.pairs.end()) distance += pair->second;
                // A table with classes decides for each left glyph it covers, even when no
                // distance is stored, because read_pairs leaves out zeros. A table of single pairs
                // without this pair lets the next one try.
                if (pair != table.pairs.end() || table.has_classes) break;
            }
        return distance;
    }

private:
    struct Table
    {
        // Chooses what the keys of pairs mean: the classes of both glyphs, or the row of the left
        // glyph and the right glyph itself.
        bool has_classes;
        std::map<int, int> lefts, rights; // glyphs, and the rows and columns that they share
        std::map<std::pair<int, int>, int> pairs;

        int class_of(FT_UInt right) const
        {
            if (!has_classes) return int(right);
            const auto known = rights.find(int(right));
            // A glyph that the font lists in no class belongs to class 0, which can have distances
            // too.
            return known == rights.end() ? 0 : known->second;
        }
    };

    // The font stores the high byte first: 0x01 0x2C is 300. Past the end everything reads as 0,
    // so a count there ends its loop at once.
    int u16(std::size_t at) const { return at + 2 > bytes.size() ? 0 : bytes[at] << 8 | bytes[at + 1]; }
    std::uint32_t u32(std::size_t at) const
    {
        return std::uint32_t(u16(at)) << 16 | std::uint32_t(u16(at + 2));
    }

    void read_lookup(std::size_t lookup)
    {
        auto& tables = found.emplace_back();
        for (int i = 0; i < u16(lookup + 4); ++i) {
            int type = u16(lookup);
            std::size_t table = lookup + std::size_t(u16(lookup + 6 + 2 * std::size_t(i)));
            if (type == 9) { // lies further away
                // An extension holds the real type and a 32-bit offset that counts from the
                // extension itself, so the type must be read before the table moves.
                type = u16(table + 2);
                table += u32(table + 4);
            }
            if (type == 2) tables.push_back(read_pairs(table));
        }
    }

    Table read_pairs(std::size_t table) const
    {
        Table result{u16(table) == 2, {}, {}, {}};
        // Each bit set in these two masks stands for one 16-bit value in every pair record.
        const unsigned left_values = unsigned(u16(table + 4)), right_values = unsigned(u16(table + 6));
        const auto values = 2 * std::size_t(std::popcount(left_values) + std::popcount(right_values));
        // With a left mask of 5 and a right one of 0, a record has 4 bytes of values and the
        // advance starts 2 bytes in. Without bit 4 there is no advance, and the empty result
        // covers no glyph.
        const auto width = 2 * std::size_t(std::popcount(left_values & 3u)); // stands behind x and y
        if (!(left_values & 4u)) return result;
        const auto distance = [&](std::size_t at) { return int(std::int16_t(u16(at + width))); };

        const auto covered = read_ranges(table + std::size_t(u16(table + 2)), true);
        if (!result.has_classes) {
            result.lefts = covered;
            for (const auto& [left, row] : covered) {
                const std::size_t set = table + std::size_t(u16(table + 10 + 2 * std::size_t(row)));
                for (int i = 0; i < u16(set); ++i) {
                    // A record is the right glyph in two bytes and then the values, hence the 2
                    // added to their size.
                    const std::size_t pair = set + 2 + std::size_t(i) * (2 + values);
                    result.pairs[{row, u16(pair)}] = distance(pair + 2);
                }
            }
            return result;
        }
        const auto classes = read_ranges(table + std::size_t(u16(table + 8)), false);
        // Only covered glyphs may enter lefts. The class table can name others, which this table
        // must not decide.
        for (const auto& [left, index] : covered)
            result.lefts[left] = classes.contains(left) ? classes.at(left) : 0;
        result.rights = read_ranges(table + std::size_t(u16(table + 10)), false);
        // The values lie row by row without glyph numbers, so the position must advance for zeros
        // too. With 2 bytes each and 3 columns, row 1, column 2 is at 16 + 2 * 5 = 26.
        std::size_t at = table + 16;
        for (int row = 0; row < u16(table + 12); ++row)
            for (int column = 0; column < u16(table + 14); ++column, at += values)
                if (distance(at)) result.pairs[{row, column}] = distance(at);
        return result;
    }

    // Glyphs with a number for each: that of its place, or of its class.
    std::map<int, int> read_ranges(std::size_t at, bool are_places) const
    {
        std::map<int, int> numbers;
        // Both kinds of list share this form with ranges. Glyphs 10 to 12 with the number 5 get
        // the places 5, 6 and 7, but as a class all three get 5.
        if (u16(at) == 2) {
            for (int i = 0; i < u16(at + 2); ++i) {
                const std::size_t range = at + 4 + 6 * std::size_t(i);
                for (int glyph = u16(range); glyph <= u16(range + 2); ++glyph)
                    numbers[glyph] = u16(range + 4) + (are_places ? glyph - u16(range) : 0);
            }
        }
        else if (are_places) {
            for (int i = 0; i < u16(at + 2); ++i) numbers[u16(at + 4 + 2 * std::size_t(i))] = i;
        }
        else {
            // Classes without ranges name the first glyph once and then give one class for each
            // glyph that follows.
            for (int i = 0; i < u16(at + 4); ++i) numbers[u16(at + 2) + i] = u16(at + 6 + 2 * std::size_t(i));
        }
        return numbers;
    }

    std::vector<FT_Byte> bytes;
    std::vector<std::vector<Table>> found; // for each lookup
};

template <typename Item> void write(const std::vector<Item>& items, std::FILE* file)
{
    // The items go out as they lie in memory, so a reader needs the same layout and byte order.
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
    std::map<FT_UInt, std::uint16_t>
        kerned; // of European letters and punctuation; all would make a huge table
    FT_UInt found;
    for (FT_ULong c = FT_Get_First_Char(face, &found); found; c = FT_Get_Next_Char(face, c, &found)) {
        // Our number is the index that the glyph is about to get in glyphs. Characters that share
        // a glyph get an entry each, but its outline is stored once.
        const auto [glyph, is_new] = numbers.try_emplace(found, std::uint16_t(glyphs.size()));
        characters.push_back({std::uint32_t(c), glyph->second});
        if (!is_new) continue;
        if (c < 0x180 || (c >= 0x2000 && c < 0x2040)) kerned.insert(*glyph);
        if (FT_Load_Glyph(face, found, FT_LOAD_NO_SCALE)) return 1;
        // The start is counted in 16-bit numbers and must be taken before the decomposition
        // appends the steps. Unscaled loading keeps the advance in font units, like the points.
        glyphs.push_back({std::uint32_t(outlines.size()), std::int32_t(face->glyph->metrics.horiAdvance)});
        if (FT_Outline_Decompose(&face->glyph->outline, &steps, &outlines)) return 1;
        // Also closes the outline of a blank, which has no steps at all.
        outlines.push_back(OutlineFont::end);
    }

    const PairPositions positions(face);
    std::vector<OutlineFont::Kerning> kernings;
    for (const auto& [left, our_left] : kerned)
        for (const auto& [right, our_right] : kerned) {
            FT_Vector distance{positions.between(left, right), 0};
            // What FreeType knows replaces the distance from PairPositions; the two are never
            // added.
            if (FT_HAS_KERNING(face)) FT_Get_Kerning(face, left, right, FT_KERNING_UNSCALED, &distance);
            if (distance.x) kernings.push_back({our_left, our_right, std::int32_t(distance.x)});
        }
    // The loops ran in the order of the font's glyph numbers, which needn't be that of ours.
    std::ranges::sort(kernings, {}, [](const OutlineFont::Kerning& k) { return std::pair(k.left, k.right); });

    const auto* lines = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(face, FT_SFNT_HHEA));
    if (!lines) return 1;
    // The outlines come last and are the one list without a count here. The font gives the
    // descender as negative below the baseline, so -500 is written as 500.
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
    // Closing writes what is still buffered, so a full disk may show only here.
    return std::fclose(file) ? 1 : 0;
}
