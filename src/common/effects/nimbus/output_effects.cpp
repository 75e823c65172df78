/*
 * Filters, smears, shifts the pitch of and adds a room to stereo blocks, in place. The diffuser,
 * the pitch shifter and the reverb compute a wet signal in buffers of their own and fade it with
 * the dry one by a smoothed amount. They run their lines at an amount of zero too, so the lines
 * hold recent sound when the amount rises. Their restart() gives the lines their size and has to
 * come before the first block.
 */
#include "common/effects/nimbus/output_effects.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/macro/maths.h"

#include <algorithm>
#include <cmath>

void StereoFilter::set(float frequency, float damping)
{
    for (Svf& filter : side) filter.set_damping(tan_fast(frequency), damping);
}

void StereoFilter::high_pass(float* left, float* right)
{
    // Works on copies of the state, which must be written back at the end, or the next block would
    // go on from an old state. Each call moves the state on by one block, so a filter is meant for
    // one pass per block.
    Svf l = side[0], r = side[1];
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        left[i] = l.process(left[i]).high;
        right[i] = r.process(right[i]).high;
    }
    side[0] = l;
    side[1] = r;
}

void StereoFilter::low_pass(float* left, float* right)
{
    Svf l = side[0], r = side[1];
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        left[i] = l.process(left[i]).low;
        right[i] = r.process(right[i]).low;
    }
    side[0] = l;
    side[1] = r;
}

void AllpassDelay::process(float* block, float gain)
{
    // The whole delayed block is read before the new one is written, hence a delay of at least one
    // block.
    const float* delayed = line.before(delay);
    alignas(16) float input[BLOCK_SIZE];
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        // The line stores the input plus its own feedback. With gain 0.625, an impulse of 1 comes
        // out as -0.625 at once and as 1 - 0.625 * 0.625 = 0.61 after the delay. All frequencies
        // keep their level while the gain stays between -1 and 1.
        const f4 d = f4::load_unaligned(delayed + i), x = f4::load(block + i) + gain * d;
        x.store(input + i);
        (d - gain * x).store(block + i);
    }
    line.write_block(input);
}

void AllpassDiffuser::restart()
{
    for (AllpassDelay& line : left_line) line.restart();
    for (AllpassDelay& line : right_line) line.restart();
    mix.restart();
}

void AllpassDiffuser::process(float* left, float* right, float amount)
{
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    // The lines work in place, so they get copies: the fade below still needs the dry signal.
    copy_block(left, wet_left, BLOCK_QUADS);
    copy_block(right, wet_right, BLOCK_QUADS);
    for (AllpassDelay& line : left_line) line.process(wet_left, 0.625f);
    for (AllpassDelay& line : right_line) line.process(wet_right, 0.625f);
    mix.set_target_smoothed(amount);
    mix.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
}

void DelayPitchShifter::restart()
{
    // A block more than the longest delay, because the new block is written before anything is
    // read.
    for (BlockRing& line : lines) line.resize(longest + BLOCK_SIZE);
    phase = length = 0.f;
    mix.restart();
}

void DelayPitchShifter::process(float* left, float* right, float ratio, float size, float amount)
{
    // From 128 to 2047 frames. The cube gives short lengths more of the control's range.
    const float wanted = 128.f + 1919.f * size * size * size;
    if (length == 0.f) length = wanted;
    // Goes a twentieth of the remaining way in each block, spread evenly over its frames.
    const float stretch = 0.05f / float(BLOCK_SIZE) * (wanted - length);
    // The delay has to change by 1 - ratio per frame. At ratio 2 it shrinks by one frame each
    // time, so reading moves at twice the speed.
    const float step = (1.f - ratio) / length;

    const float* const inputs[] = {left, right};
    alignas(16) float outputs[2][BLOCK_SIZE];
    for (int side = 0; side < 2; ++side) lines[side].write_block(inputs[side]);
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        length += stretch;
        phase += step;
        phase += phase < 0.f ? 1.f : phase >= 1.f ? -1.f : 0.f;
        const float first = std::max(length * phase - early, 0.f);
        const float second = std::max(length * (phase < 0.5f ? phase + 0.5f : phase - 0.5f) - early, 0.f);
        // The first reader is silent at phase 0 and 1, where it jumps, and alone at 0.5, where the
        // second one jumps. So neither jump is heard.
        const float fade = 1.f - std::fabs(2.f * phase - 1.f);
        const int first_whole = int(first), second_whole = int(second);
        const float first_rest = first - float(first_whole), second_rest = second - float(second_whole);
        for (int side = 0; side < 2; ++side) {
            // The block is already in the line, so BLOCK_SIZE - i leads back to the current frame.
            // a[0] is one frame older than a[1], and the fraction leans towards the older one.
            const float* a = lines[side].before(BLOCK_SIZE - i + first_whole + 1);
            const float* b = lines[side].before(BLOCK_SIZE - i + second_whole + 1);
            const float x = a[1] + first_rest * (a[0] - a[1]), y = b[1] + second_rest * (b[0] - b[1]);
            outputs[side][i] = y + fade * (x - y);
        }
    }
    mix.set_target_smoothed(amount);
    mix.fade_2_blocks_to(left, outputs[0], right, outputs[1], left, right, BLOCK_QUADS);
}

