#include "common/effects/tape/hysteresis.h"

#include <cmath>

namespace tarndsp
{
static constexpr float pinning = 0.47875f; // how much field it takes to move the magnetisation
static constexpr float coupling = 0.0016f; // how much the magnetisation adds to the field
static constexpr float runaway = 20.f;

// The curve (coth q - 1 / q) and its slope, for q from 0 to 1e5.
static inline void langevin(f4 q, f4& curve, f4& slope)
{
    const f4 top =
        0.3333330758f +
        q * (0.1467750382f +
             q * (0.05561552978f + q * (0.0145891588f + q * (0.002522758009f + q * 0.00055549747f))));
    const f4 bottom =
        1.f +
        q * (0.4402900799f +
             q * (0.2337656091f +
                  q * (0.0724410973f + q * (0.01769169337f + q * (0.003077998412f + q * 0.000555497902f)))));
    const f4 share = top / bottom; // of q, to 8e-7
    curve = q * share;
    slope = 1.f - curve * curve - 2.f * share;
}

// The trapezoid rule over one sample, M - M' = change F(M) + change' F(M'), solved for the magnetisation M.
// F is the pull towards the curve, held back by the pinning, plus the reversible part. All but M is known
// beforehand; the little that M adds to the field is taken to first order.
inline TapeHysteresisModel::Pull TapeHysteresisModel::prepare(f4 field, Field& before, const TapeCurve& tape)
{
    // change = 1.75 / 1.9 (field - field') - 0.75 change', for four samples in a row
    f4 change = 0.921052632f * (field - (shift_lanes<1>(field) | f4::load_single(before.last.first())));
    change += -0.75f * shift_lanes<1>(change);
    change += 0.5625f * shift_lanes<2>(change);
    change += f4(-0.75f, 0.5625f, -0.421875f, 0.31640625f) * before.last_change;
    before.last = last_lane_everywhere(field);
    before.last_change = last_lane_everywhere(change);

    f4 curve, slope;
    langevin(min(abs(field) * tape.steepness, 1e5f), curve, slope);
    slope = slope * tape.saturation * tape.steepness;
    const f4 sign = f4(-0.f), direction = change & sign;
    const f4 feedback = coupling * slope;
    const f4 reversible = change * tape.reversible * slope * (1.f + tape.reversible * feedback);
    const f4 target = ((tape.saturation * curve) | (field & sign)) - (1.f - feedback) * reversible;

    const f4 push = abs(change) * (1.f + (tape.reversible - 1.f) * feedback);
    const f4 resistance = 1.f / (pinning + push);
    const f4 pull = push * resistance * (1.f + feedback);
    const f4 bend = pull * resistance * resistance * (pinning * coupling / (1.f - tape.reversible));

    return {.curve = target ^ direction,
            .slope = (1.f - feedback) ^ direction,
            .pull = pull ^ direction,
            .bend = bend ^ direction,
            .reversible = reversible};
}

// The field only pushes towards the curve, never away from it.
void TapeHysteresisModel::process(float* left, float* right, const TapeCurve& tape)
{
    const Pull l = prepare(f4::load(left), fields[0], tape), r = prepare(f4::load(right), fields[1], tape);
    f4 curve[4], slope[4], pull[4], bend[4], reversible[4], result[4];
    const auto pair = [](f4 from_left, f4 from_right, f4(&samples)[4]) {
        samples[0] = samples[2] = from_left;
        samples[1] = samples[3] = from_right;
        transpose(samples[0], samples[1], samples[2], samples[3]);
    };
    pair(l.curve, r.curve, curve);
    pair(l.slope, r.slope, slope);
    pair(l.pull, r.pull, pull);
    pair(l.bend, r.bend, bend);
    pair(l.reversible, r.reversible, reversible);

    for (int i = 0; i < 4; ++i) {
        const f4 start = magnetisation + increment;
        const f4 distance = max(curve[i] - slope[i] * start, 0.f);
        increment = reversible[i] + distance * (pull[i] + distance * bend[i]);
        magnetisation = start + increment;
        result[i] = magnetisation & (abs(magnetisation) < runaway);
    }
    const f4 sane = abs(magnetisation) < runaway;
    magnetisation = magnetisation & sane;
    increment = increment & sane;
    transpose(result[0], result[1], result[2], result[3]);
    (tape.level * result[0]).store(left);
    (tape.level * result[1]).store(right);
}

void TapeHysteresisProcessor::prepare(double samplerate)
{
    oversampler.reset();
    for (BlockLinearInterpolator* parameter : {&drive, &saturation, &bias}) parameter->restart();
    model.reset();
    dc_blocker.reset();
    dc_blocker.coeff_highpass(35. / samplerate, 0.707);
}

void TapeHysteresisProcessor::set_params(float new_drive, float new_saturation, float new_bias)
{
    drive.set_target_smoothed(new_drive);
    saturation.set_target_smoothed(new_saturation);
    bias.set_target_smoothed(new_bias);
}

static TapeCurve curve_of(float drive, float saturation, float bias)
{
    const float largest = 2.f - 1.5f * saturation;
    return {.saturation = largest,
            .steepness = (0.01f + 6.f * drive) / largest,
            .reversible = std::sqrt(bias) - 0.01f,
            .level = 2.81838293f * (1.6f - 0.6f * bias) / largest}; // and 9 dB
}

void TapeHysteresisProcessor::process(float* left, float* right)
{
    oversampler.up(left, right);
    alignas(16) float drives[BLOCK_SIZE], saturations[BLOCK_SIZE], biases[BLOCK_SIZE];
    drive.store_block(drives, BLOCK_QUADS);
    saturation.store_block(saturations, BLOCK_QUADS);
    bias.store_block(biases, BLOCK_QUADS);
    const bool glides = drive.is_moving() || saturation.is_moving() || bias.is_moving();
    TapeCurve tape;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        if (i == 0 || glides) tape = curve_of(drives[i], saturations[i], biases[i]);
        const int from = i * oversampler.factor;
        model.process(oversampler.left + from, oversampler.right + from, tape);
    }
    oversampler.down(left, right);
    dc_blocker.process_block(left, right);
}
}
