/*
 * Turns the input into a mono amplifier signal and splits it at 800 Hz into a horn and a rotor
 * part. The highs go into a delay line that two ears read with their own gliding delay and gain,
 * which gives the stereo image; the lows get a common tremolo and are added to both sides. turn()
 * moves both phases on once per block, also through process_controls_only(), so the speaker keeps
 * turning when only the controls run. Within a block the horn is placed first, then turned, and
 * the delay line is read before it is written.
 */
#include "common/effects/rotary_speaker.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/effects/shared/table_shaper.h"
#include "common/filters/quad_filter.h"

#include <cmath>

// clang-format off
constinit const EffectDescription RotarySpeakerEffect::description = {
    .name = "rotary",
    .parameters = {
        {horn_rate, "Horn Rate", ct_lfo_rate, {.row = 1, .value = 1.f}},
        {doppler, "Doppler", ct_percent, {.row = 11, .value = 0.25f}},
        {tremolo, "Tremolo", ct_percent, {.row = 11, .value = 0.5f}},
        {rotor_rate, "Rotor Rate", ct_percent_double, {.row = -3, .value = 0.7f, .is_default = true}},
        {drive, "Drive", ct_drive_percent, {.row = 1, .value = 0.f}},
        {model, "Model", ct_waveshaper_model, {.row = -3, .value = 0.f}},
        {width, "Width", ct_decibel_narrow, {.row = 7, .value = 1.f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f}},
    },
    .upgrades = {
        {12, rotor_rate, ParameterUpgrade::set_value, 0.7f},
        {12, drive, ParameterUpgrade::set_value, 0.f},
        {12, drive, ParameterUpgrade::set_active, 0.f},
        {12, model, ParameterUpgrade::set_value, 0.f},
        {12, width, ParameterUpgrade::set_value, 1.f},
        {12, mix, ParameterUpgrade::set_value, 1.f},
    },
    .headings = {{"Speaker", 1}, {"Amp", 7}, {"Modulation", 13}, {"Output", 19}},
};

// How the amplifier's models keep their loudness as they are driven.
static constexpr struct
{
    // Above the threshold of drive, the level falls as gain / ((drive - threshold) * slope + 1);
    // squares_drive puts the square of the drive into that formula.
    float threshold, slope, gain;
    bool squares_drive;
} models[] = {
    {0.18f, 4.f, 1.f, false},   // soft
    {0.05f, 9.f, 1.15f, false}, // hard
    {0.05f, 9.f, 1.15f, false}, // asymmetric
    {0.f, 10.f, 4.4f, true},    // sine
    {0.f, 4.f, 1.f, false},     // digital
};
// clang-format on

void RotarySpeakerEffect::init()
{
    // Only init() puts the speaker back to its starting position: reset() clears the sound but
    // leaves the phases alone.
    horn_phase = rotor_phase = rotor_step = 0.;
    reset();
}

void RotarySpeakerEffect::reset()
{
    line.restart(storage->samplerate);
    for (BiquadFilter* filter : {&crossover, &bass_filter}) filter->reset();
    crossover.coeff_lowpass_corrected(omega_of_hertz(800., storage->dsamplerate_inv), 0.707);
    bass_filter.coeff_lowpass_corrected(omega_of_hertz(200., storage->dsamplerate_inv), 0.707);
    left_ear = right_ear = {};
    drive_amount.restart();
    drive_level.restart();
    output.restart();
}

void RotarySpeakerEffect::turn()
{
    const double turns = cycles_per_block(horn_rate);
    horn_phase += turns;
    horn_phase -= std::floor(horn_phase);
    // Adds the step of the block before, which add_lows() has already played through, and only
    // then works out the new one. In the other order the rotor would jump whenever the rate
    // changes.
    rotor_phase += rotor_step;
    rotor_phase -= std::floor(rotor_phase);
    rotor_step = turns * value(rotor_rate);
}

void RotarySpeakerEffect::process_controls_only()
{
    turn();
}

// The horn turns on a circle of radius 1, the ears are two units away.
void RotarySpeakerEffect::place_horn(double phase)
{
    const float x = fast_sin_2pi(float(phase)), y = -fast_cos_2pi(float(phase));
    const float doppler_samples = storage->samplerate * 0.0018f * value(doppler);
    const float direction = 0.6f * value(tremolo);
    const auto hear = [=](Ear& ear, float ear_x) {
        // The distance can't become 0: an ear is 2.24 from the centre, so 1.24 or more from the
        // horn.
        const float to_x = ear_x - x, to_y = -2.f - y, distance = std::sqrt(to_x * to_x + to_y * to_y);
        ear.delay.set_target(doppler_samples * distance);
        // The quotient is the cosine between the horn's direction and the way to the ear. At phase
        // 0 and a tremolo of 0.5 it is 0.71 for both ears, a gain of 0.7 + 0.3 * 0.71 = 0.91; at a
        // quarter turn the right ear gets 0.7 and the left 0.49.
        ear.gain.set_target(1.f - direction + direction * (x * to_x + y * to_y) / distance);
    };
    hear(left_ear, -1.f);
    hear(right_ear, 1.f);
}

