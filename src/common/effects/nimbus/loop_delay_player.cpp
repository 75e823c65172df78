/*
 * Plays a recording as a delay, or as a loop while it is frozen. Both ways share one reader and
 * the current delay, so that a change from one to the other is a crossfade from the place last
 * heard. The delay recomputes its place from the head in each block; the loop counts down the
 * frames left and jumps back when they are used up.
 */
#include "common/effects/nimbus/loop_delay_player.h"

#include "common/dsp/macro/maths.h"

#include <algorithm>

static constexpr int margin = 64; // frames that a loop leaves on both sides for its fades
static constexpr int newest = 3;  // frames behind the head, of which a reader needs four

void LoopDelayPlayer::play(const RecordingBuffer& recording, const NimbusParameters& parameters,
                           float* frames, int count)
{
    if (parameters.is_frozen)
        play_loop(recording, parameters, frames, count);
    else
        play_delay(recording, parameters.position, frames, count);
}

void LoopDelayPlayer::play_delay(const RecordingBuffer& recording, float position, float* frames, int count)
{
    const double wanted = double(recording.size() - margin) * position;
    // The first block starts right at the wanted delay instead of gliding there from -1.
    if (delay < 0.) delay = wanted;
    const double before = delay;
    delay += 0.00005 * count * (wanted - delay);

    // The place goes back by count because the head is at the end of this block. If the delay
    // grows by 3.2 over 32 frames, the speed is 0.9, and the reader arrives just where the next
    // block starts.
    const double place = recording.head() - count - newest - before, speed = 1. - (delay - before) / count;
    if (is_looping)
        reader.jump(place, speed, margin);
    else
        reader.move(place, speed);
    is_looping = false;
    reader.read(recording, frames, count);
}

void LoopDelayPlayer::play_loop(const RecordingBuffer& recording, const NimbusParameters& parameters,
                                float* frames, int count)
{
    const double room = recording.size() - 2 * margin, size = parameters.size;
    // Pitch is followed in every block, while size and position wait for the next round.
    const double speed = semitones_to_ratio(parameters.pitch);
    // What was heard until now fades out without running into the head.
    if (!is_looping) reader.set_speed(std::clamp(delay / margin, 0., 1.));

    for (int played = 0; played < count;) {
        if (!is_looping || loop_left <= 0.) {
            const double length = (0.01 + 0.99 * size * size * size) * room;
            // The loop ends at least a margin behind the newest frames, and the upper limit keeps
            // its start off the oldest ones.
            const double age = std::min(length + margin + 0.9375 * parameters.position * room, room + margin);
            // A faster loop fades in fewer frames: at speed 4 it is 16, in which the old reader
            // covers just the 64 frames of the margin.
            reader.jump(recording.head() - newest - age, speed,
                        std::max(int(margin / std::max(speed, 1.)), 1));
            // What the last round ran over, zero or less by now, is taken off this one, so the
            // period doesn't drift.
            loop_left = length + (is_looping ? loop_left : 0.);
            is_looping = true;
        }
        reader.set_speed(speed);
        // With 10 frames left at speed 4, this gives 3 frames and leaves -2, which starts the next
        // round.
        const int run = std::clamp(int(loop_left / speed) + 1, 1, count - played);
        reader.read(recording, frames + 2 * played, run);
        loop_left -= run * speed;
        played += run;
    }
}
