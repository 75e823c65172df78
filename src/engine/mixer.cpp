/*
 * Turns the scenes' double-rate blocks into the stereo output, and the host's input into what
 * voices and effects read. process() works in place in sound.sceneout: an active scene is clipped,
 * halved in rate and cut, goes through its inserts and is summed into sound.output, where sends,
 * globals and the final gains follow. The is_active flags travel along and let steps skip a silent
 * scene; an insert that still rings can set one again. What is left of them at the end becomes
 * `sounds`, which tells the next set_levels() whether levels may jump.
 */
#include "engine/mixer.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"
#include "common/patch/fx_slots.h"
#include "common/storage/storage.h"
#include "engine/editor_sync.h"
#include "engine/effect_rack.h"
#include "engine/instrument.h"
#include "engine/modulation/local_values.h"

#include <algorithm>
#include <utility>

// Modes other than 1 and 2 leave the channel as it is.
static void clip(float* channel, int quads, int mode)
{
    if (mode == 1) hardclip_block8(channel, quads);
    if (mode == 2) hardclip_block(channel, quads);
}

Mixer::Mixer(OvrinStorage& storage, EffectRack& effects, EditorSync& editor, Instrument& sound)
    : storage(storage), effects(effects), editor(editor), sound(sound)
{
}

void Mixer::take_input(bool voices_listen)
{
    auto& oversampled = storage.audio_in;
    auto& plain = storage.audio_in_non_os;
    if (!sound.input_connected) {
        halfband_input.reset(); // it comes back after silence
        for (int channel = 0; channel < 2; ++channel) {
            clear_block_antidenormal(oversampled[channel], BLOCK_QUADS_OVERSAMPLED);
            clear_block_antidenormal(plain[channel], BLOCK_QUADS);
        }
        return;
    }
    // When voices begin to listen, the last block goes through the filter first. `plain` still
    // holds that block, so this must stay above the copy; what it writes is overwritten by the
    // upsampling at the end.
    const auto upsample = [&](const float* left, const float* right) {
        halfband_input.upsample_block(left, right, oversampled[0], oversampled[1], BLOCK_SIZE_OVERSAMPLED);
    };
    // The filter goes on from the last block as if it had never rested.
    if (!std::exchange(voices_listened, voices_listen) && voices_listen) upsample(plain[0], plain[1]);
    // Clipped in place before the copy, so that effects and upsampler get the same limited input.
    for (int channel = 0; channel < 2; ++channel) {
        hardclip_block8(sound.input[channel], BLOCK_QUADS);
        copy_block(sound.input[channel], plain[channel], BLOCK_QUADS);
    }
    if (voices_listen) upsample(sound.input[0], sound.input[1]);
}

// In the order in which it is heard.
void Mixer::process(std::array<bool, n_scenes> is_active, float gain)
{
    set_levels(gain);
    for (int scene = 0; scene < n_scenes; ++scene) {
        float *left = sound.sceneout[scene][0], *right = sound.sceneout[scene][1];
        if (is_active[scene]) {
            clip_scene(scene, BLOCK_QUADS_OVERSAMPLED);
            halfband_scene[scene].downsample_block(left, right, BLOCK_SIZE_OVERSAMPLED);
        }
        // Also called for an inactive scene, with the flag to tell. Filtering can raise peaks
        // above the clip level, hence the second clipping.
        cut_lows(scene, is_active[scene]);
        if (is_active[scene]) clip_scene(scene, BLOCK_QUADS);
    }
    // Changes is_active, so the clipping below takes in a scene whose notes are over but whose
    // insert still rings.
    run_inserts(is_active);
    for (int scene = 0; scene < n_scenes; ++scene)
        if (is_active[scene]) clip_scene(scene, BLOCK_QUADS);
    // Both scenes are added, active or not, so an inactive one must hold silence by now.
    for (int channel = 0; channel < 2; ++channel)
        add_block(sound.sceneout[0][channel], sound.sceneout[1][channel], sound.output[channel], BLOCK_QUADS);
    run_sends_and_globals(is_active);
    finish_output();
    cut_fade.process(sound, false);
}

void Mixer::pass_silence()
{
    for (float* channel : sound.output) clear_block(channel, BLOCK_QUADS);
    for (auto& scene : sound.sceneout)
        for (float* channel : scene) clear_block(channel, BLOCK_QUADS);
    cut_fade.process(sound, true);
}

void Mixer::reset()
{
    halfband_input.reset();
    for (HalfbandResampler& resampler : halfband_scene) resampler.reset();
    for (SceneLowCut& cut : low_cuts) cut.restart();
    // Makes the next set_levels() restart its ramps instead of gliding from the old levels.
    sounds = false;
    cut_fade.cut();
}

