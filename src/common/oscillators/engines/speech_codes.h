#pragma once

#include <cstdint>

// How words are stored: by a frame for every 25 ms. Each has, in this order,
//
//   4 bits               how loud it is. Code 0 is silence and 15 the end of the word: nothing more follows
//   1 bit                set when the throat stays as it was. Then only the next field follows
//   6 bits               0 for a whisper. Anything else is a voice, whose pitch the note has
//   5, 5, 4, 4 bits      reflections 1 to 4
//   4, 4, 4, 3, 3, 3     reflections 5 to 10, if it is a voice. A whisper keeps the last ones
//
// Fields begin with their highest bit, bytes with their lowest. A word begins with a new byte and a throat
// without reflections.

namespace quenna::speech_codes
{
inline constexpr int end_of_word = 15, reflections = 10, whispered_reflections = 4;
inline constexpr int loudness_bits = 4, voice_bits = 6;

inline constexpr float loudness_unit = 1.f / 256.f;
inline constexpr std::uint8_t loudness[16] = {0, 2, 3, 4, 5, 7, 10, 15, 20, 32, 41, 57, 81, 114, 161, 255};

// From the lips down to the glottis.
struct Reflection
{
    int bits;
    float unit;
    std::int16_t values[32];
};
// clang-format off
inline constexpr Reflection reflection[reflections] = {
    {5, 1.f / 32768.f, {-32064, -31872, -31808, -31680, -31552, -31424, -31232, -30848,
                        -30592, -30336, -30016, -29696, -29376, -28928, -28480, -27968,
                        -26368, -24256, -21632, -18368, -14528, -10048, -5184, 0,
                        5184, 10048, 14528, 18368, 21632, 24256, 26368, 27968}},
    {5, 1.f / 32768.f, {-20992, -19328, -17536, -15552, -13440, -11200, -8768, -6272,
                        -3712, -1088, 1536, 4160, 6720, 9216, 11584, 13824,
                        15936, 17856, 19648, 21248, 22656, 24000, 25152, 26176,
                        27072, 27840, 28544, 29120, 29632, 30080, 30464, 32384}},
    {4, 1.f / 128.f, {-110, -97, -83, -70, -56, -43, -29, -16, -2, 11, 25, 38, 52, 65, 79, 92}},
    {4, 1.f / 128.f, {-82, -68, -54, -40, -26, -12, 1, 15, 29, 43, 57, 71, 85, 99, 113, 126}},
    {4, 1.f / 128.f, {-82, -70, -59, -47, -35, -24, -12, -1, 11, 23, 34, 46, 57, 69, 81, 92}},
    {4, 1.f / 128.f, {-64, -53, -42, -31, -20, -9, 3, 14, 25, 36, 47, 58, 69, 80, 91, 102}},
    {4, 1.f / 128.f, {-77, -65, -53, -41, -29, -17, -5, 7, 19, 31, 43, 55, 67, 79, 90, 102}},
    {3, 1.f / 128.f, {-64, -40, -16, 7, 31, 55, 79, 102}},
    {3, 1.f / 128.f, {-64, -44, -24, -4, 16, 37, 57, 77}},
    {3, 1.f / 128.f, {-51, -33, -15, 4, 22, 32, 59, 77}},
};
// clang-format on
}
