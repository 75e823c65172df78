/*
 * Runs groups of four voices through filter A, waveshaper and filter B and adds the result to the
 * scene's buffers. render_filter_groups() looks up the loops, then picks from a table a version of
 * Stage compiled for just this configuration, set of units and use of feedback, so the sample loop
 * needn't decide any of that. Stage takes up to eight groups at a time through each sample, since
 * a feedback line written at one sample is read at the next. Afterwards invalid numbers are
 * removed from the states, so that they don't reach the next block.
 */
#include "common/filters/group_loops.h"

#include "common/dsp/approximations.h"
#include "common/parameters/filter_types.h"
#include "common/patch/records.h"

#include <algorithm>
#include <utility>

// The eight ways to connect filter A, waveshaper and filter B.

namespace
{
// "Wide" while both sides are the same: one of them is enough.
constexpr int wide_mono = fc_wide + 1;
// The table has 16 entries for each of these, 144 with nine configurations.
constexpr int configuration_count = wide_mono + 1;

struct Routines // null where there is none
{
    FilterLoop filter_a;
    ShaperLoop shaper;
    FilterLoop filter_b;
};

constexpr int most_groups = 8; // at once: all they need stays in the first-level cache

// Takes all groups through the stage, sample by sample. Signals have one entry for each group. Without
// feedback no sample waits for the one before it to leave the stage, and the processor works on several.
template <int configuration, bool has_a, bool has_shaper, bool has_b, bool feeds_back>
class Stage
{
public:
    // The count may not exceed most_groups, the size of the Signal arrays. The groups stay the
    // caller's and are changed in place.
    Stage(QuadFilterState* groups, int count, const Routines& routines)
        : groups(groups), count(count), routines(routines)
    {
    }

    void render(f4* out_l, f4* out_r)
    {
        for (i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
            // Counting from one makes the last sample of the block land exactly on start + delta x
            // BLOCK_SIZE_OVERSAMPLED.
            passed = float(i + 1);
            // The output functions add to these, once for each group, so they have to start at
            // zero for each sample.
            left = right = f4::zero();
            if constexpr (configuration <= fc_serial3)
                serial();
            else if constexpr (configuration == fc_wide) {
                side<0>();
                side<1>();
            }
            else if constexpr (configuration == wide_mono)
                side<0>();
            else
                parallel();
            out_l[i] = left;
            out_r[i] = right;
        }
    }

private:
    using State = QuadFilterState;
    using Signal = f4[most_groups];

    QuadFilterState* const groups;
    const int count;
    const Routines routines;
    int i;          // the sample
    f4 passed;      // samples since the ramps started
    f4 left, right; // the scene's output, still in lanes

    template <class Step> void each(Step step) const
    {
        for (int g = 0; g < count; ++g) step(groups[g], g);
    }

    // Ramped values
    f4 ramp(f4 start, f4 delta) const { return start + delta * passed; }
    f4 mix_a(const State& s) const { return ramp(s.mix_a, s.mix_a_delta); }
    f4 mix_b(const State& s) const { return ramp(s.mix_b, s.mix_b_delta); }
    f4 level(const State& s, f4 x) const
    {
        // Lanes without a voice are cleared by the flag of unit 0, which must therefore be set
        // even where filter A is absent. What goes back into most feedback lines has passed
        // through here as well.
        return (x * ramp(s.gain, s.gain_delta)) & lane_mask(s.unit[0].active);
    }
    f4 with_feedback(const State& s, f4 input, f4 line) const
    {
        if constexpr (!feeds_back) return input;
        // The line holds what the sample before left there. Clipping it keeps a feedback above one
        // from growing without limit.
        return input + soft_clip(line * ramp(s.feedback, s.feedback_delta));
    }

