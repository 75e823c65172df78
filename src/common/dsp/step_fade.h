#pragma once

#include <cmath>
#include <utility>

// Where a sound is cut off or switched, it would jump and click. This lets it go on from where it was: the
// step fades away within some milliseconds.
class StepFade
{
public:
    void expect() { is_expected = true; } // the next block may begin with a step
    void reset() { *this = {}; }
    bool is_under_way() const { return is_expected || place < length; }

    // right is null in mono.
    void process(float* left, float* right, int count)
    {
        if (std::exchange(is_expected, false)) {
            place = 0;
            sides[0].measure(left[0]);
            sides[1].measure(right ? right[0] : 0.f);
        }
        for (int i = 0; i < count && place < length; ++i, ++place) {
            const float x = 1.f - float(place) / float(length);
            const float rest = x * x * (3.f - 2.f * x);
            left[i] += rest * sides[0].step;
            if (right) right[i] += rest * sides[1].step;
        }
        sides[0].remember(left + count);
        sides[1].remember((right ? right : left) + count);
    }

private:
    static constexpr int length = 512; // samples

    struct Side
    {
        float last = 0.f, before = 0.f; // samples
        float step = 0.f;

        void measure(float next)
        {
            // What begins after silence may do so at once.
            const bool was_silent = std::fabs(last) + std::fabs(before) < 1e-9f;
            step = was_silent ? 0.f : 2.f * last - before - next;
        }
        void remember(const float* end)
        {
            last = end[-1];
            before = end[-2];
        }
    };
    Side sides[2];
    int place = length; // within the fade
    bool is_expected = false;
};
