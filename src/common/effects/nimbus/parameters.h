#pragma once

// What the processor of the granular effect plays, in the ranges that its controls reach.
struct NimbusParameters
{
    enum Mode
    {
        grain_cloud,
        stretch,
        looping_delay,
        spectral
    };

    int mode = grain_cloud;
    bool is_mono = false;
    bool is_low_fidelity = false; // half the rate, eight bits

    float position = 0.f; // 0 to 1, in the recording: 0 is now
    float size = 0.5f;    // 0 to 1
    float pitch = 0.f;    // -48 to 48 semitones
    float density = 0.5f; // 0 to 1
    float texture = 0.5f; // 0 to 1
    float spread = 0.f;   // 0 to 1
    float feedback = 0.f; // 0 to 1
    float reverb = 0.f;   // 0 to 1
    bool is_frozen = false;
};
