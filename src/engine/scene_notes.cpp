// How keys become voices: play modes, priorities, pedals and stealing.

#include "common/storage/storage.h"
#include "engine/modulation/controller_source.h"
#include "engine/scene_player.h"
#include "engine/voice.h"

#include <algorithm>
#include <utility>

namespace
{
bool is_single_trigger(int play_mode)
{
    return play_mode == pm_mono_single_trigger || play_mode == pm_mono_single_trigger_fingered;
}
bool is_fingered(int play_mode)
{
    return play_mode == pm_mono_fingered || play_mode == pm_mono_single_trigger_fingered;
}

ControllerModulationSource& controller_of(const SceneStorage& settings, int source)
{
    return static_cast<ControllerModulationSource&>(*settings.modsources[source]);
}

// Before the first note: nobody has heard where they come from.
void settle_controllers(const SceneStorage& settings)
{
    for (int source = 0; source < n_modsources; ++source)
        if (modulation_source_info(source).is_scene_controller()) controller_of(settings, source).arrive();
}

enum NotePriority
{
    legacy_priority, // high, but a new note always sounds
    last_priority,
    high_priority,
    low_priority
};
}

int ScenePlayer::play_mode() const
{
    return settings.polymode.value.i;
}

bool ScenePlayer::pedal_holds(int channel) const
{
    return channels[channel].sustain || (storage.mpe_enabled && channels[0].sustain);
}

std::vector<ScenePlayer::Key>::iterator ScenePlayer::find_key(int channel, int number)
{
    return std::find_if(keys.begin(), keys.end(),
                        [=](const Key& key) { return key.channel == channel && key.number == number; });
}

// ---- Keys

void ScenePlayer::press(int channel, int number, int velocity, float detune)
{
    // Played again under the pedal, the key itself holds its notes.
    if (const auto before = find_key(channel, number); before != keys.end()) keys.erase(before);
    const Key key{channel, number, velocity, detune, true};
    keys.push_back(key);
    start_note(key, true);
}

void ScenePlayer::release(int channel, int number, int velocity)
{
    const auto key = find_key(channel, number);
    if (key == keys.end() || !key->is_down) return;
    key->is_down = false;
    for (OvrinVoice* voice : voices)
        if (voice->plays(channel, number)) voice->let_go(velocity);

    if (pedal_holds(channel)) {
        // It holds the sound, but a monophonic scene may return to a key that is still down.
        const bool returns = !storage.mpe_enabled && storage.mono_pedal_mode == 1 && play_mode() != pm_poly &&
                             play_mode() != pm_latch && find_fallback(channel);
        if (!returns) return;
    }
    keys.erase(key);
    end_note(channel, number);
}

void ScenePlayer::release_sustained()
{
    for (std::size_t i = 0; i < keys.size();) {
        const Key key = keys[i];
        if (key.is_down || channels[0].sustain || channels[key.channel].sustain)
            ++i;
        else {
            keys.erase(keys.begin() + std::ptrdiff_t(i));
            end_note(key.channel, key.number);
        }
    }
}

void ScenePlayer::follow_latch()
{
    if (std::exchange(latches, play_mode() == pm_latch) && !latches) free_voices();
}

// No key is down for this note.
void ScenePlayer::start_latched()
{
    if (latches && voices.empty())
        start_note({.channel = scene + 1, .number = 60, .velocity = 100, .detune = 0.f, .is_down = false},
                   true);
}

void ScenePlayer::release_latched()
{
    if (!latches) return;
    keys.clear();
    for (OvrinVoice* voice : voices)
        if (voice->is_gated()) voice->release();
}

void ScenePlayer::stop()
{
    free_voices();
    steps.reset();
    std::ranges::fill(storage.poly_aftertouch[scene], 0.f);
    last_key.reset();
}

// ---- Notes

void ScenePlayer::start_note(const Key& key, bool is_struck)
{
    set_key_sources();
    if (voices.empty()) settle_controllers(settings);
    refresh_values(); // the scene may have been silent for long, or its keys move its parameters
    if (!first_gated_voice()) restart_lfos();
    for (int source = ms_random_bipolar; source <= ms_alternate_unipolar; ++source)
        settings.modsources[source]->attack();
    steal_voices();

    const int mode = play_mode();
    OvrinVoice* const legato = first_gated_voice();
    if (mode != pm_poly) {
        if (is_struck && loses_priority(key)) return;
        if (legato && is_single_trigger(mode)) return slide_to(key, *legato);
        for (OvrinVoice* voice : voices) voice->fast_release();
    }
    start_voice(key, legato || !is_fingered(mode));
}

void ScenePlayer::start_voice(const Key& key, bool glides)
{
    const bool mpe = storage.mpe_enabled;
    OvrinVoice* voice = pool.start(storage, played, scene, setup,
                                   OvrinVoice::Note{.key = key.number,
                                                    .velocity = key.velocity,
                                                    .channel = key.channel,
                                                    .detune = key.detune,
                                                    .glides_from = glides ? last_key : std::nullopt,
                                                    .main_channel = &channels[mpe ? 0 : key.channel],
                                                    .voice_channel = &channels[key.channel],
                                                    .mpe = mpe});
    if (voice) voices.push_back(voice);
    last_key = key.number;
}

