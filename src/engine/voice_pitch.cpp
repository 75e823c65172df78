// Where a voice's pitch comes from: key, tuning, glide, bend and octaves.

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "common/storage/storage.h"
#include "engine/voice.h"

#include <cmath>

// Of a key and an offset from it, in the instance's tuning.
float OvrinVoice::tuned(int key, float offset)
{
    const float played = float(key) + offset;
    if (storage.mts_connected) {
        if (storage.oddsound_retune_mode == 0 || mts_retuned_key != key) {
            mts_retuned_key = key;
            mts_retuning = storage.mts_client.retuning(key, note.channel);
        }
        return played + mts_retuning;
    }
    const bool retuned =
        !storage.is_standard_tuning && storage.tuning_application_mode == TuningState::at_midi_input;
    return retuned ? storage.retuned_note(played) : played;
}

float OvrinVoice::note_pitch()
{
    return tuned(note.key, note.detune + mpe_bend.get_output() * storage.mpe_pitch_bend_range);
}

void OvrinVoice::update_pitch()
{
    octave_size = storage.is_retuned() ? float(storage.notes_in_scale()) : 12.f; // keys, or semitones

    const float bend = scene.modsources[ms_pitchbend]->get_output();
    const int bend_range = bend > 0.f ? local_int(scene.pbrange_up) : local_int(scene.pbrange_dn);
    pitch_offset = (scene.pitch.extend_range ? 12.f : 1.f) * local(scene.pitch) + float(bend_range) * bend +
                   float(local_int(scene.octave)) * octave_size;
    pitch = pitch_offset + glide_key;
    keytrack_source.set_output((pitch - float(local_int(scene.ktrkroot))) * (1.f / 12.f));
}

// ---- Glides. They count from the note, so that a bend or another tuning moves a gliding note at once.

void OvrinVoice::start_glide(float way)
{
    glide_way = way;
    glide_phase = 0.f;
    last_whole_step = std::floor(way + 0.5f);
}

// The part of the glide that is still to go.
float OvrinVoice::glide_rest() const
{
    if (glide_phase >= 1.f) return 0.f;
    switch (scene.portamento.porta_curve) {
    case -1:
        return glide_way * (1.f - portamento_curve_log(glide_phase));
    case 1:
        return glide_way * (1.f - portamento_curve_exp(glide_phase));
    default:
        return glide_way * (1.f - glide_phase);
    }
}

void OvrinVoice::advance_portamento()
{
    glide_key = note_pitch();
    if (glide_phase >= 1.f) return;

    const Parameter& portamento = scene.portamento;
    float rate = LocalValues{&storage, local_values}.stage_rate(portamento);
    if (portamento.porta_const_rate) {
        const float octave = octave_size > 1.f ? octave_size : 12.f;
        rate /= std::fabs(glide_way) / octave + 0.00001f;
    }
    glide_phase += rate;
    if (glide_phase >= 1.f) return;

    const float rest = glide_rest(), whole_step = std::floor(rest + 0.5f);
    glide_key += portamento.porta_gliss ? whole_step : rest;
    glide_retriggers = portamento.porta_retrigger && whole_step != last_whole_step;
    if (glide_retriggers) last_whole_step = whole_step;
}

// From the pitch that sounds, with the bend of the finger that leads now.
void OvrinVoice::slide_to(int key, int channel, const MidiChannelState& state)
{
    const float from = note_pitch() + glide_rest();
    note.key = key;
    note.channel = channel;
    note.voice_channel = &state;
    is_touched = true;
    mpe_bend.set_at_once(float(state.pitch_bend) / 8192.f);
    start_glide(from - note_pitch());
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
    int n = int(std::floor(limit_range(base, float(lowest), float(highest))));
    const float from = base - float(n);
    float target = ratio(n) + from * (ratio(n + 1) - ratio(n)) + offset * 10.f / float(midi_0_frequency);
    if (target < 0.f) target = 0.01f;
    while (n < highest && ratio(n + 1) <= target) ++n;
    while (n > lowest && ratio(n) > target) --n;
    return float(n) + (target - ratio(n)) / (ratio(n + 1) - ratio(n));
}
