#pragma once

#include <array>

// The sample rate and everything looked up that depends on it or on the tuning. Each instance has its own,
// so two instances at different rates never disturb each other. Notes are semitones; ratio 1 is note 0.
class RateTables
{
public:
    static constexpr int notes = 512; // table entry i stands for note i - 256

    float samplerate = 44100.f;
    float samplerate_inv = 1.f / 44100.f;
    double dsamplerate = 44100.;
    double dsamplerate_inv = 1. / 44100.;
    double dsamplerate_os = 88200.; // the rate of the voices: twice the sample rate
    double dsamplerate_os_inv = 1. / 88200.;

    RateTables();

    // Rebuilds all tables in equal temperament.
    void set_rate(float rate);

    // Gives note_to_pitch the pitches of another tuning (frequency / 8.17579891564371 Hz, 512 notes).
    void set_pitches(const std::array<double, notes>& pitches);

    // Whether note_to_pitch follows those pitches or stays equal-tempered.
    void follow_tuning(bool follow) { follows_tuning = follow; }

    float note_to_pitch(float note) const;
    float note_to_pitch_inverse(float note) const;
    float note_to_pitch_ignoring_tuning(float note) const;
    float note_to_pitch_inverse_ignoring_tuning(float note) const;

    // Sine and cosine of 2 pi f / (2 x sample rate) for a note relative to A 440 Hz; never retuned.
    void note_to_omega(float note, float& sin_out, float& cos_out) const;

    // How far a stage of 2^x seconds moves in one block; the plain form wraps outside its table.
    float envelope_rate_linear(float log2_seconds) const;
    float envelope_rate_linear_clamped(float log2_seconds) const;

private:
    bool follows_tuning = false;
    alignas(16) float table_pitch[notes];
    float table_pitch_inv[notes];
    float table_note_omega_ignoring_tuning[2][notes];
    float table_envrate_linear[notes];
};