    // Units; an absent one passes its input on.
    void filter_a(f4* signal, int unit = 0) const
    {
        if constexpr (has_a) routines.filter_a(groups, unit, signal, count);
    }
    void filter_b(f4* signal, int unit = 1) const
    {
        if constexpr (has_b) routines.filter_b(groups, unit, signal, count);
    }
    void shape(f4* signal) const
    {
        if constexpr (has_shaper) {
            Signal drive;
            each([&](State& s, int g) { drive[g] = ramp(s.drive, s.drive_delta); });
            routines.shaper(drive, signal, count);
        }
    }
    void smooth_and_shape(f4* signal) const
    {
        if constexpr (has_shaper) {
            // Averages the input with the last result: a step from 0 to 1 gives 0.5, 0.75, 0.875.
            // There is one such memory per group, so paths that shape two signals call shape()
            // directly.
            each([&](State& s, int g) { signal[g] = s.ws_lowpass = (s.ws_lowpass + signal[g]) * 0.5f; });
            shape(signal);
        }
        else if (i + 1 == BLOCK_SIZE_OVERSAMPLED) // so that a shaper that is switched on goes on from here
            each([&](State& s, int g) { s.ws_lowpass = signal[g]; });
    }

    f4 output(const State& s, f4 x)
    {
        left += x * ramp(s.out_gain_l, s.out_gain_l_delta);
        right += x * ramp(s.out_gain_r, s.out_gain_r_delta);
        return x;
    }
    f4 second_output(const State& s, f4 x)
    {
        left += x * ramp(s.out2_gain_l, s.out2_gain_l_delta);
        right += x * ramp(s.out2_gain_r, s.out2_gain_r_delta);
        return x;
    }

    // Filter A and the shaper, then filter B; in "Serial 3" that one is on the way back.
    void serial()
    {
        Signal dry, a, b;
        each([&](State& s, int g) { a[g] = dry[g] = with_feedback(s, s.input_l[i], s.feedback_line_l); });
        filter_a(a);
        smooth_and_shape(a);
        each([&](State& s, int g) {
            // Without filter A and shaper a still equals dry, and the blend can be left out.
            if (has_a || has_shaper) a[g] = dry[g] + mix_a(s) * (a[g] - dry[g]);
            // Here the sound leaves before filter B, which then shapes the feedback alone; mix_b
            // has no part in it.
            if (configuration == fc_serial3) a[g] = output(s, level(s, a[g]));
            // The second input joins between the filters. Outside "Serial 3" it is heard as far as
            // mix_b lets b through, even if there is no filter B.
            b[g] = s.input_r[i] + a[g];
        });
        filter_b(b);
        each([&](State& s, int g) {
            if (configuration == fc_serial3) {
                s.feedback_line_l = b[g];
                return;
            }
            const f4 out = output(s, level(s, a[g] + mix_b(s) * (b[g] - a[g])));
            if (configuration == fc_serial2) s.feedback_line_l = out;
        });
    }

    // Both filters side by side.
    void parallel()
    {
        Signal a, b;
        each([&](State& s, int g) {
            a[g] = with_feedback(s, s.input_l[i], s.feedback_line_l);
            // Both filters share the left feedback line, which below receives the single output or
            // the sum of the two.
            b[g] = with_feedback(s, s.input_r[i], s.feedback_line_l);
        });
        filter_a(a);
        filter_b(b);
        // This blend comes before the shaper, so both filters are distorted together. In fc_dual2
        // it comes after, and filter B stays undistorted.
        if (configuration == fc_dual1)
            each([&](State& s, int g) { a[g] = mix_a(s) * a[g] + mix_b(s) * b[g]; });
        if (configuration == fc_ring)
            each([&](State& s, int g) {
                const f4 difference = b[g] - a[g];
                // Each factor is a blend of the two filters. With both mixes at 0 or both at 1
                // this is a times b; mix_a alone at 1 gives a squared, mix_b alone b squared.
                a[g] = (a[g] + mix_b(s) * difference) * (b[g] - mix_a(s) * difference);
            });
        if (configuration == fc_stereo) {
            shape(a);
            shape(b);
        }
        else
            smooth_and_shape(a);
        each([&](State& s, int g) {
            if (configuration == fc_dual2) a[g] = mix_a(s) * a[g] + mix_b(s) * b[g];
            if (configuration == fc_stereo)
                s.feedback_line_l =
                    output(s, level(s, mix_a(s) * a[g])) + second_output(s, level(s, mix_b(s) * b[g]));
            else
                s.feedback_line_l = output(s, level(s, a[g]));
        });
    }

