#include "common/filters/quad_filter.h"

#include "common/dsp/approximations.h"

#include <algorithm>
#include <utility>

// The eight ways to connect filter A, waveshaper and filter B.
//
// A filter waits for its own last result most of the time. So each sample takes several groups of voices one
// step further, and the processor works on one group while another one waits.

namespace
{
enum Configuration
{
    serial_1,
    serial_2,
    serial_3,
    dual_1,
    dual_2,
    stereo,
    ring,
    wide,
    configuration_count
};

struct Routines // null where there is none
{
    FilterUnitFunction filter_a;
    WaveshaperFunction shaper;
    FilterUnitFunction filter_b;
};

// One sample of one group. A unit that is absent passes its input on.
template <bool has_a, bool has_shaper, bool has_b> struct Sample
{
    QuadFilterState& s;
    const Routines& routines;
    const f4 active, passed; // samples since the ramps started
    f4 &left, &right;        // the scene's output, still in lanes

    Sample(QuadFilterState& s, const Routines& routines, int i, f4& left, f4& right)
        : s(s), routines(routines), active(lane_mask(s.unit[0].active)), passed(float(i + 1)), left(left),
          right(right)
    {
    }

    f4 ramp(f4 start, f4 delta) const { return start + delta * passed; }
    f4 gain() const { return ramp(s.gain, s.gain_delta); }
    f4 mix_a() const { return ramp(s.mix_a, s.mix_a_delta); }
    f4 mix_b() const { return ramp(s.mix_b, s.mix_b_delta); }
    f4 feedback(f4 line) const { return soft_clip(ramp(s.feedback, s.feedback_delta) * line); }

    f4 filter_a(f4 x, int unit = 0) const { return has_a ? routines.filter_a(s.unit[unit], x) : x; }
    f4 filter_b(f4 x, int unit = 1) const { return has_b ? routines.filter_b(s.unit[unit], x) : x; }
    f4 shape(f4 x) const { return has_shaper ? routines.shaper(x, ramp(s.drive, s.drive_delta)) : x; }
    f4 smooth_and_shape(f4 x) const
    {
        if (!has_shaper) return x;
        s.ws_lowpass = (s.ws_lowpass + x) * 0.5f;
        return shape(s.ws_lowpass);
    }

    // Filter A and the shaper beside what goes into them.
    f4 first_half(f4 x) const
    {
        if (!has_a && !has_shaper) return x;
        return x + mix_a() * (smooth_and_shape(filter_a(x)) - x);
    }
    f4 one_side(f4 x, int unit_a, int unit_b) const
    {
        const f4 first = x + mix_a() * (shape(filter_a(x, unit_a)) - x);
        return first + mix_b() * (filter_b(first, unit_b) - first);
    }

    f4 level(f4 x) const { return (x * gain()) & active; }
    f4 output(f4 x) const
    {
        left += ramp(s.out_gain_l, s.out_gain_l_delta) * x;
        right += ramp(s.out_gain_r, s.out_gain_r_delta) * x;
        return x;
    }
    f4 second_output(f4 x) const
    {
        left += ramp(s.out2_gain_l, s.out2_gain_l_delta) * x;
        right += ramp(s.out2_gain_r, s.out2_gain_r_delta) * x;
        return x;
    }

    template <Configuration configuration> void run(f4 in_l, f4 in_r) const
    {
        if constexpr (configuration == wide) {
            const f4 x_l = in_l + feedback(s.feedback_line_l), x_r = in_r + feedback(s.feedback_line_r);
            s.feedback_line_l = output(level(one_side(x_l, 0, 1)));
            s.feedback_line_r = second_output(level(one_side(x_r, 2, 3)));
        }
        else if constexpr (configuration == serial_1) {
            const f4 first = first_half(in_l), second = filter_b(in_r + first);
            output(level(first + mix_b() * (second - first)));
        }
        else if constexpr (configuration == serial_2) {
            const f4 first = first_half(in_l + feedback(s.feedback_line_l)), second = filter_b(in_r + first);
            s.feedback_line_l = output(level(first + mix_b() * (second - first)));
        }
        else if constexpr (configuration == serial_3) // filter B is in the way back only
        {
            const f4 out = output(level(first_half(in_l + feedback(s.feedback_line_l))));
            s.feedback_line_l = filter_b(in_r + out);
        }
        else {
            const f4 back = feedback(s.feedback_line_l);
            const f4 a = filter_a(in_l + back), b = filter_b(in_r + back);
            if constexpr (configuration == dual_1)
                s.feedback_line_l = output(level(smooth_and_shape(mix_a() * a + mix_b() * b)));
            if constexpr (configuration == dual_2)
                s.feedback_line_l = output(level(mix_a() * smooth_and_shape(a) + mix_b() * b));
            if constexpr (configuration == ring)
                s.feedback_line_l =
                    output(level(smooth_and_shape((a + mix_b() * (b - a)) * (b + mix_a() * (a - b)))));
            if constexpr (configuration == stereo)
                s.feedback_line_l =
                    output(level(mix_a() * shape(a))) + second_output(level(mix_b() * shape(b)));
        }
    }
};

using RenderFunction = void (*)(QuadFilterState*, int count, const Routines&, f4* left, f4* right);

template <Configuration configuration, bool has_a, bool has_shaper, bool has_b>
void render(QuadFilterState* groups, int count, const Routines& routines, f4* left, f4* right)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        f4 l = f4::zero(), r = f4::zero();
        for (QuadFilterState* s = groups; s != groups + count; ++s) {
            const Sample<has_a, has_shaper, has_b> sample(*s, routines, i, l, r);
            sample.template run<configuration>(s->input_l[i], s->input_r[i]);
        }
        left[i] = l;
        right[i] = r;
    }
}

