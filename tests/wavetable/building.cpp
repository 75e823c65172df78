/*
 * Builds wavetables from computed samples and checks the copies made of them, in floats and in 16
 * bits, at levels that halve in length. make_tables and bytes_of supply the data, header()
 * describes it, and build_from_data either makes the levels or refuses and keeps the old ones. The
 * tests then read through table_f32 and table_i16. A 16-bit table begins with four samples of
 * padding, so sample i is at 4 + i.
 */
#include "support.h"

#include <gtest/gtest.h>

namespace
{
constexpr double turn = 2. * std::numbers::pi;
constexpr std::uint16_t one_shot = WavetableHeader::one_shot_sample,
                        int16 = WavetableHeader::samples_are_int16, halved = WavetableHeader::halve_int16;

WavetableHeader header(std::uint32_t size, std::uint16_t count, std::uint16_t flags = 0)
{
    return {{}, size, count, flags};
}
}

TEST(Wavetable, EveryLevelKeepsTheWaveAndDropsWhatItCannotHold)
{
    // A quiet harmonic that lies above the band of the second level.
    const auto samples = make_tables(2048, 1, [](int, double x) {
        return float(0.8 * std::sin(turn * x) + 0.1 * std::sin(turn * 700 * x));
    });
    Wavetable wavetable;
    ASSERT_TRUE(wavetable.build_from_data(bytes_of(samples), header(2048, 1), false));
    // 2048 halves down to 2 in 11 levels.
    EXPECT_EQ(wavetable.levels, 11);
    EXPECT_NEAR(harmonic(wavetable.table_f32(0, 0), 2048, 700), 0.1, 1e-6);
    // Level 1 has 1024 samples and holds harmonics up to 512; unless filtered out first, 700 would
    // come back as 1024 - 700 = 324.
    EXPECT_LT(harmonic(wavetable.table_f32(1, 0), 1024, 1024 - 700), 1e-4); // where it would fold to

    double int_shift = 0.; // 16-bit levels lie half a sample later each
    for (int level = 0; level < 9; ++level) {
        const int length = 2048 >> level;
        EXPECT_NEAR(harmonic(wavetable.table_f32(level, 0), length, 1), 0.8, 0.002) << level;
        const std::int16_t* const ints = wavetable.table_i16(level, 0);
        EXPECT_NEAR(harmonic(ints + 4, length, 1, -int_shift) / 16384., 0.8, 0.01) << level;
        // Half a sample of this level is a quarter of the next, whose samples lie twice as far
        // apart: 0, 0.25, 0.375 and on toward 0.5.
        int_shift = (int_shift + 0.5) / 2.;
        // Four samples in front repeat the wave's end, and four behind it repeat its start, so
        // reading past either end goes round.
        for (int i = 0; i < 4; ++i) {
            EXPECT_EQ(ints[i], ints[length + i]) << level;
            EXPECT_EQ(ints[4 + length + i], ints[4 + i]) << level;
        }
    }
}

TEST(Wavetable, SampleFormats)
{
    struct Case
    {
        std::uint16_t flags;
        float in, as_float;
        int as_int;
    };
    // In 16 bits 16384 stands for 1, and floats are limited to -16384 and 16383, while the float
    // copy keeps 1.5. NAN and infinity become 0.
    for (const Case& c :
         {Case{0, 0.5f, 0.5f, 8192}, Case{0, 1.5f, 1.5f, 16383}, Case{0, -1.5f, -1.5f, -16384},
          Case{0, NAN, 0.f, 0}, Case{0, -INFINITY, 0.f, 0}, Case{int16, 16384.f, 1.f, 16384},
          Case{int16 | halved, 16384.f, 0.5f, 8192}, Case{int16, -32768.f, -2.f, -32768}})
    {
        const std::vector<float> floats(8, c.in);
        // Converting NAN or infinity to an integer is undefined in C++, hence the 0 for the float
        // cases.
        const std::vector<std::int16_t> ints(8, std::int16_t(c.flags & int16 ? c.in : 0));
        Wavetable wavetable;
        ASSERT_TRUE(wavetable.build_from_data(c.flags & int16 ? bytes_of(ints) : bytes_of(floats),
                                              header(8, 1, c.flags), false));
        EXPECT_EQ(wavetable.table_f32(0, 0)[3], c.as_float);
        EXPECT_EQ(wavetable.table_i16(0, 0)[4 + 3], c.as_int);
        EXPECT_NEAR(wavetable.table_i16(1, 0)[4 + 3], c.as_int, 64) << "full scale must not wrap";
    }
}

