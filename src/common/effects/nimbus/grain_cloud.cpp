/*
 * Plays short, windowed pieces of a recording on top of each other. For each block, density first
 * decides at which frames new grains start; each free voice that is taken gets its place, speed,
 * window and pan once and keeps them to its end. Then the sounding voices are added into a cleared
 * buffer, and a smoothed gain evens out the level. The smoothed number of voices also holds back
 * random starts in the next block.
 */
#include "common/effects/nimbus/grain_cloud.h"

#include "common/base/random.h"
#include "common/dsp/block_ops.h"

#include <algorithm>
#include <cmath>

void GrainCloudPlayer::restart(const NimbusParameters& parameters)
{
    *this = {};
    // Has to follow the reset, which puts the limit back to the size of the array. Mono and low
    // fidelity allow more voices.
    max_grains =
        parameters.is_mono ? (parameters.is_low_fidelity ? 57 : 40) : (parameters.is_low_fidelity ? 46 : 32);
}

// None in the middle, ever more towards both ends: at a steady rate below it, at random moments above.
GrainCloudPlayer::Density::Density(float density, int max_grains)
    : is_steady(density < 0.5f), overlap(2.12f * std::max(std::fabs(density - 0.5f) - 0.03f, 0.f)),
      grains(overlap * overlap * overlap * float(max_grains))
{
}

void GrainCloudPlayer::play(const RecordingBuffer& recording, const NimbusParameters& parameters,
                            float* frames, int count)
{
    // From 0.47 to 0.53 density gives no grains. At 1, overlap is 2.12 * 0.47 = 0.9964, and its
    // cube makes 31.7 grains out of 32.
    const Density density(parameters.density, max_grains);
    start_grains(recording, parameters, density, count);
    // One frame more than asked for is cleared, because add() works in pairs and touches it when a
    // count is odd.
    std::fill_n(frames, 2 * count + 2, 0.f);
    for (GrainVoice& grain : grains)
        if (grain.frames_left > 0) add(grain, recording, frames, count);
    normalize(density, parameters.texture, frames, count);
}

void GrainCloudPlayer::start_grains(const RecordingBuffer& recording, const NimbusParameters& parameters,
                                    const Density& density, int count)
{
    if (density.grains <= 0.f) return;
    // Both lead to the same mean number of grains: 32 grains of 1024 frames need a new one every
    // 32 frames, or a chance of 1/32 at each frame.
    const float chance = density.grains / mean_size, period = mean_size / density.grains;
    GrainVoice* free = grains;
    for (int i = 0; i < count; ++i) {
        const bool is_due = density.is_steady
                                ? ++since_last >= period
                                : density.grains > sounding && GlobalRandom::next_float() < chance;
        if (!is_due) continue;
        // The search goes on from the last voice found, as no voice becomes free while grains are
        // being started.
        free =
            std::find_if(free, grains + max_grains, [](const GrainVoice& g) { return g.frames_left == 0; });
        // With all voices busy, since_last keeps its value, so that a steady grain is still due in
        // the next block.
        if (free == grains + max_grains) return;
        start(*free, recording, parameters, count - i);
        free->wait = i;
        since_last = 0.f;
    }
}

