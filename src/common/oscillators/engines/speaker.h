#pragma once

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"
#include "common/oscillators/engines/speech_words.h"

namespace quenna
{
// Speaks frame by frame: a pulse or noise goes through ten tubes of a throat. That happens at about 8 kHz,
// more or less for a smaller or larger throat, and gets back to the engines' rate as steps.
class Speaker
{
public:
    static constexpr int single = -1; // bank: single sounds instead of words

    struct Speech
    {
        int bank;
        float frequency;     // cycles per sample
        float timbre, morph; // the throat's size; what is said
        float gain;
        Trigger trigger;
    };

    explicit Speaker(SharedRandom& random) : random(random) {}
    void render(const Speech&, float* speech, float* excitation, int size);

private:
    struct Sample
    {
        float speech, excitation;
    };
    void follow(const Speech&, int size);
    void start(const Speech&);
    void say(const SpeechFrame& from, const SpeechFrame& to, float share);
    Sample next_sample(float frequency);
    float pass_throat(float x);

    SharedRandom& random;

    int bank = single;
    int next_frame = -1, last_frame = -1; // of what was struck; -1: Morph chooses the frame
    int samples_left = 0;                 // of the present one
    bool was_struck = false;

    SpeechFrame now;
    float phase = 0.f;   // of the vocal folds
    int pulse_place = 0; // in what they let through
    SampleWithEdges pulse;
    float waves[SpeechFrame::tubes] = {}; // that run back to the glottis

    float clock = 0.f, gain = 0.f;
    Sample last = {};
    SampleWithEdges speech_steps, excitation_steps;
};
}
