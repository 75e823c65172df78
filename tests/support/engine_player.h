#pragma once

#include "common/oscillators/engines/voice.h"
#include "oscillator_player.h"

// Plays one of the Twist oscillator's engines alone, at its own rate and in calls of four samples.
struct EnginePlayer
{
    static constexpr double rate = 48000.;

    SharedRandom random;
    quenna::EngineVoice voice{random};
    quenna::VoicePatch patch; // set what you need between calls of play
    std::vector<float> out, aux;

    explicit EnginePlayer(int engine, float note = 60.f)
    {
        patch.engine = engine;
        patch.note = note;
    }

    // Adds to what was played until now.
    void play(double seconds, int samples_per_call = 4)
    {
        alignas(16) float main[quenna::Engine::longest_call], second[quenna::Engine::longest_call];
        for (int left = int(seconds * rate); left > 0; left -= samples_per_call) {
            voice.render(patch, main, second, samples_per_call);
            out.insert(out.end(), main, main + samples_per_call);
            aux.insert(aux.end(), second, second + samples_per_call);
        }
    }
    void strike() // with the next samples
    {
        patch.trigger_connected = true;
        patch.trigger = false;
        play(0.001);
        patch.trigger = true;
    }
    void forget()
    {
        out.clear();
        aux.clear();
    }
};
