#pragma once

#include "common/dsp/lanes.h"
#include "common/dsp/macro/filters.h"
#include "common/dsp/macro/maths.h"
#include "common/oscillators/engines/engine.h"

namespace quenna
{
// Three strings side by side, in a lane each: delay lines that hear themselves through a filter. Those below
// 47 Hz are too long for their lines and take fewer samples.
class StringLoops
{
public:
    static constexpr int count = 3;
    struct Course
    {
        f4 frequency;
        float bend; // below 0 a bridge that gives way to loud strings, above 0 a stiff string; -1 to 1
        float brightness, damping;
    };
    void render(const Course&, SharedRandom&, const f4* excitation, f4* out, int size);

private:
    static constexpr int line_size = 1024, stretch_size = 256;
    struct Taps
    {
        f4 before, first, second, after; // around a place
        f4 share;                        // of the way from first to second
        f4 on_line() const { return first + share * (second - first); }
        f4 on_curve() const { return hermite4(before, first, second, after, share); }
    };
    struct GivingBridge;
    struct StiffString;

    template <class Kind> void run(const Kind&, f4 rate, f4 delay, const f4* excitation, f4* out, int size);
    Taps read(f4 delay) const;
    void write(f4 samples, f4 which);
    f4 pass_stretch(f4 samples, f4 delay, float coefficient, f4 which);

    float lines[count][line_size + 3] = {}; // the first three samples follow the last once more
    float stretches[count][stretch_size] = {};
    i4 line_starts = 0, stretch_starts = 0; // they move back with each sample

    f4 phases = 0.f;                            // on the way to the next sample of a string
    f4 delays = 100.f;                          // samples
    f4 wander = 0.f;                            // of the delay, by what kind of string it is
    f4 with_offset = 0.f, without_offset = 0.f; // the last sample, before and after its high-pass
    TwoIntegrators<f4> damper;
    f4 newest = 0.f, previous = 0.f;
};

// Strings that are plucked in turn, so that the last ones ring on. The second sound is the pluck alone. Those
// that nobody plucks are hit by dust.
//   Harmonics  in the middle a plain string, below it a bridge that buzzes, above it ever stiffer steel
//   Timbre     brightness
//   Morph      how long it rings
class StringEngine final : public Engine
{
public:
    using Engine::Engine;
    void render(const EngineParameters&, float* out, float* aux, int size) override;

private:
    void follow_pitch(float frequency, bool plucks);
    void excite(const EngineParameters&, f4* samples, int size);

    int playing = 2; // this string follows the pitch
    alignas(16) float frequencies[4] = {0.01f, 0.01f, 0.01f, 0.01f};
    float last_frequencies[16] = {}; // of the last calls
    int call = 0;

    f4 noise_left = 0.f; // samples of the pluck
    TwoIntegrators<f4> pluck;
    StringLoops strings;
};
}
