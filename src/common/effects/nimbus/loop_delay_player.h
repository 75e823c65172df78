#pragma once

#include "common/effects/nimbus/crossfading_reader.h"
#include "common/effects/nimbus/parameters.h"

// A delay line. While the recording is frozen, a part of it goes round.
class LoopDelayPlayer
{
public:
    void restart() { *this = {}; }
    // Left and right in turn, with room for one frame more.
    void play(const RecordingBuffer&, const NimbusParameters&, float* frames, int count);

private:
    void play_delay(const RecordingBuffer&, float position, float* frames, int count);
    void play_loop(const RecordingBuffer&, const NimbusParameters&, float* frames, int count);

    CrossfadingReader reader;
    double delay = -1.;    // frames; none before the first block
    double loop_left = 0.; // frames of the recording until it starts again
    bool is_looping = false;
};
