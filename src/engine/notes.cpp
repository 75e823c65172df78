// Which scenes a note belongs to.

#include "engine/synthesizer.h"

// Without MPE, channels 2 and 3 reach scenes A and B directly, as far as they play.
OvrinSynthesizer::PlayingScenes OvrinSynthesizer::scenes_of(int channel, int key) const
{
    const OvrinPatch& patch = storage.get_patch();
    const int mode = patch.scenemode.value.i, split = patch.splitkey.value.i;
    const auto only = [](bool second) { return PlayingScenes{{!second, second}}; };
    if (mode == sm_single) return playing_scenes();
    if (mode == sm_channel_split) return only(channel > split / 8);
    if ((channel == 1 || channel == 2) && !storage.mpe_enabled) return only(channel == 2);
    return mode == sm_split ? only(key >= split) : playing_scenes();
}

void OvrinSynthesizer::press_key(int channel, int key, int velocity, float detune_cents)
{
    if (storage.mts_connected && storage.mts_client.should_filter(key, channel)) return;
    release_stopped_scenes(playing_scenes()); // the next block would end this note with them
    const PlayingScenes plays = scenes_of(channel, key);
    for (int scene = 0; scene < n_scenes; ++scene)
        if (plays.scene[scene]) players[scene].press(channel, key, velocity, detune_cents * 0.01f);
}

// In both scenes: the scene mode may have changed since the key went down.
void OvrinSynthesizer::release_key(int channel, int key, int velocity)
{
    for (ScenePlayer& player : players) player.release(channel, key, velocity);
    touch_key(key, 0); // for the next finger
}

void OvrinSynthesizer::touch_key(int key, int value)
{
    for (auto& keys : storage.poly_aftertouch) keys[key] = float(value) / 127.f;
}
