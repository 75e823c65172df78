#pragma once

#include "common/parameters/filter_selector_mapper.h"
#include "common/patch/records.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class TiXmlElement;

// The patch of one instance: every parameter, step sequence, envelope and routing, and their file forms.
// Ids never change: 0 to 8 global, 9 to 112 effects, 113 to 383 scene A, 384 to 654 scene B, 655 character.
class OvrinPatch : public PatchDescription
{
public:
    static constexpr int current_revision = 16;
    static constexpr int scene_start[n_scenes] = {113, 384};

    SceneStorage scene[n_scenes];
    FxStorage fx[n_fx_slots]; // inserts A1, A2, B1, B2, sends 1, 2, globals 1, 2
    Parameter scene_active, scenemode, splitkey, volume, polylimit, fx_bypass, fx_disable, character;
    StepSequencerStorage stepsequences[n_scenes][n_lfos];
    MSEGStorage msegs[n_scenes][n_lfos];
    DawExtraState daw_extra_state;
    std::vector<Parameter*> param_ptr; // by id
    std::vector<ModulationRouting> modulation_global;
    std::atomic<bool> routings_changed{true}; // raised by whoever changes a list of routings
    char custom_controller_label[n_macros][16];
    int streaming_revision = current_revision; // of the patch last read
    SharedWord<bool> correctly_tuned_comb_filter = true;
    bool sines_have_character = true;               // older ones never went through that filter
    bool custom_editor_open[n_scenes][n_oscs] = {}; // of the oscillators; never saved
    SharedWord<int> hardclip_mode_global = 1;       // 1 at +18 dBFS, 2 at 0 dBFS, anything else off
    SharedWord<int> hardclip_mode_scene[n_scenes] = {1, 1};
    PerformanceState performance;
    FilterSelectorMapper filter_selector_mapper;

    // The values of one block, refreshed by the control step: scene A, scene B, globals.
    alignas(16) ParameterValue block_values[n_scenes * n_scene_params + n_global_params] = {};
    ParameterValue* scene_values(int s) { return block_values + s * n_scene_params; }
    ParameterValue* global_values() { return block_values + n_scenes * n_scene_params; }

    struct LoadOptions
    {
        bool is_preset = false; // a patch file: keeps volume, effect bypass, name, category and mod wheels
        bool restore_mseg_snap = true; // the user's preference "restoreMSEGSnapFromPatch"
    };

    explicit OvrinPatch(ParameterContext* storage);
    OvrinPatch(const OvrinPatch&) = delete;

    void init_default_values();
    // After the type of an oscillator has changed: all of them declare their parameters anew, and osc_to_init
    // also gets the defaults of its type.
    void refresh_control_types(OscillatorStorage* osc_to_init = nullptr);
    static void declare_filter2_cutoff(SceneStorage&); // a cutoff or an offset, as its switch says

    // The MIDI controller that moves a parameter, in both scenes; -1: none.
    void set_controller(int id, int controller);
    void clear_controllers();

    // As they are set, without modulation. For one thread at a time.
    void copy_global_values(ParameterValue* out);
    void copy_scene_values(ParameterValue* out, int scene);

    // The container: a header, the XML, the wavetables. Loading replaces the whole patch and brings older
    // ones up to date: nothing is left to do before or after it. False, with the patch as it was, for data
    // that is no patch. Whoever plays or draws the patch is kept away by the caller, for wavetables with
    // their mutex.
    bool load_patch_data(std::span<const std::byte> data, LoadOptions);
    std::string warning_of_newer_revision() const; // for the user; empty: this program knows all of it
    bool load_xml(std::string_view text, LoadOptions);
    std::vector<std::byte> save_patch_data() const { return save_patch_data(*this); }
    std::vector<std::byte> save_patch_data(const PatchDescription&) const; // in place of its own
    std::string save_xml() const { return save_xml(*this); }
    std::string save_xml(const PatchDescription&) const;

    static void step_sequence_from_xml(StepSequencerStorage&, const TiXmlElement&);
    static void step_sequence_to_xml(const StepSequencerStorage&, TiXmlElement&, bool write_trigmask);
    static void init_mseg(MSEGStorage&, int lfo); // an envelope for voice LFOs, a cycle for scene LFOs
    static void mseg_from_xml(MSEGStorage&, const TiXmlElement&, bool restore_snap);
    static void mseg_to_xml(const MSEGStorage&, TiXmlElement&);

private:
    // What the parameters were when they were last copied one by one.
    struct CopiedValues
    {
        std::array<ParameterValue, std::max(n_scene_params, n_global_params)> values;
        std::optional<unsigned> changes; // that it has seen
    };
    void copy_values(ParameterValue* out, int first, int count, CopiedValues&);
    CopiedValues copied_globals, copied_scenes[n_scenes];
};
