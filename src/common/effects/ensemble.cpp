/*
 * Thickens a stereo sound with four swinging delay lines, either bucket brigades or digital ones.
 * In each block process() settles which lines play, moves delays and filters, runs the lines with
 * their feedback, sends the voices through a circuit and adds them in pairs for the output stage.
 * The type has to be settled first, since the delays and the choice of lines depend on it. The
 * voices carry the sound from run() through saturate() to the final sum.
 */
#include "common/effects/ensemble.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

// clang-format off
constinit const EffectDescription BBDEnsembleEffect::description = {
    .name = "Ensemble",
    .parameters = {
        {filter, "Filter", ct_frequency_audible, {.row = 1, .value = 43.8f, .is_default = true}},
        {frequency_1, "Frequency 1", ct_rate_hz, {.row = 3, .value = -2.4739312f}}, // 0.18 Hz
        {depth_1, "Depth 1", ct_percent, {.row = 3, .value = 1.f}},
        {frequency_2, "Frequency 2", ct_rate_hz, {.row = 3, .value = 2.4646683f}}, // 5.52 Hz
        {depth_2, "Depth 2", ct_percent, {.row = 3, .value = 0.6f}},
        {type, "Type", ct_ensemble_delay_type, {.row = 5, .value = 2.f}},
        {clock_rate, "Clock Rate", ct_sample_rate_khz, {.row = 5, .value = 40.f}},
        {saturation, "Saturation", ct_percent, {.row = 5, .value = 0.f, .is_default = true}},
        {feedback, "Feedback", ct_percent, {.row = 5, .value = 0.f, .is_default = true}},
        {width, "Width", ct_percent_bipolar, {.row = 7, .value = 1.f, .is_default = true}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 1.f, .is_default = true}},
    },
    .headings = {{"Input", 1}, {"Modulation", 5}, {"Delay", 15}, {"Output", 25}},
};
// clang-format on

void BBDEnsembleEffect::init()
{
    phase_1 = phase_2 = 0.f;
    reset();
}

void BBDEnsembleEffect::reset()
{
    brigades.prepare(storage->dsamplerate);
    digital.prepare(storage->dsamplerate);
    circuit.prepare(storage->dsamplerate);
    input_filter.reset();
    for (BiquadFilter& section : feedback_filter) section.reset();
    const double omega = omega_of_hertz(50., storage->dsamplerate_inv);
    feedback_filter[0].coeff_highpass(omega, 1.3065064); // the two make a Butterworth filter
    feedback_filter[1].coeff_highpass(omega, 0.5411841);
    output.restart();
    returned = f4::zero();
    // A cutoff of 0 and a type of -1 match nothing that the controls can give. So the next block
    // works out the filters afresh and asks for a change of type, which empties the lines it
    // picks.
    cutoff_hertz = 0.f;
    circuit_share = 0.f;
    present_type = -1;
    type_change.restart();
    cutoff_octave.restart();
    feedback_gain = 0.f;
    howl_limit.restart();
}

float BBDEnsembleEffect::clock() const
{
    return limit_range(value(clock_rate), 1.5f, 100.f);
}

// Slower clocks need duller filters.
float BBDEnsembleEffect::filter_cutoff_hz() const
{
    const float hertz = 800.f * float(pi) * RateTables::note_to_pitch_ignoring_tuning(value(filter));
    // The clock's share is 1 at 100 kHz, about 0.5 at 40 kHz and about 0.04 at 1.5 kHz.
    return std::min(hertz * fast_exp2(0.75f * fast_log2(clock() * 0.01f)), 25000.f);
}

// The filters move in octaves, a few blocks behind the control: a long way in one step would boom.
void BBDEnsembleEffect::update_filters()
{
    const float wanted = filter_cutoff_hz(), glided = fast_exp2(cutoff_octave.next(fast_log2(wanted)));
    // Within one percent the cutoff snaps to its goal. The lag only creeps towards it, and the
    // coefficients would be worked out again block after block.
    const float next = std::fabs(glided - wanted) < 0.01f * wanted ? wanted : glided;
    if (next == cutoff_hertz) return;
    cutoff_hertz = next;
    input_filter.coeff_lowpass(omega_of_hertz(cutoff_hertz, storage->dsamplerate_inv), 0.7071);
    brigades.set_cutoff(cutoff_hertz);
}

int BBDEnsembleEffect::stages() const
{
    // Types 1 to 6 have 128 to 4096 stages. The digital lines take their length at rest from 512,
    // like type 3.
    return present_type > 0 ? 64 << present_type : 512;
}

