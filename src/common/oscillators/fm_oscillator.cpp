/*
 * Renders a sine whose phase is the sum of a 32-bit counter for the note, the offsets of the
 * type's modulators, another oscillator's signal and the sine's own last output. render_sound
 * gathers the first three in one block of cycles, four samples at a time; feedback then has to go
 * sample by sample, through run_with_feedback. The counters wrap where the integer does, so the
 * end of a cycle needs no test. The left output alone is written.
 */
#include "common/oscillators/fm_oscillator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/phase.h"

#include <algorithm>
#include <numbers>

namespace
{
constexpr int p_feedback = 6; // of both types
constexpr float cycles_per_radian = float(0.5 / std::numbers::pi);

using Block = float[BLOCK_SIZE_OVERSAMPLED];

// A negative amount feeds back the squared output.
enum Feedback
{
    plain,
    squared,
    changing // from one to the other
};

// Every sample waits for the one before it.
template <Feedback feedback>
float run_with_feedback(const Block& cycles, const Block& amount, float fed_back, Block& out)
{
    f4 offset = fed_back;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        const f4 x = fast_sin_2pi(f4::load_single(cycles[i]) + offset);
        const f4 signed_amount = f4::load_single(amount[i]), turned_down = x * abs(signed_amount);
        if constexpr (feedback == plain) offset = turned_down;
        if constexpr (feedback == squared) offset = x * turned_down;
        // An x of 0.5 gives an offset of 0.05 at an amount of 0.1, and of 0.025 at -0.1, where x
        // comes in twice.
        if constexpr (feedback == changing) offset = turned_down * select(signed_amount < 0.f, x, 1.f);
        out[i] = x.first();
    }
    return offset.first();
}
}

// ---- Note start

void FmOscillator::start_carrier(double at, const NoteStart& start)
{
    phase = to_phase(at);
    fed_back = 0.f;
    drift_noise.start(start.adrift);
}

// ---- Rendering

void FmOscillator::Modulator::start(double at)
{
    phase = to_phase(at);
}

void FmOscillator::Modulator::add_to(Block& offset, double cycles_per_sample, double depth)
{
    const std::uint32_t step = to_phase(std::min(cycles_per_sample, 0.5));
    depth_lag.new_value(depth);
    // The phase moves on below even in silence, so that the modulator comes back where it would
    // have been.
    if (!depth_lag.is_silent()) {
        alignas(16) Block depths;
        depth_lag.process_block(depths);
        // The first sample lies one step past the stored phase, and the advance at the end keeps
        // that true from block to block.
        i4 phases = four_phases(phase + step, step);
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            (f4::load(offset + i) + fast_sin_2pi(to_cycles(phases)) * f4::load(depths + i)).store(offset + i);
            phases = phases + i4(4 * step);
        }
    }
    phase += BLOCK_SIZE_OVERSAMPLED * step;
}

void FmOscillator::add_fm_source(Block& offset, float fm_depth)
{
    // Modulation that nobody can hear any more must not leave the numbers either.
    constexpr float limit = 5e5f;
    alignas(16) Block depth;
    fm_depth_lag.new_value(std::min(16.f * fm_depth * fm_depth * fm_depth, limit));
    fm_depth_lag.process_block(depth);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 change = f4::load_unaligned(fm_source + i) * f4::load(depth + i);
        (f4::load(offset + i) + clamp(change, -limit, limit)).store(offset + i);
    }
}

void FmOscillator::render_sound(float pitch, float drift, bool, bool fm, float fm_depth)
{
    const double carrier_step = cycles_per_sample(pitch + drift * drift_noise.step());
    alignas(16) Block cycles = {}, amount;
    // Has to come before the other oscillator's signal: a type may overwrite the block with an
    // offset of its own, which would wipe out what was added earlier.
    modulate(cycles, carrier_step);
    if (fm) add_fm_source(cycles, fm_depth);

    const std::uint32_t step = to_phase(std::min(carrier_step, 0.5));
    i4 phases = four_phases(phase, step);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        (f4::load(cycles + i) + to_cycles(phases)).store(cycles + i);
        phases = phases + i4(4 * step);
    }
    phase += BLOCK_SIZE_OVERSAMPLED * step;

    const float feedback = osc_storage->p[p_feedback].apply_extended_range(value(p_feedback));
    // A feedback of 1 at full output moves the phase by one radian, about 0.159 cycles.
    feedback_lag.new_value(feedback * cycles_per_radian);
    if (feedback_lag.is_silent()) {
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4)
            fast_sin_2pi(f4::load(cycles + i)).store(output_left + i);
    }
    else {
        // Taken before process_block moves the lag on. Opposite signs mean that the amount crosses
        // zero within the block, so each sample has to choose its own law.
        const bool was_negative = feedback_lag.value < 0., is_negative = feedback_lag.target < 0.;
        const auto run = was_negative != is_negative ? run_with_feedback<changing>
                         : is_negative               ? run_with_feedback<squared>
                                                     : run_with_feedback<plain>;
        feedback_lag.process_block(amount);
        fed_back = run(cycles, amount, fed_back, output_left);
    }
}
