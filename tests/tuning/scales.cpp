/*
 * Checks how scale and mapping texts become the frequencies of keys. Texts are parsed and joined
 * in a Tuning, whose tables are compared with known hertz. Further tests give it extreme numbers,
 * other line ends, damaged texts, files on disk and mappings made by the program. Error messages
 * are compared word for word, so a change of wording has to be made here too.
 */
#include "../support/temporary_folder.h"
#include "common/tuning/tunings.h"
#include "platform/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <map>

using namespace Tunings;

namespace
{
// The first tone is the step above the root, not the root itself. The last one, 2/1, is the
// interval at which the scale repeats.
const char* const just_major = "Ptolemy's intense diatonic\n7\n9/8\n5/4\n4/3\n3/2\n5/3\n15/8\n2/1\n";
// Mixes cents, which have a point, with ratios such as 5/4, and has comments before the name and
// before the tones.
const char* const meantone =
    "! quarter comma\nMeantone\n 12\n!\n 76.04900\n 193.15686\n 310.26471\n 5/4\n 503.42157\n"
    " 579.47057\n 696.57843\n 25/16\n 889.73529\n 1006.84314\n 1082.89214\n 2/1\n";
// The lines are map size, first and last key, middle key, reference key, its frequency and the
// degree that counts as the octave. With size 0 the keys take the scale's steps one after another.
const char* const twelve_keys = "0\n0\n127\n60\n60\n261.62556530059874\n0\n";
const char* const a432 = "0\n0\n127\n60\n69\n432.0\n0\n";

// to_string writes six decimals, so each tone has a point and is read as cents. Thirteen steps of
// 146.304231 make 1901.955 cents, the ratio 3/1.
std::string even(int steps, const std::string& cents_of_one)
{
    std::string text = "Equal steps\n" + std::to_string(steps) + "\n";
    for (int i = 1; i <= steps; ++i) text += std::to_string(i * std::stod(cents_of_one)) + "\n";
    return text;
}

// Only a TuningError is turned into text; other exceptions go on and fail the test. An action that
// succeeds gives a text that matches none of the expected messages.
std::string error_of(const std::function<void()>& action)
{
    try {
        action();
    } catch (const TuningError& error) {
        return error.what();
    }
    return "no error";
}
}

TEST(Tuning, ScalesAndMappingsGiveTheKeysTheirFrequencies)
{
    const std::string twelve = even_temperament_12_scale().raw_text;
    // In the just scale, key 61 is one step above key 60: 261.6255653 * 9/8 = 294.3287610. Where
    // the reference lies beyond the map, key 69 is nine keys above the middle, so one map of seven
    // and two keys more: an octave and degree 4, or 16 semitones. Key 60 therefore gets 440 /
    // 2^(16/12) = 174.6141157. In the map of four keys with degree 7 as its octave, key 64 starts
    // the next round, a fifth above key 60.
    const struct
    {
        const char* name;
        std::string scale, mapping;
        std::map<int, double> hertz;
    } cases[] = {
        {"standard",
         twelve,
         twelve_keys,
         {{0, 8.1757989}, {60, 261.6255653}, {61, 277.1826310}, {69, 440.}, {127, 12543.8540}}},
        {"A at 432 Hz", twelve, a432, {{57, 216.}, {60, 256.8687369}, {69, 432.}}},
        {"seven just notes",
         just_major,
         twelve_keys,
         {{59, 245.2739675}, {60, 261.6255653}, {61, 294.3287610}, {64, 392.4383480}, {67, 523.2511306}}},
        {"meantone on A",
         meantone,
         "0\n0\n127\n60\n69\n440\n0\n",
         {{60, 263.1813855}, {67, 393.5479640}, {69, 440.}, {72, 526.3627710}}},
        {"thirteen steps to the twelfth",
         even(13, "146.304231"),
         twelve_keys,
         {{47, 87.2085218}, {61, 284.6962943}, {73, 784.8766959}}},
        {"one note, an octave for each key",
         "Octaves\n1\n2/1\n",
         twelve_keys,
         {{58, 65.4063913}, {60, 261.6255653}, {63, 2093.0045224}}},
        {"an unmapped key, between its neighbours",
         twelve,
         "3\n0\n127\n60\n60\n261.62556530059874\n0\n0\nx\n2\n",
         {{61, 277.1826310}, {62, 293.6647679}, {63, 311.1269837}, {64, 329.6275569}}},
        {"white notes on all keys",
         twelve,
         "7\n0\n127\n60\n60\n261.62556530059874\n12\n0\n2\n4\n5\n7\n9\n11\n",
         {{59, 246.9416506}, {61, 293.6647679}, {63, 349.2282314}, {67, 523.2511306}}},
        {"reference beyond the map",
         twelve,
         "7\n0\n127\n60\n69\n440\n12\n0\n2\n4\n5\n7\n9\n11\n",
         {{59, 164.8137785}, {60, 174.6141157}, {67, 349.2282314}, {69, 440.}}},
        {"map shorter than the scale, with the scale's fifth as its octave",
         twelve,
         "4\n0\n127\n60\n60\n261.62556530059874\n7\n0\n2\n4\n5\n",
         {{59, 233.0818808}, {64, 391.9954360}, {65, 440.}, {68, 587.3295358}}},
    };
    for (const auto& entry : cases) {
        const Tuning tuning(parse_scl_text(entry.scale), parse_kbm_text(entry.mapping));
        for (const auto& [note, hertz] : entry.hertz) {
            // Key 0 is at index 256, and the table holds multiples of midi_0_frequency: about
            // 53.817 for 440 Hz. The quotient makes the tolerance relative, so low and high keys
            // are judged alike.
            EXPECT_NEAR(tuning.pitch_table[note + 256] * midi_0_frequency / hertz, 1., 1e-6)
                << entry.name << ", " << note;
            // The second table holds base 2 logarithms of the first. This tolerance is absolute
            // and must grow with the frequency.
            EXPECT_NEAR(std::exp2(tuning.log_pitch_table[note + 256]), tuning.pitch_table[note + 256],
                        1e-6 * hertz);
        }
    }
}

