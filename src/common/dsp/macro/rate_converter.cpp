/*
 * Feeds a stream piece by piece through a libsamplerate converter that keeps its history between
 * calls; if its creation fails, state stays empty and process() returns 0.
 */
#include "common/dsp/macro/rate_converter.h"

#include <samplerate.h>

RateConverter::RateConverter(Quality quality, int channels)
{
    int error = 0;
    state.reset(src_new(quality == linear ? SRC_LINEAR : SRC_SINC_FASTEST, channels, &error));
}

void RateConverter::Delete::operator()(SRC_STATE_tag* state) const
{
    src_delete(state);
}

void RateConverter::restart()
{
    if (state) src_reset(state.get());
}

int RateConverter::process(const float* in, int frames, float* out, int room, double ratio)
{
    // The braces leave end_of_input at 0, which tells the library that more will follow.
    SRC_DATA data{};
    data.data_in = in;
    data.input_frames = frames;
    data.data_out = out;
    data.output_frames = room;
    data.src_ratio = ratio;
    return state && src_process(state.get(), &data) == 0 ? int(data.output_frames_gen) : 0;
}
