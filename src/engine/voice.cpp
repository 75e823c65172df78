/*
 * Runs a voice at control rate: once a block it turns envelopes, LFOs, channel state and the
 * scene's values into ramps for levels, gains and filter mix. The constructor connects the sources
 * and makes a first pass, which also creates the oscillators. From then on update_control_data
 * keeps a fixed order, because pitch needs the modulated values and new oscillators need the
 * pitch. Switches changed under a sounding note go through follow_setup, which starts a fade of
 * some blocks instead of a jump. let_go marks the key as up, while release and fast_release end
 * the note.
 */
#include "engine/voice.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "common/oscillators/oscillator_types.h"
#include "common/storage/storage.h"
#include "engine/played_values.h"

#include <algorithm>
#include <utility>

OvrinVoice::OvrinVoice(OvrinStorage& storage, const PlayedValues& played, int scene_index, const Setup& setup,
                       const Note& note)
    : storage(storage), played(played), scene(storage.get_patch().scene[scene_index]),
      scene_values(storage.get_patch().scene_values(scene_index)), setup(setup), scene_index(scene_index),
      note(note)
{
    // Comes before anything is modulated: until then modsources is empty, and the envelopes and
    // LFOs don't know local_values.
    connect_sources();
    glide_key = note_pitch();
    apply_own_sources();
    if (note.glides_from && local(scene.portamento) > scene.portamento.min_value.f) {
        // The way is measured between tuned pitches, not keys. If tuned gives 60 for the old key
        // and 64 for the new one, it is -4, and the note begins four semitones low. The values are
        // then applied again, because key tracking has to see the shifted pitch.
        const float from = tuned(*note.glides_from, 0.f), unbent = tuned(note.key, note.detune);
        start_glide(from - unbent);
        glide_key += glide_way;
        apply_own_sources();
    }

    amp_envelope.attack();
    filter_envelope.attack();
    for (LfoModulationSource& lfo : lfos) lfo.attack();

    // Every ramp of the first block starts from what the note begins with, and a soft attack from silence.
    const bool fades_in = amp_envelope.get_output() == 0.f;
    // Leaves every ramp on its way from zero to the note's value. The next ramp_to adds that whole
    // way before it aims anew, so it starts from the value itself.
    update_control_data();
    if (fades_in) stage.gain = stage.gain_delta = 0.f;
}

// To what a note reads once, as it begins. They may move its pitch, and key tracking follows that.
void OvrinVoice::apply_own_sources()
{
    modulate_local_values();
    update_pitch();
    modulate_local_values();
}

void OvrinVoice::connect_sources()
{
    OvrinPatch& patch = storage.get_patch();
    modsources = {};
    modsources[ms_velocity] = &velocity_source;
    modsources[ms_keytrack] = &keytrack_source;
    modsources[ms_polyaftertouch] = &poly_aftertouch;
    modsources[ms_ampeg] = &amp_envelope;
    modsources[ms_filtereg] = &filter_envelope;
    modsources[ms_timbre] = &timbre;
    modsources[ms_releasevelocity] = &release_velocity_source;
    velocity_source.set_output(float(note.velocity) / 127.f);

    // A note keeps the random and alternate values that it began with.
    for (int i = 0; i < 4; ++i) {
        // Relies on the two random and two alternate sources being neighbours in the numbering,
        // from ms_random_bipolar on. The values are copied, so later notes that draw new ones
        // don't disturb this one.
        frozen[i].set_output(scene.modsources[ms_random_bipolar + i]->get_output());
        modsources[ms_random_bipolar + i] = &frozen[i];
    }
    for (ControllerModulationSource* source : {&poly_aftertouch, &pressure, &timbre})
        source->assign(storage, storage.controller_smoothing_mode);
    mpe_bend.assign(storage, storage.pitch_smoothing_mode);
    poly_aftertouch.set_at_once(storage.poly_aftertouch[scene_index][note.key]);
    pressure.set_at_once(note.voice_channel->pressure);
    timbre.set_at_once(note.voice_channel->timbre);
    // Scales the bend to -1 to 1: 4096 gives 0.5.
    mpe_bend.set_at_once(float(note.voice_channel->pitch_bend) / 8192.f);

    for (int i = 0; i < n_lfos_voice; ++i) {
        lfos[i].assign(storage, scene.lfo[i], local_values, patch.stepsequences[scene_index][i],
                       patch.msegs[scene_index][i]);
        modsources[ms_lfo1 + i] = &lfos[i];
    }
    amp_envelope.assign(storage, scene.adsr[0], local_values);
    filter_envelope.assign(storage, scene.adsr[1], local_values);
}