void GrainCloudPlayer::start(GrainVoice& grain, const RecordingBuffer& recording,
                             const NimbusParameters& parameters, int frames_ago)
{
    const float ratio = semitones_to_ratio(parameters.pitch), length = float(recording.size());
    float size = 1024.f * fast_exp2(4.f * parameters.size);
    if (ratio > 1.f) size = std::min(size, 0.25f * length / ratio);

    // It neither overtakes the writing head nor is it overtaken.
    const float age = (length - size * ratio - size) * parameters.position + size * ratio;
    // The head is taken to be at the end of this block, hence frames_ago. With size 1000, ratio 2
    // and position 0, age is 2000: the grain reads 2000 frames while the head moves on by 1000 at
    // most, so it doesn't pass it. Two lengths are added to keep the left side of % from going
    // negative.
    const int first = recording.head() - frames_ago - int(age) + 2 * recording.size();
    grain.place = RecordingBuffer::to_place(first % recording.size());
    grain.speed = RecordingBuffer::to_place(ratio);

    grain.frames_left = int(size);
    grain.phase = 0.f;
    grain.phase_step = 2.f / size;
    const float shape = std::min(parameters.texture * 1.333f, 1.f);
    // Shape 0 gives a slope of 50, almost a rectangle; at 0.5 it is a plain triangle. Only above
    // that does the cosine come in, fully from a texture of about 0.75.
    grain.slope = shape < 0.5f ? 0.5f / (shape + 0.01f) : 1.f;
    grain.smooth = std::max(2.f * shape - 1.f, 0.f);

    const float pan = 0.5f + (GlobalRandom::next_float() - 0.5f) * parameters.spread; // 1: left
    if (recording.is_mono()) {
        const float left = fast_sin_2pi(0.25f * pan), right = fast_cos_2pi(0.25f * pan);
        grain.direct = f4(left, right, left, right);
        grain.crossed = f4::zero();
    }
    else {
        // What one side loses is added to the other. A pan of 0.75 gives left 0.5 and right 1, so
        // crossed is 0 and 0.5: half of the left channel moves over to the right.
        const float left = std::min(2.f - 2.f * pan, 1.f), right = std::min(2.f * pan, 1.f);
        grain.direct = f4(left, right, left, right);
        grain.crossed = 1.f - f4(right, left, right, left);
    }
    mean_size += 0.1f * (size - mean_size);
}

void GrainCloudPlayer::add(GrainVoice& grain, const RecordingBuffer& recording, float* frames, int count)
{
    frames += 2 * grain.wait;
    count = std::min(count - grain.wait, grain.frames_left);
    // The wait counts for the first block only; from the next one on the grain plays from frame 0.
    grain.wait = 0;

    alignas(16) float window[BLOCK_SIZE + 4];
    const f4 steps = f4(0.f, 1.f, 2.f, 3.f) * grain.phase_step;
    for (int i = 0; i < count; i += 4) {
        const f4 phase = grain.phase + steps + float(i) * grain.phase_step;
        const f4 triangle = max(1.f - abs(phase - 1.f), 0.f);
        const f4 cosine = 0.5f - 0.5f * fast_cos_2pi(0.5f * triangle);
        const f4 sides = min(grain.slope * triangle, 1.f);
        (sides + grain.smooth * (cosine - sides)).store(window + i);
    }
    // With an odd count the last pair reads one frame too many. This zero silences it, and the
    // place is set back by one step below.
    window[count] = 0.f;

    for (int i = 0; i < count; i += 2) {
        const f4 x = recording.read(grain.place, grain.place + grain.speed) *
                     f4(window[i], window[i], window[i + 1], window[i + 1]);
        const f4 sum =
            f4::load_unaligned(frames + 2 * i) + x * grain.direct + pick<1, 0, 3, 2>(x, x) * grain.crossed;
        sum.store_unaligned(frames + 2 * i);
        grain.place += 2 * grain.speed;
    }
    if (count % 2) grain.place -= grain.speed;
    const RecordingBuffer::Place length = RecordingBuffer::Place(recording.size()) << 32;
    // Grains run forwards, and one with a ratio above 1 covers a quarter of the recording at most,
    // so taking off one length is enough.
    if (grain.place >= length) grain.place -= length;
    grain.phase += float(count) * grain.phase_step;
    grain.frames_left -= count;
}

// As loud with many grains as with few.
void GrainCloudPlayer::normalize(const Density& density, float texture, float* frames, int count)
{
    // Counted after playing, so grains that ended in this block are left out. The number follows a
    // rise fast and a fall slowly.
    const auto now =
        float(std::count_if(grains, grains + max_grains, [](auto& g) { return g.frames_left > 0; }));
    sounding += (now - sounding) * (now > sounding ? 0.9f : 0.2f);
    const float shape = std::min(texture * 1.333f, 1.f);
    // Five grains give 1 / sqrt(4) = 0.5. Up to two grains there is no cut. With a lot of overlap,
    // the narrower windows of higher textures are raised up to twofold.
    const float target = (sounding > 2.f ? 1.f / std::sqrt(sounding - 1.f) : 1.f) *
                         (1.f + density.overlap * (limit_range(2.f * shape + 1.f, 1.f, 2.f) - 1.f));
    for (int i = 0; i < count; ++i) {
        gain += 0.01f * (target - gain);
        frames[2 * i] *= gain;
        frames[2 * i + 1] *= gain;
    }
}
