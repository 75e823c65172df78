/*
 * Plays a wave found by gliding through a grid of integrated waves, and gets the sound back from
 * the slope of that integral between one sample and the next. The controls pass three stages:
 * place follows them once for each call, target moves in a straight line across the block, and
 * place_now trails target sample by sample. Phase, last_sum and slope carry over, so that blocks
 * join.
 */
#include "common/oscillators/engines/wavetable_engine.h"

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/wave_grid.h"

namespace quenna
{
namespace
{
// Banks come in the order 0, 1, 2, 3, 3, 2, 1, 0. The fourth has waves from all others, shuffled.
const float* wave_at(int column, int row, int bank)
{
    const int place = column + WaveGrid::side * row, folded = bank < 4 ? bank : 7 - bank;
    return wave_grid.sums[folded == 3 ? place * 101 % WaveGrid::count : place + WaveGrid::per_bank * folded];
}

f4 truncated(f4 x)
{
    return to_float(to_int_truncated(x));
}
}

void WavetableEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    constexpr float last = 6.9999f; // there is always a next one
    const f4 wanted = last * f4(p.timbre, p.morph, p.harmonics, 0.f);
    place = has_started ? place + f4(0.2f, 0.2f, 0.05f, 0.f) * (wanted - place) : wanted;
    const float in_steps = std::clamp(lane(place, 2) - 3.f, 0.f, 1.f);
    const float pitch = note_to_frequency(p.note);
    // Faster for higher notes and, within the limits, four times slower once the steps are fully
    // in: a pitch of 0.01 gives 0.08 without steps and 0.02 with them.
    const float smoothing = std::clamp(2.f * pitch * (4.f - 3.f * in_steps), 0.01f, 0.1f);

    const f4 whole = truncated(place), rest = place - whole;
    // Holds one wave for most of the way and crosses to the next between 0.469 and 0.531: a rest
    // of 0.4 gives 0, 0.52 gives 0.82.
    const f4 stepped = clamp(16.f * (rest - 0.5f), -0.5f, 0.5f) + 0.5f;
    // A finished step from 6 would arrive at 7, whose neighbour 8 lies outside the grid, hence the
    // limit.
    const f4 next_target = min(whole + rest + in_steps * (stepped - rest), last);
    const bool starts = !has_started;
    if (starts) target = place_now = next_target;
    has_started = true;
    const f4 target_step = (next_target - target) * (1.f / float(size));

    const auto sum_here = [&] {
        alignas(16) std::int32_t at[4];
        alignas(16) float toward[4];
        const i4 place_whole = to_int_truncated(place_now);
        place_whole.store_unaligned(at);
        (place_now - to_float(place_whole)).store(toward);

        // Phase stays below 1, so the four samples read from here can reach length + 2: each wave
        // has to go on for three samples past its cycle.
        const float position = float(WaveGrid::length) * phase;
        const int sample = int(position);
        const auto row_at = [&](int row, int bank) {
            const f4 left = f4::load_unaligned(wave_at(at[0], row, bank) + sample);
            return left + toward[0] * (f4::load_unaligned(wave_at(at[0] + 1, row, bank) + sample) - left);
        };
        const auto bank_at = [&](int bank) {
            const f4 upper = row_at(at[1], bank);
            return upper + toward[1] * (row_at(at[1] + 1, bank) - upper);
        };
        const f4 near = bank_at(at[2]);
        alignas(16) float x[4];
        (near + toward[2] * (bank_at(at[2] + 1) - near)).store(x);
        return hermite4(x[0], x[1], x[2], x[3], position - float(sample));
    };
    if (starts) last_sum = sum_here(); // else the first slope would be a click

    ParameterRamp phase_step(frequency, pitch, size);
    for (int i = 0; i < size; ++i) {
        target += target_step;
        const f4 before = place_now;
        place_now += smoothing * (target - place_now);
        if (any(abs(place_now - before) > 0.f)) last_sum = sum_here(); // the way to another wave is no slope

        const float step = phase_step.next();
        phase += step;
        if (phase >= 1.f) phase -= 1.f;
        const float sum = sum_here();
        // The difference of the sums over the step is the mean of the wave in between. Below 1/256
        // cycle a sample it is smoothed, since dividing by a small step magnifies rounding.
        slope += std::min(256.f * step, 1.f) * ((sum - last_sum) / step - slope);
        last_sum = sum;
        out[i] = slope * (0.95f - step);
        aux[i] = float(int(32.f * out[i])) * (1.f / 32.f);
    }
    target = next_target;
}
}
