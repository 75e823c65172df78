#include "common/oscillators/classic_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/parameters/control_types.h"
#include "common/storage/storage.h"

#include <algorithm>
#include <cmath>

namespace
{
enum ClassicParameter
{
    p_shape,
    p_width1,
    p_width2,
    p_sub_mix,
    p_sync
};

constexpr float highest_synced_pitch = 156.f, shortest_cycle = 0.01f;
const float log2_kept_in_quarter_cycle = std::log2(0.995f);
}

// Where in the block the voices' slopes change.
struct ClassicOscillator::Slopes
{
    alignas(16) float changes[StepBuffer::length] = {};
};

// clang-format off
constinit const OscillatorDescription ClassicOscillator::description = {
    .parameters = {
        {p_shape, "Shape", ct_percent_bipolar, {.value = 0.f}},
        {p_width1, "Width 1", ct_percent, {.value = 0.5f, .is_default = true}},
        {p_width2, "Width 2", ct_percent, {.value = 0.5f, .is_default = true}},
        {p_sub_mix, "Sub Mix", ct_percent, {.value = 0.f}},
        {p_sync, "Sync", ct_pitch_semitones_positive, {.value = 0.f}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.1f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices, {.value = 1.f}},
    },
};
// clang-format on

void ClassicOscillator::start_note(const NoteStart& start)
{
    start_voices(osc_storage->p[p_unison_voices].value.i, start);
    for (OnePoleLag<float>* lag : {&shape_lag, &width1_lag, &width2_lag, &sub_lag, &sync_lag}) {
        *lag = {};
        lag->set_rate(0.05f);
    }
    aim_lags();
    slope_sum = 0.;
    std::ranges::fill(unfinished_slopes, 0.f);

    for (int i = 0; i < unison.voices; ++i) {
        voices[i] = {};
        voices[i].osc_state = voices[i].sync_state = first_step(i, start);
    }
}

void ClassicOscillator::aim_lags()
{
    shape_lag.new_value(limit_range(value(p_shape), -1.f, 1.f));
    width1_lag.new_value(limit_range(value(p_width1), 0.001f, 0.999f));
    width2_lag.new_value(limit_range(value(p_width2), 0.001f, 0.999f));
    sub_lag.new_value(limit_range(value(p_sub_mix), 0.f, 1.f));
    sync_lag.new_value(std::max(0.f, value(p_sync)));
}

void ClassicOscillator::render_sound(float note, float drift, bool stereo, bool fm, float fm_depth)
{
    pitch = std::min(note, highest_pitch);
    aim_lags();
    for (OnePoleLag<float>* lag : {&shape_lag, &width1_lag, &width2_lag, &sub_lag, &sync_lag}) lag->process();
    set_detuning(pitch, drift);

    const float samples = samples_per_cycle(pitch);
    const float keep = leak_at(pitch + sync_lag.value, log2_kept_in_quarter_cycle);
    NoteClock clock(samples, fm ? fm_source : nullptr, fm_depth);
    StepBuffer steps = begin_steps(stereo);
    Slopes slopes;
    std::ranges::copy(unfinished_slopes, slopes.changes);
    take_all_steps(clock, steps, slopes);

    // Between its steps the wave falls, always as fast as without frequency modulation: so a sawtooth carries
    // a trace of its modulator, which belongs to its sound.
    const float fall = unison.attenuation / samples;
    const f4 before = float(slope_sum);
    f4 changed = f4::zero();
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 so_far = changed + running_sum(f4::load(slopes.changes + i)),
                 fallen = (before + so_far) * fall;
        (f4::load(steps.left + i) - fallen).store(steps.left + i);
        if (stereo) (f4::load(steps.right + i) - fallen).store(steps.right + i);
        changed = last_lane_everywhere(so_far);
    }
    slope_sum += changed.first();
    std::copy_n(slopes.changes + BLOCK_SIZE_OVERSAMPLED, Impulse::length, unfinished_slopes);

    finish_steps(steps, keep);
}

