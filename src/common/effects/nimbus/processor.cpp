/*
 * Turns a block of stereo sound in place into a playback of what came in earlier. The parameters
 * are settled first, since a change may empty the memory that the block is about to enter. Then
 * the input is mixed with the last block's output and goes to the player of the mode, at full or
 * half rate. Diffusion, transposition and filters follow, and the feedback is tapped before the
 * reverb, which so stays out of the loop.
 */
#include "common/effects/nimbus/processor.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/macro/frames.h"
#include "common/effects/shared/fades.h"

#include <algorithm>
#include <utility>

void NimbusProcessor::restart()
{
    end_tails(); // the first time, it takes their memory: no block has the time for that
    // A frozen recording has to survive, so settle isn't asked for a restart and put_out bridges
    // the step. Otherwise settle empties the recording at the next block.
    if (now.is_frozen) {
        output_change.reset();
        has_jumped = true;
    }
    else
        needs_restart = true;
}

// Of all that follows the player.
void NimbusProcessor::end_tails()
{
    texture_low_pass.restart();
    texture_high_pass.restart();
    feedback_filter.restart();
    pitch_shifter.restart();
    half_rate.restart();
    diffuser.restart();
    reverb.restart();
    feedback.restart();
    player_change.reset();
    clear_block(last_left, BLOCK_QUADS);
    clear_block(last_right, BLOCK_QUADS);
}

// Modes that play the recording share it. Everything else starts anew when they or its format change. Returns
// whether the recording does, while sound plays.
bool NimbusProcessor::settle(const NimbusParameters& next)
{
    const bool is_other_mode = next.mode != now.mode;
    // The recording is laid out by channels and fidelity, and the spectral engine has memory of
    // its own, so crossing either border empties what is there. From grain cloud to stretch the
    // recording stays.
    const bool needs_new_memory =
        needs_restart || next.is_mono != now.is_mono || next.is_low_fidelity != now.is_low_fidelity ||
        (next.mode == NimbusParameters::spectral) != (now.mode == NimbusParameters::spectral);
    now = next;
    if (is_other_mode || needs_new_memory) {
        // After a restart nothing sounds any more that could break off, so that doesn't count as a
        // jump.
        has_jumped = !needs_restart;
        texture_low_pass.restart();
        texture_high_pass.restart();
        feedback_filter.restart();
        pitch_shifter.restart();
        stretch.restart();
    }
    if (!needs_new_memory) return false;

    needs_restart = false;
    now.is_frozen = false; // for one block
    if (now.mode == NimbusParameters::spectral)
        spectral.restart(now.is_mono);
    else {
        recording.restart(now.is_mono, now.is_low_fidelity);
        grain_cloud.restart(now);
        loop_delay.restart();
    }
    end_tails();
    frozen = 0.f;
    return has_jumped;
}

void NimbusProcessor::process(const NimbusParameters& parameters, float* left, float* right)
{
    const bool starts_anew = settle(parameters);
    take_in(left, right);
    if (starts_anew) fade_in(left, right);
    add_feedback(left, right);
    if (now.is_low_fidelity)
        play_at_half_rate(left, right);
    else
        play(left, right, BLOCK_SIZE);
    // Before a loop is transposed, the diffuser would repeat the step where no fade hides it any more.
    if (has_jumped && now.mode == NimbusParameters::looping_delay) player_change.expect_another();
    player_change.process(left, right, BLOCK_SIZE);

    const bool is_cloud = now.mode == NimbusParameters::grain_cloud;
    // In the grain cloud diffusion sets in above a texture of 0.75: 0.875 gives 4 * 0.875 - 3 =
    // 0.5.
    if (now.mode != NimbusParameters::spectral)
        diffuser.process(left, right, is_cloud ? std::max(4.f * now.texture - 3.f, 0.f) : now.density);
    if (now.mode == NimbusParameters::looping_delay) { // a loop is transposed already
        if (has_jumped) fade_in(left, right);
        pitch_shifter.process(left, right, semitones_to_ratio(now.pitch), now.size,
                              now.is_frozen ? 0.f : 1.f);
    }
    if (now.mode == NimbusParameters::stretch || now.mode == NimbusParameters::looping_delay)
        filter(left, right);

    // Taken before the reverb and the output gain, so neither goes round with the feedback.
    copy_block(left, last_left, BLOCK_QUADS);
    copy_block(right, last_right, BLOCK_QUADS);
    const float held_feedback = (2.f - now.feedback) * now.feedback * frozen;
    reverb.process(left, right, std::min(held_feedback + 0.95f * now.reverb, 1.f),
                   0.6f + 0.37f * now.feedback);
    put_out(left, right);
}

