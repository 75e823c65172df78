/*
 * Sums partials that share one phase into two sounds. For each block render() shapes a hill from
 * the controls, climb() pulls two stored sets of shares towards it, and LevelRamp turns shares
 * into levels that move by one step each sample. The inner loop makes the cosines of four partials
 * at a time and weighs them once for each sound. Shares, levels, phase and frequency stay between
 * calls, so a block starts where the last one ended.
 */
#include "common/oscillators/engines/additive_engine.h"

#include "common/oscillators/engines/building_blocks.h"

namespace quenna
{
namespace
{
struct Hill
{
    float top, slope, ripples; // top: 0 to 1
};

// Each share moves a little towards the hill, then all are brought to a sum of 1.
void climb(const Hill& hill, float* shares, int count)
{
    // A wide hill may have its top outside the row: at slope 0.01 without ripples the margin is
    // 99, and for 24 partials top runs from -49.5 to 72.5.
    const float margin = (1.f / hill.slope - 1.f) / (1.f + hill.ripples);
    const float top = hill.top * (float(count - 1) + margin) - 0.5f * margin;
    f4 total = f4::zero();
    for (int i = 0; i < count; i += 4) {
        const f4 away = abs(float(i) - top + f4(0.f, 1.f, 2.f, 3.f)) * hill.slope;
        const f4 height = 2.f * max(1.f - away, 0.f);
        const f4 rippled = height * height * (1.f + fast_cos_2pi(away * hill.ripples)),
                 squared = rippled * rippled;
        // At the very top height is 2, rippled 8 and the target 4096, so one call adds about 4.1
        // before the scaling.
        const f4 share = f4::load(shares + i), moved = share + 0.001f * (squared * squared - share);
        moved.store(shares + i);
        total += moved;
    }
    // The 0.001 keeps this finite while all shares are still 0.
    const f4 scale = 1.f / (0.001f + sum(total));
    for (int i = 0; i < count; i += 4) (f4::load(shares + i) * scale).store(shares + i);
}

// Levels of four partials on their way to the next call's.
struct LevelRamp
{
    f4 now, step;

    // Partials fade towards half the sample rate.
    void start(const float* levels, const float* shares, f4 frequencies, float per_sample)
    {
        now = f4::load(levels);
        step = (f4::load(shares) * (1.f - 2.f * min(frequencies, 0.5f)) - now) * per_sample;
    }
};
}

void AdditiveEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float steepness = (1.f - 0.6f * p.harmonics) * p.morph;
    // The slope must not reach 0, since climb() divides by it. With morph at 1 and harmonics at 0
    // it is 2: half a partial to each side.
    const Hill hill = {p.timbre, 0.01f + 1.99f * steepness * steepness * steepness,
                       16.f * p.harmonics * p.harmonics};
    climb(hill, partial_shares, partials);
    climb(hill, pipe_shares, pipes);
    const float* s = pipe_shares; // of partials 1, 2, 3, 4, 6, 8, 10 and 12
    alignas(16) const float organ[highest_pipe] = {s[0], s[1], s[2], s[3], 0.f, s[4],
                                                   0.f,  s[5], 0.f,  s[6], 0.f, s[7]};

    constexpr int quads = partials / 4, pipe_quads = highest_pipe / 4;
    const float target = std::min(note_to_frequency(p.note), 0.5f), per_sample = 1.f / float(size);
    const f4 first_four(1.f, 2.f, 3.f, 4.f);
    LevelRamp levels[quads], organ_levels[pipe_quads];
    for (int q = 0; q < quads; ++q)
        levels[q].start(partial_levels + 4 * q, partial_shares + 4 * q, (float(4 * q) + first_four) * target,
                        per_sample);
    for (int q = 0; q < pipe_quads; ++q)
        organ_levels[q].start(pipe_levels + 4 * q, organ + 4 * q, (float(4 * q) + first_four) * target,
                              per_sample);

    const f4 last_lane = f4(0.f, 0.f, 0.f, 1.f) > 0.f;
    ParameterRamp phase_step(frequency, target, size);
    for (int i = 0; i < size; ++i) {
        phase += phase_step.next();
        if (phase >= 1.f) phase -= 1.f;

        // Cosines of four neighbouring multiples of an angle follow from those of the eight before.
        f4 now = fast_cos_2pi((phase - 0.25f) * first_four);
        // A cosine is the same for -3a and 3a, so the first four in reverse order serve as those
        // before them, and only the 1 of angle 0 is put in.
        f4 before = select(last_lane, 1.f, pick<2, 1, 0, 0>(now, now)); // of -3, -2, -1 and 0 times the angle
        // cos((n + 4)a) = 2 cos(4a) cos(na) - cos((n - 4)a), and the last lane holds cos(4a).
        const f4 turn = 2.f * last_lane_everywhere(now);
        f4 sound = f4::zero(), organ_sound = f4::zero();
        for (int q = 0; q < quads; ++q) {
            sound += (levels[q].now += levels[q].step) * now;
            if (q < pipe_quads) organ_sound += (organ_levels[q].now += organ_levels[q].step) * now;
            const f4 next = turn * now - before;
            before = now;
            now = next;
        }
        out[i] = sum(sound);
        aux[i] = sum(organ_sound);
    }
    for (int q = 0; q < quads; ++q) levels[q].now.store(partial_levels + 4 * q);
    for (int q = 0; q < pipe_quads; ++q) organ_levels[q].now.store(pipe_levels + 4 * q);
}
}
