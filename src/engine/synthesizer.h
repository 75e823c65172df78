#pragma once

#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/parameters/filter_types.h"
#include "common/storage/storage.h"
#include "engine/cut_fade.h"
#include "engine/editor_sync.h"
#include "engine/effect_rack.h"
#include "engine/instrument.h"
#include "engine/late_messages.h"
#include "engine/midi_state.h"
#include "engine/modulation/controller_source.h"
#include "engine/modulation_matrix.h"
#include "engine/parameter_glides.h"
#include "engine/patch_change.h"
#include "engine/scene_low_cut.h"
#include "engine/scene_player.h"
#include "platform/worker.h"

#include <array>
#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

// The synthesizer of one plug-in instance: notes become voices, voices become blocks.
//
// Threads. The audio thread calls process and, between blocks, the operations for notes, controllers and
// automation. Everything else comes from the host's or the editor's thread, or from the loader, and holds the
// storage's patch_mutex while it looks at the patch. Whoever replaces the patch halts the engine first (see
// Exclusive); everyone else leaves requests that the next control step carries out.
class OvrinSynthesizer final : public Instrument
{
public:
    explicit OvrinSynthesizer(InstrumentOwner*, const OvrinStorage::Folders& = {});
    ~OvrinSynthesizer() override;

    OvrinStorage storage;
    EditorSync editor;
    ModulationMatrix modulation;
    EffectRack effects;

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
    bool is_halted() const { return halted || patch_change.is_silent(); } // while a patch is replaced

    // ---- What the host says between two blocks (host_messages.cpp)
    void play_note(int channel, int key, int velocity, float detune_cents) override;
    void release_note(int channel, int key, int velocity) override;
    void poly_aftertouch(int channel, int key, int value) override;
    void channel_controller(int channel, int controller, int value) override;
    void channel_aftertouch(int channel, int value) override;
    void pitch_bend(int channel, int value) override;
    void automate_parameter(int synth_id, float normalised, float way = 1.f) override;

    // ---- Parameters (parameters.cpp)
    bool gives_meaning(int synth_id) const override;
    float get_parameter01(int synth_id) const override;
    void set_parameter01(int synth_id, float normalised) override;
    // From the editor, which must rebuild its controls if this is true. snap: to the values that players
    // like.
    bool edit_parameter(int synth_id, float normalised, bool snap = false);
    void finish_type_changes() override { finish_changes(Changes::types); }
    ParameterMeta get_parameter_meta(int synth_id) const override;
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

    // ---- Patches (patches.cpp, patch_navigation.cpp)
    void load_state(std::vector<std::byte>) override;
    std::vector<std::byte> save_state() override;
    DawExtraState& daw_extra_state() override { return storage.get_patch().daw_extra_state; }
    void request_patch(int index) { request({index, {}}); }                   // of the storage's list
    void request_patch_file(const std::string& path) { request({-1, path}); } // UTF-8
    // Requested and not yet loaded; -1: none.
    int waiting_patch() const { return patch_change.waiting_index(); }
    bool take_patch_change() override { return editor.values_replaced.exchange(false); }
    // Under its name and category in the user's folder. Asks before it replaces a file.
    void save_patch();
    void jog_category(bool next);
    void jog_patch(bool next, bool stay_in_category);
    void select_random_patch();
    // Where the present patch stands in the storage's list as that is now. -1: nowhere.
    int current_patch() const;
    int current_category() const;

private:
    // Who replaces the patch, and who plays it: exclusive.h.
    class Exclusive;
    class Running;

    // process.cpp: one block, step by step
    struct PlayingScenes
    {
        bool scene[n_scenes];
        int mask() const { return scene[0] | scene[1] << 1; }
    };
    void take_input();
    void set_block_gains(float fade);
    int render_scene(int scene, std::unique_lock<std::recursive_mutex>& engine_lock);
    void cut_lows(int scene, bool active);
    void run_inserts(bool (&active)[n_scenes]);
    void run_sends_and_globals(const bool (&active)[n_scenes]);
    void finish_output();
    void clip_scene(int scene, int quads);