void RotarySpeakerEffect::amplify(const float* left, const float* right, float* out)
{
    add_block(left, right, out, BLOCK_QUADS);
    mul_block_scalar(out, 0.5f, out, BLOCK_QUADS);
    // Without drive or sound the plain mono mix is the result, and the smoothed drive and level
    // stay where they are.
    if (!is_on(drive) || is_silent(out)) return;

    alignas(16) float amount[BLOCK_SIZE], level[BLOCK_SIZE];
    drive_amount.new_value(value(drive));
    drive_amount.process_block(amount);

    // The limits keep the index inside models, which has five rows.
    const int type = limit_range(int_value(model), 0, 4);
    const auto& m = models[type];
    const float driven = m.squares_drive ? drive_amount.value * drive_amount.value : drive_amount.value;
    // For the soft model a drive of 0.5 gives 0.32 * 4 + 1 = 2.28 and so a level of 0.44; up to
    // 0.18 the level stays at 1.
    const float louder = drive_amount.value > m.threshold ? (driven - m.threshold) * m.slope + 1.f : 1.f;
    drive_level.set_target(m.gain / louder);
    drive_level.store_block(level, BLOCK_QUADS);

    const WaveshaperFunction shape = get_waveshaper_function(type + 1);
    const TableShaper from_table(type + 1);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        const f4 d = f4::load(amount + i), gain = d * d * 15.f + 1.f, x = f4::load(out + i);
        // The gain runs from 1 without drive through 4.75 at half to 16 at full. The first three
        // models read a table at the amplified sample, the last two hand the gain to the function.
        const f4 shaped = type >= 3 ? shape(x, gain) : from_table(x * gain);
        (shaped * f4::load(level + i)).store(out + i);
    }
}

// What lies below 200 Hz doesn't turn.
void RotarySpeakerEffect::add_lows(const float* lows, float* left, float* right)
{
    alignas(16) float bass[BLOCK_SIZE];
    // Filtered in a copy, because the part that turns is what remains of lows without the bass.
    copy_block(lows, bass, BLOCK_QUADS);
    bass_filter.process_block_mono(bass);
    const float step = float(rotor_step) / float(BLOCK_SIZE);
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        // The phase runs on sample by sample and arrives at the next block where turn() will have
        // put it.
        const f4 rotor = fast_sin_2pi(float(rotor_phase) + step * (f4(0.f, 1.f, 2.f, 3.f) + float(i)));
        const f4 still = f4::load(bass + i), turning = f4::load(lows + i) - still;
        // The gain of the turning part swings between -0.3 and 0.9.
        const f4 sound = still + (0.3f + 0.6f * rotor) * turning;
        (f4::load(left + i) + sound).store(left + i);
        (f4::load(right + i) + sound).store(right + i);
    }
}

void RotarySpeakerEffect::process(float* left, float* right)
{
    place_horn(horn_phase);
    turn();
    output.set(db_to_linear(value(width)), value(mix));

    alignas(16) float lows[BLOCK_SIZE], highs[BLOCK_SIZE], ramp[BLOCK_SIZE];
    amplify(left, right, highs);
    copy_block(highs, lows, BLOCK_QUADS);
    crossover.process_block_mono(lows);
    // Taking the highs as the rest makes both bands add up to the amplifier's signal exactly.
    for (int i = 0; i < BLOCK_SIZE; ++i) highs[i] -= lows[i];

    alignas(16) float wet[2][BLOCK_SIZE];
    Ear* ears[2] = {&left_ear, &right_ear};
    for (int side = 0; side < 2; ++side) {
        ears[side]->delay.store_block(ramp, BLOCK_QUADS);
        line.read_block(ramp, wet[side]);
        ears[side]->gain.store_block(ramp, BLOCK_QUADS);
        mul_block(wet[side], ramp, wet[side], BLOCK_QUADS);
    }
    // Delays count back from the block that is written next, so writing before the reads would
    // make the horn sound one block early.
    line.write_block(highs);
    // Added after the ears' gains, so the horn's tremolo doesn't touch the lows.
    add_lows(lows, wet[0], wet[1]);
    output.process(wet[0], wet[1], left, right);
}
