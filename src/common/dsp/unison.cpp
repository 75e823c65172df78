/*
 * Works out the detune places and channel gains whenever the voice count changes, so that adding a
 * voice takes no more than a multiplication, on top of what the outputs already hold.
 */
#include "common/dsp/unison.h"

#include "common/dsp/lanes.h"

#include <algorithm>
#include <cmath>

void UnisonSpread::set_voices(int count)
{
    voices = std::clamp(count, 1, max_voices);
    attenuation = float(1. / std::sqrt(double(voices)));
    detune_bias = voices == 1 ? 1.f : 2.f / float(voices - 1);
    detune_offset = voices == 1 ? 0.f : -1.f;

    const float centre = 0.5f * float(voices - 1);
    for (int i = 0; i < max_voices; ++i) {
        float side = 0.f;
        if (i < voices && voices > 1) {
            side = std::fabs(float(i) - centre) / centre;
            const bool upper_half_of_odd = voices % 2 == 1 && i >= voices / 2;
            // The side alternates, but with an odd count it turns over from the middle voice on.
            // Otherwise voices 0 and 2 of three would share a side; as it is, their left gains are
            // 0 and 2.
            if (upper_half_of_odd != (i % 2 == 1)) side = -side;
        }
        gain_left[i] = 1.f - side;
        gain_right[i] = 1.f + side;
    }
}

static void accumulate(const float* samples, float gain, float* out, int quads)
{
    for (int i = 0; i < 4 * quads; i += 4)
        (f4::load_unaligned(out + i) + f4::load_unaligned(samples + i) * gain).store_unaligned(out + i);
}

void UnisonSpread::add_voice(int voice, const float* samples, float* left, float* right, int quads) const
{
    accumulate(samples, right ? attenuation * gain_left[voice] : attenuation, left, quads);
    if (right) accumulate(samples, attenuation * gain_right[voice], right, quads);
}
