/*
 * Fills the tables for pitches, filter angles and envelope rates. set_rate works out the rate
 * fields first, because the tables are computed from them, and ends in equal temperament.
 * set_pitches writes the tuning set that is not in use and then flips latest to it.
 */
#include "common/dsp/rate_tables.h"

#include "common/dsp/block_size.h"

#include <cmath>
#include <numbers>

RateTables::RateTables()
{
    build_tables();
    set_rate(44100.f);
}

void RateTables::set_rate(float rate)
{
    samplerate = rate;
    dsamplerate = rate;
    dsamplerate_inv = 1. / dsamplerate;
    samplerate_inv = float(dsamplerate_inv);
    dsamplerate_os = 2. * dsamplerate;
    dsamplerate_os_inv = 1. / dsamplerate_os;

    for (int i = 0; i < notes; ++i) {
        const double frequency = 440.f * equal_temperament.ratio[i];
        // Notes above half the voice rate stay at an angle of pi instead of folding back.
        const double omega = 2. * std::numbers::pi * std::min(0.5, frequency * dsamplerate_os_inv);
        table_note_omega_ignoring_tuning[0][i] = float(std::sin(omega));
        table_note_omega_ignoring_tuning[1][i] = float(std::cos(omega));
        // Sixteen entries double the time: entry 256 is 1 second, entry 272 is 2.
        const double seconds = std::exp2((i - 256) / 16.);
        table_envrate_linear[i] = float(BLOCK_SIZE_OVERSAMPLED / (seconds * dsamplerate_os));
    }

    follow_tuning(false);
    std::copy_n(equal_temperament.ratio, notes, tuned[latest].ratio.begin());
    std::copy_n(equal_temperament.inverse, notes, tuned[latest].inverse.begin());
}

void RateTables::set_pitches(const std::array<double, notes>& pitches)
{
    Tuned& next = tuned[1 - latest];
    for (int i = 0; i < notes; ++i) {
        const float ratio = float(pitches[i]);
        next.ratio[i].store(ratio, std::memory_order_relaxed);
        next.inverse[i].store(1.f / ratio, std::memory_order_relaxed);
    }
    // Must come last: this ordered store makes the relaxed writes above visible to a reader that
    // sees the new index.
    latest = 1 - latest;
}

void RateTables::note_to_omega(float note, float& sin_out, float& cos_out) const
{
    const Position position(note);
    sin_out = position.between(table_note_omega_ignoring_tuning[0]);
    cos_out = position.between(table_note_omega_ignoring_tuning[1]);
}
