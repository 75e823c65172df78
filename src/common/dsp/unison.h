#pragma once

// How unison voices spread over pitch and stereo: evenly from -1 to 1 times the detune amount, and
// alternating outwards from the centre, the two gains of a voice always summing to 2.
struct UnisonSpread
{
    static constexpr int max_voices = 16;

    int voices = 1;
    float attenuation = 1.f; // 1 / sqrt (voices)
    float detune_bias = 1.f;
    float detune_offset = 0.f;
    float gain_left[max_voices];
    float gain_right[max_voices];

    UnisonSpread() { set_voices(1); }
    void set_voices(int count); // limited to 1 to 16
    // Adds samples of a voice to the output at its place between the channels; right is null in mono.
    void add_voice(int voice, const float* samples, float* left, float* right, int quads) const;
    float detune(int voice) const { return detune_bias * float(voice) + detune_offset; }
};
