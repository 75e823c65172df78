#include "common/oscillators/string_oscillator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/parameters/control_types.h"

#include <algorithm>
#include <cmath>

namespace
{
enum StringParameter
{
    p_exciter,
    p_exciter_level,
    p_decay_1,
    p_decay_2,
    p_detune,
    p_balance,
    p_stiffness
};

// "Exciter": each signal as a burst, then each as a constant one, then the audio input.
constexpr int first_constant = StringExciter::n_signals, audio_input = 2 * StringExciter::n_signals;

constexpr double no_cut = 4.; // radians per sample: above half the rate

float level_of_burst(float knob)
{
    return knob < 0.1f ? 5.6234f * knob : std::sqrt(std::sqrt(knob));
}
float level_of_constant(float knob)
{
    return knob * knob * knob * knob;
}
float gain_of_decay(float knob)
{
    return knob < 0.2f ? 0.85f + 0.5f * knob : 0.9375f + 0.0625f * knob;
}
}

// ---- Set-up

// clang-format off
constinit const OscillatorDescription StringOscillator::description = {
    .parameters = {
        {p_exciter, "Exciter", ct_exciter_mode, {.value = 0.f}},
        {p_exciter_level, "Exciter Level", ct_percent, {.value = 1.f, .is_default = true}},
        {p_decay_1, "String 1 Decay", ct_percent, {.value = 0.95f, .is_default = true}},
        {p_decay_2, "String 2 Decay", ct_percent, {.value = 0.95f, .is_default = true}},
        {p_detune, "String 2 Detune", ct_detune_cents_bipolar, {.value = 0.1f}},
        {p_balance, "String Balance", ct_percent_bipolar_string_balance, {.value = 0.f}},
        {p_stiffness, "Stiffness", ct_percent_bipolar, {.value = 0.f}},
    },
    .set_defaults = [](OscillatorStorage& osc) { osc.p[p_detune].extend_range = false; },
};
// clang-format on

void StringOscillator::start_note(const NoteStart& start)
{
    exciter.start(start.is_display ? 8675309 : storage->rand_u32(), storage->dsamplerate_os);
    if (!start.from_zero)
        for (const int string : {0, 1}) exciter.set_phase(string, first_phase(start));
    drift_noise.start(start.adrift);
    is_struck = false;
    stiffness_lag.set_rate(0.226f); // of a block: 0.4 % for each sample
}

// The strings are struck when they first sound: only then their pitch is known, and whether FM stretches
// them. A burst lasts ten cycles, but without FM its last two are enough: what lies before them is heard only
// when the pitch falls by more than an octave at once.
void StringOscillator::strike(StringExciter::Signal signal, float level, bool fm)
{
    const float cycle = std::max(delay_lag[0].value, delay_lag[1].value);
    const float heard = std::min(fm ? 10.f * cycle : 2.f * cycle, StringDelayLine::longest);
    const int blocks = 1 + int(heard) / BLOCK_SIZE_OVERSAMPLED;
    // The mean of a sweep would pull the strings to one side for as long as they ring.
    const float mean =
        signal == StringExciter::sweep && stiffness_lag.value >= 0.f ? StringExciter::sweep_mean : 0.f;
    exciter.skip(int(10.f * cycle) - blocks * BLOCK_SIZE_OVERSAMPLED);
    for (int i = 0; i < blocks; ++i) {
        alignas(16) StringExciter::Block burst;
        exciter.render(signal, burst);
        for (auto& string : burst)
            for (float& x : string) x = (x - mean) * level;
        stiffen(burst, 0, BLOCK_SIZE_OVERSAMPLED);
        for (const int string : {0, 1}) line[string].write(burst[string], BLOCK_SIZE_OVERSAMPLED);
    }
}

// ---- Rendering

