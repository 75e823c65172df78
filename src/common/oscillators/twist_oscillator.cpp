#include "common/oscillators/twist_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/twist_controls.h"
#include "common/parameters/control_types.h"

#include <algorithm>
#include <cmath>

// clang-format off
constinit const OscillatorDescription TwistOscillator::description = {
    .parameters = {
        {p_engine, "Engine", ct_twist_engine, {.value = 0.f}},
        {p_harmonics, "Harmonics", ct_percent_bipolar_dynamic, {.value = 0.f}},
        {p_timbre, "Timbre", ct_percent_bipolar_dynamic, {.value = 0.f}},
        {p_morph, "Morph", ct_percent_bipolar_dynamic, {.value = 0.f}},
        {p_aux_mix, "Aux Mix", ct_percent_bipolar_dynamic_extendable, {.value = -1.f}},
        {p_lpg_response, "LPG Response", ct_percent_deactivatable, {.value = 0.f, .activity = Activity::off}},
        {p_lpg_decay, "LPG Decay", ct_percent, {.value = 0.f}},
    },
    .adjust = attach_engine_meanings,
    .set_defaults = [](OscillatorStorage& osc) { osc.p[p_aux_mix].extend_range = false; },
};
// clang-format on

TwistOscillator::TwistOscillator(SoundContext* storage, OscillatorStorage* osc_storage,
                                 const ParameterValue* values)
    : Oscillator(storage, osc_storage, values), voice(storage->engine_random),
      resampler(storage->dsamplerate_os)
{
}

// The engines are in equal temperament: whatever tuning there is, they get the note that has its pitch.
float TwistOscillator::engine_note(float pitch) const
{
    return 12.f * fast_log2(storage->note_to_pitch(pitch));
}

void TwistOscillator::follow_controls()
{
    // Modulation goes beyond the ends of controls, where the gate would howl.
    const auto from_unipolar = [this](int index) { return limit_range(value(index), 0.f, 1.f); };
    const auto from_bipolar = [this](int index) { return limit_range(0.5f * value(index) + 0.5f, 0.f, 1.f); };
    patch.engine = int_value(p_engine);
    harmonics.new_value(from_bipolar(p_harmonics));
    timbre.new_value(from_bipolar(p_timbre));
    morph.new_value(from_bipolar(p_morph));

    // The same on both sides, or the two sounds against each other.
    const float second = from_bipolar(p_aux_mix);
    left_mix.new_value(osc_storage->p[p_aux_mix].extend_range ? 1.f - second : second);
    right_mix.new_value(second);

    lpg_response.new_value(from_unipolar(p_lpg_response));
    lpg_decay.new_value(from_unipolar(p_lpg_decay));
}

// Once there, the gate stays until the end of the note: what it holds back would burst out.
void TwistOscillator::follow_gate()
{
    if (osc_storage->p[p_lpg_response].deactivated) return;
    patch.trigger_connected = true;
    patch.trigger = gate || is_new; // the key of a short note may be up already
}

void TwistOscillator::play(int samples)
{
    patch.harmonics = harmonics.value;
    patch.timbre = timbre.value;
    patch.morph = morph.value;
    patch.lpg_response = lpg_response.value;
    patch.lpg_decay = lpg_decay.value;
    for (auto* lag : {&harmonics, &timbre, &morph, &lpg_response, &lpg_decay}) lag->process();

    const auto next = resampler.next_input();
    voice.render(patch, next.out, next.aux, samples);
    resampler.add(samples);
}

// Nobody hears the first cycle or two: engines settle in them, and notes begin anywhere in their cycle. They
// are over in a moment, for they are played at another pitch. Strikes come later, with the first sample that
// is heard.
void TwistOscillator::start_note(const NoteStart& start)
{
    constexpr float fast = 58.f, slow = 20.f; // samples that count at either pitch; glides count half
    if (start.is_display) voice.draw_from(display_random);
    drift_noise.start(start.adrift);
    follow_controls();
    follow_gate();
    patch.trigger = false;
    is_new = true;

    const float note = engine_note(start.pitch);
    patch.note = note;
    if (quenna::engine_type(patch.engine).is_tone) {
        const float frequency = quenna::note_to_frequency(note);
        const float cycles = 1.f + float(first_phase(start)) + std::floor((fast + slow) * frequency);
        patch.note += 12.f * fast_log2((cycles - slow * frequency) / (fast * frequency));
        play(4); // waves glide to their pitch in the first call, and would drift apart in a long one
        play(20);
    }
    else
        play(24);
    play(24);
    patch.note = note;
    play(24);
    play(8);
    resampler.start_here();
}

// Another oscillator moves the pitch, for each sample of the engine.
void TwistOscillator::play_bent(float note, float fm_depth)
{
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED + 2];
    source[0] = last_fm;
    std::copy_n(fm_source, BLOCK_SIZE_OVERSAMPLED, source + 1);
    last_fm = source[BLOCK_SIZE_OVERSAMPLED + 1] = source[BLOCK_SIZE_OVERSAMPLED];

    const float amount = limit_range((amplitude_to_db(fm_depth) + 143.5f) * 0.00464684f, 0.f, 1.f);
    const float semitones = 137.f * 1.05f * amount * std::max(amount - 0.05f, 0.05f);
    while (resampler.needs_input()) {
        const float place = resampler.next_place() + 1.f;
        const int whole = int(place);
        const float fm = source[whole] + (place - float(whole)) * (source[whole + 1] - source[whole]);
        patch.note = note + semitones * fm;
        play(1);
    }
}

void TwistOscillator::render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth)
{
    follow_controls();
    follow_gate();
    is_new = false;
    patch.note = engine_note(pitch) + drift * drift_noise.step();
    if (fm)
        play_bent(patch.note, fm_depth);
    else
        while (resampler.needs_input()) play(4);

    alignas(16) Block main, second, left_share, right_share;
    resampler.read_block(main, second);
    left_mix.process_block(left_share);
    right_mix.process_block(right_share);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const f4 m = f4::load(main + i), to_second = f4::load(second + i) - m;
        (m + f4::load(left_share + i) * to_second).store(output_left + i);
        if (stereo) (m + f4::load(right_share + i) * to_second).store(output_right + i);
    }
}