    // control.cpp
    PlayingScenes playing_scenes() const;
    void read_tempo();
    void process_control();
    void finish_loading();
    void refresh_values(const PlayingScenes&);
    void release_stopped_scenes(const PlayingScenes&);
    void start_latched_scenes(const PlayingScenes&);
    void apply_global_routings(const PlayingScenes&);
    bool has_waiting_changes() const;
    void settle_changes();
    enum class Changes
    {
        types, // which bring other parameters
        all    // also wavetables
    };
    bool awaits(Changes) const;
    void finish_changes(Changes);
    void wait_for_blocks(const std::function<bool()>& awaits_one) const;
    int most_voices() const;
    void reserve_oscillators() const;
    void carry_out_changes();
    void change_oscillator(int scene, int osc);
    static void follow_filter2_switch(SceneStorage&);

    // host_messages.cpp
    void receive(const HostMessage&);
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
    void centre_channels();
    void apply_learned(int controller_id, float value);

    // parameters.cpp
    void move_parameter(int synth_id, float normalised, float way);
    enum class Origin // of a change: the others have to hear of it
    {
        host,
        controller,
        editor
    };
    bool change_parameter(int synth_id, float normalised, Origin, bool snap = false);
    void choose_value(Parameter&, float normalised, bool snap);

    // patches.cpp
    enum class Reader
    {
        project, // which also keeps tuning, controllers and the editor's view
        patch_file
    };
    std::vector<std::byte> save_for(Reader);
    struct PatchFile
    {
        std::filesystem::path path;
        std::string name, category;
    };
    void request(PatchChange::Wish);
    void work_in_background(); // on the loader thread
    void load_queued_patches();
    std::optional<PatchFile> find_file(const PatchChange::Wish&) const;
    bool load_patch_from_file(const PatchFile&);
    void warn_of_newer_patch() const;
    bool load_raw(std::span<const std::byte> container, bool is_preset);
    void ask_for_patch_tuning();
    std::filesystem::path file_of_name() const;
    std::filesystem::path current_file() const;
    void set_current_file(std::filesystem::path);
    void finish_playing();
    void stop_all_sound(); // a pedal that is down stays down
    std::optional<std::filesystem::path> own_patch_file() const;
    void write_patch_file(const std::filesystem::path&, const std::string& name, std::span<const std::byte>);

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
        float normalised = 0.f;
    };
    std::array<FirstValue, n_total_params> first_values; // of this instance

    // Modulation sources of the scenes; macros are shared by both
    struct SceneSources;
    std::unique_ptr<SceneSources> sources;
    ControllerModulationSource& macro(int n) const;

    ParameterGlides parameter_glides{storage, editor};

    // Mixing
    std::array<HalfbandResampler, n_scenes> halfband_scene{HalfbandResampler(6, true),
                                                           HalfbandResampler(6, true)};
    HalfbandResampler halfband_input{6, true};
    std::array<SceneLowCut, n_scenes> low_cuts;
    BlockLinearInterpolator master_gain, fade_gain;
    BlockLinearInterpolator fx_return_level[2], send_level[2][n_scenes];
    alignas(16) float send_bus[2][2][BLOCK_SIZE];

    CutFade cut_fade;

    // Requests to the control step, from any thread
    std::atomic<bool> scene_release_pending[n_scenes] = {};
    std::atomic<bool> scene_release_forced[n_scenes] = {};
    SharedWord<int> remembered_subtype[n_scenes][n_filters][filter_type_count];

    // Who may touch what sounds: exclusive.h
    std::atomic<bool> halted{false};
    std::atomic<int> audio_calls{0};        // under way
    std::atomic<unsigned> control_steps{0}; // done up to now
    LateMessages late_messages;
    std::atomic<bool> audio_processing_active{false};

    // The present patch, and the way to the next
    PatchChange patch_change;
    std::filesystem::path patch_file; // guarded by file_mutex
    mutable std::mutex file_mutex;
    std::atomic<unsigned> loaded_patches{0}; // up to now
    platform::Worker loader;                 // last: it stops before anything it uses
};
