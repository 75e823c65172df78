// Note-on and note-off become voices: scenes, play modes, priorities, pedals and stealing.

#include "engine/exclusive.h"
#include "engine/synthesizer.h"
#include "engine/voice.h"

#include <algorithm>

namespace
{
bool is_valid_note(int channel, int key)
{
    return channel >= 0 && channel < 16 && key >= 0 && key < 128;
}

bool is_single_trigger(int play_mode)
{
    return play_mode == pm_mono_single_trigger || play_mode == pm_mono_single_trigger_fingered;
}

enum NotePriority
{
    legacy_priority,
    last_priority,
    high_priority,
    low_priority
};
}

int OvrinSynthesizer::first_channel_of_scene_b() const
{
    return storage.get_patch().splitkey.value.i / 8 + 1;
}

bool OvrinSynthesizer::pedal_is_down(int channel) const
{
    return channel_state[channel].sustain || (storage.mpe_enabled && channel_state[0].sustain);
}

void OvrinSynthesizer::play_note(int channel, int key, int velocity, float detune_cents)
{
    const Running running(*this);
    if (!running || !is_valid_note(channel, key)) return;
    const std::lock_guard lock(storage.engine_mutex);
    catch_up();
    velocity = std::max(velocity, 1); // 0 is a key that is up
    if (storage.mts_connected && storage.mts_client.should_filter(key, channel)) return;

    const OvrinPatch& patch = storage.get_patch();
    const int mode = patch.scenemode.value.i;
    const int active = patch.scene_active.value.i;
    bool plays[n_scenes] = {};
    if ((channel == 1 || channel == 2) && !storage.mpe_enabled && mode != sm_channel_split)
        plays[mode == sm_single ? active : channel - 1] = true;
    else
        switch (mode) {
        case sm_single:
            plays[active] = true;
            break;
        case sm_split:
            plays[key < patch.splitkey.value.i ? 0 : 1] = true;
            break;
        case sm_dual:
            plays[0] = plays[1] = true;
            break;
        case sm_channel_split:
            plays[channel < first_channel_of_scene_b() ? 0 : 1] = true;
            break;
        }

    const float detune = detune_cents * 0.01f;
    for (int scene = 0; scene < n_scenes; ++scene) {
        if (!plays[scene]) continue;
        key_stamp[scene][key] = ++key_counter;
        play_note_in_scene(scene, channel, key, velocity, detune);
    }
    channel_state[channel].key[key].detune = detune;
    channel_state[channel].key[key].velocity = velocity;

    // Played again under the pedal: the earlier release is off.
    for (auto& held : held_notes)
        std::erase_if(held, [=](const HeldNote& note) { return note.channel == channel && note.key == key; });
}

void OvrinSynthesizer::play_note_in_scene(int scene, int channel, int key, int velocity, float detune)
{
    SceneStorage& settings = storage.get_patch().scene[scene];
    const auto& modsources = settings.modsources;
    if (!any_gated(scene))
        for (int source = ms_slfo1; source <= ms_slfo6; ++source) modsources[source]->attack();
    for (int source = ms_random_bipolar; source <= ms_alternate_unipolar; ++source)
        modsources[source]->attack();

    steal_voices(scene);

    const int mode = settings.polymode.value.i;
    const NoteRange range = note_range(scene);
    if (mode != pm_poly && loses_priority(scene, channel, key, range))
        channel_state[channel].key[key].note_order = note_order++;
    else if (is_single_trigger(mode)) {
        OvrinVoice* legato = nullptr;
        for (OvrinVoice* voice : voice_list[scene]) {
            if (voice->is_gated()) {
                legato = voice;
                break;
            }
            voice->fast_release();
        }
        if (legato) {
            legato->change_key(key);
            legato->move_to_channel(channel, channel_state[channel]); // whose key will end it
            channel_state[channel].key[key].note_order = note_order++;
        }
        else
            start_voice(scene, channel, key, velocity, detune);
    }
    else {
        if (mode != pm_poly) {
            const bool was_gated = any_gated(scene);
            for (OvrinVoice* voice : voice_list[scene]) voice->fast_release();
            if (mode == pm_mono_fingered && !was_gated)
                storage.last_key[scene] = key; // no glide from silence
        }
        start_voice(scene, channel, key, velocity, detune);
    }
    update_key_sources(scene);
}

void OvrinSynthesizer::start_voice(int scene, int channel, int key, int velocity, float detune)
{
    const bool mpe = storage.mpe_enabled;
    OvrinVoice* voice =
        voices[scene].start(storage, scene,
                            OvrinVoice::Note{.key = key,
                                             .velocity = velocity,
                                             .channel = channel,
                                             .detune = detune,
                                             .order = note_order++,
                                             .key_state = &channel_state[channel].key[key],
                                             .main_channel = &channel_state[mpe ? 0 : channel],
                                             .voice_channel = &channel_state[channel],
                                             .mpe = mpe});
    if (voice) voice_list[scene].push_back(voice);
}