// The wave in this block, by its next step. Tables, as branches that no processor can foresee would cost more
// than all arithmetic here.
struct ClassicOscillator::Wave
{
    float heights[4]; // the first is a level: where the wave begins anew
    Widths widths;
    float fall;

    Wave(float shape, float sub, Widths widths)
        : heights{((widths.first - 1.f) * shape + 0.5f * (shape + 1.f)) * (1.f - sub) +
                      0.5f * (2.f - widths.second) * sub,
                  shape * (1.f - sub) - sub, 1.f - sub, shape * (1.f - sub) + sub},
          widths(widths), fall((shape + 1.f) * (1.f - sub))
    {
    }

    float height(const Voice& voice) const
    {
        constexpr float from_last_level[4] = {1.f, 0.f, 0.f, 0.f};
        return heights[voice.state] - from_last_level[voice.state] * voice.last_level;
    }

    // Of the cycle, until the step after this one: w or 1 - w, times v or 2 - v.
    static float share(const Voice& voice)
    {
        constexpr float first[4][2] = {{0.f, 1.f}, {1.f, -1.f}, {0.f, 1.f}, {1.f, -1.f}},
                        second[4][2] = {{0.f, 1.f}, {2.f, -1.f}, {2.f, -1.f}, {0.f, 1.f}};
        const auto &a = first[voice.state], &b = second[voice.state];
        return (a[0] + a[1] * voice.widths.first) * (b[0] + b[1] * voice.widths.second);
    }
};

void ClassicOscillator::take_all_steps(NoteClock& clock, StepBuffer& steps, Slopes& slopes)
{
    const bool synced = sync_lag.value > 0.f;
    const double end = clock.cycles();
    const Wave wave(shape_lag.value, sub_lag.value, {width1_lag.value, 2.f * width2_lag.value});

    int due[max_voices], count = 0; // the voices with a step in this block
    for (int i = 0; i < unison.voices; ++i) {
        drift_noise[i].step();
        due[count] = i;
        count += int(voices[i].osc_state < end) | int(synced && voices[i].sync_state < end);
    }

    const float above = std::min(sync_lag.value, highest_synced_pitch - pitch);
    float cycles[max_voices];
    for (int k = 0; k < count; ++k) cycles[k] = cycle_length(due[k], above, shortest_cycle);
    for (int k = 0; k < count; ++k) {
        const float reference_cycle = synced ? cycle_length(due[k], 0.f, shortest_cycle) : cycles[k];
        take_steps(voices[due[k]], wave, cycles[k], reference_cycle, gains_of(due[k], steps.stereo), clock,
                   steps, slopes);
    }

    for (int i = 0; i < unison.voices; ++i) {
        voices[i].osc_state -= end;
        if (synced) voices[i].sync_state -= end;
    }
}

void ClassicOscillator::take_steps(Voice& voice, const Wave& wave, float cycle, float reference_cycle,
                                   StepGains gains, NoteClock& clock, StepBuffer& steps, Slopes& slopes) const
{
    const bool synced = sync_lag.value > 0.f;
    const double end = clock.cycles();
    const float slope = wave.fall / cycle;
    do {
        if (synced && voice.sync_state < voice.osc_state) {
            voice.last_level += float(voice.osc_state - voice.sync_state) * voice.slope;
            voice.osc_state = voice.sync_state;
            voice.sync_state += 2. * reference_cycle;
            voice.state = 0;
        }
        const float sample = clock.sample_at(float(voice.osc_state));
        const float height = wave.height(voice);
        steps.add(sample, height, gains);

        slopes.changes[int(sample) + Impulse::length / 2] += slope - voice.slope;
        voice.slope = slope;

        voice.widths = voice.state == 0 ? wave.widths : voice.widths;
        const float share = Wave::share(voice);
        voice.last_level += height - share * wave.fall;
        voice.osc_state += share * cycle;
        voice.state = (voice.state + 1) % 4;
    } while (voice.osc_state < end || (synced && voice.sync_state < end));
}
