// One block of 32 samples, in the order in which it is heard.

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "engine/audio_gate.h"
#include "engine/modulation/local_values.h"
#include "engine/synthesizer.h"

#include <algorithm>
#include <utility>

namespace
{
enum FxSlot
{
    insert_a1,
    insert_a2,
    insert_b1,
    insert_b2,
    send_1,
    send_2,
    global_1,
    global_2
};
}

void OvrinSynthesizer::process()
{
    if (renders_offline) finish_loading();
    const AudioGate::Running running(gate, renders_offline);
    const float fade = running ? patches.next_gain() : 0.f;
    if (patches.is_silent()) loader.wake();
    if (fade == 0.f) {
        for (float* channel : output) clear_block(channel, BLOCK_QUADS);
        for (auto& scene : sceneout)
            for (float* channel : scene) clear_block(channel, BLOCK_QUADS);
        cut_fade.process(*this, true);
        return;
    }
    catch_up();
    for (auto& scene : sceneout)
        for (float* channel : scene) clear_block_antidenormal(channel, BLOCK_QUADS_OVERSAMPLED);

    bool active[n_scenes];
    int rendered = 0;
    {
        std::unique_lock lock(storage.engine_mutex);
        take_input();
        process_control();
        set_block_gains(fade);
        for (int scene = 0; scene < n_scenes; ++scene) {
            active[scene] = !players[scene].is_silent();
            rendered += render_scene(scene, lock);
        }
    }
    editor.voice_count.store(rendered, std::memory_order_relaxed);

    for (int scene = 0; scene < n_scenes; ++scene) {
        if (active[scene]) {
            clip_scene(scene, BLOCK_QUADS_OVERSAMPLED);
            halfband_scene[scene].downsample_block(sceneout[scene][0], sceneout[scene][1],
                                                   BLOCK_SIZE_OVERSAMPLED);
        }
        cut_lows(scene, active[scene]);
        if (active[scene]) clip_scene(scene, BLOCK_QUADS);
    }
    run_inserts(active);
    for (int scene = 0; scene < n_scenes; ++scene)
        if (active[scene]) clip_scene(scene, BLOCK_QUADS);
    for (int channel = 0; channel < 2; ++channel)
        add_block(sceneout[0][channel], sceneout[1][channel], output[channel], BLOCK_QUADS);
    run_sends_and_globals(active);
    finish_output();
    cut_fade.process(*this, false);
}

void OvrinSynthesizer::take_input()
{
    auto& oversampled = storage.audio_in;
    auto& plain = storage.audio_in_non_os;
    if (!input_connected) {
        for (int channel = 0; channel < 2; ++channel) {
            clear_block_antidenormal(oversampled[channel], BLOCK_QUADS_OVERSAMPLED);
            clear_block_antidenormal(plain[channel], BLOCK_QUADS);
        }
        return;
    }
    const auto upsample = [&](const float* left, const float* right) {
        halfband_input.upsample_block(left, right, oversampled[0], oversampled[1], BLOCK_SIZE_OVERSAMPLED);
    };
    const bool voices_listen = !players[0].is_silent() || !players[1].is_silent();
    // The filter goes on from the last block as if it had never rested.
    if (!std::exchange(voices_listened, voices_listen) && voices_listen) upsample(plain[0], plain[1]);
    for (int channel = 0; channel < 2; ++channel) {
        hardclip_block8(input[channel], BLOCK_QUADS);
        copy_block(input[channel], plain[channel], BLOCK_QUADS);
    }
    if (voices_listen) upsample(input[0], input[1]);
}

void OvrinSynthesizer::set_block_gains(float fade)
{
    OvrinPatch& patch = storage.get_patch();
    const ParameterValue* globals = patch.global_values();
    master_gain.set_target_smoothed(db_to_linear(globals[patch.volume.id].f));
    fade_gain.set_target(fade);

    for (int send = 0; send < 2; ++send) {
        if (!effects[send_1 + send]) continue;
        fx_return_level[send].set_target_smoothed(
            cubed_level(globals[patch.fx[send_1 + send].return_level.id].f));
        for (int scene = 0; scene < n_scenes; ++scene) {
            const Parameter& level = patch.scene[scene].send_fx[send];
            send_level[send][scene].set_target_smoothed(
                cubed_level(patch.scene_values(scene)[level.scene_index].f));
        }
    }
}

