#pragma once

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Eight grains around the note, each a sawtooth that comes and goes at random. The second sound has sines in
// their place.
//   Harmonics  how far apart they are
//   Timbre     how often they come
//   Morph      how long they last; towards the end they never stop
// A strike starts all of them at once, and they follow each other ever more slowly.
class SwarmEngine final : public Engine
{
public:
    explicit SwarmEngine(SharedRandom&);
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    struct Course
    {
        Trigger trigger;
        float note_frequency;
        float progress;  // of a grain in this call, before its own pace
        float spread;    // 0 to 1
        float shortness; // of the first grain; below 1 it never stops
    };
    struct Grains // four
    {
        f4 rank; // their places around the note
        f4 pitch = 0.f, next_pitch = 1.f;
        f4 progress = 1.f, pace = 0.f;
        f4 envelope = 0.f, reluctance = 0.f; // of the envelope to follow
        f4 were_windowed = 0.f;              // mask
        bool has_started = false;
        Sawtooths sawtooths;
        f4 step = 0.01f, saw_gain = 0.f, sine_gain = 0.f;

        void schedule(const Course&, SharedRandom&);
        f4 levels(f4 shortness);
        void render(const Course&, f4 shortness, SharedRandom&, float* out, float* aux, int size);
    };
    Grains grains[2];
};
}