void StringOscillator::render_sound(float pitch, float drift, bool, bool fm, float fm_depth)
{
    const int chosen = int_value(p_exciter);
    if (chosen < 0 || chosen > audio_input) { // of a later version: silence
        std::fill_n(output_left, BLOCK_SIZE_OVERSAMPLED, 0.f);
        return;
    }
    const bool may_sound = follow_exciter(chosen), burst = mode < first_constant;
    const auto signal = StringExciter::Signal(mode % StringExciter::n_signals);
    const float level_knob = may_sound ? limit_range(value(p_exciter_level), 0.f, 1.f) : 0.f;
    exciter_level_lag.new_value(burst ? level_of_burst(level_knob) : level_of_constant(level_knob));
    tune(pitch, drift);
    set_stiffness();
    if (!is_struck && mode != audio_input) strike(signal, burst ? 1.f : exciter_level_lag.value, fm);
    is_struck = true;

    alignas(16) Block delay[2], sound[2], level;
    for (const int string : {0, 1}) delay_lag[string].process_block(delay[string]);
    if (fm) bend(delay, fm_depth);
    exciter_level_lag.process_block(level);
    if (burst)
        vibrate(delay, fm, sound, [&](int, int i, float& heard) { return heard *= level[i]; });
    else if (mode == audio_input)
        vibrate(delay, fm, sound, [&](int string, int i, float heard) {
            return heard + storage->audio_in[string][i] * level[i];
        });
    else {
        alignas(16) StringExciter::Block excitation;
        exciter.render(signal, excitation);
        vibrate(delay, fm, sound,
                [&](int string, int i, float& heard) { return heard += excitation[string][i] * level[i]; });
    }
    mix(sound);
}

// Another exciter under a note: what keeps the strings moving fades out before the next one fades in, as a
// step would strike them. False as long as it does.
bool StringOscillator::follow_exciter(int chosen)
{
    if (is_struck && mode != chosen) {
        if (mode >= first_constant && exciter_level_lag.value > 0.001f) return false;
        exciter_level_lag.restart();
        if (chosen >= first_constant) exciter_level_lag.new_value(0.f);
    }
    mode = chosen;
    return true;
}

void StringOscillator::tune(float pitch, float drift)
{
    auto frequency_of = [this](float note) {
        return storage->note_to_pitch(std::min(note, highest_pitch)) * midi_0_frequency;
    };
    Parameter& setting = osc_storage->p[p_detune];
    const float detune = setting.apply_extended_range(value(p_detune));
    const double frequency[] = {frequency_of(pitch + drift * drift_noise.step()),
                                setting.absolute ? std::max(frequency_of(pitch) + 16. * detune, 10.)
                                                 : frequency_of(pitch + detune)};
    for (const int string : {0, 1}) {
        exciter.set_step(string, frequency[string] * storage->dsamplerate_os_inv);
        delay_lag[string].new_value(limit_range(float(storage->dsamplerate_os / frequency[string]),
                                                StringDelayLine::shortest, StringDelayLine::longest));
    }
}

// Below 0 the strings lose treble with each turn, above 0 they lose bass. Each has a filter of its own: one
// that glided from side to side would sweep a notch through the strings and choke them.
void StringOscillator::set_stiffness()
{
    auto omega = [this](float semitones) { return omega_of_note(semitones, storage->dsamplerate_os_inv); };
    stiffness_lag.new_value(limit_range(value(p_stiffness), -1.f, 1.f));
    const float stiffness = stiffness_lag.is_silent() ? 0.f : stiffness_lag.value;
    const bool loses_bass = stiffness > 0.f;
    if (is_struck)
        bass_loss.set_target(limit_range(bass_loss.target + (loses_bass ? 0.25f : -0.25f), 0.f, 1.f));
    else
        bass_loss.restart_at(loses_bass);

    // A filter that was left out starts anew.
    if (bass_loss.current == 0.f) bass_filter.reset();
    if (bass_loss.current == 1.f) treble_filter.reset();
    if (bass_loss.target > 0.f) bass_filter.set_low_cut(omega(130.f * std::max(stiffness, 0.f) - 70.f));
    // A filter costs time, which would lower the pitch: at 0 there is none, however high the rate.
    if (bass_loss.target < 1.f)
        treble_filter.coeff_lowpass(stiffness < 0.f ? omega(100.f + 90.f * stiffness) : no_cut, 0.707);
    stiffness_lag.process();
}

