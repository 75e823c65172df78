#include "common/filters/coefficients.h"

#include "common/dsp/approximations.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace filter_coefficients
{
namespace
{
constexpr float pi = std::numbers::pi_v<float>;

// In cycles per sample, from 5 Hz to 0.3.
float cycles(const RateTables& tables, float cutoff)
{
    const double frequency = 440. * tables.note_to_pitch_ignoring_tuning(cutoff);
    return float(std::min(std::max(frequency, 5.) * tables.dsamplerate_os_inv, 0.3));
}

// The tangent that makes an integrator of the trapezoidal rule hit the cutoff exactly.
float warped(float cycles)
{
    f4 sine, cosine;
    fast_sin_cos(pi * cycles, sine, cosine);
    return (sine / cosine).first();
}
}

Coefficients vintage_ladder_1(const RateTables& tables, float cutoff, float resonance, bool compensated)
{
    const float radians = 2.f * pi * cycles(tables, cutoff);
    return {0.25f * radians, 4.5f * std::clamp(resonance, 0.f, 1.f), compensated ? 0.666f : 0.f};
}

Coefficients vintage_ladder_2(const RateTables& tables, float cutoff, float resonance, bool compensated)
{
    // Two corrections, fitted to the digital ladder: its poles lie too low,
    // its resonance fades towards the top.
    const float w = cycles(tables, cutoff);
    const float tuning = ((1.873f * w + 0.4995f) * w - 0.649f) * w + 0.9988f;
    const float strength = (-3.9364f * w + 1.8409f) * w + 0.9968f;
    const float above_third = std::max(w - 0.33333f * 0.5f, 0.f) * 0.1f; // of the sample rate
    const float limit = 0.994f - above_third - (compensated ? 0.05f : 0.f);
    const float r = std::min(std::clamp(resonance, 0.f, 0.9925f), limit);
    return {1.f - fast_exp(-pi * w * tuning), 4.f * r * strength, compensated ? 0.5f : 0.f};
}

namespace
{
// The two Kestrix models follow the tuning.
float kestrix_angle(const RateTables& tables, float cutoff)
{
    const double frequency = std::min(midi_0_frequency * tables.note_to_pitch(cutoff + 69.f), 22000.);
    return warped(float(std::min(frequency * tables.dsamplerate_os_inv, 0.3)));
}
}

Coefficients kestrix_12(const RateTables& tables, float cutoff, float resonance, bool pushed)
{
    const float damping = 1.f - std::min(resonance, 1.5f); // past 1 it sings, as loud as it lets itself
    return {kestrix_angle(tables, cutoff), pushed ? damping - 0.035f : damping};
}

Coefficients kestrix_24(const RateTables& tables, float cutoff, float resonance)
{
    const float g = kestrix_angle(tables, cutoff);
    const float drive = std::sqrt(44000.f * float(tables.dsamplerate_os_inv)) * 0.022045454545454545f;
    const float feedback = std::clamp(3.5f * resonance, 0.f, 3.95f); // at 4 it would start to howl
    return {g / (1.f + g), feedback, drive, 1.f / drive};
}

Coefficients k35(const RateTables& tables, float cutoff, float resonance, int saturation)
{
    const float g = warped(cycles(tables, cutoff));
    return {g / (1.f + g), std::clamp(1.96f * resonance, 0.01f, 1.96f), float(std::clamp(saturation, 0, 4))};
}

Coefficients diode_ladder(const RateTables& tables, float cutoff, float resonance)
{
    // Each stage is loaded by the next one, so its gain depends on the gains after it.
    const float g = warped(cycles(tables, cutoff));
    const float half = 0.5f * g, one = 1.f + g;
    const float g1 = half / one;
    const float g2 = half / (one - g1 * half);
    const float g3 = half / (one - g2 * half);
    const float g4 = g / (one - g3 * g);
    return {g / one, g1 * g2 * g3 * g4, g, g1, g2, g3, g4, std::clamp(16.f * resonance, 0.f, 16.f)};
}

Coefficients resonance_warp(const RateTables& tables, Response response, float cutoff, float resonance)
{
    const float w = 2.f * pi * cycles(tables, cutoff);
    const float s = fast_sin(w), c = fast_cos(w);
    const float r = std::clamp(resonance, 0.f, 1.f);
    const float alpha = s / (36.f * r * r * r + 0.2f);
    const float a0_inv = 1.f / (1.f + alpha);
    const float a1 = -2.f * c * a0_inv, a2 = (1.f - alpha) * a0_inv;
    const float low = 0.5f * (1.f + a1 + a2); // (1 - c) / a0, but 1 at 0 Hz however a1 and a2 were rounded
    const float high = (1.f + c) * a0_inv, band = 0.5f * s * a0_inv;
    switch (response) {
    case Response::lowpass:
        return {a1, a2, 0.5f * low, low, 0.5f * low};
    case Response::highpass:
        return {a1, a2, 0.5f * high, -high, 0.5f * high};
    case Response::bandpass:
        return {a1, a2, band, 0.f, -band};
    case Response::notch:
        return {a1, a2, a0_inv, a1, a0_inv};
    case Response::allpass:
        return {a1, a2, a2, a1, 1.f};
    }
    return {};
}

Coefficients cutoff_warp(const RateTables& tables, Response response, float cutoff, float resonance,
                         int subtype)
{
    Coefficients c = resonance_warp(tables, response, cutoff, resonance);
    float& gain = c[5];
    gain = 1.f;
    if (response != Response::lowpass && response != Response::highpass) return c;

    // Loudness was matched by ear: by stages for each nonlinearity, and less where the filter passes more.
    static constexpr float matched[3][4] = {{1.53273f, 1.33407f, 1.08197f, 0.958219f},
                                            {1.27374f, 0.932342f, 0.761765f, 0.665462f},
                                            {0.776856f, 0.597575f, 0.496207f, 0.471714f}};
    const int shape = std::clamp(subtype >> 2, 0, 2);
    const bool lowpass = response == Response::lowpass;
    const float nyquist_part = 2.f * cycles(tables, cutoff);
    const float passed = std::max(lowpass ? nyquist_part : 1.f - nyquist_part, 0.001f);
    gain = matched[shape][subtype & 3] * fast_exp2(-0.1f * fast_log2(passed));
    if (shape == 2) gain /= std::sqrt(std::clamp(resonance, lowpass ? 0.1f : 0.35f, 1.f));
    return c;
}
}
