/*
 * Renders noise as a series of level jumps. For each voice take_steps finds the moments within the
 * block at which a jump is due and adds its height to a shared step buffer; finish_steps then
 * makes the sound of them, and the cut filters come last. The times are counted in cycles of the
 * block's NoteClock and carried over from block to block. Correlation, width and sync are smoothed
 * once for each block, before any voice reads them.
 */
#include "common/oscillators/sample_hold_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/parameters/control_types.h"

#include <algorithm>
#include <cmath>

namespace
{
enum SampleAndHoldParameter
{
    p_correlation,
    p_width,
    p_low_cut,
    p_high_cut,
    p_sync
};

constexpr float lost_in_cycle = 0.02005f; // 0.995 of the level is kept in a quarter of it
}

// clang-format off
constinit const OscillatorDescription SampleAndHoldOscillator::description = {
    .parameters = {
        {p_correlation, "Correlation", ct_percent_bipolar, {.value = 0.f}},
        {p_width, "Width", ct_percent, {.value = 0.5f, .is_default = true}},
        {p_low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.value = at_minimum, .activity = Activity::off}},
        {p_high_cut, "High Cut", ct_frequency_audible_deactivatable, {.value = at_maximum, .activity = Activity::off}},
        {p_sync, "Sync", ct_pitch_semitones_positive, {.value = 0.f}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.1f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices, {.value = 1.f}},
    },
    .upgrades = {
        {12, p_low_cut, ParameterUpgrade::set_value, at_minimum},
        {12, p_low_cut, ParameterUpgrade::set_active, 0.f},
        {12, p_high_cut, ParameterUpgrade::set_value, at_maximum},
        {12, p_high_cut, ParameterUpgrade::set_active, 0.f},
    },
};
// clang-format on

void SampleAndHoldOscillator::start_note(const NoteStart& start)
{
    // Always the same picture. Oscillators that retrigger together share their noise.
    noise = start.is_display ? MinimalStandard(2) : storage->rand_engine;
    // Sets unison.voices, which the loop below relies on.
    start_voices(osc_storage->p[p_unison_voices].value.i, start);
    for (int i = 0; i < unison.voices; ++i) {
        voices[i] = {};
        // Both times start equal, so the first step is an ordinary one and not a restart by sync.
        voices[i].osc_state = voices[i].sync_state = first_step(i, start);
    }
    for (OnePoleLag<float>* lag : {&correlation_lag, &width_lag, &sync_lag}) {
        *lag = {};
        // Has to follow the reset, which would wipe the rate out.
        lag->set_rate(0.05f);
    }
    cut_filters.start(*storage, values, osc_storage->p[p_low_cut], osc_storage->p[p_high_cut]);
}

void SampleAndHoldOscillator::aim_lags()
{
    // The width stays off 0 and 1, so both halves of a cycle have a length and every step moves
    // the time on.
    correlation_lag.new_value(limit_range(value(p_correlation), -1.f, 1.f));
    width_lag.new_value(limit_range(value(p_width), 0.001f, 0.999f));
    sync_lag.new_value(std::max(0.f, value(p_sync)));
}

void SampleAndHoldOscillator::render_sound(float note, float drift, bool stereo, bool fm, float fm_depth)
{
    const float pitch = std::min(note, highest_pitch);
    aim_lags();
    for (OnePoleLag<float>* lag : {&correlation_lag, &width_lag, &sync_lag}) lag->process();
    set_detuning(pitch, drift);

    NoteClock clock(samples_per_cycle(pitch), fm ? fm_source : nullptr, fm_depth);
    StepBuffer steps = begin_steps(stereo);
    for (int i = 0; i < unison.voices; ++i) take_steps(i, clock, steps);
    // The integrator's loss follows the synced pitch, because that sets the length of the cycles
    // between the steps.
    finish_steps(steps, kept_by_integrator(samples_per_cycle(pitch + sync_lag.value), lost_in_cycle));
    cut_filters.process(output_left, stereo ? output_right : nullptr);
}

void SampleAndHoldOscillator::take_steps(int i, NoteClock& clock, StepBuffer& steps)
{
    Voice& voice = voices[i];
    const bool synced = sync_lag.value > 0.f;
    const double end = clock.cycles();

    // Cycle lengths and gains are worked out only if a step falls into this block.
    if (voice.osc_state < end || (synced && voice.sync_state < end)) {
        const float cycle = cycle_length(i, sync_lag.value);
        const float reference_cycle = synced ? cycle_length(i, 0.f) : cycle;
        const float correlation = 0.8f * correlation_lag.value;
        const StepGains gains = gains_of(i, steps.stereo);

        do {
            float sign = 1.f;
            // A restart that comes first cuts the cycle short: with osc_state 1.3 and sync_state
            // 1.0 the step happens at 1.0 and opens a new cycle. If the first half was still
            // sounding, another first half follows it, and the correlation changes its sign.
            if (synced && voice.sync_state < voice.osc_state) {
                if (voice.state == 1) sign = -1.f;
                voice.osc_state = voice.sync_state;
                voice.sync_state += 2. * reference_cycle;
                voice.state = 0;
            }
            const float next = next_value(voice.last_value, sign * correlation);
            // The buffer takes changes of level, not levels, so last_value must be exactly what
            // the steps so far add up to.
            const float height = next - voice.last_value;
            steps.add(clock.sample_at(float(voice.osc_state)), height, gains);
            voice.last_value = next;

            // Read only at the start of a cycle, so that its halves make up a whole one while the
            // width glides: 0.3 of it, then 0.7.
            if (voice.state == 0) voice.pulse_width = width_lag.value;
            voice.osc_state += (voice.state == 0 ? voice.pulse_width : 1.f - voice.pulse_width) * cycle;
            voice.state = 1 - voice.state;
        } while (voice.osc_state < end || (synced && voice.sync_state < end));
    }

    // Times now count from the start of the next block: a step due at 1.7 in a block of 1.5 cycles
    // becomes 0.2.
    voice.osc_state -= end;
    if (synced) voice.sync_state -= end;
}

// Pulled towards the last value by a negative correlation, away from it by a positive one.
float SampleAndHoldOscillator::next_value(float last_value, float correlation)
{
    // The caller's factor of 0.8 keeps the divisor at 0.2 or more, so the pull is 4 at most. With
    // that pull and a last value of 0.4, noise of 0.3 gives -1.3, which is limited to -0.5.
    const float pull = correlation / (1.f - std::fabs(correlation));
    return limit_range(noise.next_pm1() - last_value * pull, -0.5f, 0.5f);
}