// ---- Every block

void OvrinVoice::update_control_data()
{
    // Pressure and timbre move in follow_channel, after the values were modulated, so their new
    // state reaches the parameters one block later.
    run_modulators();
    modulate_local_values();
    follow_channel();

    advance_portamento();
    if (glide_retriggers) {
        glide_retriggers = false;
        for (AdsrEnvelope* envelope : {&amp_envelope, &filter_envelope})
            if (envelope->is_gated()) envelope->attack();
    }
    update_pitch();
    update_levels();
    update_output_gains();
    update_stage();
}

void OvrinVoice::run_modulators()
{
    for (int i = 0; i < n_lfos_voice; ++i) {
        // An LFO that no routing uses isn't run, and can't retrigger an envelope either.
        if (!scene.modsource_used[ms_lfo1 + i]) continue;
        lfos[i].process_block();
        if (lfos[i].retriggers_amp_envelope() && amp_envelope.is_gated()) amp_envelope.attack();
        if (lfos[i].retriggers_filter_envelope() && filter_envelope.is_gated()) filter_envelope.attack();
    }
    // The first LFO keeps time: vibrato is ready when a routing is drawn while a note sounds.
    if (!scene.modsource_used[ms_lfo1]) lfos[0].pass_block();

    // After the LFOs, so that an attack they have just triggered counts in this block.
    amp_envelope.process_block();
    filter_envelope.process_block();
    ended = ended || amp_envelope.has_ended();
}

void OvrinVoice::modulate_local_values()
{
    // Starts afresh from the scene's values, so that modulation doesn't pile up from one pass to
    // the next.
    std::copy_n(scene_values, n_scene_params, local_values);
    played.modulate(local_values, scene.modulation_voice, modsources);
    if (!note.mpe || plays_main_channel()) return;
    // Each note adds the pressure of its own channel then.
    std::array<ModulationSource*, n_modsources> finger{};
    // The other slots stay null: this pass over the scene's routings is there for the pressure
    // alone.
    finger[ms_aftertouch] = &pressure;
    played.modulate(local_values, scene.modulation_scene, finger);
}

void OvrinVoice::follow_channel()
{
    if (note.mpe) {
        const MidiChannelState& channel = *note.voice_channel;
        pressure.set_target(channel.pressure);
        if (scene.modsource_used[ms_aftertouch]) pressure.process_block();
        timbre.set_target(channel.timbre);
        timbre.process_block();
        mpe_bend.set_target(float(channel.pitch_bend) / 8192.f);
        mpe_bend.process_block();
    }
    if (scene.modsource_used[ms_polyaftertouch]) {
        // Once the key is up, the table's entry may belong to a new press of the same key, so the
        // target stays where let_go put it.
        if (is_touched) poly_aftertouch.set_target(storage.poly_aftertouch[scene_index][note.key]);
        poly_aftertouch.process_block();
    }
}

// Of a fade under a note. It is smooth at both ends.
static constexpr int blocks_of_fade = 8;
static constexpr float fade_step = 1.f / float(blocks_of_fade);
static float smooth(float x)
{
    // Flat at 0 and 1, with 0.5 in the middle: 0.125 gives about 0.043 and 0.875 about 0.957.
    return x * x * (3.f - 2.f * x);
}

void OvrinVoice::update_levels()
{
    if (fade_blocks > 0) {
        --fade_blocks;
        // Must precede the loop below, which reads audible and open. A new note has fade_blocks at
        // 1, so its first pass comes through here and creates its oscillators.
        fade_sources();
    }
    const float gain = db_to_linear(local(scene.level_pfg));
    for (int i = 0; i < SceneStorage::n_mixer_sources; ++i) {
        // In the first block silent sources get their levels too.
        if (!audible[i] && blocks > 0) continue;
        const float level = gain * cubed_level(local(scene.mixer[i].level));
        for (int filter = 0; filter < n_filters; ++filter)
            levels[i][filter].set_target(smooth(open[i][filter]) * level);
    }
}

