#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

// Where a sound is cut off or switched, it would jump and click. This lets it go on from where it was and
// move over within some milliseconds.
class StepFade
{
public:
    static constexpr int length = 512; // samples

    // Another sound begins with the next block. It fades in, so that both together never become much louder
    // than one of them.
    void expect_another() { is_expected = true, is_end = false; }
    // The same after blocks that it wasn't given: this was the last of them.
    void expect_another_after(const float* left, const float* right, int count)
    {
        for (int i = 8; i <= count; i += 8) {
            sides[0].remember(left + i);
            sides[1].remember(right + i);
        }
        expect_another();
    }
    // Something has ended with the last block. What goes on or begins beside it stays as it is.
    void expect_end() { is_expected = is_end = true; }
    void reset() { *this = {}; }
    bool is_under_way() const { return is_expected || place < length; }

    // At least three samples; right is null in mono.
    void process(float* left, float* right, int count)
    {
        if (std::exchange(is_expected, false)) {
            place = 0;
            sides[0].measure(left, count, is_end);
            sides[1].measure(right ? right : left, count, is_end);
        }
        for (int i = 0; i < count && place < length; ++i, ++place) {
            const float x = 1.f - float(place) / float(length);
            const float rest = x * x * (3.f - 2.f * x);
            left[i] = sides[0].lead_over(left[i], rest, place);
            if (right) right[i] = sides[1].lead_over(right[i], rest, place);
        }
        sides[0].remember(left + count);
        sides[1].remember((right ? right : left) + count);
    }

private:
    struct Side
    {
        float level = 0.f, bend = 0.f; // of the last blocks, about: how loud, how sharply it turns by itself
        float last[3] = {};            // samples
        // At the start of the fade: a share of the new sound, and what comes in its place.
        float left_out = 0.f, added = 0.f;
        // The wave turns into its new direction within so many samples: a corner would tick.
        float corner = 0.f, turn = 1.f;

        void measure(const float* next, int count, bool is_end)
        {
            constexpr float silence = 1e-4f, longest_turn = 128.f;
            left_out = is_end ? 0.f : 1.f;
            added = corner = 0.f;
            if (level < silence) return; // nothing to go on from
            // The wave goes on with the smaller one of two slopes, or none:
            // the other may be one of its edges.
            const float now = last[2] - last[1], before = last[1] - last[0];
            const float slope = now * before <= 0.f ? 0.f : std::fabs(now) < std::fabs(before) ? now : before;
            // Beside the edges that both sounds have by themselves, a step of their size isn't heard.
            float next_bend = 0.f;
            for (int i = 2; i < count; ++i) next_bend = std::max(next_bend, bend_at(next + i));
            const float own = 1.5f * std::min(bend, next_bend);
            const float step = beyond(own, last[2] + slope - next[0]);
            added = step + left_out * next[0];
            corner = beyond(own, slope - (1.f - left_out) * (next[1] - next[0]));
            turn = std::min(level / std::max(std::fabs(corner), 1e-9f), longest_turn);
        }
        float lead_over(float sound, float rest, int place) const
        {
            const float x = std::max(1.f - float(place) / turn, 0.f);
            return sound + rest * (added - left_out * sound) + corner * float(place) * x * x;
        }

        void remember(const float* end)
        {
            std::copy_n(end - 3, 3, last);
            level = std::max(0.95f * level, std::fabs(last[2]));
            bend = std::max(0.95f * bend, bend_at(last + 2));
        }
        static float bend_at(const float* x) { return std::fabs(x[0] - 2.f * x[-1] + x[-2]); }
        static float beyond(float limit, float x) { return x - std::clamp(x, -limit, limit); }
    };
    Side sides[2];
    int place = length; // within the fade
    bool is_expected = false, is_end = false;
};
