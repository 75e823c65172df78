#pragma once

#include "common/dsp/tables.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <numbers>

inline constexpr double midi_0_frequency = 8.17579891564371; // Hz; pitches are frequencies divided by it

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

    // Rebuilds all tables in equal temperament. No audio may run meanwhile.
    void set_rate(float rate);

    // Gives note_to_pitch the pitches of another tuning (512 of them).
    // Audio may run: it goes on with the old pitches until all new ones are in place.
    void set_pitches(const std::array<double, notes>& pitches);

    // Whether note_to_pitch follows those pitches or stays equal-tempered.
    void follow_tuning(bool follow) { follows_tuning = follow; }
    bool is_retuned() const { return follows_tuning; }

    float note_to_pitch(float note) const;
    float note_to_pitch_inverse(float note) const;
    static float note_to_pitch_ignoring_tuning(float note);
    static float note_to_pitch_inverse_ignoring_tuning(float note);

    // Sine and cosine of 2 pi f / (2 x sample rate) for a note relative to A 440 Hz; never retuned.
    void note_to_omega(float note, float& sin_out, float& cos_out) const;

    // How far a stage of 2^x seconds moves in one block.
    float envelope_rate_linear_clamped(float log2_seconds) const;

private:
    // Relaxed atomics cost what plain floats do: notes may sound while a tuning is written.
    using Pitches = std::array<std::atomic<float>, notes>;
    struct Tuned
    {
        Pitches ratio, inverse;
    };

    // A place between two entries. The last two entries also serve the top semitone.
    struct Position
    {
        int entry;
        float fraction;

        explicit Position(float note)
        {
            const float place = std::min(std::max(0.f, note + 256.f), 511.99991f); // 0 for NaN
            entry = int(place);
            fraction = place - float(entry);
            entry = std::min(entry, notes - 2);
        }
        float between(const float* table) const
        {
            return (1.f - fraction) * table[entry] + fraction * table[entry + 1];
        }
        float between(const Pitches& table) const
        {
            return (1.f - fraction) * table[entry].load(std::memory_order_relaxed) +
                   fraction * table[entry + 1].load(std::memory_order_relaxed);
        }
        float equal_tempered(const float* coarse, const float* fine) const
        {
            const float thousandths = fraction * 1000.f;
            const int step = int(thousandths);
            const float rest = thousandths - float(step);
            return ((1.f - rest) * fine[step] + rest * fine[step + 1]) * coarse[entry];
        }
    };

    Tuned tuned[2];                                   // one in use, one to write the next tuning into
    std::atomic<int> latest{0};                       // the one in use
    std::atomic<bool> follows_tuning{false};          // or equal temperament
    float table_note_omega_ignoring_tuning[2][notes]; // sine, cosine
    float table_envrate_linear[notes];
};

inline float RateTables::note_to_pitch_ignoring_tuning(float note)
{
    return Position(note).equal_tempered(equal_temperament.ratio, equal_temperament.fine_ratio);
}

inline float RateTables::note_to_pitch_inverse_ignoring_tuning(float note)
{
    return Position(note).equal_tempered(equal_temperament.inverse, equal_temperament.fine_inverse);
}

inline float RateTables::note_to_pitch(float note) const
{
    return follows_tuning ? Position(note).between(tuned[latest].ratio) : note_to_pitch_ignoring_tuning(note);
}

inline float RateTables::note_to_pitch_inverse(float note) const
{
    return follows_tuning ? Position(note).between(tuned[latest].inverse)
                          : note_to_pitch_inverse_ignoring_tuning(note);
}

inline float RateTables::envelope_rate_linear_clamped(float log2_seconds) const
{
    const float place = log2_seconds * 16.f + 256.f;
    const int entry = int(std::min(std::max(0.f, place), notes - 2.f));
    const float fraction = place - float(entry); // beyond 1 or below 0 outside the table
    return (1.f - fraction) * table_envrate_linear[entry] + fraction * table_envrate_linear[entry + 1];
}

// How much longer the lines of a delay are at this rate than up to 48 kHz: 1, 2, 4 ...
constexpr int line_multiple(float samplerate)
{
    int multiple = 1;
    while (samplerate > 48000.f * float(multiple) && multiple < 64) multiple *= 2;
    return multiple;
}

// Cutoffs in radians per sample, as filters take them.
inline double omega_of_hertz(double hertz, double samplerate_inv)
{
    return 2. * std::numbers::pi * hertz * samplerate_inv;
}
inline double omega_of_note(float note, double samplerate_inv) // semitones from 440 Hz
{
    return omega_of_hertz(440. * RateTables::note_to_pitch_ignoring_tuning(note), samplerate_inv);
}
