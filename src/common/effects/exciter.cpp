/*
 * Makes harmonics from the treble of a stereo sound and adds them to the untouched input. A driven
 * copy goes up to a higher sample rate, through a highpass and a saturator whose output is scaled
 * by a level detector, and back down. The saturator and the detector work at the higher rate, and
 * a limit on the sum holds what is added.
 */
#include "common/effects/exciter.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

namespace tarndsp
{
// clang-format off
constinit const EffectDescription ExciterEffect::description = {
    .name = "Exciter",
    .parameters = {
        {drive, "Drive", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {tone, "Tone", ct_percent, {.row = 1, .value = 0.5f, .is_default = true}},
        {attack, "Attack", ct_attack_ms, {.row = 3, .value = 0.5f, .is_default = true}},
        {release, "Release", ct_release_ms, {.row = 3, .value = 0.5f, .is_default = true}},
        {mix, "Mix", ct_percent, {.row = 5, .value = 0.5f, .is_default = true}},
    },
    .headings = {{"Exciter", 1}, {"Shape", 7}, {"Output", 13}},
    .adjust = [](std::span<Parameter> p) {
        // On the scale of update_parameters() the attack runs from about 0.35 to 0.65, which is 5
        // to 20 ms around 10 ms.
        for (Parameter* time : {&p[attack], &p[release]}) { // half and twice the times in the middle of the scale
            time->min_value.f = std::log2(5.f) / time->display.exp_b;
            time->max_value.f = std::log2(20.f) / time->display.exp_b;
        }
    },
};
// clang-format on

void ExciterEffect::init()
{
    oversampler.reset();
    tone_filter.reset();
    filtered_tone = no_tone;
    detector = {};
    drive_gain.restart();
    mix_gain.restart_at(0.f); // what is added fades in
}

void ExciterEffect::update_parameters()
{
    const float new_tone = limited_value(tone);
    if (new_tone != filtered_tone) {
        // From 500 Hz at 0 over about 2236 Hz in the middle to 10 kHz at 1. The filter runs on the
        // oversampled block, so its omega comes from that rate, while the limit comes from the
        // plain one.
        const double frequency =
            limit_range(500. * fast_exp2(new_tone * 4.32192809f), 10., 0.48 * storage->dsamplerate);
        tone_filter.coeff_highpass(omega_of_hertz(frequency, storage->dsamplerate_os_inv), 0.7071);
        filtered_tone = new_tone;
    }
    // With drive and tone both at 0.5 the gain is 8 * 0.447 * 0.354, about 1.26.
    const float amount = limited_value(drive);
    drive_gain.set_target_smoothed(8.f * fast_exp2((new_tone - 1.f) * 2.32192809f) * amount *
                                   std::sqrt(amount));
    mix_gain.set_target_smoothed(limited_value(mix));

    const auto stays = [this](float milliseconds) {
        // For 10 ms at 48 kHz this gives 0.987: the detector keeps that share of the distance at
        // each step.
        return fast_exp(-2000.f * float(pi) * storage->samplerate_inv / milliseconds);
    };
    detector.attack = stays(limit_range(fast_exp2(value(attack) * 6.64385619f), 2.5f, 40.f));
    detector.release = stays(limit_range(10.f * fast_exp2(value(release) * 6.64385619f), 25.f, 400.f));
}

// The level rises like the current through a diode.
void ExciterEffect::excite()
{
    constexpr int size = decltype(oversampler)::block_size;
    alignas(16) float current[2][size];
    float* const channels[] = {oversampler.left, oversampler.right};
    for (int side = 0; side < 2; ++side)
        for (int i = 0; i < size; i += 4) {
            // The exponential grows fast: at 4 the current is already about 11000, and at -4 it is
            // close to -5.
            const f4 x = clamp(f4::load(channels[side] + i), -4.f, 4.f);
            (5.f * (fast_exp(1.9305019f * x) - 1.f)).store(current[side] + i);
            fast_tanh(x).store(channels[side] + i);
        }
    // One detector serves both channels and takes left and right in turn. With the loops swapped
    // it would follow one whole side and then the other.
    for (int i = 0; i < size; ++i)
        for (int side = 0; side < 2; ++side) channels[side][i] *= detector.process(current[side][i]);
}

// Loud treble with all of it turned up would come out a hundred times as loud.
static void add_held(const float* added, float* block)
{
    const f4 loudest = 4.f; // 12 dB; the input may exceed it, what is added may not
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 x = f4::load_unaligned(block + i);
        // The bounds always include the input itself, so with nothing added it passes unchanged.
        // An input of 0.5 can be pushed up to 4, one of 5 can't be pushed any higher.
        clamp(x + f4::load(added + i), min(x, -loudest), max(x, loudest)).store_unaligned(block + i);
    }
}

void ExciterEffect::process(float* left, float* right)
{
    update_parameters();
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    // Writes into the copy, as the input is needed untouched for the sum at the end.
    drive_gain.multiply_2_blocks_to(left, right, wet_left, wet_right, BLOCK_QUADS);
    oversampler.up(wet_left, wet_right);
    for (int i = 0; i < oversampler.block_size; i += BLOCK_SIZE)
        tone_filter.process_block(oversampler.left + i, oversampler.right + i);
    excite();
    oversampler.down(wet_left, wet_right);
    mix_gain.multiply_2_blocks(wet_left, wet_right, BLOCK_QUADS);
    add_held(wet_left, left);
    add_held(wet_right, right);
}
}
