#pragma once

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Four oscillators, one in each lane. Each starts over with the cycles of a master. The shape goes from
// triangle (0) to sawtooth (1/2) to pulse (1).
class ShapeSyncOscillators
{
public:
    struct Course
    {
        f4 master_frequency, frequency, pulse_width, shape;
    };
    void render(const Course&, f4* out, int size);

private:
    f4 master_phase = 0.f, phase = 0.f;
    f4 next_sample = 0.f;
    f4 high = 0.f; // mask: the phase is beyond the pulse's edge
    f4 previous_width = 0.5f;
    Course now = {0.f, 0.01f, 0.5f, 0.f};
};

// A sawtooth with a notch before its end (shape 0), or a triangle that has its peak there (1).
class NotchSawOscillator
{
public:
    struct Course
    {
        float frequency, pulse_width, shape;
    };
    void render(const Course&, float* out, int size);

private:
    float phase = 0.f;
    float next_sample = 0.f;
    bool high = false;
    float previous_width = 0.5f;
    Course now = {0.01f, 0.5f, 0.f};
};

// A square and a sawtooth. The second sound is the difference of two oscillators in hard sync.
//   Harmonics  interval between the two, up to two octaves either way
//   Timbre     width of the square, then its sync
//   Morph      from triangle to sawtooth to a notch in it
class VirtualAnalogEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    ShapeSyncOscillators synced; // a pair for the second sound, and the square
    NotchSawOscillator saw;
    float square_level = 0.f, saw_level = 0.f;
};
}
