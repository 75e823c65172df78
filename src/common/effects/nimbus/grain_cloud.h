#pragma once

#include "common/effects/nimbus/parameters.h"
#include "common/effects/nimbus/recording_buffer.h"

// Plays a recording as a cloud of short grains, at a steady rate or at random moments.
class GrainCloudPlayer
{
public:
    void restart(const NimbusParameters&); // no grain sounds
    // Left and right in turn, with room for one frame more.
    void play(const RecordingBuffer&, const NimbusParameters&, float* frames, int count);

private:
    struct GrainVoice
    {
        RecordingBuffer::Place place, speed;
        int wait;        // frames until it starts, within its first block
        int frames_left; // 0: free
        float phase;     // of the window, 0 to 2
        float phase_step;
        float slope;  // of the window's sides: 1 is a triangle
        float smooth; // share of a cosine in place of the triangle
        f4 direct;    // gains of each side's own channel
        f4 crossed;   // of the other one
    };

    // What density means: grains that sound at once, and how they start.
    struct Density
    {
        explicit Density(float density, int max_grains);
        bool is_steady;
        float overlap; // 0 to 1
        float grains;
    };

    void start_grains(const RecordingBuffer&, const NimbusParameters&, const Density&, int count);
    void start(GrainVoice&, const RecordingBuffer&, const NimbusParameters&, int frames_ago);
    static void add(GrainVoice&, const RecordingBuffer&, float* frames, int count);
    void normalize(const Density&, float texture, float* frames, int count);

    static constexpr int most_grains = 57;
    GrainVoice grains[most_grains] = {};
    int max_grains = most_grains;
    float sounding = 0.f; // how many grains, smoothed
    float gain = 1.f;
    float mean_size = 1024.f; // of the grains, in frames
    float since_last = 0.f;   // frames
};
