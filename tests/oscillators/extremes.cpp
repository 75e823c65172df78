/*
 * Plays each oscillator type with its controls at their ends, under ordinary and absurd scales,
 * and checks how loud it gets and how long a block takes. For a type and a set of ends, play is
 * first run without a scale, and its time becomes the measure for the runs with one. The bound
 * thus adapts to the speed of the machine and the cost of the type.
 */
#include "../support/oscillator_player.h"
#include "../support/processor_time.h"

#include <gtest/gtest.h>

#include <algorithm>

// Whatever scale, keys and settings a musician finds, a block is made in time and stays a sound.

namespace
{
constexpr const char* standard = nullptr;
// The last tone of a scale is also the interval at which it repeats. Here that goes from an octave
// down to one cent and up to 900000 cents, which is 750 octaves.
constexpr const char* scales[] = {"Five steps\n5\n240.0\n480.0\n720.0\n960.0\n1200.0\n",
                                  "Tiny steps\n1\n1.0\n", "Two tones, the higher one first\n2\n3/1\n2/1\n",
                                  "Hundreds of octaves\n1\n900000.0\n",
                                  "Hundreds of octaves down\n1\n-900000.0\n"};

// Of the range of each control, and the switches beside it.
struct Ends
{
    bool highest, extended, absolute;
};
constexpr Ends all_ends[] = {
    {true, false, false}, {true, true, false}, {true, true, true}, {false, true, true}};

void set_all(OscillatorStorage& slot, Ends ends)
{
    for (Parameter& parameter : slot.p) {
        if (parameter.control_type == ct_none) continue;
        // Switches and whole numbers keep their defaults, as only floating values are moved to an
        // end.
        if (parameter.value_kind == ValueKind::floating)
            parameter.value = ends.highest ? parameter.max_value : parameter.min_value;
        parameter.extend_range = ends.extended && parameter.can_extend_range();
        parameter.absolute = ends.absolute && parameter.can_be_absolute();
    }
}

struct Played
{
    float peak = 0.f;
    double seconds = 0.; // for one block; some clocks are 8e-4 too late
};
Played play(int type, Ends ends, const char* scale)
{
    OscillatorPlayer player(type);
    if (scale) player.context.apply_scale(Tunings::parse_scl_text(scale));
    player.context.set_tuning_application_mode(TuningState::after_modulation);
    set_all(player.slot, ends);
    // Types that have no whole number in this place use it for something else, such as feedback in
    // FM, and are left alone.
    if (player.slot.p[6].value_kind == ValueKind::integer) player.set_int(6, 16); // unison voices
    player.stereo = true;
    Played played;
    for (const float key : {60.f, -12.f, 100.f, -12.f, 96.f, 61.f, 127.f, -300.f, 72.f, 300.f, 60.f}) {
        constexpr int blocks = 40;
        const double start = processor_time();
        player.play(key, blocks);
        // Keeps the slowest key, averaged over its blocks. A mean over all keys could hide one
        // that is slow.
        played.seconds = std::max(played.seconds, (processor_time() - start) / blocks);
        for (std::vector<float>* channel : {&player.left, &player.right}) {
            for (const float x : *channel)
                played.peak = std::isfinite(x) ? std::max(played.peak, std::fabs(x)) : INFINITY;
            channel->clear();
        }
    }
    return played;
}

TEST(EveryOscillator, PlaysEveryScaleAndKeyInTime)
{
    for (int type = 0; type < n_osc_types; ++type)
        for (const Ends& ends : all_ends) {
            const Played usual = play(type, ends, standard);
            EXPECT_LT(usual.peak, 8.f) << type << " " << &ends - all_ends;
            for (const char* scale : scales) {
                const Played played = play(type, ends, scale);
                EXPECT_LT(played.peak, 8.f) << type << " " << &ends - all_ends << " " << scale;
                // If the usual block takes 0.1 ms, this allows 1.4 ms.
                EXPECT_LT(played.seconds, 6. * usual.seconds + 8e-4)
                    << type << " " << &ends - all_ends << " " << scale;
            }
        }
}
}
