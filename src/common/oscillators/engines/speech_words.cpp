/*
 * Unpacks words from bits into frames of speech. A reader hands out the fields, one function turns
 * them into the frames of a word, and another repeats that until the bytes end and notes where
 * each word starts. The banks are decoded during static initialization and only read afterwards,
 * while the single sounds are constants made from a table.
 */
#include "common/oscillators/engines/speech_words.h"

#include "common/oscillators/engines/speech_codes.h"
#include "common/oscillators/engines/speech_data.h"

#include <algorithm>
#include <array>

namespace quenna
{
namespace
{
class BitReader
{
public:
    explicit BitReader(std::span<const std::uint8_t> bytes) : bytes(bytes) {}

    // Past the last byte this gives zeros but still counts the bits, which is how is_over tells a
    // field that was cut off from one that just fits.
    int read(int count)
    {
        int value = 0;
        for (; count > 0; --count, ++place)
            value = value << 1 | (is_over() ? 0 : bytes[place / 8] >> place % 8 & 1);
        return value;
    }
    // Rounds up: bit 13 goes to 16, while 16 stays.
    void next_byte() { place = (place + 7) / 8 * 8; }
    bool is_at_end() const { return place >= 8 * bytes.size(); }
    bool is_over() const { return place > 8 * bytes.size(); }

private:
    std::span<const std::uint8_t> bytes;
    std::size_t place = 0; // in bits
};

void decode_word(BitReader& bits, std::vector<SpeechFrame>& frames)
{
    using namespace speech_codes;
    // Lives through the whole word, because a silent frame or one that stays keeps all reflections
    // of the frame before, and a whisper keeps the last six.
    SpeechFrame frame;
    while (!bits.is_at_end()) {
        const int code = bits.read(loudness_bits);
        if (code == end_of_word) break;
        const float energy = loudness_unit * loudness[code];
        if (energy > 0.f) {
            const bool stays = bits.read(1) != 0, is_voice = bits.read(voice_bits) != 0;
            frame.whisper = is_voice ? 0.f : energy;
            frame.voice = is_voice ? energy : 0.f;
            const int sent = stays ? 0 : is_voice ? reflections : whispered_reflections;
            for (int i = 0; i < sent; ++i)
                frame.reflections[i] =
                    reflection[i].unit * reflection[i].values[bits.read(reflection[i].bits)];
        }
        else
            frame.whisper = frame.voice = 0.f;
        // A frame that ends exactly with the bytes is kept. One that needed even a single bit more
        // is dropped.
        if (!bits.is_over()) frames.push_back(frame);
    }
    bits.next_byte();
}

// clang-format off
constexpr struct
{
    int energy;
    bool is_voice;
    int reflections[10]; // in the units of the codes
} sounds[vowels + consonants] = {
    {192, true,  {-18368, 11584, 52, 29, 23, 14, -17, 79, 37, 4}},
    {192, true,  {-14528, 1536, 38, 29, 11, 14, -41, 79, 57, 4}},
    {192, true,  {14528, 9216, 25, -54, -70, 36, 19, 79, 57, 22}},
    {192, true,  {-14528, -13440, 38, 57, 57, 14, -53, 7, 37, 77}},
    {192, true,  {-26368, 4160, 11, 15, -1, 36, -41, 31, 77, 22}},

    {15,  false, {5184, 9216, -29, -12, 0, 0, 0, 0, 0, 0}},
    {10,  false, {27968, 17856, 25, 43, -24, -20, -53, 55, -4, -51}},
    {128, true,  {14528, -3712, -43, -26, -24, -20, -53, 55, -4, -51}},
    {128, true,  {10048, 11584, -16, 15, 0, 0, 0, 0, 0, 0}},
    {224, true,  {18368, -13440, -97, -26, -12, -53, -41, 7, 57, 32}},
    {192, true,  {-10048, 9216, -70, 15, 34, -20, -17, 31, -24, 22}},
    {96,  true,  {-18368, 17856, -29, -12, -35, 3, -5, 7, 37, 22}},
    {64,  true,  {-21632, -6272, -83, 29, 57, 3, -5, 7, 16, 32}},
    {192, true,  {0, -1088, 11, -26, -24, -9, -5, 55, 37, 22}},
    {64,  true,  {21632, -17536, -97, 85, 57, -20, -17, 31, -4, 59}},
};
// clang-format on

constexpr auto single_frames = [] {
    std::array<SpeechFrame, vowels + consonants> frames;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        (sounds[i].is_voice ? frames[i].voice : frames[i].whisper) =
            speech_codes::loudness_unit * float(sounds[i].energy);
        // Each reflection takes the unit of its code, so both tables need the same order: in the
        // first sound 11584 becomes 11584 / 32768, about 0.354, and 52 becomes 52 / 128, about
        // 0.406.
        for (int k = 0; k < speech_codes::reflections; ++k)
            frames[i].reflections[k] = speech_codes::reflection[k].unit * float(sounds[i].reflections[k]);
    }
    return frames;
}();

using Banks = std::array<SpokenWords, word_banks>;

Banks decode_banks()
{
    Banks all;
    std::ranges::transform(coded_words, all.begin(), decode_words);
    return all;
}

// Never destroyed: hosts let sound play on while the program ends.
const Banks& banks = *new Banks(decode_banks());
}

constinit const std::span<const SpeechFrame> single_sounds = single_frames;

SpokenWords decode_words(std::span<const std::uint8_t> bytes)
{
    SpokenWords words;
    for (BitReader bits(bytes); !bits.is_at_end();) {
        words.starts.push_back(int(words.frames.size()));
        decode_word(bits, words.frames);
    }
    // Closes the last word, as word i runs from starts[i] up to starts[i + 1]. Without any bytes
    // this is the only entry, and count() gives 0.
    words.starts.push_back(int(words.frames.size()));
    return words;
}

// The bank has to be from 0 to 4; it isn't checked here.
const SpokenWords& spoken_words(int bank)
{
    return banks[std::size_t(bank)];
}
}