// The lock is held around the voices only.
int OvrinSynthesizer::render_scene(int scene, std::unique_lock<std::recursive_mutex>& lock)
{
    ScenePlayer& player = players[scene];
    const int voices = player.render_voices();
    if (voices > 0) lock.unlock();
    player.run_filters(sceneout[scene][0], sceneout[scene][1]);
    if (scene == 0 && storage.active_audio_input_oscillators > 0)
        for (int channel = 0; channel < 2; ++channel)
            copy_block(sceneout[0][channel], storage.audio_other_scene[channel], BLOCK_QUADS_OVERSAMPLED);
    if (voices > 0) lock.lock();
    player.free_ended_voices();
    return voices;
}

void OvrinSynthesizer::cut_lows(int scene, bool active)
{
    const Parameter& cutoff = storage.get_patch().scene[scene].lowcut;
    low_cuts[scene].process(!cutoff.deactivated,
                            storage.get_patch().scene_values(scene)[cutoff.scene_index].f,
                            storage.dsamplerate_inv, active, sceneout[scene][0], sceneout[scene][1]);
}

void OvrinSynthesizer::run_inserts(bool (&active)[n_scenes])
{
    for (int slot = insert_a1; slot <= insert_b2; ++slot) {
        const int scene = slot >= insert_b1;
        active[scene] = effects.process(slot, sceneout[scene][0], sceneout[scene][1], active[scene]);
    }
}

void OvrinSynthesizer::run_sends_and_globals(const bool (&active)[n_scenes])
{
    const bool scenes_active = active[0] || active[1];
    bool any_active = scenes_active;

    for (int send = 0; send < 2; ++send) {
        if (!effects.plays(send_1 + send)) continue;
        float* left = send_bus[send][0];
        float* right = send_bus[send][1];
        clear_block_antidenormal(left, BLOCK_QUADS);
        clear_block_antidenormal(right, BLOCK_QUADS);
        for (int scene = 0; scene < n_scenes; ++scene)
            send_level[send][scene].mac_2_blocks_to(sceneout[scene][0], sceneout[scene][1], left, right,
                                                    BLOCK_QUADS);
        any_active |= effects.process(send_1 + send, left, right, scenes_active);
        fx_return_level[send].mac_2_blocks_to(left, right, output[0], output[1], BLOCK_QUADS);
    }
    for (int slot = global_1; slot <= global_2; ++slot)
        any_active = effects.process(slot, output[0], output[1], any_active);
}

void OvrinSynthesizer::finish_output()
{
    master_gain.multiply_2_blocks(output[0], output[1], BLOCK_QUADS);
    fade_gain.multiply_2_blocks(output[0], output[1], BLOCK_QUADS);

    const int clip = storage.get_patch().hardclip_mode_global;
    for (int channel = 0; channel < 2; ++channel) {
        auto& peak = editor.vu_peak[channel];
        const float fallen = std::min(peak.load(std::memory_order_relaxed) * storage.vu_falloff, 2.f);
        peak.store(std::max(fallen, get_absmax_block(output[channel], BLOCK_QUADS)),
                   std::memory_order_relaxed);

        if (clip == 1) hardclip_block8(output[channel], BLOCK_QUADS);
        if (clip == 2) hardclip_block(output[channel], BLOCK_QUADS);
    }
    for (auto& scene : sceneout) fade_gain.multiply_2_blocks(scene[0], scene[1], BLOCK_QUADS);
}

void OvrinSynthesizer::clip_scene(int scene, int quads)
{
    const int mode = storage.get_patch().hardclip_mode_scene[scene];
    for (float* channel : sceneout[scene]) {
        if (mode == 1) hardclip_block8(channel, quads);
        if (mode == 2) hardclip_block(channel, quads);
    }
}
