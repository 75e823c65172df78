// The control step of a block: requests of other threads, fresh parameter values,
// the sources and routings of scenes.

#include "engine/audio_gate.h"
#include "engine/patch_context.h"
#include "engine/synthesizer.h"

OvrinSynthesizer::PlayingScenes OvrinSynthesizer::playing_scenes() const
{
    const OvrinPatch& patch = storage.get_patch();
    if (patch.scenemode.value.i != sm_single) return {{true, true}};
    const int active = patch.scene_active.value.i;
    return {{active == 0, active == 1}};
}

void OvrinSynthesizer::process_control()
{
    gate.count_block();
    // What the patch is made of stays as it is while somebody looks at it.
    if (const std::unique_lock unseen(storage.patch_mutex, std::try_to_lock); unseen) changes.carry_out();
    if (effects.has_work() || changes.has_work()) loader.wake();
    effects.follow_switches();
    const PlayingScenes playing = playing_scenes();
    read_tempo();
    release_stopped_scenes(playing);
    start_latched_scenes(playing);
    played.step();

    refresh_values(playing);
    if (storage.poll_mts()) editor.refresh_editor = true;
}

// Offline nobody hears the block now: what was chosen, and is still read or built, sounds from the start.
void OvrinSynthesizer::finish_loading()
{
    await_patch();
    const std::lock_guard looking(storage.patch_mutex);
    const std::lock_guard lock(storage.engine_mutex);
    storage.finish_wavetable_loads();
    if (effects.has_work()) effects.work();
}

void OvrinSynthesizer::await_patch()
{
    if (renders_offline && patches.is_changing()) patches.load_waiting();
}

// What the next block plays with, and what notes begin with until then.
void OvrinSynthesizer::refresh_values(const PlayingScenes& playing)
{
    const bool is_heard = mixer.is_heard();
    played.refresh_globals(is_heard);
    if (!is_heard) sources.settle_macros();
    modulation.prepare_modsource_doprocess(playing.mask());
    for (int scene = 0; scene < n_scenes; ++scene)
        if (playing.scene[scene]) players[scene].run_sources();
    // The sources of the scene that plays, and of scene A when both do.
    OvrinPatch& patch = storage.get_patch();
    played.modulate(patch.global_values(), patch.modulation_global,
                    patch.scene[playing.scene[0] ? 0 : 1].modsources);
}

void OvrinSynthesizer::release_stopped_scenes(const PlayingScenes& playing)
{
    for (int scene = 0; scene < n_scenes; ++scene) {
        players[scene].follow_latch();
        if (!playing.scene[scene]) players[scene].release_latched();
        if (parameters.take_scene_release(scene) && !playing.scene[scene]) players[scene].free_voices();
    }
}

void OvrinSynthesizer::start_latched_scenes(const PlayingScenes& playing)
{
    for (int scene = 0; scene < n_scenes; ++scene)
        if (playing.scene[scene]) players[scene].start_latched();
}

void OvrinSynthesizer::play_anew()
{
    OvrinPatch& patch = storage.get_patch();
    stop_all_sound();
    finish_stopping(); // or the next block would, and take the new effects with it
    changes.reserve_oscillators();
    for (ScenePlayer& player : players) player.reserve_voices();
    patch.routings_changed = true;
    apply_performance_state(storage);
    effects.reload_all();
    for (SceneStorage& scene : patch.scene) OvrinPatch::declare_filter2_cutoff(scene);
    refresh_values({{true, true}});
}
