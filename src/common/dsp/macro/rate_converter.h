#pragma once

#include <memory>

struct SRC_STATE_tag;

// A stream of frames on its way from one sample rate to another. Frames are interleaved.
class RateConverter
{
public:
    enum Quality
    {
        band_limited,
        linear
    };

    RateConverter(Quality, int channels);
    bool is_ready() const { return state != nullptr; } // not without memory
    void restart();

    // ratio: rate out / rate in; may change from call to call. Takes all frames that come in and returns how
    // many went out. The first ones take a while.
    int process(const float* in, int frames, float* out, int room, double ratio);

private:
    struct Delete
    {
        void operator()(SRC_STATE_tag*) const;
    };
    std::unique_ptr<SRC_STATE_tag, Delete> state;
};