void StringOscillator::stiffen(Block (&strings)[2], int from, int count)
{
    float *const left = strings[0] + from, *const right = strings[1] + from;
    if (bass_loss.current == bass_loss.target)
        return bass_loss.target == 0.f ? treble_filter.process(left, right, count)
                                       : bass_filter.process(left, right, count);

    alignas(16) Block without_bass[2], share;
    bass_loss.store_block(share, BLOCK_QUADS_OVERSAMPLED);
    for (const int string : {0, 1}) std::copy_n(strings[string] + from, count, without_bass[string]);
    bass_filter.process(without_bass[0], without_bass[1], count);
    treble_filter.process(left, right, count);
    for (const int string : {0, 1})
        for (int i = 0; i < count; ++i) {
            float& x = strings[string][from + i];
            x += share[from + i] * (without_bass[string][i] - x);
        }
}

// FM makes the strings longer and shorter.
void StringOscillator::bend(Block (&delay)[2], float fm_depth)
{
    alignas(16) Block depth;
    fm_depth_lag.new_value(3.f / 16.f * fm_depth);
    fm_depth_lag.process_block(depth);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 factor = exp_pade(clamp(f4::load_unaligned(fm_source + i) * f4::load(depth + i), -6.f, 4.f));
        for (auto& string : delay)
            clamp(f4::load(string + i) * factor, StringDelayLine::shortest, StringDelayLine::longest)
                .store(string + i);
    }
}

// What comes out of a string is heard and goes in again. excite (string, sample, what came out) gives what
// goes in, and may change what is heard.
template <class Excite>
void StringOscillator::vibrate(const Block (&delay)[2], bool fm, Block (&sound)[2], Excite excite)
{
    alignas(16) Block decay[2], loop[2];
    f4 shortest = StringDelayLine::longest;
    for (const int string : {0, 1}) {
        decay_lag[string].new_value(gain_of_decay(limit_range(value(p_decay_1 + string), 0.f, 1.f)));
        decay_lag[string].process_block(decay[string]);
        f4 longest = 0.f;
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            shortest = min(shortest, f4::load(delay[string] + i));
            longest = max(longest, f4::load(delay[string] + i));
        }
        line[string].reach_back(largest_lane(longest));
    }

    // What goes in now comes out a turn later: so many samples need not wait for each other.
    const int run = StringDelayLine::run_length(-largest_lane(-shortest));
    for (int from = 0; from < BLOCK_SIZE_OVERSAMPLED; from += run) {
        const int count = std::min(run, BLOCK_SIZE_OVERSAMPLED - from), end = from + count;
        for (const int string : {0, 1}) {
            if (fm)
                line[string].read(delay[string] + from, sound[string] + from, count);
            else
                line[string].read_gliding(delay[string] + from, sound[string] + from, count);
            for (int i = from; i < end; ++i)
                loop[string][i] = std::min(std::max(-1.f, excite(string, i, sound[string][i])), 1.f);
        }
        stiffen(loop, from, count);
        for (const int string : {0, 1}) {
            for (int i = from; i < end; ++i) loop[string][i] *= decay[string][i];
            line[string].write(loop[string] + from, count);
        }
    }
}

void StringOscillator::mix(const Block (&sound)[2])
{
    alignas(16) Block balance;
    balance_lag.new_value(0.5f + 0.5f * limit_range(value(p_balance), -1.f, 1.f));
    balance_lag.process_block(balance);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 first = f4::load(sound[0] + i), second = f4::load(sound[1] + i);
        const f4 x = clamp(first + (second - first) * f4::load(balance + i), -2.f, 2.f);
        ((1.5f - 0.5f * x * x) * x).store(output_left + i);
    }
}