TEST(Tuning, ScalesWithoutSenseStayFinite)
{
    // One step of 999999 cents is over 833 octaves, so two already pass the range of a double. The
    // negative tone drives pitches towards 0, and the last scale doesn't move at all. The mappings
    // put the largest 32-bit int where keys and the frequency are read.
    for (const char* scale : {"Huge\n1\n999999.0\n", "Down\n2\n100.\n-999999.\n", "Still\n1\n0.0\n"})
        for (const char* mapping :
             {"0\n0\n0\n2147483647\n0\n1\n0\n", "1\n0\n0\n0\n2147483647\n2147483647\n0\n2147483647\n"})
        {
            const Tuning tuning(parse_scl_text(scale), parse_kbm_text(mapping));
            // The lower bound also refuses NaN, which compares false with everything. Exactly 0 is
            // allowed, the upper bound excludes infinity.
            EXPECT_THAT(tuning.pitch_table,
                        testing::Each(testing::AllOf(testing::Ge(0.), testing::Lt(1e305))))
                << scale << mapping;
        }
}

TEST(Tuning, EveryLineEndReadsTheSameAndNothingReadIsLost)
{
    // Holds what a reader might drop: a comment, an empty line, words after a tone, a tone without
    // a slash and a line after the last tone.
    const std::string text = "! a comment\nJust\n2\n\n3/2 fifth\n2\nafter the scale\n";
    const Scale plain = parse_scl_text(text);
    EXPECT_EQ(plain.raw_text, text);
    EXPECT_EQ(plain.description, "Just");
    EXPECT_EQ(plain.tones[0].text, "3/2 fifth");
    EXPECT_NEAR(plain.tones[0].cents, 701.955, 1e-3);
    for (const std::string end : {"\r\n", "\r"}) {
        // Steps over the whole new line end. After "\r\n" the search would otherwise find the same
        // '\n' again and never finish.
        std::string other = text;
        for (std::size_t at = 0; (at = other.find('\n', at)) != other.npos; at += end.size())
            other.replace(at, 1, end);
        // The kept text has '\n' for either line end, so it equals the original and not the text
        // that was read.
        EXPECT_EQ(parse_scl_text(other).raw_text, text);
    }
    // The last tone counts even when no line end follows it.
    EXPECT_EQ(parse_scl_text("No end\n1\n2").tones.size(), 1u);
}

