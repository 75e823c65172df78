#pragma once

#include "common/effects/nimbus/recording_buffer.h"

// Reads on from one place of a recording. When it jumps, what it read before fades out, still in motion.
class CrossfadingReader
{
public:
    // speed: frames of the recording for each frame that is played
    void jump(double to, double speed, int fade_frames);
    void move(double to, double speed); // without a fade: to where it is already
    void set_speed(double speed) { current.speed = RecordingBuffer::to_place(speed); }

    int frames_to_fade() const { return fading; }

    // Frames are left and right in turn. There must be room for one more than asked for.
    void read(const RecordingBuffer&, float* frames, int count);

private:
    struct Reader
    {
        RecordingBuffer::Place place = 0, speed = 0;
        void wrap(const RecordingBuffer&);
    };

    Reader current, previous;
    float fade = 1.f, fade_step = 0.f; // share of the current one
    int fading = 0;                    // frames still to fade
};
