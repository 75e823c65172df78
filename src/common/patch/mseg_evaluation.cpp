#include "common/patch/mseg_model.h"

#include "common/dsp/approximations.h"

#include <algorithm>
#include <cmath>

// The value of a multi-segment envelope at a time: which segment plays, then the curve of its type.

namespace
{
using Segment = MSEGStorage::Segment;

// A segment as it is played: x runs from 0 to 1 while the value goes from start to end.
struct Span
{
    float start, end, control, x, deform;

    float between(float share) const { return start + (end - start) * share; }
};

// 0..1 bent into an exponential that rises by the ratio; one above 1 starts slowly.
float exponential(float x, float ratio)
{
    const float rise = ratio - 1.f;
    return std::fabs(rise) < 0.001f ? x : (fast_exp2(x * fast_log2(ratio)) - 1.f) / rise;
}

// The same, through (1 + control) / 2 at the middle.
float exponential_through(float x, float control)
{
    const float odds = std::clamp((1.f - control) / (1.f + control), 0.00001f, 100000.f);
    return exponential(x, odds * odds);
}

// 0..1 that starts slowly (deform above 0) or fast.
float skew(float x, float deform)
{
    if (deform == 0.f || x <= 0.f) return x;
    return fast_exp2(fast_log2(x) * (deform < 0.f ? 0.7f * deform + 1.f : 3.f * deform + 1.f));
}

// How often a waveform or a stair repeats: 0 to 100.
int repetitions(float control)
{
    constexpr float range = 7.21347520f; // e^5, as a power of 2
    return int((fast_exp2((0.5f * control + 0.5f) * range) - 1.f) * (100.f / 147.413159f));
}

float fraction(float x)
{
    return x - std::floor(x);
}

float linear(const Span& s)
{
    if (s.start == s.end) return s.start; // sustains
    const float x = exponential_through(s.x, s.control);
    return s.between(0.5f * MSEGModel::bend(2.f * x - 1.f, -0.5f * s.deform) + 0.5f);
}

float s_curve(const Span& s)
{
    const float x = exponential(s.x, fast_exp(10.f * s.deform));
    if (x > 0.5f) return s.between(1.f - 0.5f * exponential_through(2.f - 2.f * x, s.control));
    return s.between(0.5f * exponential_through(2.f * x, s.control));
}

// A quadratic curve whose middle is the control point. control_time: 0..1 of the segment.
float bezier(const Span& s, float control_time)
{
    // The place t on the curve where its time, a t^2 + b t, is x.
    const float b = 4.f * control_time - 1.f, a = 1.f - b;
    const float root = std::sqrt(std::max(b * b + 4.f * a * s.x, 0.f));
    const float t = skew(b > 0.f ? 2.f * s.x / (root + b) : (root - b) / (2.f * a), s.deform);
    const float control = 2.f * s.control - 0.5f * (s.start + s.end);
    return (1.f - t) * (1.f - t) * s.start + 2.f * (1.f - t) * t * control + t * t * s.end;
}

float bump(const Span& s)
{
    const float g = 0.5f - 0.5f * s.deform, away = s.x - 0.5f;
    const float height = s.control - 0.5f * (s.start + s.end);
    return s.between(s.x) + fast_exp(-(500.f * g * g * g + 20.f) * away * away) * height;
}

// Waveforms swing between the two values, from the first one on.
float waveform(const Span& s, int type)
{
    const float cycles = float(repetitions(s.control));
    const float phase = fraction((cycles + 1.f) * s.x);
    float wave = 0.f;
    switch (type) {
    case MSEGModel::seg_sine:
        wave = fast_cos_2pi((cycles + 0.5f) * s.x);
        break;
    case MSEGModel::seg_triangle:
        wave = std::fabs(4.f * fraction((cycles + 0.5f) * s.x) - 2.f) - 1.f;
        break;
    case MSEGModel::seg_sawtooth:
        wave = 1.f - 2.f * phase;
        break;
    case MSEGModel::seg_square:
        wave = phase < 0.5f * s.deform + 0.5f ? 1.f : -1.f;
        break;
    }
    return s.between(0.5f - 0.5f * MSEGModel::bend(wave, -0.5f * s.deform));
}

float stairs(const Span& s)
{
    const int steps = 2 + repetitions(s.control);
    const int step = std::min(int(float(steps) * s.x), steps - 1);
    return s.between(skew(float(step) / float(steps - 1), s.deform));
}

float smooth_stairs(const Span& s)
{
    const float steps = float(2 + repetitions(s.control));
    const float x = skew(s.x, s.deform);
    const float step = std::floor(steps * x);
    const float within = 2.f * (steps * x - step) - 1.f;
    return s.between((0.5f * (within * within * within + 1.f) + step) / steps);
}

// A random walk that ends at the end value. The control point's time sets how fine its steps are, its value
// how wide they are; below 0 the outcome moves on a grid.
float brownian_bridge(const Span& s, float control_time, bool entered, MSEGEvaluatorState& state)
{
    // An envelope that loops over this one segment enters it again, too.
    if (entered || s.x < state.walk_time - 0.5f) {
        state.walk_time = 0.f;
        state.walk_value = state.walk_output = s.start;
    }
    if (s.x >= 1.f) return s.end;
    if (s.x <= 0.f) return s.start;
    if (s.x <= state.walk_time) return state.walk_output;

    // A fast envelope passes thousands of the finest steps at once: it takes longer ones, and these as wide
    // as the walk would have become.
    const float finest = std::max(0.2f * (1.f - control_time) * (1.f - control_time), 0.0001f);
    const float stride = std::max(finest, (s.x - state.walk_time) / 16.f);
    const float width = 0.1f * std::fabs(s.control) * std::sqrt(stride / finest);
    while (state.walk_time < s.x) {
        const float step = std::min(stride, 1.f - state.walk_time);
        const float drift = step * (s.end - state.walk_value) / (1.f - state.walk_time);
        const float base = state.walk_value + drift;
        const float up = base + width > 1.f ? 1.f - base : width;
        const float down = base - width < -1.f ? base + 1.f : width;
        const float r = state.random.next_pm1();
        state.walk_value += std::clamp(r * (r > 0.f ? up : down) + drift, -1.f, 1.f);
        state.walk_time += step;
    }
    float out = state.walk_value;
    if (s.control < 0.f) {
        const float grid = std::floor(-24.f * s.control) + 1.f;
        out = std::floor(grid * out) / grid;
    }
    return state.walk_output = std::clamp(out, -1.f, 1.f);
}

float segment_value(const Segment& segment, const Span& span, bool entered, MSEGEvaluatorState& state)
{
    switch (segment.type) {
    case MSEGModel::seg_linear:
        return linear(span);
    case MSEGModel::seg_bezier:
        return bezier(span, segment.cpduration);
    case MSEGModel::seg_s_curve:
        return s_curve(span);
    case MSEGModel::seg_sine:
    case MSEGModel::seg_square:
    case MSEGModel::seg_triangle:
    case MSEGModel::seg_sawtooth:
        return waveform(span, segment.type);
    case MSEGModel::seg_stairs:
        return stairs(span);
    case MSEGModel::seg_smooth_stairs:
        return smooth_stairs(span);
    case MSEGModel::seg_brownian:
        return brownian_bridge(span, segment.cpduration, entered, state);
    case MSEGModel::seg_bump:
        return bump(span);
    case MSEGModel::seg_hold:
        return span.start;
    default:
        return segment.v0;
    }
}
}