    // The whole chain for the left or the right channel.
    template <int channel> void side()
    {
        const auto line = [](State& s) -> f4& {
            return channel == 0 ? s.feedback_line_l : s.feedback_line_r;
        };
        Signal dry, a;
        each([&](State& s, int g) {
            a[g] = dry[g] = with_feedback(s, channel == 0 ? s.input_l[i] : s.input_r[i], line(s));
        });
        filter_a(a, 2 * channel);
        shape(a);
        // The blend after filter A and shaper becomes the dry signal for filter B.
        each([&](State& s, int g) { dry[g] = a[g] = dry[g] + mix_a(s) * (a[g] - dry[g]); });
        filter_b(a, 2 * channel + 1);
        each([&](State& s, int g) {
            // The line takes the finished signal, so mixes, gain and the silencing of unused lanes
            // act on the feedback too.
            const f4 out = line(s) = level(s, dry[g] + mix_b(s) * (a[g] - dry[g]));
            if (channel == 0) output(s, out);
            // In mono the left result also takes the place of the right one, while the second set
            // of gains still places it on its own.
            if (channel == 1 || configuration == wide_mono) second_output(s, out);
        });
    }
};

using RenderFunction = void (*)(QuadFilterState*, int count, const Routines&, f4* left, f4* right);

template <int configuration, bool has_a, bool has_shaper, bool has_b, bool feeds_back>
void render(QuadFilterState* groups, int count, const Routines& routines, f4* left, f4* right)
{
    // fc_serial1 writes no feedback line, so there is nothing to bring back whatever the flag
    // says.
    Stage<configuration, has_a, has_shaper, has_b, feeds_back && configuration != fc_serial1>(groups, count,
                                                                                              routines)
        .render(left, right);
}

// Entry 16 x configuration + 8 (filter A present) + 4 (shaper) + 2 (filter B) + 1 (feedback).
template <int... index> RenderFunction find_render_function(int wanted, std::integer_sequence<int, index...>)
{
    // Configuration 2 with filter A, shaper and feedback but no filter B is entry 32 + 8 + 4 + 1 =
    // 45. The index isn't checked here; it has to come from the same formula.
    static constexpr RenderFunction functions[] = {
        render<index / 16, (index & 8) != 0, (index & 4) != 0, (index & 2) != 0,
               (index & 1) != 0>...};
    return functions[wanted];
}

bool has_feedback(const QuadFilterState& s)
{
    // The step counts as well, since a feedback that starts from zero is heard within this block.
    // One lane is enough.
    return lane_bits((s.feedback == f4::zero()) & (s.feedback_delta == f4::zero())) != 0b1111;
}

bool is_mono(const QuadFilterState& s, const Routines& routines)
{
    const auto same = [](const f4* a, const f4* b, int count) {
        return std::equal(a, a + count, b, [](f4 x, f4 y) { return lane_bits(x == y) == 0b1111; });
    };
    const auto same_state = [&](int left, int right) {
        return same(s.unit[left].reg, s.unit[right].reg, QuadFilterUnitState::registers);
    };
    // Equal inputs aren't enough, because the filters and lines may still ring differently from
    // before. An invalid number equals nothing and thus rules mono out.
    return same(s.input_l, s.input_r, BLOCK_SIZE_OVERSAMPLED) &&
           same(&s.feedback_line_l, &s.feedback_line_r, 1) && (!routines.filter_a || same_state(0, 2)) &&
           (!routines.filter_b || same_state(1, 3));
}

// Nobody knows what the long delay lines of combs hold.
bool has_comb(const FilterStage& stage)
{
    return is_comb(stage.type_a) || is_comb(stage.type_b);
}

void copy_left_to_right(QuadFilterState& s)
{
    // The right side wasn't rendered. With the left state it passes is_mono() again, and goes on
    // without a jump once the sides differ.
    s.feedback_line_r = s.feedback_line_l;
    for (int unit : {0, 1})
        std::copy_n(s.unit[unit].reg, QuadFilterUnitState::registers, s.unit[unit + 2].reg);
}

void drop_invalid_lines(QuadFilterState& s)
{
    for (f4* line : {&s.ws_lowpass, &s.feedback_line_l, &s.feedback_line_r})
        *line = *line & (*line * 0.f == f4::zero());
}

void add_lanes(const f4* lanes, float* out)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        // Turns four successive samples of four lanes into four sums. One invalid lane therefore
        // drops that sample for the whole batch.
        const f4 sample = sums(lanes[i], lanes[i + 1], lanes[i + 2], lanes[i + 3]);
        const f4 valid = sample * 0.f == f4::zero(); // a broken voice must not silence the scene
        (f4::load_unaligned(out + i) + (sample & valid)).store_unaligned(out + i);
    }
}
}