// Sixteen bits
static f4 truncate(f4 x)
{
    return to_float(to_int_truncated(clamp(x, -1.f, 1.f) * 32767.f)) * (1.f / 32767.f);
}

void NimbusProcessor::take_in(float* left, float* right)
{
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 l = truncate(f4::load(left + i)), r = truncate(f4::load(right + i)), middle = 0.5f * (l + r);
        (now.is_mono ? middle : l).store(left + i);
        (now.is_mono ? middle : r).store(right + i);
    }
}

// Never louder than the limiter allows. A frozen sound needs no feedback.
void NimbusProcessor::add_feedback(float* left, float* right)
{
    // Goes 1/2000 of the remaining way with each block, about 63 percent of it in 2000 blocks. It
    // stands before the early return, so it follows the switch without feedback too.
    frozen += 0.0005f * (float(now.is_frozen) - frozen);
    feedback.set_target_smoothed((1.f - frozen) * now.feedback);
    // Both ends of the ramp count: with a target of zero the block still has to fade from the
    // current amount.
    if (std::max(feedback.target, feedback.current) < 1e-6f) return;

    const float cutoff = 20.f + 100.f * now.feedback * now.feedback; // an octave higher in low fidelity
    feedback_filter.set(cutoff / float(now.is_low_fidelity ? rate / 2. : rate), 1.f);
    feedback_filter.high_pass(last_left, last_right);
    alignas(16) float amount[BLOCK_SIZE];
    feedback.store_block(amount, BLOCK_QUADS);
    for (const auto& [input, last] : {std::pair{left, last_left}, std::pair{right, last_right}})
        for (int i = 0; i < BLOCK_SIZE; i += 4) {
            // The amount works twice, on the old sound and on the blend: with a = 0.5 half of x
            // stays as it is, and the limiter gets x + 0.7 * last.
            const f4 x = f4::load(input + i), a = f4::load(amount + i);
            (x + a * (soft_limit(x + 1.4f * a * f4::load(last + i)) - x)).store(input + i);
        }
}

void NimbusProcessor::play_at_half_rate(float* left, float* right)
{
    constexpr int half = HalfRateConverter::half_block;
    alignas(16) float half_left[half], half_right[half];
    half_rate.down(left, right, half_left, half_right);
    // The recording then gets half as many frames for the same time. Its blocks must keep one
    // size, which is why settle restarts it when the fidelity changes.
    play(half_left, half_right, half);
    half_rate.up(half_left, half_right, left, right);
}

void NimbusProcessor::play(float* left, float* right, int count)
{
    if (now.mode == NimbusParameters::spectral) {
        spectral.process(now, left, right, count);
        return;
    }
    recording.write(left, right, count, now.is_frozen);
    alignas(16) float frames[2 * BLOCK_SIZE + 4];
    if (now.mode == NimbusParameters::grain_cloud)
        grain_cloud.play(recording, now, frames, count);
    else if (now.mode == NimbusParameters::stretch)
        stretch.play(recording, now, frames, count);
    else
        loop_delay.play(recording, now, frames, count);
    deinterleave(frames, left, right, count);
}

// Texture below the middle takes the highs away, above it the lows.
void NimbusProcessor::filter(float* left, float* right)
{
    const float x = now.texture;
    // A share of the sample rate: texture 0 gives 0.5 / 512, about 31 Hz at 32000, and from the
    // middle on the cap of 0.499 holds.
    const float low_pass = std::min(0.5f * semitones_to_ratio(216.f * std::min(x - 0.5f, 0.f)), 0.499f);
    // Both branches meet at -108 semitones in the middle, about 16 Hz; texture 1 reaches a quarter
    // of the rate, 8000 Hz.
    const float high_pass = 0.25f * semitones_to_ratio(x < 0.5f ? -108.f : 216.f * (x - 1.f));
    texture_low_pass.set(low_pass, 1.f / ((1.f - now.feedback) * 3.f * (0.5f - low_pass) + 1.f));
    texture_low_pass.low_pass(left, right);
    texture_high_pass.set(high_pass, 1.f);
    texture_high_pass.high_pass(left, right);
}

void NimbusProcessor::put_out(float* left, float* right)
{
    for (float* side : {left, right})
        for (int i = 0; i < BLOCK_SIZE; i += 4)
            truncate(soft_limit(0.424264f * f4::load(side + i))).store(side + i);

    // Cleared no sooner than here, because process still asks for it twice in the same block.
    if (std::exchange(has_jumped, false)) output_change.expect_another();
    output_change.process(left, right, BLOCK_SIZE);
}
