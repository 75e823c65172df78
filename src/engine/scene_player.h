#pragma once

#include "common/dsp/step_fade.h"
#include "common/filters/quad_filter.h"
#include "common/patch/records.h"
#include "engine/midi_state.h"
#include "engine/voice_pool.h"

#include <memory>
#include <optional>
#include <vector>

class OvrinPatch;
class OvrinStorage;
class PlayedValues;

// Plays one scene: its keys become voices, as the play mode, the pedals and the limit of voices want it, and
// its voices become blocks. Audio thread only, or while that stands still.
class ScenePlayer
{
public:
    ScenePlayer(OvrinStorage&, int scene, const MidiChannels&, PlayedValues&);
    ~ScenePlayer();

    // ---- Keys (scene_notes.cpp). Those that were pressed elsewhere may be released here too.
    void press(int channel, int key, int velocity, float detune);
    void release(int channel, int key, int velocity);
    void release_sustained(); // those whose pedal is up
    void follow_latch();      // whose notes end when the scene leaves it, in whatever way
    void start_latched();     // Latch never falls silent
    void release_latched();   // when the scene is left: no key would ever end its note
    void stop();              // silent at once, as if nobody had played yet

    // ---- Blocks (scene_player.cpp). First what the block plays with, then its voices, then their filters.
    void run_sources();
    int render_voices(); // how many there were
    void run_filters(float* left, float* right);
    void free_ended_voices();

    bool is_silent() const { return voices.empty() && !steps.is_under_way(); }
    void free_voices();
    void reserve_voices(); // while it is silent: so many can then start without new memory
    static int most_voices(const OvrinPatch&);

private:
    static constexpr int fading = 3; // voices that made room for others and may go on beyond the limit

    struct Key
    {
        int channel, number, velocity;
        float detune; // semitones
        bool is_down; // else a pedal holds it
    };

    void start_note(const Key&, bool is_struck); // else it is returned to, whatever a pedal still holds
    void end_note(int channel, int key);
    void start_voice(const Key&, bool glides);
    void slide_to(const Key&, OvrinVoice&);
    void steal_voices();
    OvrinVoice* find_dispensable_voice() const;
    bool loses_priority(const Key&) const;
    const Key* find_fallback(int released_channel) const;
    std::vector<Key>::iterator find_key(int channel, int number);
    bool pedal_holds(int channel) const;
    int play_mode() const;
    int count_active_voices() const;
    OvrinVoice* first_gated_voice() const;

    void refresh_values();
    void follow_switches();
    void restart_lfos();
    void set_key_sources();
    void run_lfo(int source);
    void filter_voices(float* left, float* right);
    template <class Condition> void free_if(const Condition& condition)
    {
        std::erase_if(voices, [&](OvrinVoice* voice) {
            if (!condition(*voice)) return false;
            if (!voice->has_ended()) steps.expect_end(); // it breaks off
            pool.free(voice);
            return true;
        });
    }

    OvrinStorage& storage;
    SceneStorage& settings;
    const int scene;
    const MidiChannels& channels;
    PlayedValues& played;

    bool latches = false;        // as last followed: its notes have no key that ends them
    std::vector<Key> keys;       // down or sustained, in the order of their strikes
    std::optional<int> last_key; // where a glide begins
    VoicePool pool;
    std::vector<OvrinVoice*> voices; // sounding, in order of their start
    std::unique_ptr<QuadFilterState[]> filter_groups;
    OvrinVoice::Setup setup;
    StepFade steps; // where voices break off, or what came through other filters
};