// Of the two loops, in frames. The right one moves by up to 100 more.
static constexpr int left_delay = 3410;
static constexpr float right_delay = 4680.f;

void AmbienceReverb::MovingAllpass::process(float* block, float gain, float delay)
{
    const int whole = int(delay);
    const float rest = delay - float(whole);
    // New samples go into the line four at a time, and later steps of the same block can read
    // them. That allows a delay shorter than a block, but it must be at least 4 frames, or a load
    // would reach samples not yet written. At the upper end, `later` needs one frame more than the
    // delay.
    const float* delayed = line + longest - whole;
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 late = f4::load_unaligned(delayed + i), later = f4::load_unaligned(delayed + i - 1);
        const f4 d = late + rest * (later - late), x = f4::load(block + i) + gain * d;
        x.store(line + longest + i);
        (d - gain * x).store(block + i);
    }
    // The last `longest` samples become the past of the next block.
    std::copy(line + BLOCK_SIZE, line + BLOCK_SIZE + longest, line);
}

void AmbienceReverb::restart()
{
    first = {};
    for (auto* lines : {left_diffusers, right_diffusers})
        for (int i = 0; i < 2; ++i) lines[i].restart();
    for (AllpassDelay& line : diffusers) line.restart();
    left_line.resize(left_delay);
    // The delay goes up to 4780, and interpolating takes one frame more. No block is added, as the
    // loop reads before it writes.
    right_line.resize(int(right_delay) + 101);
    damped_left = damped_right = 0.f;
    mix.restart();
}

void AmbienceReverb::run_loop(float* input, float decay, float damping, float* left, float* right)
{
    const float delay = right_delay + 50.f + 50.f * fast_cos_2pi(line_phase);
    const int whole = int(delay);
    const float rest = delay - float(whole);
    // Both delays are far longer than a block, so all that is needed is in the lines before the
    // new block is written.
    const float *from_right = right_line.before(whole + 1), *from_left = left_line.before(left_delay);
    float l = damped_left, r = damped_right;
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        // from_right[i] is one frame older than from_right[i + 1]; the fraction of the delay
        // blends them, so the moving delay changes without steps of whole frames.
        const float x = from_right[i + 1] + rest * (from_right[i] - from_right[i + 1]);
        // Each side takes in what the other line gives back, so sound passes through both loops in
        // turn. The one-pole low pass takes some treble at each pass; damping 1 would take none.
        left[i] = l += damping * (input[i] + decay * x - l);
        right[i] = r += damping * (input[i] + decay * from_left[i] - r);
    }
    damped_left = l;
    damped_right = r;
}

void AmbienceReverb::process(float* left, float* right, float amount, float brightness)
{
    constexpr float diffusion = 0.7f;
    constexpr float cycles_per_frame[] = {0.5f / 32000.f, 0.3f / 32000.f};
    first_phase += cycles_per_frame[0] * BLOCK_SIZE;
    line_phase += cycles_per_frame[1] * BLOCK_SIZE;
    first_phase -= std::floor(first_phase);
    line_phase -= std::floor(line_phase);

    alignas(16) float input[BLOCK_SIZE], wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    add_block(left, right, input, BLOCK_QUADS);
    mul_block_scalar(input, 0.2f, input, BLOCK_QUADS);
    first.process(input, diffusion, 52.f + 30.f * fast_cos_2pi(first_phase));
    for (AllpassDelay& line : diffusers) line.process(input, diffusion);

    // Decay runs from 0.35 to 0.98. It has to stay below 1 for the loops to die away.
    run_loop(input, 0.35f + 0.63f * amount, brightness, wet_left, wet_right);
    left_diffusers[0].process(wet_left, -diffusion);
    left_diffusers[1].process(wet_left, diffusion);
    right_diffusers[0].process(wet_right, diffusion);
    right_diffusers[1].process(wet_right, -diffusion);
    // Written after the diffusers, so that the sound gets denser with each round.
    left_line.write_block(wet_left);
    right_line.write_block(wet_right);

    // Louder only for the output. Before the lines were written, this factor would count in the
    // loop as well, and 2 * 0.98 would make it grow without end.
    mul_block_scalar(wet_left, 2.f, wet_left, BLOCK_QUADS);
    mul_block_scalar(wet_right, 2.f, wet_right, BLOCK_QUADS);
    mix.set_target_smoothed(0.54f * amount);
    mix.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
}