void OvrinSynthesizer::steal_voices(int scene)
{
    auto& list = voice_list[scene];
    const int limit = storage.get_patch().polylimit.value.i;

    for (int surplus = count_active_voices(scene) - limit + 1; surplus > 0; --surplus) {
        OvrinVoice* oldest_released = nullptr;
        OvrinVoice* oldest_gated = nullptr;
        int release_age = 0, age = 0;
        for (OvrinVoice* voice : list) {
            if (voice->is_gated()) {
                if (voice->age() > age) {
                    age = voice->age();
                    oldest_gated = voice;
                }
            }
            else if (!voice->is_fast_released() && voice->release_age() > release_age) {
                release_age = voice->release_age();
                oldest_released = voice;
            }
        }
        if (OvrinVoice* voice = oldest_released ? oldest_released : oldest_gated) voice->fast_release();
    }

    int overflow = int(list.size()) - limit - fading_voices;
    std::erase_if(list, [&](OvrinVoice* voice) {
        if (overflow <= 0 || !voice->is_fast_released()) return false;
        --overflow;
        free_voice(voice);
        return true;
    });
}

OvrinSynthesizer::NoteRange OvrinSynthesizer::note_range(int scene) const
{
    const OvrinPatch& patch = storage.get_patch();
    NoteRange range{0, 127, 1, 15};
    if (patch.scenemode.value.i == sm_split) {
        if (scene == 0)
            range.high_key = patch.splitkey.value.i - 1;
        else
            range.low_key = patch.splitkey.value.i;
    }
    else if (patch.scenemode.value.i == sm_channel_split) {
        if (scene == 0)
            range.high_channel = std::min(first_channel_of_scene_b() - 1, 15);
        else
            range.low_channel = first_channel_of_scene_b();
    }
    return range;
}

bool OvrinSynthesizer::loses_priority(int scene, int channel, int key, const NoteRange& range) const
{
    const int priority = storage.get_patch().scene[scene].mono_voice_priority;
    if (priority != high_priority && priority != low_priority) return false;

    const bool mpe = storage.mpe_enabled;
    const int first = priority == high_priority ? std::max(key + 1, range.low_key) : range.low_key;
    const int last = priority == high_priority ? range.high_key : std::min(key - 1, range.high_key);
    for (int c = mpe ? range.low_channel : channel; c <= (mpe ? range.high_channel : channel); ++c)
        for (int k = first; k <= last; ++k)
            if (channel_state[c].key[k].velocity != 0) return true;
    return false;
}

// The key that a monophonic scene returns to when another is released.
bool OvrinSynthesizer::find_fallback(int scene, int channel, int released_key, const NoteRange& range,
                                     FoundKey& found) const
{
    const int priority = storage.get_patch().scene[scene].mono_voice_priority;
    if (priority < legacy_priority || priority > low_priority) return false;

    const bool mpe = storage.mpe_enabled;
    bool any = false;
    std::int64_t latest = 0;
    for (int c = mpe ? range.low_channel : channel; c <= (mpe ? range.high_channel : channel); ++c) {
        if (mpe && c == channel) continue;
        for (int k = range.low_key; k <= range.high_key; ++k) {
            const MidiKeyState& state = channel_state[c].key[k];
            if (state.velocity == 0 || (!mpe && k == released_key)) continue;
            const bool better = !any || (priority == last_priority  ? state.note_order > latest
                                         : priority == low_priority ? k < found.key
                                                                    : k > found.key);
            if (!better) continue;
            any = true;
            latest = state.note_order;
            found = {c, k};
        }
    }
    return any;
}

void OvrinSynthesizer::release_note(int channel, int key, int velocity)
{
    if (!is_valid_note(channel, key)) return;
    const Running running(*this);
    if (!running) {
        late_messages.add_release(channel, key);
        return;
    }
    const std::lock_guard lock(storage.engine_mutex);
    catch_up();

    for (const auto& list : voice_list)
        for (OvrinVoice* voice : list)
            if (voice->plays(channel, key)) voice->set_release_velocity(velocity);

    // In both scenes: the scene mode may have changed since the key went down.
    for (auto& stamps : key_stamp) stamps[key] = 0;

    for (int scene = 0; scene < n_scenes; ++scene) {
        bool ends = !pedal_is_down(channel);
        if (!ends && !storage.mpe_enabled && storage.mono_pedal_mode == 1) {
            // The pedal holds the sound, but a monophonic scene may return to a key that is still down.
            const int mode = storage.get_patch().scene[scene].polymode.value.i;
            const auto& keys = channel_state[channel].key;
            for (int k = 0; k < 128 && !ends; ++k)
                ends = mode >= pm_mono && mode <= pm_mono_single_trigger_fingered && k != key &&
                       keys[k].velocity != 0;
        }
        if (ends)
            release_note_in_scene(scene, channel, key, velocity);
        else if (!is_held(scene, channel, key))
            held_notes[scene].push_back({channel, key});
    }
}

