/*
 * Writes small RIFF/WAVE and .wt files into a temporary folder, reads them with
 * read_wavetable_file and checks the header, samples and error texts. The helpers nest: binary
 * makes raw bytes, chunk adds an id and a length, and wav wraps the chunks in a RIFF container,
 * while wt makes the other format in one step. The tests go through finding the frame size,
 * reporting damage, reading back an export and loading a large .wt file. Where a table is built,
 * the samples, header and silence flag from one read go to build_from_data together.
 */
#include "../support/temporary_folder.h"
#include "common/wavetable/wavetable_file.h"
#include "support.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{
// Appends each number as it lies in memory, so the argument's type sets the width of the field.
// That is why callers cast: u32(0) gives four bytes and u16(0) two. The files want the low byte
// first, which this yields on a little-endian machine.
template <class... Numbers> std::string binary(Numbers... numbers)
{
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    return bytes;
}

using u16 = std::uint16_t;
using u32 = std::uint32_t;

// The stored length leaves out the padding: "odd" is stored with length 3 but takes four bytes,
// because the next chunk has to start at an even offset.
std::string chunk(const std::string& id, const std::string& data)
{
    return id + binary(u32(data.size())) + data + (data.size() % 2 ? std::string(1, '\0') : "");
}
// A 16-byte format chunk. Byte rate and block size are left at 0, so the tests that load such
// files also show that the reader gets by without them.
std::string format(u16 kind, u16 channels, u16 bits)
{
    return chunk("fmt ", binary(kind, channels, u32(44100), u32(0), u16(0), bits));
}
// The RIFF length covers the four letters of "WAVE" as well as the chunks, hence the 4.
std::string wav(const std::string& chunks)
{
    return "RIFF" + binary(u32(chunks.size() + 4)) + "WAVE" + chunks;
}
std::string floats(int count) // never silent
{
    return chunk("data", [&] {
        std::string data;
        for (int i = 0; i < count; ++i) data += binary(0.5f);
        return data;
    }());
}
// Each byte is 1, so each 16-bit sample is 0x0101, which isn't silent either.
std::string shorts(int count)
{
    return chunk("data", std::string(count * 2, '\1'));
}
// A count, then 24 bytes for each cue point, with the sample offset in the last four.
std::string cues(std::initializer_list<u32> offsets)
{
    std::string data = binary(u32(offsets.size()));
    for (u32 offset : offsets) data += std::string(20, '\0') + binary(offset);
    return chunk("cue ", data);
}
// The loop count lies at byte 28 of the chunk and one 24-byte loop record starts at byte 36. The
// record is written even when `loops` is 0, so a reader has to heed the count and not just the
// length of the chunk.
std::string loop(u32 loops, u32 start, u32 end)
{
    return chunk("smpl",
                 std::string(28, '\0') + binary(loops, u32(0), u32(0), u32(0), start, end, u32(0), u32(0)));
}

// Kind 3 is floating point and kind 1 is integer PCM. Most cases start with one of these two, then
// add the chunks they are about.
const std::string float_mono = format(3, 1, 32), int_mono = format(1, 1, 16);

// A 12-byte header and then `bytes` bytes of samples. The amount is given apart from size and
// count, so that a test can promise more data than the file holds.
std::string wt(u32 size, u16 count, u16 flags, std::size_t bytes)
{
    return "mowt" + binary(size, count, flags) + std::string(bytes, '\1');
}

class WavetableFiles : public testing::Test
{
protected:
    TemporaryFolder folder;
    // Puts the real path in place of the first "PATH" in an expected message, since the temporary
    // folder isn't known when the tables of cases are written. Text without the word comes back
    // unchanged.
    std::string replace_path(std::string text, const std::string& path) const
    {
        const auto at = text.find("PATH");
        return at == text.npos ? text : text.replace(at, 4, path);
    }
};
}

