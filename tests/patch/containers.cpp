/*
 * Checks how loading a patch container copes with damage. A helper gives two oscillators flat,
 * one-table wavetables and saves the patch; the tests then cut or overwrite those bytes and load
 * the result. Damage to the header or the XML must make the load fail and leave the playing patch
 * as it was, whereas damage to a wavetable block costs that wavetable alone. Two further tests
 * load undamaged containers, for the display name of a wavetable and for its level after repeated
 * saving.
 */
#include "support.h"

#include <cstring>

namespace
{
constexpr int table_size = 64;

// Copies the first size bytes of value as they lie in memory. With size 2 that is the low half on
// a little-endian machine, so a 16-bit field can be changed without touching its neighbour. The
// caller keeps at + size within data.
void put(std::vector<std::byte>& data, std::size_t at, std::uint32_t value, std::size_t size = 4)
{
    std::memcpy(data.data() + at, &value, size);
}

std::uint32_t get(const std::vector<std::byte>& data, std::size_t at)
{
    std::uint32_t value;
    std::memcpy(&value, data.data() + at, 4);
    return value;
}

void build_wavetable(OscillatorStorage& osc, std::int16_t level)
{
    osc.type.value.i = ot_wavetable;
    const std::vector<std::int16_t> samples(table_size, level);
    const WavetableHeader header{{}, table_size, 1, WavetableHeader::samples_are_int16};
    ASSERT_TRUE(osc.wt.build_from_data(std::as_bytes(std::span(samples)), header, false));
}

int level(const OscillatorStorage& osc)
{
    // The samples of a table start at index 4, and here they are all equal, so one of them shows
    // the level.
    return osc.wt.table_i16(0, 0)[4];
}

// Two wavetables; the first block begins behind the XML.
std::vector<std::byte> container_with_wavetables()
{
    const auto patch = new_patch();
    build_wavetable(patch->scene[0].osc[1], 1000);
    build_wavetable(patch->scene[1].osc[2], 2000);
    return patch->save_patch_data();
}
}

TEST(Container, ThatIsNoPatchLeavesTheSoundAlone)
{
    const std::vector<std::byte> whole = container_with_wavetables();
    const auto cut = [&](std::size_t size) { return std::vector(whole.begin(), whole.begin() + size); };
    const auto text = [](std::string_view text) {
        const auto bytes = bytes_of(text);
        return std::vector(bytes.begin(), bytes.end());
    };
    std::vector<std::byte> without_xml = cut(32), long_xml = whole, broken_xml = whole;
    put(without_xml, 4, 0);
    // Added to the 32 bytes of the header in 32-bit arithmetic this size wraps: 0xfffffff0 + 32
    // gives 16, which would seem to fit.
    put(long_xml, 4, 0xfffffff0u);
    broken_xml[32 + get(whole, 4) / 2] = std::byte('<');
    const std::vector<std::byte> cases[] = {
        {},
        text("kvp3"),
        text("Not a patch at all"),
        text("<song><patch/></song>"),
        text("<patch revision=\"16\"><parameters>"),
        cut(31),
        cut(32 + get(whole, 4) - 1),
        without_xml,
        long_xml,
        broken_xml,
    };

    const auto patch = new_patch();
    patch->name = "Playing";
    patch->scene[0].modulation_scene = {{7, patch->scene[0].pitch.scene_index, 1.f}};
    build_wavetable(patch->scene[0].osc[0], 77);
    // The comparison covers the whole saved patch, so a load that fails after it has already
    // changed the name, the routing or the wavetable is noticed.
    const std::vector<std::byte> before = patch->save_patch_data();
    for (const auto& data : cases) {
        EXPECT_FALSE(patch->load_patch_data(data, {})) << "case " << &data - cases;
        EXPECT_EQ(patch->save_patch_data(), before) << "case " << &data - cases;
    }
}

TEST(Container, NamesAWavetableAfterItsFile)
{
    const auto patch = new_patch(), loaded = new_patch();
    build_wavetable(patch->scene[0].osc[1], 1000);
    patch->scene[0].osc[1].wt.file = "/wavetables/Bells.wt";
    ASSERT_TRUE(loaded->load_patch_data(patch->save_patch_data(), {}));
    EXPECT_STREQ(loaded->scene[0].osc[1].wavetable_display_name, "Bells");
}

TEST(Container, LosesOnlyTheWavetableThatIsDamaged)
{
    const std::vector<std::byte> whole = container_with_wavetables();
    // The XML begins at byte 32 and its size stands at byte 4, so this is where the first
    // wavetable block starts. The offsets of the cases count from here.
    const std::size_t block = 32 + get(whole, 4);
    struct Case
    {
        const char* what;
        std::size_t at;
        std::uint32_t value;
        std::size_t size;
    };
    // The last case clears the flags, so the samples count as floats: 64 of them need 256 bytes,
    // but the block has 128.
    const Case cases[] = {
        {"no power of two", 4, 48, 4}, {"too long", 4, 8192, 4},     {"empty tables", 4, 0, 4},
        {"no tables", 8, 0, 2},        {"too many tables", 8, 2, 2}, {"floats would need more", 10, 0, 2},
    };
    for (const Case& damage : cases) {
        SCOPED_TRACE(damage.what);
        std::vector<std::byte> data = whole;
        put(data, block + damage.at, damage.value, damage.size);
        const auto patch = new_patch();
        // An older wavetable stands here so that the check of ready shows it was dropped, not
        // kept.
        build_wavetable(patch->scene[0].osc[1], 77);
        EXPECT_TRUE(patch->load_patch_data(data, {}));
        EXPECT_FALSE(patch->scene[0].osc[1].wt.ready);
        EXPECT_EQ(level(patch->scene[1].osc[2]), 2000);
    }

    const auto patch = new_patch();
    build_wavetable(patch->scene[1].osc[2], 77);
    EXPECT_TRUE(patch->load_patch_data(std::span(whole).first(whole.size() - 1), {})) << "cut off";
    EXPECT_EQ(level(patch->scene[0].osc[1]), 1000);
    EXPECT_FALSE(patch->scene[1].osc[2].wt.ready);
}

TEST(Container, WavetablesKeepTheirLevelHoweverOftenTheyAreSaved)
{
    const auto patch = new_patch();
    OscillatorStorage& osc = patch->scene[0].osc[0];
    osc.type.value.i = ot_wavetable;
    const std::vector<std::int16_t> samples(table_size, 8000);
    // Were the halving applied again to saved samples, three rounds would leave an eighth of the
    // first level.
    const WavetableHeader header{
        {}, table_size, 1, WavetableHeader::samples_are_int16 | WavetableHeader::halve_int16};
    ASSERT_TRUE(osc.wt.build_from_data(std::as_bytes(std::span(samples)), header, false));
    const int first = level(osc);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(patch->load_patch_data(patch->save_patch_data(), {}));
    EXPECT_EQ(level(osc), first);
}
