/*
 * Sets the engine up and takes it through starts, stops and changes of sample rate, apart from the
 * rendering of blocks. Stopping has two halves: set_processing only raises has_stopped, and
 * finish_stopping later ends the notes, run by the loader thread or by finish_changes. Work that
 * touches what sounds runs with the AudioGate held exclusively, so that no block runs into it.
 * Jobs for the patch take patch_mutex on the loader thread instead.
 */
#include "engine/synthesizer.h"

#include "common/base/version.h"
#include "common/storage/user_defaults.h"
#include "engine/audio_gate.h"

OvrinSynthesizer::OvrinSynthesizer(const OvrinStorage::Folders& folders)
    : storage(folders), modulation(storage, played), effects(storage, modulation, editor),
      parameters(storage, played, effects, changes, editor), patches(storage, editor, gate, *this),
      loader("ovrin patches", [this] { work_in_background(); })
{
    sources.set_controller_smoothing_mode(UserDefaults::get(storage, preferences::smoothing_mode));
    storage.pitch_smoothing_mode = UserDefaults::get(storage, preferences::pitch_smoothing_mode);
    storage.set_mpe_pitch_bend_range(UserDefaults::get(storage, preferences::mpe_bend_range));

    OvrinPatch& patch = storage.get_patch();
    for (int scene = 0; scene < n_scenes; ++scene) {
        patch.scene[scene].fb_config.value.i = fc_wide;
        patch.scene[scene].vca_level.value.f = -5.f; // dB: as loud as the factory patches
        // Taken after the defaults above, so that the scene's working values start out with them.
        patch.copy_scene_values(patch.scene_values(scene), scene);
        players[scene].reserve_voices();
    }
    patch.copy_global_values(patch.global_values());
    patch.name = patch.category = "Init";
    patch.comment.clear();
    patch.author = program_maker;

    parameters.keep_first_values();
}

OvrinSynthesizer::~OvrinSynthesizer()
{
    // The loader goes first, since its work may stop the same players.
    loader.stop();
    for (ScenePlayer& player : players) player.stop();
}

void OvrinSynthesizer::while_stopped(const std::function<void()>& work)
{
    // The first test spares a running engine the exclusive hold. Audio may start before the hold
    // is gained, hence the second test.
    if (gate.is_processing()) return;
    const AudioGate::Exclusive exclusive(gate);
    if (!gate.is_processing()) work();
}

void OvrinSynthesizer::work_in_background()
{
    if (has_stopped) while_stopped([this] { finish_stopping(); });
    if (effects.has_work()) {
        const std::lock_guard lock(storage.patch_mutex);
        effects.work();
    }
    if (changes.has_work()) {
        const std::lock_guard lock(storage.patch_mutex);
        changes.reserve_oscillators();
    }
    if (effects.has_requests()) while_stopped([this] { effects.apply_requests(); }); // no block does it
    patches.load_when_silent();
}

std::unique_ptr<Instrument> create_instrument()
{
    return std::make_unique<OvrinSynthesizer>();
}

void OvrinSynthesizer::set_host_name(const std::string& name)
{
    name_of_host = name;
    // The host's name decides only the value handed over as the default, so this waits until the
    // host is known.
    extra_outputs =
        UserDefaults::get_int(storage, preferences::extra_outputs.key, !name.starts_with("Fruit")) != 0;
}

void OvrinSynthesizer::set_extra_outputs(bool active)
{
    extra_outputs = active;
    UserDefaults::set(storage, preferences::extra_outputs, active);
}

void OvrinSynthesizer::set_samplerate(float rate)
{
    // Written as a negation so that NaN is turned away along with zero and negative rates.
    if (!(rate > 0.f) || rate == storage.samplerate) return; // hosts that look for plug-ins may not know one
    const AudioGate::Exclusive exclusive(gate);
    stop_all_sound();
    storage.set_samplerate(rate);
    effects.follow_samplerate();
}

// Also on the audio thread, which waits for nobody: what played is ended by the loader,
// or by what comes next.
void OvrinSynthesizer::set_processing(bool active)
{
    if (active) {
        late_messages.drop_notes(); // whose keys may never go up
        mixer.begin_anew();
    }
    else
        has_stopped = true;
    // The flag is up before the gate closes, and the loader wakes after it: woken earlier, it
    // could find audio still running and leave the notes alone.
    gate.set_processing(active);
    if (!active) loader.wake();
}

void OvrinSynthesizer::finish_stopping()
{
    // The plain read keeps the usual case cheap. The exchange lets just one of several callers
    // through.
    if (!has_stopped || !has_stopped.exchange(false)) return;
    finish_playing();
    mixer.begin_anew();
}

void OvrinSynthesizer::apply_requests()
{
    if (!gate.is_processing()) finish_changes(PendingChanges::all);
}

// Blocks see to that while they come, and nobody hears it when they don't.
void OvrinSynthesizer::finish_changes(PendingChanges::Kind kind)
{
    changes.wait_for_blocks(kind);
    if (has_stopped) while_stopped([this] { finish_stopping(); });
    changes.finish(kind);
}

void OvrinSynthesizer::update_tempo()
{
    // Without a running engine nothing is read, and the last tempo stays.
    if (const AudioGate::Running running(gate); running) read_tempo();
}

void OvrinSynthesizer::read_tempo()
{
    editor.tempo.store(time_data.tempo, std::memory_order_relaxed);
    editor.song_position.store(time_data.song_position, std::memory_order_relaxed);
    editor.time_sig_numerator.store(time_data.time_sig_numerator, std::memory_order_relaxed);
    editor.time_sig_denominator.store(time_data.time_sig_denominator, std::memory_order_relaxed);
    storage.songpos = time_data.song_position;
    storage.follow_tempo(time_data.tempo);
}

void OvrinSynthesizer::finish_playing()
{
    // set_samplerate goes straight to stop_all_sound instead, so a held pedal outlasts a new rate.
    controllers.release_pedals();
    stop_all_sound();
}

void OvrinSynthesizer::stop_all_sound()
{
    for (ScenePlayer& player : players) player.stop();
    effects.reset_all();
    mixer.reset();
}
