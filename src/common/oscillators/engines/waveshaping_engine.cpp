/*
 * Bends a skewed triangle through one curve and folds it through another; the second sound goes
 * from a sine to a different fold of the same bent wave. The curves are tabulated once, during
 * static initialization, from a few points and formulas. In each call two triangles of the same
 * pitch are drawn into out and aux, and the shaping loop then replaces them in place. room_above
 * reduces bending first, and folding after it, as notes get higher.
 */
#include "common/oscillators/engines/waveshaping_engine.h"

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

namespace quenna
{
namespace
{
struct Point
{
    // x has to grow from point to point, in whole numbers: curve_through divides by the distance
    // and fills one entry per unit.
    float x, y;
};

// A curve through points that never swings beyond them (monotone cubic), for whole x from 0 to the last one.
std::vector<float> curve_through(std::span<const Point> points)
{
    const std::size_t n = points.size();
    std::vector<float> secants(n - 1), slopes(n);
    for (std::size_t k = 0; k + 1 < n; ++k)
        secants[k] = (points[k + 1].y - points[k].y) / (points[k + 1].x - points[k].x);
    slopes.front() = secants.front();
    slopes.back() = secants.back();
    for (std::size_t k = 1; k + 1 < n; ++k) {
        const float before = secants[k - 1], after = secants[k];
        // Harmonic mean of the two slopes: 1 and 3 give 1.5, nearer the flatter one, so the curve
        // doesn't overshoot. At a peak or a flat stretch the slope is 0, which also avoids
        // dividing by 0.
        slopes[k] = before * after <= 0.f ? 0.f : 2.f * before * after / (before + after);
    }

    std::vector<float> curve;
    for (std::size_t k = 0; k + 1 < n; ++k) {
        const float width = points[k + 1].x - points[k].x;
        // Leaves out the last x of each stretch, where the next one begins; the final point is
        // added after the loop. Points up to 128 give 129 values.
        for (float x = points[k].x; x < points[k + 1].x; ++x) {
            const float t = (x - points[k].x) / width, rest = 1.f - t;
            curve.push_back(points[k].y * rest * rest * (1.f + 2.f * t) +
                            points[k + 1].y * t * t * (3.f - 2.f * t) +
                            width * t * rest * (rest * slopes[k] - t * slopes[k + 1]));
        }
    }
    curve.push_back(points.back().y);
    return curve;
}

// All curves are odd: these are their upper halves. The numbers are full scale at 1.
constexpr Point plateau[] = {{0, 0},          {1, 0.17991f},   {8, 0.37009f},  {16, 0.42397f},
                             {32, 0.46480f},  {64, 0.5f},      {96, 0.53519f}, {112, 0.57602f},
                             {120, 0.62990f}, {127, 0.82009f}, {128, 1.f}};
constexpr Point bump[] = {{0, 0},          {1, 0.00031f},   {8, 0.01913f},   {16, 0.07489f}, {32, 0.27436f},
                          {48, 0.53114f},  {64, 0.75872f},  {80, 0.88034f},  {88, 0.88675f}, {96, 0.85507f},
                          {112, 0.34568f}, {120, 0.08399f}, {127, 0.00110f}, {128, 0}};

// The wave folds fast near 0, then ever wider and less.
constexpr Point folds[] = {{0, 0},           {8, 0.561389f},   {16, 0.779287f}, {44, -0.50295f},
                           {64, 0.202387f},  {84, 0.74f},      {104, 0.5f},     {128, 0.679253f},
                           {192, 0.911041f}, {256, 0.998055f}, {258, 1.f},      {259, 1.f}};
constexpr Point more_folds[] = {{0, 0},           {8, 0.475045f},    {16, 0.620167f}, {44, -0.658519f},
                                {64, 0.250114f},  {82, 0.85f},       {106, -0.6f},    {128, 0.36038f},
                                {148, 0.9f},      {192, -0.903602f}, {224, 0.2f},     {256, -1.f},
                                {259, -1.001372f}};

struct Curves
{
    static constexpr int middle = 128, fold_middle = 256;
    float shapes[5][2 * middle + 1];
    float folder[2 * fold_middle + 4], second_folder[2 * fold_middle + 4];

