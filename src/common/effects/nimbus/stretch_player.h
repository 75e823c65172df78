#pragma once

#include "common/effects/nimbus/crossfading_reader.h"
#include "common/effects/nimbus/parameters.h"
#include "common/effects/nimbus/sign_correlator.h"

// Plays a recording at another pitch, but not at another speed: again and again it fades to a place where the
// wave goes on as it would have here.
class StretchPlayer
{
public:
    void restart() { *this = {}; }
    // Left and right in turn, with room for one frame more.
    void play(const RecordingBuffer&, const NimbusParameters&, float* frames, int count);

private:
    void start_window(const RecordingBuffer&, const NimbusParameters&);

    CrossfadingReader reader;
    SignCorrelator search; // for the start of the next window
    int window = 2048;     // frames of the recording, half of which fade in
    float pitch = 0.f;     // semitones
    bool is_first = true;
};