// Legato: the voice goes on, and another key will end it.
void ScenePlayer::slide_to(const Key& key, OvrinVoice& voice)
{
    voice.slide_to(key.number, key.channel, channels[key.channel]);
    last_key = key.number;
}

// Voices that were released or stolen before stay as they are.
void ScenePlayer::end_note(int channel, int number)
{
    follow_latch(); // chosen since the last block, it holds this note
    set_key_sources();
    const int mode = play_mode();
    const Key* const next = mode == pm_poly ? nullptr : find_fallback(channel);
    bool strikes_anew = false;
    for (OvrinVoice* voice : voices) {
        if (!voice->is_gated() || !voice->plays(channel, number)) continue;
        if (next && is_single_trigger(mode))
            slide_to(*next, *voice);
        else if (next) {
            voice->fast_release();
            strikes_anew = true;
        }
        else if (!latches)
            voice->release();
    }
    if (strikes_anew && !first_gated_voice()) start_note(*next, false);
    if (!first_gated_voice())
        for (int source = ms_slfo1; source <= ms_slfo6; ++source) settings.modsources[source]->release();
}

// With MPE each finger has a channel of its own.
static bool competes(int channel, int other, bool mpe)
{
    return mpe || channel == other;
}

// Against keys that are down, or that a pedal lets sound.
bool ScenePlayer::loses_priority(const Key& key) const
{
    const int priority = settings.mono_voice_priority;
    const auto sounds = [this](const Key& other) {
        return std::any_of(voices.begin(), voices.end(), [&](const OvrinVoice* voice) {
            return voice->is_gated() && voice->plays(other.channel, other.number);
        });
    };
    return std::any_of(keys.begin(), keys.end(), [&](const Key& other) {
        if (!competes(other.channel, key.channel, storage.mpe_enabled)) return false;
        const bool is_first = (priority == high_priority && other.number > key.number) ||
                              (priority == low_priority && other.number < key.number);
        return is_first && (other.is_down || sounds(other));
    });
}

// The key that a monophonic scene returns to when another is released.
const ScenePlayer::Key* ScenePlayer::find_fallback(int released_channel) const
{
    const int priority = settings.mono_voice_priority;
    const Key* best = nullptr;
    for (const Key& key : keys) {
        if (!key.is_down || !competes(key.channel, released_channel, storage.mpe_enabled)) continue;
        if (!best || priority == last_priority || (priority == low_priority) == (key.number < best->number))
            best = &key;
    }
    return best;
}

// ---- Voices

void ScenePlayer::steal_voices()
{
    const int limit = storage.get_patch().polylimit.value.i;
    for (int surplus = count_active_voices() - limit + 1; surplus > 0; --surplus)
        if (OvrinVoice* voice = find_dispensable_voice()) voice->fast_release();

    int overflow = int(voices.size()) - limit - fading;
    free_if([&](const OvrinVoice& voice) { return voice.is_fast_released() && overflow-- > 0; });
}

// The one that was released the longest ago, or else the oldest. None, if all have just begun.
OvrinVoice* ScenePlayer::find_dispensable_voice() const
{
    const auto rank = [](const OvrinVoice* voice) {
        if (voice->is_gated()) return std::pair(false, voice->age());
        const bool stays = voice->is_fast_released() || voice->age() == 0;
        const int age = stays ? 0 : 1 + voice->release_age(); // also one whose key has just gone up
        return std::pair(!stays, age);
    };
    const auto first = std::ranges::max_element(voices, {}, rank);
    return first == voices.end() || rank(*first).second == 0 ? nullptr : *first;
}

int ScenePlayer::count_active_voices() const
{
    return int(std::count_if(voices.begin(), voices.end(),
                             [](const OvrinVoice* voice) { return !voice->is_fast_released(); }));
}

OvrinVoice* ScenePlayer::first_gated_voice() const
{
    const auto voice =
        std::find_if(voices.begin(), voices.end(), [](const OvrinVoice* voice) { return voice->is_gated(); });
    return voice == voices.end() ? nullptr : *voice;
}

// ---- What notes do to the sources of the scene

// Their first values count from the note's first block on.
void ScenePlayer::restart_lfos()
{
    for (int source = ms_slfo1; source <= ms_slfo6; ++source) {
        settings.modsources[source]->attack();
        run_lfo(source);
    }
    refresh_values();
}

void ScenePlayer::set_key_sources()
{
    const Key *lowest = nullptr, *highest = nullptr, *latest = nullptr;
    for (const Key& key : keys) {
        if (!key.is_down) continue;
        if (!lowest || key.number < lowest->number) lowest = &key;
        if (!highest || key.number > highest->number) highest = &key;
        latest = &key;
    }
    if (!latest) return;

    const auto set = [this](int source, const Key* key) {
        controller_of(settings, source)
            .set_at_once(float(key->number - settings.ktrkroot.value.i) * (1.f / 12.f));
    };
    set(ms_lowest_key, lowest);
    set(ms_highest_key, highest);
    set(ms_latest_key, latest);
}