// Goes on from where the last block's ramp ended.
static void ramp_to(float target, float& value, float& delta)
{
    // value is where the last block began. Adding the whole ramp brings it to where that block
    // ended, and delta then spreads the rest over this block's samples.
    value += delta * BLOCK_SIZE_OVERSAMPLED;
    delta = (target - value) * (1.f / BLOCK_SIZE_OVERSAMPLED);
}

void OvrinVoice::update_output_gains()
{
    const int configuration = setup.filters.configuration;
    float amplitude = 0.5f * cubed_level(local(scene.volume));
    // A note on the main channel counts that channel's pan once, others add both.
    const float channel_pan = note.voice_channel->pan + (plays_main_channel() ? 0.f : note.main_channel->pan);
    float pan = limit_range(local(scene.pan) + channel_pan, -1.f, 1.f);
    // Gives 1 in the centre, 0 at 1 and 1.5 at -1. The right side uses the same curve with the
    // sign turned. Beyond 1, which just the two stereo configurations reach, the gain goes
    // negative, down to -1.5 at 2.
    const auto left = [](float x) { return 1.f - 0.75f * x - 0.25f * x * x; };

    if (configuration == fc_wide || configuration == fc_stereo) {
        amplitude *= configuration == fc_wide ? 0.6666666f : 1.3333333f;
        const float second = limit_range(local(scene.pan2) + local(scene.pan), -2.f, 2.f);
        pan = limit_range(pan - local(scene.pan2), -2.f, 2.f);
        ramp_to(left(second) * amplitude, stage.out2_gain_l, stage.out2_gain_l_delta);
        ramp_to(left(-second) * amplitude, stage.out2_gain_r, stage.out2_gain_r_delta);
    }
    ramp_to(left(pan) * amplitude, stage.out_gain_l, stage.out_gain_l_delta);
    ramp_to(left(-pan) * amplitude, stage.out_gain_r, stage.out_gain_r_delta);
}

void OvrinVoice::update_stage()
{
    const int configuration = setup.filters.configuration;
    const float balance = local(scene.f_balance);
    const bool parallel = configuration >= fc_dual1 && configuration <= fc_stereo;
    // Side by side, the two filters share a sum of 1: a balance of 0.5 gives 0.25 and 0.75.
    // Otherwise the favoured side stays at 1 and the other falls, here to 0.5 and 1.
    ramp_to(parallel ? 0.5f - 0.5f * balance : std::min(1.f - balance, 1.f), stage.mix_a, stage.mix_a_delta);
    ramp_to(parallel ? 0.5f + 0.5f * balance : std::min(1.f + balance, 1.f), stage.mix_b, stage.mix_b_delta);

    // In decibels: with a sensitivity of -12, velocity 64 loses about 6 dB and 127 nothing.
    const float velocity_loss = (1.f - velocity_source.get_output()) * local(scene.vca_velsense);
    ramp_to(db_to_linear(velocity_loss + local(scene.vca_level)) * amp_envelope.get_output() *
                smooth(presence),
            stage.gain, stage.gain_delta);
    // Raised after use, so the first block behind new filters aims at silence and the ninth at
    // full gain.
    presence = std::min(presence + fade_step, 1.f);
    ramp_to(local(scene.feedback), stage.feedback, stage.feedback_delta);
    Parameter& drive = scene.wsunit.drive;
    ramp_to(db_to_linear(drive.apply_extended_range(local(drive))), stage.drive, stage.drive_delta);
}

// Whatever it hears is repeated: the sound comes in gently there.
void OvrinVoice::let_combs_join()
{
    for (FilterSetup& filter : filters) {
        if (filter.joined >= 1.f) continue;
        const float before = smooth(filter.joined);
        filter.joined += fade_step;
        // The ramp goes along the smooth curve: a step of joined from 0.5 to 0.625 takes the
        // coefficient from 0.5 to about 0.68.
        filter.maker.coeff[comb_input] = before;
        filter.maker.coeff_delta[comb_input] =
            (smooth(filter.joined) - before) * (1.f / BLOCK_SIZE_OVERSAMPLED);
    }
}

// ---- When a switch of the patch changed

void OvrinVoice::follow_setup(bool other_filters)
{
    // Eight blocks take a source from 1 to 0. The ninth finds both its place and its target at 0
    // and takes it off the audible ones.
    fade_blocks = blocks_of_fade + 1; // then it is silent
    // Added to what is there, so that a later change of other switches doesn't cancel filters that
    // still wait.
    has_new_filters |= other_filters;
    // Other filters know nothing of a note that goes on.
    if (other_filters && blocks > 0) presence = stage.gain = stage.gain_delta = 0.f;
}