// The expected count is the number of whole frames: 4100 samples in frames of 2048 give 2 and
// leave 4 over, and 44100 in frames of 1024 give 43. A loop from 0 to 1023 includes its end and so
// means 1024. Where the frames would be too many they are cut to the limit: 2000 samples in frames
// of 2 would be 1000, but 512 are expected.
TEST_F(WavetableFiles, FrameSizesComeFromWhatToolsWriteOrAreGuessed)
{
    // Flag 4 is expected with 16-bit samples, 0 with float frames and 1 where the file is taken as
    // a one-shot sample. The order of the chunks counts too: one case puts the samples before the
    // format, and another puts a padded odd chunk before the one that sets the size.
    const struct
    {
        const char* name;
        std::string chunks;
        int size, count, flags;
    } cases[] = {
        {"tool", int_mono + chunk("uhWT", "any") + shorts(20480), 2048, 10, 4},
        {"tool with a number", float_mono + chunk("clm ", "<!>2048 10000000 made") + floats(4100), 2048, 2,
         0},
        {"own frames", float_mono + chunk("ovre", binary(u32(1), u32(256))) + floats(1024), 256, 4, 0},
        {"loop", float_mono + floats(4096) + loop(1, 0, 1023), 1024, 4, 0},
        {"no loop", float_mono + floats(4096) + loop(0, 0, 0), 2048, 2, 0},
        {"regular cues, and frames",
         float_mono + cues({0, 512, 1024}) + chunk("ovre", binary(u32(1), u32(256))) + floats(2048), 512, 4,
         0},
        {"one marker: a sample", float_mono + cues({0}) + floats(4096) + loop(1, 100, 1999), 1024, 4, 1},
        {"guessed, ends in silence", float_mono + chunk("data", std::string(4096 * 4, '\0')), 1024, 4, 1},
        {"guessed", float_mono + floats(44100), 1024, 43, 1},
        {"guessed, short", float_mono + floats(3000), 512, 5, 1},
        {"guessed, tiny", float_mono + floats(20), 8, 2, 1},
        {"own slices", float_mono + chunk("ovro", binary(u32(1), u32(64))) + floats(1000), 64, 15, 1},
        {"slices of no size", float_mono + chunk("ovro", "") + floats(4096), 1024, 4, 1},
        {"more than fits", int_mono + chunk("ovre", binary(u32(1), u32(2))) + shorts(2000), 2, 512, 4},
        {"samples first", floats(512) + float_mono + chunk("ovre", binary(u32(1), u32(256))), 256, 2, 0},
        {"odd chunk", float_mono + chunk("LIST", "odd") + chunk("uhWT", "") + floats(2048), 2048, 1, 0},
    };
    for (const auto& c : cases) {
        // The capital extension checks on the way that the case of its letters doesn't matter.
        const WavetableFile file = read_wavetable_file(folder.write("a.WAV", wav(c.chunks)));
        EXPECT_EQ(file.error, "") << c.name;
        EXPECT_EQ(int(file.header.size), c.size) << c.name;
        EXPECT_EQ(int(file.header.count), c.count) << c.name;
        EXPECT_EQ(int(file.header.flags), c.flags) << c.name;
        // Silence is to be appended just where the expected flags are 1, the one-shot cases.
        EXPECT_EQ(file.append_silence, c.flags == 1) << c.name;
        Wavetable table;
        // The header has to agree with the samples well enough for a table to be built from them,
        // not just carry the expected numbers.
        EXPECT_TRUE(table.build_from_data(file.samples, file.header, file.append_silence)) << c.name;
    }
}