TEST(Tuning, DamagedTextsSayWhatIsWrong)
{
    const std::pair<const char*, const char*> scales[] = {
        {"", "Incomplete SCL file. Found no notes section in the file."},
        {"! only a comment\nDescription\n", "Incomplete SCL file. Found no notes section in the file."},
        {"Count\n0\n2/1\n", "Invalid SCL note count."},
        {"Count\n-3\n", "Invalid SCL note count."},
        {"Count\n99999999999\n", "Invalid SCL note count."},
        {"Short\n12\n100.\n200.\n300.\n400.\n500.\n",
         "Read fewer notes than count in file. Count = 12 notes. Array size = 5"},
        {"Text\n1\n!\nabc\n", "Invalid tone in SCL file.Line 4. Line is 'abc'."},
        {"Zero\n1\n3/0\n", "Invalid tone in SCL file.Line 3. Line is '3/0'."},
        {"Negative\n1\n-3/2\n", "Invalid tone in SCL file.Line 3. Line is '-3/2'."},
    };
    for (const auto& [text, message] : scales)
        EXPECT_EQ(error_of([&] { parse_scl_text(text); }), message) << text;

    // The message names a character and its code, such as '!' with 33. For an empty line the code
    // is 0 and no character is shown. A frequency of 0 is refused although it is a proper number,
    // and a decimal comma is not taken for a point.
    const std::pair<const char*, const char*> mappings[] = {
        {"0\n0\n127\n60\n", "Incomplete KBM file. Unable to get to keys section of file."},
        {"3\n0\n127\n60\n60\n440\n0\n0\n1\n",
         "Different number of keys than mapping file indicates. Count is 3 and we parsed 2 keys."},
        {"0\n0\n127\n60 ! middle\n", "Invalid line 4. line='60 ! middle'. Bad character is '!/33'"},
        {"1\n0\n127\n60\n60\n440\n0\n-1\n", "Invalid line 8. line='-1'. Bad character is '-/45'"},
        {"0\n\n", "Invalid line 2. line=''. Bad character is '/0'"},
        {"0\n0\n127\n60\n60\n440,5\n0\n", "Invalid line 6. line='440,5'. Bad character is ',/44'"},
        {"0\n0\n127\n60\n60\n0\n0\n", "Invalid line 6. line='0'. Bad character is '0/48'"},
        {"99999999999\n", "Invalid line 1. line='99999999999'. Bad character is '9/57'"},
    };
    for (const auto& [text, message] : mappings)
        EXPECT_EQ(error_of([&] { parse_kbm_text(text); }), message) << text;

    // An empty scale can exist by itself; the error comes when a Tuning is made of it.
    EXPECT_EQ(error_of([] { Tuning(Scale(), KeyboardMapping()); }),
              "Unable to tune to a scale with no notes. Your scale provided 0 notes.");
    // Both texts parse on their own. Only together do they show that degree 8 is beyond the 7
    // notes.
    EXPECT_EQ(error_of([] {
                  Tuning(parse_scl_text(just_major), parse_kbm_text("1\n0\n127\n60\n60\n440\n7\n8\n"));
              }),
              "Unable to tune to this keyboard mapping. It asks for degree 8 of a scale with 7 notes.");
}

TEST(Tuning, FilesAreReadUnderTheirName)
{
    const TemporaryFolder folder;
    // The spaces and the accented letter check that a UTF-8 name survives the way to the file
    // system and back. The scale's name is the whole path as it was given.
    const std::string scale = platform::path_to_utf8(folder.write("gamme naturelle é.scl", just_major));
    EXPECT_EQ(read_scl_file(scale).name, scale);
    // Only the scale was written, so this file doesn't exist.
    EXPECT_EQ(error_of([&] { read_kbm_file(scale + ".kbm"); }), "Unable to open file '" + scale + ".kbm'");
}

TEST(Tuning, MappingsThatTheProgramMakes)
{
    // The text rounds the frequency to three decimals, while the description below shows that the
    // mapping itself holds it more exactly.
    EXPECT_EQ(KeyboardMapping().raw_text, "! Default KBM file\n0\n0\n127\n60\n60\n261.626\n0\n");
    EXPECT_EQ(describe_keyboard_mapping(KeyboardMapping()), "Root 60 with note 60 @ 261.625565Hz");

    const KeyboardMapping mapping = mapping_for_note_frequency(60, 69, 440.);
    EXPECT_EQ(describe_keyboard_mapping(mapping), "Root 60 with note 69 @ 440.000000Hz");
    // The reference is kept as a multiple of key 0's frequency: 440 / 8.1757989 is about 53.8173.
    EXPECT_NEAR(mapping.reference_pitch, 53.8173, 1e-4);
    // No text is passed in, yet the error is the parser's, with a line number: the function writes
    // a mapping text and has it parsed, and so refuses 0 as a file would.
    EXPECT_EQ(error_of([] { mapping_for_note_frequency(60, 69, 0.); }),
              "Invalid line 13. line='0'. Bad character is '0/48'");
}
