/*
 * Finds what can be switched in each oscillator type and flips it at many moments of a sounding
 * note, to see that no step or peak stands out. switches_of() turns the parameters of a slot into
 * a list of Switch entries, and Course keeps the largest step and sample of a stretch of sound.
 * The test gathers a Course from notes that hold one position and compares it with the Course just
 * after a change.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

// What can be switched or chosen while a note sounds.

namespace
{
// Positions count from 0 to positions - 1 whatever the parameter's own range is, and first is the
// position found when the list was made, so that the test can put it back.
struct Switch
{
    std::string name;
    std::function<void(OscillatorStorage&, int)> set; // to one of its positions
    int positions;
    int first; // as it comes
};

// One parameter can give several entries: its choices, and whether it is on, extended or absolute.
// The setters keep copies of n and first and get the slot as an argument, so they hold no
// reference to the slot that was read.
std::vector<Switch> switches_of(const OscillatorStorage& slot)
{
    std::vector<Switch> switches;
    for (int n = 0; n < n_osc_params; ++n) {
        const Parameter& parameter = slot.p[n];
        if (parameter.control_type == ct_none) continue;
        const std::string name = parameter.get_label();
        if (parameter.value_kind == ValueKind::integer && name != "Unison Voices") { // they come with notes
            // Shifts the range to start at 0: a parameter from -3 to 3 that stands at 0 gets 7
            // positions and comes at position 3.
            const int first = parameter.min_value.i;
            switches.push_back({name, [=](OscillatorStorage& osc, int at) { osc.p[n].value.i = first + at; },
                                parameter.max_value.i - first + 1, parameter.value.i - first});
        }
        // The flag says the opposite of the name, so position 1, on, clears it.
        if (parameter.can_deactivate())
            switches.push_back({name + " on",
                                [=](OscillatorStorage& osc, int on) { osc.p[n].deactivated = !on; }, 2,
                                !parameter.deactivated});
        if (parameter.can_extend_range())
            switches.push_back({name + " extended",
                                [=](OscillatorStorage& osc, int on) { osc.p[n].extend_range = on; }, 2,
                                parameter.extend_range});
        if (parameter.can_be_absolute())
            switches.push_back({name + " absolute",
                                [=](OscillatorStorage& osc, int on) { osc.p[n].absolute = on; }, 2,
                                parameter.absolute});
    }
    return switches;
}

// The largest step and sample of a sound.
struct Course
{
    double step = 0., peak = 0.;

    Course() = default;
    // The sample before from is read as well, so from must be at least 1. Starting at the first
    // sample after a change thus includes the step across the change itself. If from lies at or
    // behind the end, both values stay 0.
    Course(const std::vector<float>& x, size_t from)
    {
        for (size_t i = from; i < x.size(); ++i) {
            step = std::max(step, std::fabs(double(x[i]) - x[i - 1]));
            peak = std::max(peak, std::fabs(double(x[i])));
        }
    }
    void operator|=(const Course& other)
    {
        step = std::max(step, other.step);
        peak = std::max(peak, other.peak);
    }
};

TEST(EveryOscillator, SwitchesWithoutAClick)
{
    constexpr float note = 50.f;
    for (int type = 0; type < n_osc_types; ++type)
        for (const float place : {-1.f, 0.3f, 0.8f}) { // of the continuous controls; below 0: as they come
            OscillatorPlayer player(type);
            // A fixed seed makes the random parts of a sound the same in each run of the test.
            player.context.rand_engine = MinimalStandard(1);
            for (auto& channel : player.context.audio_in) std::fill_n(channel, BLOCK_SIZE_OVERSAMPLED, 0.1f);
            for (Parameter& p : player.slot.p)
                if (place >= 0.f && p.value_kind == ValueKind::floating)
                    p.value.f = p.min_value.f + place * (p.max_value.f - p.min_value.f);
            // Sets the position before start(), so that the note begins with it and no change
            // falls into the sound.
            const auto play = [&](const Switch& s, int position, int blocks) {
                s.set(player.slot, position);
                player.start(note);
                player.play(note, blocks);
                return Course(player.left, 1);
            };
            for (const Switch& s : switches_of(player.slot)) {
                for (int low = 0; low < s.positions; ++low)
                    for (const bool up : {true, false}) {
                        // Neighbours are tried in both directions, and the last position also with
                        // the first: three positions give 0-1, 1-2 and 2-0.
                        const int high = (low + 1) % s.positions, from = up ? low : high,
                                  to = up ? high : low;
                        // A long note in the new position shows what steps belong to the sound
                        // anyway.
                        Course steady = play(s, to, type == ot_twist ? 3000 : 700),
                               changed; // particles are rare
                        // Some fall silent by themselves: that is the last moment.
                        const bool may_end = place < 0.f && (type == ot_string || type == ot_twist);
                        for (int moment = 0; moment < 24 + may_end; ++moment) {
                            // The old position counts as well, since the change may pass through
                            // either sound. The length grows from 30 to 53 blocks, which moves the
                            // change through the wave. One further moment, after 3000 blocks,
                            // catches a sound that has died away.
                            steady |= play(s, from, moment < 24 ? 30 + moment : 3000);
                            const size_t end = player.left.size();
                            s.set(player.slot, to);
                            player.play(note, 40);
                            changed |= Course(player.left, end);
                        }
                        // Twice the usual step is allowed, and 0.02 on top so that near silence
                        // does not fail over a trifle: a steady step of 0.05 permits 0.12.
                        EXPECT_LT(changed.step, 2. * steady.step + 0.02)
                            << type << " " << place << " " << s.name << from << to;
                        EXPECT_LT(changed.peak, 2. * steady.peak + 0.02)
                            << type << " " << place << " " << s.name << from << to;
                    }
                // Puts the switch back, so that the next one is tried with the others as they
                // came.
                s.set(player.slot, s.first);
            }
        }
}
}
