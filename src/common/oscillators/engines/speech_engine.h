#pragma once

#include "common/oscillators/engines/formant_voices.h"
#include "common/oscillators/engines/speaker.h"

namespace quenna
{
// Sings vowels and speaks words. The second sound is what the throat gets.
//   Harmonics  the voice: filters, sines, a speaker's vowels, then the speaker's five banks of words
//   Timbre     the throat, from large to small
//   Morph      the vowel, or the word that is spoken when the engine is struck
class SpeechEngine final : public Engine
{
public:
    explicit SpeechEngine(SharedRandom& random) : Engine(random), speaker(random) {}
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    int words = 0; // bank, counted from 1; 0 for vowels
    FormantFilterVoice filter_voice;
    SyncedFormantVoice sine_voice;
    Speaker speaker;
};
}
