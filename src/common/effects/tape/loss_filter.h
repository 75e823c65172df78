#pragma once

#include "common/dsp/block_size.h"
#include "common/effects/shared/peak_band.h"

namespace tarndsp
{
// What a playback head loses of the treble, and the bump that it adds to the bass.
class TapeLossFilter
{
public:
    struct Settings
    {
        float speed = 30.f;                                // inches per second
        float spacing = 0.1f, gap = 1.f, thickness = 0.1f; // micrometres

        bool operator==(const Settings&) const = default;
    };

    void prepare(double samplerate);
    void set_params(const Settings& wanted) { settings = wanted; }
    void process(float* left, float* right);
    static int latency(double samplerate); // samples

private:
    static constexpr int max_order = 432; // for rates up to 396 kHz
    static constexpr int fade_blocks = 32;

    using Response = float[max_order + 4]; // to an impulse
    using History = float[max_order + BLOCK_SIZE];

    void calc_coefs(Response&) const;
    void raise_bump(float* left, float* right);
    void apply(const Response&, float* left, float* right) const;

    double samplerate = 44100.;
    int order = 48; // samples of the response, even
    Settings settings, designed;
    Response responses[2] = {};
    int active = 0;
    int fade = 0;            // blocks that are left until the other response is all there is to hear
    History history[2] = {}; // of the input; the present block last
    PeakBand head_bump;
    bool is_first_block = true;
};
}