void Mixer::set_levels(float gain)
{
    OvrinPatch& patch = storage.get_patch();
    const ParameterValue* globals = patch.global_values();
    const auto set = [this](BlockLinearInterpolator& level, float target) {
        if (!sounds) level.restart(); // nobody hears it jump
        level.set_target_smoothed(target);
    };
    set(master_gain, db_to_linear(globals[patch.volume.id].f));
    // Not restarted after silence, unlike the levels that go through set().
    fade_gain.set_target(gain);

    for (int send = 0; send < 2; ++send) {
        set(fx_return_level[send], cubed_level(globals[patch.fx[send_1 + send].return_level.id].f));
        for (int scene = 0; scene < n_scenes; ++scene) {
            const Parameter& level = patch.scene[scene].send_fx[send];
            set(send_level[send][scene], cubed_level(patch.scene_values(scene)[level.scene_index].f));
        }
    }
}

void Mixer::cut_lows(int scene, bool is_active)
{
    const Parameter& cutoff = storage.get_patch().scene[scene].lowcut;
    low_cuts[scene].process(
        !cutoff.deactivated, storage.get_patch().scene_values(scene)[cutoff.scene_index].f,
        storage.dsamplerate_inv, is_active, sound.sceneout[scene][0], sound.sceneout[scene][1]);
}

void Mixer::run_inserts(std::array<bool, n_scenes>& is_active)
{
    for (int slot = insert_a1; slot <= insert_b2; ++slot) {
        // Relies on the order of the slots: insert_a1 gives 0, insert_b1 gives 1.
        const int scene = slot >= insert_b1;
        // The answer of one insert is the input flag of the next in the chain.
        is_active[scene] =
            effects.process(slot, sound.sceneout[scene][0], sound.sceneout[scene][1], is_active[scene]);
    }
}

void Mixer::run_sends_and_globals(const std::array<bool, n_scenes>& is_active)
{
    const bool scenes_active = is_active[0] || is_active[1];
    bool any_active = scenes_active;

    for (int send = 0; send < 2; ++send) {
        if (!effects.plays(send_1 + send)) continue;
        float* left = send_bus[send][0];
        float* right = send_bus[send][1];
        // The scenes are added to what the bus holds, so it has to start empty.
        clear_block_antidenormal(left, BLOCK_QUADS);
        clear_block_antidenormal(right, BLOCK_QUADS);
        for (int scene = 0; scene < n_scenes; ++scene)
            send_level[send][scene].mac_2_blocks_to(sound.sceneout[scene][0], sound.sceneout[scene][1], left,
                                                    right, BLOCK_QUADS);
        // Gets scenes_active, not any_active, so that one ringing send does not pass for input of
        // the other. With |= the effect runs even when the flag is already set; || would skip it.
        any_active |= effects.process(send_1 + send, left, right, scenes_active);
        fx_return_level[send].mac_2_blocks_to(left, right, sound.output[0], sound.output[1], BLOCK_QUADS);
    }
    // These run in series, so the flag is replaced, not gathered: what counts is whether sound
    // leaves the last one.
    for (int slot = global_1; slot <= global_2; ++slot)
        any_active = effects.process(slot, sound.output[0], sound.output[1], any_active);
    sounds = any_active;
}

void Mixer::finish_output()
{
    master_gain.multiply_2_blocks(sound.output[0], sound.output[1], BLOCK_QUADS);
    fade_gain.multiply_2_blocks(sound.output[0], sound.output[1], BLOCK_QUADS);

    for (int channel = 0; channel < 2; ++channel) {
        auto& peak = editor.vu_peak[channel];
        // The meter reads the level after the gains but before the clipping, so it can show more
        // than is let through. An old peak counts for at most 2: after 5, a quiet block shows 2 or
        // less.
        const float fallen = std::min(peak.load(std::memory_order_relaxed) * storage.vu_falloff, 2.f);
        peak.store(std::max(fallen, get_absmax_block(sound.output[channel], BLOCK_QUADS)),
                   std::memory_order_relaxed);
        clip(sound.output[channel], BLOCK_QUADS, storage.get_patch().hardclip_mode_global);
    }
    // Comes after the sum into the output, which has had its own fade; earlier, the output would
    // be faded twice.
    for (auto& scene : sound.sceneout) fade_gain.multiply_2_blocks(scene[0], scene[1], BLOCK_QUADS);
}

// quads must match the rate of the buffer at that point: BLOCK_QUADS_OVERSAMPLED before the
// downsampling, BLOCK_QUADS after it.
void Mixer::clip_scene(int scene, int quads)
{
    for (float* channel : sound.sceneout[scene])
        clip(channel, quads, storage.get_patch().hardclip_mode_scene[scene]);
}
