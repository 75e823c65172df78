/*
 * Carries a place through a recording from block to block, in fixed point with 32 bits for the
 * fraction. A jump leaves the old place running beside the new one; reading blends the two until
 * the fade has run out, then goes on with the new one in pairs of frames.
 */
#include "common/effects/nimbus/crossfading_reader.h"

// To the second length where it runs backwards: a block later it still isn't before the start.
void CrossfadingReader::Reader::wrap(const RecordingBuffer& recording)
{
    const RecordingBuffer::Place length = RecordingBuffer::Place(recording.size()) << 32;
    place %= length;
    if (place < 0) place += length;
    if (speed < 0) place += length;
}

void CrossfadingReader::move(double to, double speed)
{
    current = {RecordingBuffer::to_place(to), RecordingBuffer::to_place(speed)};
}

void CrossfadingReader::jump(double to, double speed, int fade_frames)
{
    // The old reader has to be saved before move() overwrites it. fade_frames must be above zero,
    // as the step divides by it.
    previous = current;
    move(to, speed);
    fading = fade_frames;
    fade = 0.f;
    fade_step = 1.f / float(fade_frames);
}

void CrossfadingReader::read(const RecordingBuffer& recording, float* frames, int count)
{
    previous.wrap(recording);
    current.wrap(recording);
    int i = 0;
    for (; i < count && fading > 0; ++i, --fading) {
        const f4 both = recording.read(previous.place, current.place);
        // The lower lanes hold the old place's left and right, the upper ones the new place's.
        // Their sum is one frame, but four floats are stored: the next pass overwrites the rest.
        const f4 faded = both * f4(1.f - fade, 1.f - fade, fade, fade);
        (faded + high_lanes(faded, faded)).store_unaligned(frames + 2 * i);
        previous.place += previous.speed;
        current.place += current.speed;
        fade += fade_step;
    }
    for (; i < count; i += 2) {
        recording.read(current.place, current.place + current.speed).store_unaligned(frames + 2 * i);
        current.place += 2 * current.speed;
    }
    // Pairs overshoot when an odd number of frames was left: of 5, i ends at 6, so one step is
    // taken back.
    if (i > count) current.place -= current.speed;
}