TEST(Wavetable, SlicesOfASampleGoOnInTheNextOne)
{
    // One slow sine over five slices: no seam may show in the halved copies.
    const auto samples =
        make_tables(64, 5, [](int table, double x) { return float(std::sin(turn * (table + x) / 5.)); });
    Wavetable wavetable;
    ASSERT_TRUE(wavetable.build_from_data(bytes_of(samples), header(64, 5, one_shot), true));
    // Appending silence adds three empty tables to the five.
    EXPECT_EQ(wavetable.n_tables, 8);
    // Slices 0 and 4 are left out, as the sine goes on at only one of their ends.
    for (int table = 1; table < 4; ++table)
        for (int i = 0; i < 32; ++i)
            EXPECT_NEAR(wavetable.table_f32(1, table)[i], std::sin(turn * (table + i / 32.) / 5.), 0.002);
    EXPECT_EQ(wavetable.table_f32(1, 7)[0], 0.f);
    // Windows play a slice for itself, so its halved copies of 16 bits go on in its own circle.
    EXPECT_NEAR(wavetable.table_i16(1, 1)[Wavetable::padding + 16] / 16384., std::sin(turn * 1.5 / 5.), 0.01);
}

TEST(Wavetable, ThreeTablesCanAlwaysBeRead)
{
    Wavetable wavetable;
    EXPECT_EQ(wavetable.table_f32(0, 0), nullptr);
    ASSERT_TRUE(wavetable.build_from_data(bytes_of(std::vector<float>(32, 1.f)), header(32, 1), false));
    EXPECT_EQ(wavetable.n_tables, 1);
    // One table was given, yet two silent ones can be read behind it; n_tables does not count
    // them.
    for (int level = 0; level < wavetable.levels; ++level)
        for (int table : {1, 2})
            for (int i = 0; i < 32 >> level; ++i) {
                EXPECT_EQ(wavetable.table_f32(level, table)[i], 0.f);
                EXPECT_EQ(wavetable.table_i16(level, table)[4 + i], 0);
            }
    EXPECT_EQ(wavetable.table_f32(0, 3), nullptr);
    EXPECT_EQ(wavetable.table_f32(wavetable.levels, 0), nullptr);
    EXPECT_EQ(wavetable.table_f32(-1, 0), nullptr);
}

TEST(Wavetable, HeadersOutsideTheLimitsChangeNothing)
{
    // Enough samples for every refused case but the last, which would need 38400, so the others
    // fail by their headers.
    const std::vector<float> samples(513 * 64, 0.25f);
    Wavetable wavetable;
    ASSERT_TRUE(wavetable.build_from_data(bytes_of(samples), header(64, 2), false));
    const struct
    {
        WavetableHeader header;
        bool append_silence;
    } refused[] = {{header(0, 1), false},    {header(48, 1), false},   {header(8192, 1), false},
                   {header(64, 0), false},   {header(64, 513), false}, {header(64, 510), true},
                   {header(128, 300), false}};
    for (const auto& [header, append_silence] : refused) {
        EXPECT_FALSE(wavetable.build_from_data(bytes_of(samples), header, append_silence))
            << header.size << " x " << header.count;
        EXPECT_EQ(wavetable.n_tables, 2);
        EXPECT_EQ(wavetable.table_f32(0, 1)[63], 0.25f);
    }
    // 509 tables and three silent ones make 512; 510 above went one over.
    EXPECT_TRUE(wavetable.build_from_data(bytes_of(samples), header(64, 509), true));
    EXPECT_TRUE(wavetable.build_from_data(bytes_of(samples), header(1, 1), false));
}

TEST(Wavetable, CopiesStandAlone)
{
    Wavetable copy;
    {
        Wavetable original;
        original.build_from_data(bytes_of(std::vector<float>(64, 0.5f)), header(32, 2), false);
        original.file = "/a.wt";
        original.request.load("/b.wt");
        // original is gone when the checks run, so copy needs samples of its own. The waiting
        // request is not taken along.
        copy.copy_from(original);
    }
    EXPECT_FLOAT_EQ(copy.table_f32(1, 1)[8], 0.5f);
    EXPECT_EQ(copy.file, "/a.wt");
    EXPECT_FALSE(copy.request.is_waiting());
}
