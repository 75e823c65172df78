#pragma once

#include "common/effects/collection/controls.h"
#include "common/effects/collection/maths.h"
#include "common/effects/collection/noise.h"

#include <algorithm>
#include <limits>
#include <memory>

// How to add a member to the collection; umbrith.cpp is a short one to copy.
//
// 1. A file of its own with one class. It inherits its noise (noise.h) and has
//
//        void set(const Settings&)      what follows from its controls and the sample rate. Called before the
//                                       first frame and after changes: library functions belong here
//        d2 step(d2 in)                 one frame, left and right
//
//    and, where it helps, void begin_four(), called before every four frames, or in place of step
//
//        void steps(d2 (&frames)[4])    four frames at once
//
//    Every field has an initial value: a reset builds the object anew in its place. Nothing allocates; large
//    buffers are plain arrays of the class. Types that it needs for itself nest in it.
// 2. Below it the data sheet, `constinit const DataSheet collection::name{...}`, with its controls. Where its
//    sound leaps while one of them moves, it makes a Fading<Name> (fading.h).
// 3. A line for it in registry.h and one in registry.cpp. Menus, tests and the benchmark then know it.
//
// maths.h has sines, filters and what else several members use, delay_lines.h what the reverbs do.

// The controls and the sample rate, as a member sees them.
struct Settings
{
    float values[7] = {}; // 0 to 1
    double sample_rate = 44100;
    double overall_scale = 1; // for what was tuned at 44.1 kHz

    float operator[](int control) const { return values[control]; }
    int choice(int control, int count) const { return choice_of(values[control], count); }
};

// A member at work, as the effect that hosts it sees it.
class StrandelBaseClass
{
public:
    virtual ~StrandelBaseClass() = default;

    void set_sample_rate(double hertz);
    void set_parameter(int index, float value);

    virtual void process_float(float* left, float* right) = 0; // four samples in place
    virtual void reset() = 0;                                  // silent again, with its controls as they are
    virtual bool resets_slowly() const = 0;                    // because of its size

protected:
    Settings settings;
    bool settings_changed = true;
};

// What can be said of a member before there is one.
struct DataSheet
{
    const char* name;
    Control controls[7] = {};
    std::unique_ptr<StrandelBaseClass> (*construct)();

    std::unique_ptr<StrandelBaseClass> create(double sample_rate) const; // with its controls' initial values
    int parameter_count() const;
};

// Runs a member: what all of them do around their own step.
template <class Member> class Running final : public StrandelBaseClass
{
public:
    void process_float(float* left, float* right) override
    {
        is_new = false;
        if (settings_changed) member.set(settings);
        settings_changed = false;
        if constexpr (requires { member.begin_four(); }) member.begin_four();

        const f4 l = sound(f4::load_unaligned(left)), r = sound(f4::load_unaligned(right));
        const f4 early = alternate_low(l, r), late = alternate_high(l, r);
        d2 frames[4] = {to_double(early), to_double(high_lanes(early, early)), to_double(late),
                        to_double(high_lanes(late, late))};

        if constexpr (requires { member.steps(frames); }) {
            for (d2& frame : frames) frame = member.fill(frame);
            member.steps(frames);
            for (d2& frame : frames) frame = member.dither(frame);
        }
        else {
            for (d2& frame : frames) frame = member.dither(member.step(member.fill(frame)));
        }

        const f4 first = low_lanes(to_float(frames[0]), to_float(frames[1]));
        const f4 last = low_lanes(to_float(frames[2]), to_float(frames[3]));
        even_lanes(first, last).store_unaligned(left);
        odd_lanes(first, last).store_unaligned(right);
        if (count(is_finite(first) & is_finite(last)) < 4) recover(left, right);
    }

    void reset() override
    {
        if (is_new) return;
        is_new = true;
        std::destroy_at(&member);
        std::construct_at(&member);
        settings_changed = true;
    }

    bool resets_slowly() const override { return sizeof(Member) > 500000; }

private:
    static f4 is_finite(f4 x) { return abs(x) <= f4(std::numeric_limits<float>::max()); }

    // Nothing invalid gets in, nor what is louder than any sound:
    // no power of it leaves the range of a number.
    static f4 sound(f4 x) { return clamp(x & is_finite(x), -1e6f, 1e6f); }

    void recover(float* left, float* right)
    {
        reset();
        std::fill_n(left, 4, 0.f);
        std::fill_n(right, 4, 0.f);
    }

    Member member{};
    bool is_new = true; // nothing was played since
};

// For the data sheet.
template <class Member> std::unique_ptr<StrandelBaseClass> member()
{
    return std::make_unique<Running<Member>>();
}