// Entry 8 x configuration + 4 (A present) + 2 (shaper present) + (B present).
template <int... index> RenderFunction find_render_function(int wanted, std::integer_sequence<int, index...>)
{
    static constexpr RenderFunction functions[] = {
        render<Configuration(index / 8), (index & 4) != 0, (index & 2) != 0, (index & 1) != 0>...};
    return functions[wanted];
}

void drop_invalid_lines(QuadFilterState& s)
{
    for (f4* line : {&s.ws_lowpass, &s.feedback_line_l, &s.feedback_line_r})
        *line = *line & (*line * 0.f == f4::zero());
}

void add_lanes(const f4* lanes, float* out)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 sample = sums(lanes[i], lanes[i + 1], lanes[i + 2], lanes[i + 3]);
        const f4 valid = sample * 0.f == f4::zero(); // a broken voice must not silence the scene
        (f4::load_unaligned(out + i) + (sample & valid)).store_unaligned(out + i);
    }
}
}

void render_filter_groups(QuadFilterState* groups, int count, const FilterStage& stage, float* out_l,
                          float* out_r)
{
    const Routines routines = {get_filter_unit_function(stage.type_a, stage.subtype_a),
                               get_waveshaper_function(stage.waveshaper),
                               get_filter_unit_function(stage.type_b, stage.subtype_b)};
    const int configuration = std::clamp(stage.configuration, 0, configuration_count - 1);
    const int index = 8 * configuration + (routines.filter_a ? 4 : 0) + (routines.shaper ? 2 : 0) +
                      (routines.filter_b ? 1 : 0);
    const RenderFunction render_groups =
        find_render_function(index, std::make_integer_sequence<int, 8 * configuration_count>());

    constexpr int at_once = 4; // more of them fall out of the first-level cache
    for (int done = 0; done < count; done += at_once) {
        const int now = std::min(at_once, count - done);
        f4 left[BLOCK_SIZE_OVERSAMPLED], right[BLOCK_SIZE_OVERSAMPLED];
        render_groups(groups + done, now, routines, left, right);
        add_lanes(left, out_l);
        add_lanes(right, out_r);
    }
    for (int g = 0; g < count; ++g) {
        for (int unit = 0; unit < (configuration == wide ? 4 : 2); ++unit)
            if (unit % 2 == 0 ? routines.filter_a : routines.filter_b)
                drop_invalid_state(groups[g].unit[unit]);
        drop_invalid_lines(groups[g]);
    }
}

static void render_group(QuadFilterState& group, const FilterStage& stage, float* out_l, float* out_r)
{
    render_filter_groups(&group, 1, stage, out_l, out_r);
}

FilterBlockFunction get_filter_block_function(const FilterStage&)
{
    return render_group;
}

void reset_quad_filter_state(QuadFilterState& state)
{
    QuadFilterState fresh = {};
    std::copy_n(state.unit, 4, fresh.unit);
    state = fresh;
}