bool OvrinSynthesizer::is_held(int scene, int channel, int key) const
{
    return std::any_of(held_notes[scene].begin(), held_notes[scene].end(),
                       [=](const HeldNote& note) { return note.channel == channel && note.key == key; });
}

void OvrinSynthesizer::release_note_in_scene(int scene, int channel, int key, int velocity)
{
    channel_state[channel].key[key].velocity = 0;
    const int mode = storage.get_patch().scene[scene].polymode.value.i;
    const NoteRange range = note_range(scene);
    const bool mpe = storage.mpe_enabled;

    // A new note may join the list while it is walked: only those that sound now are looked at.
    const std::size_t count = voice_list[scene].size();
    for (std::size_t i = 0; i < count && i < voice_list[scene].size(); ++i) {
        OvrinVoice* voice = voice_list[scene][i];
        FoundKey fallback;
        if (mode == pm_poly) {
            if (voice->plays(channel, key)) voice->release();
        }
        else if (is_single_trigger(mode)) {
            if (voice->key() != key || (!mpe && voice->channel() != channel)) continue;
            if (!find_fallback(scene, channel, key, range, fallback))
                voice->release();
            else {
                voice->change_key(fallback.key);
                voice->move_to_channel(fallback.channel, channel_state[fallback.channel]);
            }
        }
        else if (voice->plays(channel, key)) {
            if (find_fallback(scene, channel, key, range, fallback)) {
                voice->fast_release();
                if (count_active_voices(scene) == 0)
                    play_note_in_scene(scene, fallback.channel, fallback.key, velocity,
                                       channel_state[fallback.channel].key[fallback.key].detune);
            }
            else if (mode != pm_latch)
                voice->release();
        }
    }
    update_key_sources(scene);
    if (!any_gated(scene))
        for (int source = ms_slfo1; source <= ms_slfo6; ++source)
            storage.get_patch().scene[scene].modsources[source]->release();
}

void OvrinSynthesizer::release_held_notes(int scene)
{
    // Releasing may start notes but never holds one, so the list only shrinks here.
    auto& held = held_notes[scene];
    std::size_t kept = 0;
    for (std::size_t i = 0; i < held.size(); ++i) {
        const HeldNote note = held[i];
        if (channel_state[0].sustain || channel_state[note.channel].sustain)
            held[kept++] = note;
        else
            release_note_in_scene(scene, note.channel, note.key, 127);
    }
    held.resize(kept);
}

void OvrinSynthesizer::poly_aftertouch(int, int key, int value)
{
    for (auto& keys : storage.poly_aftertouch) keys[key & 127] = float(value) / 127.f;
}

int OvrinSynthesizer::count_active_voices(int scene) const
{
    return int(std::count_if(voice_list[scene].begin(), voice_list[scene].end(),
                             [](const OvrinVoice* voice) { return !voice->is_fast_released(); }));
}

bool OvrinSynthesizer::any_gated(int scene) const
{
    return std::any_of(voice_list[scene].begin(), voice_list[scene].end(),
                       [](const OvrinVoice* voice) { return voice->is_gated(); });
}

void OvrinSynthesizer::free_voice(OvrinVoice* voice)
{
    for (VoicePool& pool : voices)
        if (pool.owns(voice)) pool.free(voice);
}

void OvrinSynthesizer::free_scene_voices(int scene)
{
    for (OvrinVoice* voice : voice_list[scene]) free_voice(voice);
    voice_list[scene].clear();
}

void OvrinSynthesizer::update_key_sources(int scene)
{
    const auto& stamps = key_stamp[scene];
    int lowest = -1, highest = -1, latest = -1;
    for (int key = 0; key < 128; ++key) {
        if (stamps[key] == 0) continue;
        if (lowest < 0) lowest = key;
        highest = key;
        if (latest < 0 || stamps[key] > stamps[latest]) latest = key;
    }
    if (latest < 0) return;

    const SceneStorage& settings = storage.get_patch().scene[scene];
    const auto set = [&](int source, int key) {
        static_cast<ControllerModulationSource*>(settings.modsources[source])
            ->set_at_once(float(key - settings.ktrkroot.value.i) * (1.f / 12.f));
    };
    set(ms_lowest_key, lowest);
    set(ms_highest_key, highest);
    set(ms_latest_key, latest);
}
