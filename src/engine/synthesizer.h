#pragma once

#include "common/storage/storage.h"
#include "engine/audio_gate.h"
#include "engine/controllers.h"
#include "engine/editor_sync.h"
#include "engine/effect_rack.h"
#include "engine/instrument.h"
#include "engine/late_messages.h"
#include "engine/mixer.h"
#include "engine/modulation_matrix.h"
#include "engine/parameters.h"
#include "engine/patch_keeper.h"
#include "engine/pending_changes.h"
#include "engine/played_values.h"
#include "engine/scene_player.h"
#include "engine/scene_sources.h"
#include "platform/worker.h"

#include <array>
#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

// The synthesizer of one plug-in instance: notes become voices, voices become blocks.
//
// Threads. The audio thread calls process and, between blocks, the operations for notes, controllers and
// automation. Everything else comes from the host's or the editor's thread, or from the loader, and holds the
// storage's patch_mutex while it looks at the patch. Whoever replaces the patch halts the engine first (see
// AudioGate); everyone else leaves requests that the next control step carries out.
class OvrinSynthesizer final : public Instrument, private PatchPlayer
{
public:
    explicit OvrinSynthesizer(const OvrinStorage::Folders& = {});
    ~OvrinSynthesizer() override;

    OvrinStorage storage;
    EditorSync editor;
    PlayedValues played{storage};
    ModulationMatrix modulation;
    SceneSources sources{storage};
    EffectRack effects;
    InstrumentParameters parameters;
    PatchKeeper patches;

    // ---- Running (synthesizer.cpp, process.cpp)
    void process() override;
    void set_host_name(const std::string&) override;
    const std::string& host_name() const { return name_of_host; }
    bool extra_outputs_active() const override { return extra_outputs; }
    void set_extra_outputs(bool active); // for good: kept as a preference
    void set_samplerate(float) override;
    void set_processing(bool active) override;
    void update_tempo() override;
    bool is_halted() const { return gate.is_halted() || patches.is_silent(); } // while a patch is replaced

    // ---- What the host says between two blocks (host_messages.cpp)
    void play_note(int channel, int key, int velocity, float detune_cents) override;
    void release_note(int channel, int key, int velocity) override;
    void poly_aftertouch(int channel, int key, int value) override;
    void channel_controller(int channel, int controller, int value) override;
    void channel_aftertouch(int channel, int value) override;
    void pitch_bend(int channel, int value) override;
    void all_notes_off() override;
    void automate_parameter(int synth_id, float normalised, float way = 1.f, bool is_due = false) override;

    // ---- The patch
    HostParameters& host_parameters() override { return parameters; }
    void finish_type_changes() override { finish_changes(PendingChanges::types); }
    // What the editor has chosen beside the parameters (snapshots, wavetables, effects) comes with the next
    // block. Whoever chose it calls this, in case that no audio runs.
    void apply_requests();
    void load_state(std::vector<std::byte> state) override { patches.load_project(state); }
    std::vector<std::byte> save_state() override { return patches.save_project(); }
    DawExtraState& daw_extra_state() override { return storage.get_patch().daw_extra_state; }

private:
    // synthesizer.cpp
    void finish_playing();
    void finish_stopping();
    void stop_all_sound();                                 // a pedal that is down stays down
    void work_in_background();                             // on the loader thread
    void while_stopped(const std::function<void()>& work); // not at all while audio runs
    void finish_changes(PendingChanges::Kind);

    // For the keeper of the patch (control.cpp)
    void finish_all_changes() override { finish_changes(PendingChanges::all); }
    void play_anew() override;
    void centre_channels() override { controllers.centre_channels(); }

    // process.cpp
    struct PlayingScenes
    {
        bool scene[n_scenes];
        int mask() const { return scene[0] | scene[1] << 1; }
    };
    std::array<bool, n_scenes> render_scenes();
    int render_scene(int scene, std::unique_lock<std::recursive_mutex>& engine_lock);

    // control.cpp
    PlayingScenes playing_scenes() const;
    void read_tempo();
    void process_control();
    void await_patch();
    void finish_loading();
    void refresh_values(const PlayingScenes&);
    void release_stopped_scenes(const PlayingScenes&);
    void start_latched_scenes(const PlayingScenes&);

    // host_messages.cpp
    void receive(const HostMessage&);
    bool is_for_next_patch(const HostMessage&) const;
    void catch_up();
    void carry_out(const HostMessage&);

    // notes.cpp
    PlayingScenes scenes_of(int channel, int key) const;
    void press_key(int channel, int key, int velocity, float detune_cents);
    void release_key(int channel, int key, int velocity);
    void touch_key(int key, int value);

    std::string name_of_host;
    std::atomic<bool> extra_outputs{true};

    Controllers controllers{storage, sources, parameters, editor};
    std::array<ScenePlayer, n_scenes> players{
        {{storage, 0, controllers.channels(), played}, {storage, 1, controllers.channels(), played}}};
    Mixer mixer{storage, effects, editor, *this};

    std::atomic<bool> has_stopped{false}; // but what played hasn't been ended yet
    AudioGate gate{storage};              // who may touch what sounds
    PendingChanges changes{storage, effects, modulation, editor, gate};
    LateMessages late_messages;
    platform::Worker loader; // of patches and effects. Last: it stops before anything it uses
};