    Curves()
    {
        const std::vector<float> first = curve_through(plateau), fourth = curve_through(bump);
        for (int i = 0; i <= middle; ++i) {
            const double x = double(i) / middle, pi = std::numbers::pi;
            const double halves[] = {first[i], i == 0 ? 0. : 0.5 + std::asin(2. * x - 1.) / pi, x, fourth[i],
                                     std::sin(1.5 * pi * x)};
            for (int shape = 0; shape < 5; ++shape) {
                // Both lines write the middle entry, so each half has to begin at 0.
                shapes[shape][middle + i] = float(halves[shape]);
                shapes[shape][middle - i] = -float(halves[shape]);
            }
        }
        fold(curve_through(folds), folder);
        fold(curve_through(more_folds), second_folder);
    }
    static void fold(const std::vector<float>& half, float* whole)
    {
        for (int i = 0; i < fold_middle + 4; ++i) {
            // The upper side gets three entries more than the lower, up to index 515, because
            // folded reads four in a row from positions up to 512.
            whole[fold_middle + i] = half[i];
            if (i <= fold_middle) whole[fold_middle - i] = -half[i];
        }
    }
};
const Curves curves;

float folded(const float* curve, float position)
{
    const int whole = int(position);
    const float* x = curve + whole;
    return hermite4(x[0], x[1], x[2], x[3], position - float(whole));
}

// What the highest partials leave room for: 1 at low notes, 0 where they would reach half the sample rate.
float room_above(float highest_partial, float order)
{
    const float limit = 0.5f / order;
    // With order 16 the room starts to shrink at 0.031. At 0.266, halfway from there to 0.5, it is
    // 0.5 and its cube 0.125.
    const float room = std::clamp(1.f - (highest_partial - limit) / (0.5f - limit), 0.f, 1.f);
    return room * room * room;
}
}

void SkewTriangleOscillator::render(float frequency, float pulse_width, float* out, int size)
{
    // The upper limit keeps the width's bounds from crossing: at 0.25 they meet at 0.5. The lower
    // one keeps the step, a divisor below, above 0.
    frequency = std::clamp(frequency, 0.000001f, 0.25f);
    ParameterRamp phase_step(frequency_now, frequency, size);
    ParameterRamp width_ramp(width_now, std::clamp(pulse_width, 2.f * frequency, 1.f - 2.f * frequency),
                             size);

    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const float step = phase_step.next(), width = width_ramp.next();
        // corner is the change of slope per sample at a turn: with width 0.5 and step 0.01 the
        // wave goes from 0.02 up to 0.02 down, so 0.04.
        const float rise = 1.f / width, fall = 1.f / (1.f - width), corner = (rise + fall) * step;
        phase += step;
        if (rises != (phase < width)) {
            sample.bend(-corner, (phase - width) / step);
            rises = phase < width;
        }
        if (phase >= 1.f) {
            phase -= 1.f;
            sample.bend(corner, phase / step);
            rises = true;
        }
        sample.next += rises ? phase * rise : 1.f - (phase - width) * fall;
        out[i] = 2.f * sample.now - 1.f;
    }
    next_sample = sample.next;
}

void WaveshapingEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float frequency = note_to_frequency(p.note);
    slope.render(frequency, 0.45f * p.morph + 0.5f, out, size);
    triangle.render(frequency, 0.5f, aux, size);

    // High notes stay near the straight curve and fold less.
    const float partials = 3.f + 5.f * std::fabs(p.morph - 0.5f);
    const float shape_room = room_above(frequency * partials, 16.f);
    // Runs from 3 at the straight curve to 8 at either end of harmonics. It depends on shape_room,
    // so the room for bending has to be settled before the room for folding.
    const float bends = 3.f + 10.f * std::fabs(p.harmonics - 0.5f) * shape_room;
    const float fold_room = room_above(frequency * partials * bends, 12.f);
    const float overtones = p.timbre * (2.f - p.timbre);
    ParameterRamp shape_now(shape, 0.5f + (p.harmonics - 0.5f) * shape_room, size);
    ParameterRamp fold_now(fold_gain, 0.03f + 0.46f * p.timbre * fold_room, size);
    ParameterRamp overtones_now(overtone_gain, overtones * (2.f - overtones), size);

    for (int i = 0; i < size; ++i) {
        // 3.9999 instead of 4 keeps lower at 3 or less, so that lower + 1 is still one of the five
        // shapes. Harmonics 0.1 blends 0.4 of shape 1 into shape 0.
        const float curve = 3.9999f * shape_now.next();
        const int lower = int(curve);
        const float position = std::clamp(127.f * out[i] + 128.f, 0.f, 255.f);
        const float x = look_up(curves.shapes[lower], position),
                    y = look_up(curves.shapes[lower + 1], position);
        const float bent = x + (curve - float(lower)) * (y - x);

        // At the highest target gain, 0.49, bent values of -1 and 1 land on 5.1 and 506.9, inside
        // the table.
        const float place = 512.f * (bent * fold_now.next() + 0.5f);
        // A quarter turn either way from 0.5 makes an upside-down sine of the triangle: 1 gives
        // -1, 0.5 gives -0.71.
        const float sine = fast_sin_2pi(0.25f * aux[i] + 0.5f);
        out[i] = folded(curves.folder, place);
        // Fades from the sine to the second fold, negated as the sine already is. At timbre 0.5
        // the share of the fold heads for 0.94, so little of the sine is left.
        aux[i] = sine - overtones_now.next() * (folded(curves.second_folder, place) + sine);
    }
}
}
