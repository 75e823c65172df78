#pragma once

#include "common/patch/records.h"

#include <array>
#include <string>

class OvrinStorage;

// The patch as one window shows it: a scene, an oscillator, an LFO, an effect and a modulation source of it
// at a time, by the names that the user knows. The project keeps what is on show.
class PatchView
{
public:
    explicit PatchView(OvrinStorage& storage) : storage(storage) {}

    // ---- What is on show
    int scene() const { return kept.current_scene; }
    int oscillator() const { return kept.current_osc[scene()]; }
    int modulator() const { return kept.modsource_editor[scene()]; } // an LFO, as a source
    int effect() const { return kept.current_fx; }
    int modsource() const;                               // whose depths the sliders show
    int source_button() const { return kept.modsource; } // which may stand for two: this is the first one
    bool uses_alternate(int button) const { return alternates[std::size_t(button)]; }

    SceneStorage& scene_storage() const;
    OscillatorStorage& oscillator_storage() const;
    LFOStorage& lfo_storage(int source) const;
    FxStorage& effect_storage() const;

    // ---- Choosing it
    void follow_scene(); // to the patch's
    void select_oscillator(int);
    void select_modulator(int source);
    void select_effect(int slot) { kept.current_fx = slot; }
    void select_source(int button) { kept.modsource = button; }
    void use_alternate(int button, bool use) { alternates[std::size_t(button)] = use; }

    // ---- Names, as the user knows them now
    std::string modulator_name(int source, bool brief) const;
    std::string macro_name(int source) const; // that somebody gave it; "-": nobody has
    void name_macro(int source, const std::string&);
    std::string parameter_name(const Parameter&) const; // with the modulator that it belongs to

    // ---- For the project
    const DawExtraState::EditorState& state() const { return kept; }
    void restore(const DawExtraState::EditorState&); // from anywhere
    int& time_edit_mode(int scene, int lfo) { return kept.mseg_time_edit_mode[scene][lfo]; }
    void set_time_edit_modes(int mode); // of all envelopes

private:
    void choose_tab(int (&of_scene)[n_scenes], int choice);

    OvrinStorage& storage;
    DawExtraState::EditorState kept;
    std::array<bool, n_modsources> alternates{};
};
