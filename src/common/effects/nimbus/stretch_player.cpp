#include "common/effects/nimbus/stretch_player.h"

#include "common/dsp/block_ops.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

void StretchPlayer::play(const RecordingBuffer& recording, const NimbusParameters& parameters, float* frames,
                         int count)
{
    for (int played = 0; played < count;) {
        if (reader.frames_to_fade() == 0) start_window(recording, parameters);
        const int run = std::min(count - played, reader.frames_to_fade());
        search.advance(run, reader.frames_to_fade());
        reader.read(recording, frames + 2 * played, run);
        played += run;
    }
}

void StretchPlayer::start_window(const RecordingBuffer& recording, const NimbusParameters& parameters)
{
    // No more than an octave at a time
    pitch += limit_range(parameters.pitch - pitch, -12.f, 12.f);
    const float ratio = semitones_to_ratio(pitch);

    // Slowly into the neighbourhood of the wanted length, which the writing head must not overtake while it
    // is read
    const int rest = int(4096.f * fast_exp2(5.f * (parameters.size - 1.f))) - window;
    if (std::abs(rest) > 64) window = (window + (rest >> 5)) & ~3;
    window = std::min(window, int(float(recording.size()) * 0.5f / (1.f + 1.f / ratio)));

    const int fade = std::max(int(0.5f * float(window) / ratio), 1);
    // The first one starts where the sound is now, so far behind the head that it can't overtake it.
    const double newest = recording.head() - BLOCK_SIZE - 4 - fade * std::max(ratio - 1.f, 0.f);
    if (is_first) reader.move(newest, ratio);
    const double start = std::exchange(is_first, false) ? newest : search.best_start();
    reader.jump(start, ratio, fade);

    // The next window begins when this one is half over.
    const int room = recording.size() - 2 * window - int(2.f * float(window) / ratio);
    const int age = int(float(std::max(room, 0)) * parameters.position) + 2 * window;
    const float stride = std::max(1.25f, ratio) * limit_range(float(window) / 2048.f, 1.f, 2.f);
    search.start(recording, start + fade * double(ratio), recording.head() - age, window, stride);
}
