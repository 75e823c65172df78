#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace quenna
{
// A moment of speech: what sounds in a throat, and how the throat's ten tubes reflect it.
struct SpeechFrame
{
    static constexpr int tubes = 10;

    float whisper = 0.f, voice = 0.f; // loudness of noise and of pulses
    float reflections[tubes] = {};    // from the lips down to the glottis
};

struct SpokenWords
{
    std::vector<SpeechFrame> frames;
    std::vector<int> starts; // the first frame of each word, and the end of the last

    int count() const { return int(starts.size()) - 1; }
};

// Reads words until the end of the bytes. One that is cut off keeps its whole frames.
SpokenWords decode_words(std::span<const std::uint8_t>);

// All banks, read when the module is loaded.
const SpokenWords& spoken_words(int bank);

// Single sounds: five vowels, then ten consonants.
inline constexpr int vowels = 5, consonants = 10;
extern const std::span<const SpeechFrame> single_sounds;
}
