// One block of 32 samples.

#include "common/dsp/block_ops.h"
#include "engine/audio_gate.h"
#include "engine/synthesizer.h"

void OvrinSynthesizer::process()
{
    // Offline, loading is finished first, so the block doesn't depend on how fast the loader is.
    // The gate is held until the method returns, and a gain of 0 skips control and voices
    // altogether.
    if (renders_offline) finish_loading();
    const AudioGate::Running running(gate, renders_offline);
    const float gain = running ? patches.next_gain() : 0.f;
    if (patches.is_silent()) loader.wake();
    if (gain == 0.f) return mixer.pass_silence();
    catch_up();
    mixer.process(render_scenes(), gain);
}

// Returns which of them sound.
std::array<bool, n_scenes> OvrinSynthesizer::render_scenes()
{
    // A scene without voices may write nothing, so the last block must not remain here.
    for (auto& scene : sceneout)
        for (float* channel : scene) clear_block_antidenormal(channel, BLOCK_QUADS_OVERSAMPLED);

    std::array<bool, n_scenes> is_active;
    int voices = 0;
    std::unique_lock lock(storage.engine_mutex);
    mixer.take_input(!players[0].is_silent() || !players[1].is_silent());
    process_control();
    for (int scene = 0; scene < n_scenes; ++scene) {
        // Asked after process_control(), which may start notes, and before rendering, which may
        // free the last voice: its final block still counts.
        is_active[scene] = !players[scene].is_silent();
        voices += render_scene(scene, lock);
    }
    editor.voice_count.store(voices, std::memory_order_relaxed);
    return is_active;
}

// The lock is held around the voices only.
int OvrinSynthesizer::render_scene(int scene, std::unique_lock<std::recursive_mutex>& lock)
{
    ScenePlayer& player = players[scene];
    const int voices = player.render_voices();
    if (voices > 0) lock.unlock();
    player.run_filters(sceneout[scene][0], sceneout[scene][1]);
    // Scene 0 renders first, so the other scene finds this block's sound here, not the last one's.
    if (scene == 0 && storage.active_audio_input_oscillators > 0)
        for (int channel = 0; channel < 2; ++channel)
            copy_block(sceneout[0][channel], storage.audio_other_scene[channel], BLOCK_QUADS_OVERSAMPLED);
    // Freeing changes the voices and the pool, and the next scene's voices need the lock as well.
    if (voices > 0) lock.lock();
    player.free_ended_voices();
    return voices;
}
