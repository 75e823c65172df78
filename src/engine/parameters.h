#pragma once

#include "common/base/shared_word.h"
#include "common/parameters/filter_types.h"
#include "common/patch/records.h"
#include "engine/host_parameters.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <string>

class EffectRack;
class OvrinPatch;
class OvrinStorage;
class PendingChanges;
class PlayedValues;
struct EditorSync;

// The parameters and macros as hosts and the editor see them. Any thread may read and set them. What else a
// change makes different comes with the next block.
class InstrumentParameters final : public HostParameters
{
public:
    InstrumentParameters(OvrinStorage&, PlayedValues&, EffectRack&, PendingChanges&, EditorSync&);
    void keep_first_values(); // as those of a new instance

    // ---- For the editor
    // It must rebuild its controls if this is true. snap: to the values that players like.
    bool edit_parameter(int synth_id, float normalised, bool snap = false);
    void swap_macros(int a, int b);
    std::string get_parameter_display(int synth_id) const;
    std::string get_parameter_display_alt(int synth_id) const; // in another unit; empty: there is none

    // ---- On the audio thread
    void automate_parameter(int synth_id, float normalised, float way, bool is_due); // see Instrument
    void follow_controller(int synth_id, float normalised);
    // Once after a choice that ends the notes of a scene if it doesn't play any more.
    bool take_scene_release(int scene);

    // ---- For hosts
    float get_parameter01(int synth_id) const override;
    void set_parameter01(int synth_id, float normalised) override;
    std::string get_parameter_string(int synth_id, float normalised) const override;
    bool string_to_normalized(int synth_id, const std::string& text, float& normalised) const override;
    float normalized_to_plain(int synth_id, float normalised) const override;
    float plain_to_normalized(int synth_id, float plain) const override;
    ParameterMeta get_parameter_meta(int synth_id) const override;
    std::string get_parameter_name(int synth_id) const override;
    std::string get_parameter_short_name(int synth_id) const override;
    int turn_of(int synth_id) const override;
    std::uint64_t parameter_signature() const override;
    bool take_patch_change() override;

private:
    enum class Origin // of a change: the others have to hear of it
    {
        host,
        controller,
        editor
    };
    bool change_parameter(int synth_id, float normalised, Origin, bool snap = false);
    void choose_value(Parameter&, float normalised, Origin, bool snap);
    void change_what_depends_on(Parameter&, int old_value);
    int smoothing_of(Origin) const;
    bool is_replaced(const Parameter&) const;
    std::uint64_t text_signature() const;

    OvrinStorage& storage;
    PlayedValues& played;
    EffectRack& effects;
    PendingChanges& changes;
    EditorSync& editor;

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

    std::atomic<bool> scene_release_pending[n_scenes] = {};
    SharedWord<int> remembered_subtype[n_scenes][n_filters][filter_type_count];
};