// With both depths at 100 % the lines swing between a twentieth and nearly twice their length at rest.
void BBDEnsembleEffect::update_delays()
{
    const auto advance = [this](float& phase, int frequency) {
        const float hertz = fast_exp2(limit_range(value(frequency), -7.64386f, 5.322f)); // up to 40
        phase += hertz * float(BLOCK_SIZE) * storage->samplerate_inv;
        phase -= std::floor(phase);
        return fast_sin_2pi(phase + f4(0.f, 1.f / 3.f, 1.f / 3.f, 2.f / 3.f));
    };
    const f4 slow = value(depth_1) * advance(phase_1, frequency_1);
    const f4 fast = value(depth_2) * advance(phase_2, frequency_2);
    // 512 stages at 40 kHz last 512 / 80000 s = 6.4 ms, which is 307 samples at 48 kHz.
    const float rest = float(stages()) / (2000.f * clock()) * storage->samplerate;
    delay = next_delay;
    next_delay = max(1.f + 0.7125f * slow + 0.2375f * fast, 0.05f) * rest;
}

// Goes sample by sample, as what the lines give is part of their next input. Delay and feedback
// gain move in straight lines across the block, and the last feedback waits in returned for the
// next one.
template <class Lines>
void BBDEnsembleEffect::run(Lines& lines, float new_feedback_gain, float* left, float* right)
{
    const f4 step = (next_delay - delay) * (1.f / BLOCK_SIZE);
    f4 now = delay, back = returned;
    const f4 loudest = loudest_feedback;
    const float gain_step = (new_feedback_gain - feedback_gain) / float(BLOCK_SIZE);
    // Goes through zero when the lines change, in front of them as behind.
    alignas(16) float level[BLOCK_SIZE];
    type_change.level.store_block(level, BLOCK_QUADS);
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        const f4 input = fast_tanh(back + 0.75f * f4(left[i], left[i], right[i], right[i]));
        now += step;
        feedback_gain += gain_step;
        const f4 voice = voices[i] = level[i] * lines.process(level[i] * input, now);

        // Both sides get the voice in the middle back.
        alignas(16) float lanes[4], inputs[4];
        voice.store(lanes);
        input.store(inputs);
        // What the output stage gets in left and right is this driven input, feedback included,
        // and not the sound that came in.
        left[i] = inputs[0];
        right[i] = inputs[2];
        float back_left = feedback_gain * (lanes[0] + lanes[1]),
              back_right = feedback_gain * (lanes[2] + lanes[1]);
        for (BiquadFilter& section : feedback_filter) section.process_sample(back_left, back_right);
        back = clamp(f4(back_left, back_left, back_right, back_right), -loudest, loudest);
    }
    returned = back;
}

void BBDEnsembleEffect::saturate()
{
    const float share = limited_value(saturation);
    // With no saturation now or at the end of the last block, the circuit is left out and emptied,
    // so that it later starts from silence.
    if (share == 0.f && circuit_share == 0.f) return circuit.reset();
    const float step = (share - circuit_share) / BLOCK_SIZE;
    for (f4& voice : voices) {
        circuit_share += step;
        voice += circuit_share * (circuit.process(voice) - voice);
    }
    // Set exactly, as the steps may miss zero by a rounding error and the test above would then
    // fail.
    circuit_share = share;
}

void BBDEnsembleEffect::process(float* left, float* right)
{
    const int new_type = limit_range(int_value(type), 0, 6);
    const bool changes = type_change.is_time(new_type != present_type);
    if (changes) present_type = new_type;
    update_delays();
    if (changes) {
        // The old length belonged to other lines; a glide from there would bend the pitch.
        delay = next_delay;
        if (is_digital())
            digital.clear();
        else
            brigades.set_stages(stages());
    }
    update_filters();

    const float returning = limited_value(feedback);
    // Each side gets two voices back, hence the 2. The digital loop stays at 0.98 by its gain
    // alone; the brigades' loop reaches 0.44 times their own gain, so it matters from a gain of
    // about 2.24.
    const bool may_howl = !is_digital() && 2.f * feedback_gain * brigades.gain() > 0.98f;
    // Has to see the input before run() writes over it.
    const float loudest = howl_limit.next(left, right, storage->samplerate_inv);
    loudest_feedback = may_howl ? 2.f * loudest : 2.f; // never reached while notes play
    if (is_digital()) {
        input_filter.process_block(left, right);
        run(digital, 0.49f * std::sqrt(returning), left, right);
    }
    else
        run(brigades, 0.49f * std::sqrt(0.2f * returning), left, right);
    saturate();

    const f4 level = is_digital() ? 1.f : 0.398107171f; // -8 dB
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        // Once transposed, a and b hold four samples each of the left voices, c and d those of the
        // right.
        f4 a = voices[i], b = voices[i + 1], c = voices[i + 2], d = voices[i + 3];
        transpose(a, b, c, d);
        (level * (a + b)).store(wet_left + i);
        (level * (c + d)).store(wet_right + i);
    }
    output.set(limit_range(value(width), -1.f, 1.f), limit_range(value(mix), -1.f, 1.f));
    output.process(wet_left, wet_right, left, right);
}
