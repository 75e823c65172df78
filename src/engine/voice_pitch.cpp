// Where a voice's pitch comes from: key, tuning, glide, bend and octaves.

#include "common/dsp/tables.h"
#include "common/storage/storage.h"
#include "engine/voice.h"

#include <cmath>

float OvrinVoice::note_pitch()
{
    const float played = float(note.key) + note.detune + mpe_bend.get_output() * storage.mpe_pitch_bend_range;
    if (storage.mts_connected) {
        if (storage.oddsound_retune_mode == 0 || mts_retuned_key != note.key) {
            mts_retuned_key = note.key;
            mts_retuning = storage.mts_client.retuning(note.key, note.channel);
        }
        return played + mts_retuning;
    }
    const bool retuned =
        !storage.is_standard_tuning && storage.tuning_application_mode == TuningState::at_midi_input;
    return retuned ? storage.retuned_note(played) : played;
}

void OvrinVoice::update_pitch()
{
    const bool scale_octaves =
        !storage.is_standard_tuning && storage.tuning_application_mode == TuningState::after_modulation;
    octave_size = scale_octaves ? float(storage.notes_in_scale()) : 12.f;

    const float bend = modsources[ms_pitchbend]->get_output();
    const int bend_range = bend > 0.f ? local_int(scene.pbrange_up) : local_int(scene.pbrange_dn);
    pitch_offset = (scene.pitch.extend_range ? 12.f : 1.f) * local(scene.pitch) + float(bend_range) * bend +
                   float(local_int(scene.octave)) * octave_size;
    pitch = pitch_offset + glide_key;
    keytrack_source.set_output((pitch - float(local_int(scene.ktrkroot))) * (1.f / 12.f));
}

float OvrinVoice::glide_position() const
{
    switch (scene.portamento.porta_curve) {
    case -1:
        return portamento_curve_log(glide_phase);
    case 1:
        return portamento_curve_exp(glide_phase);
    default:
        return glide_phase;
    }
}

// Puts the gliding key on its way, in whole semitones if wished. The way itself is returned.
float OvrinVoice::glide()
{
    const float position = glide_position();
    const float key = (1.f - position) * glide_source_key + position * note_pitch();
    const int whole_key = int(std::floor(key + 0.5f));
    glide_key = scene.portamento.porta_gliss ? float(whole_key) : key;
    glide_retriggers = scene.portamento.porta_retrigger && whole_key != last_whole_glide_key;
    if (glide_retriggers) last_whole_glide_key = whole_key;
    return key;
}

void OvrinVoice::advance_portamento()
{
    if (glide_phase >= 1.f) {
        glide_key = note_pitch();
        return;
    }
    const Parameter& portamento = scene.portamento;
    float rate = storage.envelope_rate_linear(local(portamento));
    if (portamento.temposync) rate *= storage.temposyncratio;
    if (portamento.porta_const_rate) {
        const int notes = storage.is_standard_tuning ? 12 : storage.notes_in_scale();
        const float octaves = std::fabs(note_pitch() - glide_source_key) / float(notes > 1 ? notes : 12);
        rate /= octaves + 0.00001f;
    }
    glide_phase += rate;
    if (glide_phase < 1.f)
        glide();
    else
        glide_key = note_pitch();
}

void OvrinVoice::change_key(int key)
{
    glide_source_key = glide_phase >= 1.f ? note_pitch() : glide();
    note.key = key;
    glide_phase = 0.f;
}

// The pitch that an oscillator plays: its octave, key tracking and offset, which may be one in hertz.
float OvrinVoice::oscillator_pitch(int i) const
{
    const OscillatorStorage& settings = scene.osc[i];
    const float base = (local_on(settings.keytrack) ? pitch : pitch_offset + 60.f) +
                       float(local_int(settings.octave)) * octave_size;
    const float offset = local(settings.pitch) * (settings.pitch.extend_range ? 12.f : 1.f);
    if (!settings.pitch.absolute) return base + offset;

    // Look the shifted frequency up between the whole notes around it.
    const auto ratio = [this](int n) { return storage.note_to_pitch(float(n)); };
    const int lowest = -256, highest = 254;
    int n = std::min(std::max(int(std::floor(base)), lowest), highest);
    const float from = base - float(n);
    float target = ratio(n) + from * (ratio(n + 1) - ratio(n)) + offset * 10.f / float(midi_0_frequency);
    if (target < 0.f) target = 0.01f;
    while (n < highest && ratio(n + 1) <= target) ++n;
    while (n > lowest && ratio(n) > target) --n;
    return float(n) + (target - ratio(n)) / (ratio(n + 1) - ratio(n));
}