// Where mute, solo or route are switched, a source fades in and out at each filter, and nothing else hears of
// it.
void OvrinVoice::fade_sources()
{
    // After new filters presence is still 0 here, as update_stage raises it later in the block.
    // Nobody hears the sources then, so they jump to their targets in one step.
    const bool is_heard = blocks > 0 && presence > 0.f;
    const float step = is_heard ? fade_step : 1.f;
    for (int i = 0; i < SceneStorage::n_mixer_sources; ++i) {
        audible[i] = false;
        for (int filter = 0; filter < n_filters; ++filter) {
            const float target = setup.opens[i][filter];
            float& x = open[i][filter];
            // Uses the place before this step, so a source that fades out is still rendered while
            // its level runs down to 0.
            audible[i] |= x + target > 0.f;
            if (x != target && !is_heard) levels[i][filter].restart();
            // Moves by at most one step and stops exactly at the target: 0.5 on its way to 1
            // becomes 0.625.
            x = std::clamp(target, x - step, x + step);
        }
    }
    choose_oscillators();
}

// Those that are heard or modulate others. Where one is replaced or gets another modulator under the note, it
// leads over by itself.
void OvrinVoice::choose_oscillators()
{
    using enum SceneStorage::MixerSource;
    const auto modulators_of = [](int i, int routing) {
        // A number that changes when an oscillator's modulators do. From fm_2_to_1 to
        // fm_3_to_2_to_1, oscillator 0 goes from 1 to 2 and oscillator 1 from 0 to 1, so both lead
        // over; oscillator 2 has no modulator and stays at 0.
        return i == 0 ? routing : i == 1 && routing == fm_3_to_2_to_1;
    };
    const int old_routing = std::exchange(fm_routing, setup.fm_routing);
    const bool first = audible[mix_o1] || audible[mix_ring12];
    const bool second =
        audible[mix_o2] || audible[mix_ring12] || audible[mix_ring23] || (fm_routing != fm_off && first);
    // Found from the end of the chain backwards. With just the first oscillator audible, fm_2_to_1
    // makes the second run too, and fm_both_to_1 all three.
    const bool third = audible[mix_o3] || audible[mix_ring23] || (fm_routing == fm_3_to_2_to_1 && second) ||
                       (fm_routing == fm_both_to_1 && first);
    const auto ran = std::exchange(osc_runs, {first, second, third});
    for (int i = 0; i < n_oscs; ++i) {
        // A resting oscillator keeps its old type. A new choice is noticed when it is needed
        // again.
        if (!osc_runs[i]) continue;
        std::unique_ptr<Oscillator> before;
        if (std::exchange(osc_type[i], setup.osc_type[i]) != setup.osc_type[i]) {
            before =
                std::exchange(osc[i], create_oscillator(osc_type[i], &storage, &scene.osc[i], local_values));
            // update_pitch has already run in this block, so the oscillator starts at the current
            // pitch.
            osc[i]->init(pitch, false, scene.drift.extend_range);
        }
        // One that didn't run has no sound to lead over from. If only the modulators changed, it
        // leads over from itself; a replaced one lives in before until this is done.
        if (ran[i] && blocks > 0 && (before || modulators_of(i, old_routing) != modulators_of(i, fm_routing)))
            osc[i]->lead_over_from(before ? *before : *osc[i]);
    }
}

// ---- The end of a note

void OvrinVoice::let_go(int velocity)
{
    // Only stored here. It becomes a modulation source in release, which a pedal may put off.
    release_velocity = velocity;
    if (!is_touched) return;
    is_touched = false;
    poly_aftertouch.set_target(storage.poly_aftertouch[scene_index][note.key]);
    if (plays_main_channel()) return;
    last_touch = *note.voice_channel; // which belongs to the next finger from now on
    // Points into the voice itself, so the voice must stay where it is in memory.
    note.voice_channel = &last_touch;
}

void OvrinVoice::release()
{
    amp_envelope.release();
    filter_envelope.release();
    for (LfoModulationSource& lfo : lfos) lfo.release();
    gate = false;
    release_velocity_source.set_output(float(release_velocity) / 127.f);
}

void OvrinVoice::fast_release()
{
    // A second call must not start the short fade again.
    if (fast_released) return;
    amp_envelope.fast_release();
    gate = false;
    fast_released = true;
}