// Each case expects an exact message and title, and no samples. Control characters from the file
// must not reach the message: "WA\nE" is shown as "WA?E". The .wt case with 255 bytes is one
// short, as 2 frames of 64 samples at 2 bytes each need 256. Wrong leading letters in a .wt file
// are expected to give no samples but no message either.
TEST_F(WavetableFiles, DamagedFilesSayWhatIsWrong)
{
    const std::string import = "Wavetable Import Error", loading = "Wavetable Loading Error";
    const std::string frames =
        "Currently, Ovrin only supports wavetables with at least a single frame, with up to 4096 "
        "samples per frame in power-of-two increments. You provided a wavetable with ";
    const std::string formats = "Currently, Ovrin only supports 16-bit PCM or 32-bit float mono ";
    const struct
    {
        const char* name;
        std::string contents, error, title;
    } cases[] = {
        {"a.wav", "RIFF", "'PATH' does not contain a valid RIFF header chunk!", import},
        {"a.wav", "RIFX" + std::string(4, '\0') + "WA\nE",
         "'PATH' is not a standard RIFF/WAVE file. Header is: RIFX WA?E.", import},
        {"a.wav", wav(format(1, 2, 16) + shorts(100)),
         formats + "WAV files.  You provided a 16-bit PCM 2-channel file.", import},
        {"a.wav", wav(format(65534, 1, 24) + shorts(100)),
         formats + "WAV files.  You provided a 24-bit Unknown (65534) 1-channel file.", import},
        {"a.wav", wav(shorts(100)), formats + ".wav files.  You provided a 0-bit0 0-channel file.", import},
        {"a.wav", wav(float_mono + cues({0, 2048, 4096}) + floats(6144)),
         frames + "3 frames of 2048 samples. 'PATH'", import},
        {"a.wav", wav(float_mono + chunk("ovre", binary(u32(1), u32(1000))) + floats(1500)),
         frames + "1 frame of 1000 samples. 'PATH'", import},
        {"a.wav", wav(float_mono + chunk("ovre", binary(u32(1), u32(0))) + floats(64)),
         "Ovrin cannot understand this particular .wav file. Please consult the Ovrin Wiki for information "
         "on .wav file metadata.",
         import},
        {"a.wav", wav(float_mono + "data" + binary(u32(4000)) + "cut off"),
         frames + "0 frames of 8 samples. 'PATH'", import},
        {"a.wt", wt(64, 0, 4, 0), frames + "0 frames of 64 samples. 'PATH'", loading},
        {"a.wt", wt(100, 1, 4, 200), frames + "1 frame of 100 samples. 'PATH'", loading},
        {"a.wt", wt(64, 2, 4, 255), "'PATH' ends too early: it holds 255 of the 256 bytes of its 2 frames.",
         loading},
        {"a.wt", "tomw", "", ""},
        {"a.wt2", "",
         "Unable to load file with extension .wt2! Ovrin only supports .wav and .wt wavetable files!",
         "Error"},
    };
    for (const auto& c : cases) {
        const auto path = folder.write(c.name, c.contents);
        const WavetableFile file = read_wavetable_file(path);
        EXPECT_EQ(file.error, replace_path(c.error, path.string()));
        EXPECT_EQ(file.error_title, c.title);
        EXPECT_TRUE(file.samples.empty()) << c.error;
    }
    // 513 frames are one more than the limit. The file holds no samples at all, yet the limit is
    // what must be reported, so that check has to come before the one for missing data.
    const WavetableFile large = read_wavetable_file(folder.write("large.wt", wt(4096, 513, 4, 0)));
    EXPECT_TRUE(large.error.starts_with(
        "Wavetable could not be built, which means it has too many samples or frames. "
        "You provided 513 frames of 4096samples, while limit is 512 frames and 4096 samples."));
    // A missing .wav file is reported, while a missing .wt file is expected to leave the error
    // empty.
    EXPECT_EQ(read_wavetable_file(folder / "none.wav").error,
              "Unable to open file '" + (folder / "none.wav").string() + "'!");
    EXPECT_EQ(read_wavetable_file(folder / "none.wt").error, "");
}

// Goes from samples to a table, to WAV bytes, to a file and back to a table, once as plain frames
// and once as a one-shot.
TEST_F(WavetableFiles, WhatIsExportedReadsBackAsItWas)
{
    for (const bool one_shot : {false, true}) {
        // A falling ramp that differs between the tables, so swapped tables or shifted samples
        // would show. Table 1 starts at 1.7, so clipping at 1 would show as well.
        const auto samples = make_tables(128, 2, [](int table, double x) { return float(table + 0.7 - x); });
        const WavetableHeader header{{}, 128, 2, std::uint16_t(one_shot)};
        Wavetable original, back;
        original.build_from_data(bytes_of(samples), header, one_shot);

        const auto contents = wavetable_to_wav(original);
        const auto path =
            folder.write("a.wav", {reinterpret_cast<const char*>(contents.data()), contents.size()});
        const WavetableFile file = read_wavetable_file(path);
        // Stops the test on failure, because the lines below read the tables of `back`.
        ASSERT_TRUE(back.build_from_data(file.samples, file.header, file.append_silence)) << file.error;
        EXPECT_EQ(back.size, 128);
        EXPECT_EQ(back.n_tables, original.n_tables);
        EXPECT_EQ(back.flags, original.flags);
        // Compares the 512 bytes of each table, so even a rounding difference in the last bit
        // fails.
        for (int table = 0; table < original.n_tables; ++table)
            EXPECT_EQ(
                std::memcmp(back.table_f32(0, table), original.table_f32(0, table), 128 * sizeof(float)), 0);
    }
}

// 512 frames of 4096 samples are exactly the limit that the 513 frames above exceed. At 2 bytes a
// sample that is 4194304 bytes, and both flag bits, 4 and 8, have to come through.
TEST_F(WavetableFiles, ALargestWtFileLoads)
{
    const WavetableFile file =
        read_wavetable_file(folder.write("large.wt", wt(4096, 512, 4 + 8, 4096 * 512 * 2)));
    EXPECT_EQ(file.header.flags, 12);
    EXPECT_EQ(file.samples.size(), 4096u * 512 * 2);
    EXPECT_FALSE(file.append_silence);
}
