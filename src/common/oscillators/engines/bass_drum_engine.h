#pragma once

#include "common/dsp/macro/filters.h"
#include "common/oscillators/engines/drum_parts.h"

namespace quenna
{
// A resonance that a short pulse sets ringing. The pulse also lifts its pitch, and so does its own swing.
class AnalogBassDrum
{
public:
    void render(const DrumCourse&, float pulse_bend, float self_bend, float* out, int size);

private:
    float bent(float frequency, float self_bend, float pulse_bend) const;
    void hold(const DrumCourse&, float self_bend, float* out, int size);

    StrikePulse pulse;
    int bend_left = 0; // samples
    float smooth_pulse = 0.f, smooth_bend = 0.f, rebound = 0.f;
    Svf resonance;
    float swing = 0.f;              // of the skin, a quarter cycle before the sound
    float phase = 0.f, level = 0.f; // while nobody strikes it
    float smooth = 0.f;             // the sound
};

// A bent sine whose pitch falls, with a click and some noise at its start.
class SyntheticBassDrum
{
public:
    struct Attack
    {
        float dirt;          // 0 to 1: from sine to buzzing triangle
        float bend, bending; // how far the pitch falls, and for how long
    };
    void render(const DrumCourse&, const Attack&, SharedRandom&, float* out, int size);

private:
    float wave(float dirt, SharedRandom&);
    float click_and_noise(SharedRandom&);

    float frequency = 0.f, phase = 0.f, jitter = 0.f;
    int body_hold = 0, start_hold = 0; // samples
    float bend = 0.f, body = 0.f, transient = 0.f;
    float smooth_bend = 0.f, smooth_body = 0.f, smooth_transient = 0.f;
    float click = 0.f, smooth_click = 0.f, noise = 0.f, slow_noise = 0.f;
    Svf click_filter{.g = 0.3393584f, .r = 0.5f, .h = 0.7783051f}; // 5 kHz
    float level = 0.f;                                             // while nobody strikes it
    float smooth = 0.f;                                            // the sound
};

class Overdrive
{
public:
    void process(float drive, float* samples, int size); // from 0.5

private:
    float gain_before = 0.f, gain_after = 0.f;
};

// The second sound is a synthetic one.
//   Harmonics  sharpness of the attack, then overdrive
//   Timbre     brightness
//   Morph      how long it rings
class BassDrumEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    AnalogBassDrum analog;
    Overdrive overdrive;
    SyntheticBassDrum synthetic;
};
}
