#pragma once

#include "common/parameters/filter_types.h"
#include "common/storage/storage.h"
#include "engine/audio_gate.h"
#include "engine/editor_sync.h"
#include "engine/effect_rack.h"
#include "engine/instrument.h"
#include "engine/late_messages.h"
#include "engine/midi_state.h"
#include "engine/mixer.h"
#include "engine/modulation/controller_source.h"
#include "engine/modulation_matrix.h"
#include "engine/parameter_glides.h"
#include "engine/patch_keeper.h"
#include "engine/pending_changes.h"
#include "engine/scene_player.h"
#include "platform/worker.h"

#include <array>
#include <atomic>
#include <functional>
#include <memory>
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
    explicit OvrinSynthesizer(InstrumentOwner*, const OvrinStorage::Folders& = {});
    ~OvrinSynthesizer() override;

    OvrinStorage storage;
    EditorSync editor;
    ModulationMatrix modulation;
    EffectRack effects;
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
    void all_notes_off() override;
    void leave_scene(int scene); // ends its notes with the next block, unless both scenes play
    bool is_halted() const { return gate.is_halted() || patches.is_silent(); } // while a patch is replaced

    // ---- What the host says between two blocks (host_messages.cpp)
    void play_note(int channel, int key, int velocity, float detune_cents) override;
    void release_note(int channel, int key, int velocity) override;
    void poly_aftertouch(int channel, int key, int value) override;
    void channel_controller(int channel, int controller, int value) override;
    void channel_aftertouch(int channel, int value) override;
    void pitch_bend(int channel, int value) override;
    void automate_parameter(int synth_id, float normalised, float way = 1.f, bool is_due = false) override;

    // ---- Parameters (parameters.cpp)
    bool gives_meaning(int synth_id) const override;
    float get_parameter01(int synth_id) const override;
    void set_parameter01(int synth_id, float normalised) override;
    // From the editor, which must rebuild its controls if this is true. snap:
    // to the values that players like.
    bool edit_parameter(int synth_id, float normalised, bool snap = false);
    void finish_type_changes() override { finish_changes(PendingChanges::types); }
    ParameterMeta get_parameter_meta(int synth_id) const override;
    std::uint64_t parameter_signature() const override;
    std::string get_parameter_name(int synth_id) const override;
    std::string get_parameter_short_name(int synth_id) const override;
    std::string get_parameter_display(int synth_id) const;
    std::string get_parameter_display_alt(int synth_id) const;
    std::string get_parameter_string(int synth_id, float normalised) const override;
    bool string_to_normalized(int synth_id, const std::string& text, float& normalised) const override;
    float normalized_to_plain(int synth_id, float normalised) const override;
    float plain_to_normalized(int synth_id, float plain) const override;
    bool send_parameter_automation(int synth_id, float normalised);
    void swap_macros(int a, int b);
    void set_controller_smoothing_mode(int mode);

    // What the editor has chosen beside the parameters (snapshots, wavetables, effects) comes with the next
    // block. Whoever chose it calls this, in case that no audio runs.
    void apply_requests();

    // ---- The host's project
    void load_state(std::vector<std::byte> state) override { patches.load_project(state); }
    std::vector<std::byte> save_state() override { return patches.save_project(); }
    DawExtraState& daw_extra_state() override { return storage.get_patch().daw_extra_state; }
    bool take_patch_change() override;

private:
    // synthesizer.cpp
    void finish_playing();
    void finish_stopping();
    void stop_all_sound();                                 // a pedal that is down stays down
    void work_in_background();                             // on the loader thread
    void while_stopped(const std::function<void()>& work); // not at all while audio runs
    void finish_changes(PendingChanges::Kind);

    // For the keeper of the patch (control.cpp, controllers.cpp)
    void finish_all_changes() override { finish_changes(PendingChanges::all); }
    void play_anew() override;
    void centre_channels() override;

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
    void apply_global_routings(const PlayingScenes&);

    // host_messages.cpp
    void receive(const HostMessage&);
    void receive_running(const HostMessage&);
    void catch_up();
    void carry_out(const HostMessage&);

    // notes.cpp
    PlayingScenes scenes_of(int channel, int key) const;
    void press_key(int channel, int key, int velocity, float detune_cents);
    void release_key(int channel, int key, int velocity);

    // controllers.cpp
    void move_source(int source, float target);
    void move_controller(int channel, int controller, int value);
    void press_channel(int channel, int value);
    void bend_channel(int channel, int value);
    void configure(int channel, int value);
    void apply_learned(int controller_id, float value);

    // parameters.cpp
    void keep_first_values();
    std::uint64_t text_signature() const;
    void move_parameter(int synth_id, float normalised, float way, bool is_due);
    bool is_replaced(const Parameter&);
    enum class Origin // of a change: the others have to hear of it
    {
        host,
        controller,
        editor
    };
    bool change_parameter(int synth_id, float normalised, Origin, bool snap = false);
    void choose_value(Parameter&, float normalised, bool snap);

    InstrumentOwner* owner;
    std::string name_of_host;
    std::atomic<bool> extra_outputs{true};

    // MIDI and notes
    MidiChannels channel_state;
    bool mpe_was_enabled = false; // when audio last looked
    std::array<ScenePlayer, n_scenes> players{{{storage, 0, channel_state}, {storage, 1, channel_state}}};

    struct FirstValue
    {
        int control_type = 0;
        int type = -1; // of its oscillator or effect, where that gives it its meaning
        float normalised = 0.f;
    };
    std::array<FirstValue, n_total_params> first_values; // of this instance
    std::uint64_t announced_texts = 0;                   // signature of those that the host knows

    // Where automation has led a parameter, also where that can't follow: between two note lengths.
    struct AutomatedPlace
    {
        float position = 0.f;
        int control_type = 0;
        std::int32_t value = 0; // that came of it
    };
    std::array<AutomatedPlace, n_total_params> automated_places;

    // Modulation sources of the scenes; macros are shared by both
    struct SceneSources;
    std::unique_ptr<SceneSources> sources;
    ControllerModulationSource& macro(int n) const;

    ParameterGlides parameter_glides{storage, editor};

    Mixer mixer{storage, effects, editor, *this};

    // Requests to the control step, from any thread
    std::atomic<bool> scene_release_pending[n_scenes] = {};
    std::atomic<bool> scene_release_forced[n_scenes] = {};
    SharedWord<int> remembered_subtype[n_scenes][n_filters][filter_type_count];

    std::atomic<bool> has_stopped{false}; // but what played hasn't been ended yet
    AudioGate gate{storage};              // who may touch what sounds
    PendingChanges changes{storage, effects, modulation, editor, gate};
    LateMessages late_messages;
    platform::Worker loader; // of patches and effects. Last: it stops before anything it uses
};