float MSEGModel::value_at(const MSEGStorage& ms, MSEGEvaluatorState& state, double cycle, float phase,
                          float deform, bool force_one_shot)
{
    const int count = ms.n_activeSegments;
    if (count <= 0) return deform;
    const double time = cycle + double(phase);
    const float end_value = ms.segments[count - 1].nv1;
    const bool is_lfo = ms.editMode == edit_lfo, one_shot = force_one_shot || ms.loopMode == loop_off;
    if (one_shot && !is_lfo && time >= ms.total_duration) return state.last_output = end_value;

    if (state.released && !state.release_taken) {
        state.release_taken = true;
        state.release_time = time;
        state.release_value = state.last_output;
    }

    int index = 0, from_release = -1; // the segment that goes on from the value at release
    float time_in_segment = 0.f;
    if (ms.loopMode == loop_gated && state.release_taken) {
        const int loop_end = ms.loopEnd;
        if (loop_end < 0 || loop_end >= count) return state.last_output = state.release_value;
        const double now = ms.segment_end_time[loop_end] + std::max(time - state.release_time, 0.);
        for (index = from_release = loop_end + 1; index < count && now >= ms.segment_end_time[index];)
            ++index;
        if (index == count) return state.last_output = end_value;
        time_in_segment = float(now - ms.segment_start_time[index]);
    }
    else {
        index = timeline_segment_at(ms, time, one_shot || is_lfo, time_in_segment);
        if (index < 0) return state.last_output = 0.f;
    }

    const Segment& segment = ms.segments[index];
    const bool entered = index != state.last_segment;
    state.last_segment = index;
    if (segment.duration <= 0.f) return state.last_output = 0.5f * (segment.v0 + segment.nv1);

    Span span{segment.v0, segment.nv1, segment.cpv, std::min(time_in_segment / segment.duration, 1.f), 0.f};
    if (segment.useDeform) span.deform = std::clamp(segment.invertDeform ? -deform : deform, -1.f, 1.f);
    if (index == from_release) {
        span.start = state.release_value;
        if (segment.type == seg_bezier) { // keeps its bow
            const float height = segment.nv1 - segment.v0;
            span.control = span.between(height != 0.f ? (segment.cpv - segment.v0) / height : 0.5f);
        }
    }
    const float value = segment_value(segment, span, entered, state);
    return state.last_output = std::min(std::max(-1.f, value), 1.f);
}