void render_filter_groups(QuadFilterState* groups, int count, const FilterStage& stage, float* out_l,
                          float* out_r)
{
    const Routines routines = {get_filter_loop(stage.type_a, stage.subtype_a),
                               get_shaper_loop(stage.waveshaper),
                               get_filter_loop(stage.type_b, stage.subtype_b)};
    int configuration = std::clamp(stage.configuration, 0, int(fc_wide));
    const bool is_wide = configuration == fc_wide;
    // One function renders all groups, so a single one with different sides is enough to need
    // both.
    if (is_wide && !has_comb(stage) &&
        std::all_of(groups, groups + count, [&](const auto& group) { return is_mono(group, routines); }))
        configuration = wide_mono;
    // Likewise one group with feedback puts all of them into the feedback version, where the
    // others add a clipped zero.
    const int index = 16 * configuration + (routines.filter_a ? 8 : 0) + (routines.shaper ? 4 : 0) +
                      (routines.filter_b ? 2 : 0) + std::any_of(groups, groups + count, has_feedback);
    const RenderFunction render_groups =
        find_render_function(index, std::make_integer_sequence<int, 16 * configuration_count>());

    // Twenty groups go as 8, 8 and 4. The batches add to the same buffers, which the caller has to
    // prepare.
    for (int done = 0; done < count; done += most_groups) {
        f4 left[BLOCK_SIZE_OVERSAMPLED], right[BLOCK_SIZE_OVERSAMPLED];
        render_groups(groups + done, std::min(most_groups, count - done), routines, left, right);
        add_lanes(left, out_l);
        add_lanes(right, out_r);
    }

    for (int g = 0; g < count; ++g) {
        // Comes before the clean-up, so that both sides are cleared alike. is_wide stays true in
        // mono, and units 2 and 3 are covered too.
        if (configuration == wide_mono) copy_left_to_right(groups[g]);
        for (int unit = 0; unit < (is_wide ? 4 : 2); ++unit)
            if (unit % 2 == 0 ? routines.filter_a : routines.filter_b)
                drop_invalid_state(groups[g].unit[unit]);
        drop_invalid_lines(groups[g]);
    }
}

void reset_quad_filter_state(QuadFilterState& state)
{
    // Keeps the four filter units and clears the rest, such as feedback lines, ramps and inputs. A
    // member added later is cleared as well unless it is copied here.
    QuadFilterState fresh = {};
    std::copy_n(state.unit, 4, fresh.unit);
    state = fresh;
}
