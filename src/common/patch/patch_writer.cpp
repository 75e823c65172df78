/*
 * Builds one XML document from a patch and its description and returns it as text. save_xml
 * creates the root and hands fresh child elements to the section writers, which fill them with
 * attributes and children; those for controllers, tuning and host state get the root itself and
 * add their own elements. Routings are stored beneath the parameter that they modulate, not in a
 * list of their own. The writers only read, so macros, wheels, tuning mode and editor state must
 * be up to date in the patch before saving begins.
 */
#include "common/base/base64.h"
#include "common/base/numbers.h"
#include "common/base/text.h"
#include "common/base/xml.h"
#include "common/patch/patch.h"

#include <string>

// The patch as XML, element by element in the order of the document.

namespace
{
// Makes a child whose only attribute is v. Flags come here too, as 0 or 1; a float would silently
// lose its fraction.
void add_value(TiXmlElement& parent, const char* name, int value)
{
    xml::set_int(xml::add_child(parent, name), "v", value);
}

void add_value(TiXmlElement& parent, const char* name, const std::string& text)
{
    xml::set_text(xml::add_child(parent, name), "v", text);
}

void write_meta(const PatchDescription& patch, TiXmlElement& meta)
{
    xml::set_text(meta, "name", patch.name);
    xml::set_text(meta, "category", patch.category);
    xml::set_text(meta, "comment", patch.comment);
    xml::set_text(meta, "author", patch.author);
}

// Picks the routings that end at one parameter, scanning the whole list for it. The destination
// has to be the same kind of number as the list's destination_id: a global id or an index within
// the scene.
void write_routings(const std::vector<ModulationRouting>& routings, int destination, TiXmlElement& element)
{
    for (const ModulationRouting& routing : routings) {
        if (routing.destination_id != destination) continue;
        TiXmlElement& entry = xml::add_child(element, "modrouting");
        xml::set_int(entry, "source", routing.source_id);
        xml::set_fixed(entry, "depth", routing.depth);
    }
}

void write_parameter(const OvrinPatch& patch, const Parameter& parameter, TiXmlElement& element)
{
    xml::set_int(element, "type", parameter.value_kind == ValueKind::floating ? 2 : 0);
    xml::set_text(element, "value", parameter.get_value_as_storage_text());
    // Written only when set, so a missing attribute stands for off; absolute below works alike.
    if (parameter.temposync) xml::set_int(element, "temposync", 1);
    // A parameter that can be extended states 0 as well; one that cannot is mentioned only if its
    // flag is set nonetheless.
    if (parameter.extend_range || parameter.can_extend_range())
        xml::set_int(element, "extend_range", parameter.extend_range);
    if (parameter.absolute) xml::set_int(element, "absolute", 1);
    if (parameter.can_deactivate()) xml::set_int(element, "deactivated", parameter.deactivated);
    if (parameter.can_be_constant_rate()) {
        xml::set_int(element, "porta_const_rate", parameter.porta_const_rate);
        xml::set_int(element, "porta_gliss", parameter.porta_gliss);
        xml::set_int(element, "porta_retrigger", parameter.porta_retrigger);
        xml::set_int(element, "porta_curve", parameter.porta_curve);
    }
    if (parameter.has_deform_type()) xml::set_int(element, "deform_type", parameter.deform_type);

    // Scene 0 means global, where routings name the id. Scenes count from 1, so 2 reads
    // patch.scene[1], whose two lists name the scene_index.
    if (parameter.scene == 0) {
        write_routings(patch.modulation_global, parameter.id, element);
    }
    else {
        const SceneStorage& scene = patch.scene[parameter.scene - 1];
        write_routings(scene.modulation_scene, parameter.scene_index, element);
        write_routings(scene.modulation_voice, parameter.scene_index, element);
    }
}

void write_parameters(const OvrinPatch& patch, TiXmlElement& parameters)
{
    for (const Parameter* parameter : patch.param_ptr) {
        // Type 0 is fxt_off: an empty slot leaves none of its effect parameters in the document.
        // The entry is the slot's index in patch.fx.
        if (parameter->control_group == ControlGroup::effect &&
            patch.fx[parameter->control_group_entry].type.value.i == 0)
            continue;
        write_parameter(patch, *parameter, xml::add_child(parameters, parameter->storage_name.c_str()));
    }
}

void write_settings(const OvrinPatch& patch, TiXmlElement& settings)
{
    for (int s = 0; s < n_scenes; ++s)
        add_value(settings, numbered("monoVoicePrority_", s).c_str(), patch.scene[s].mono_voice_priority);
    TiXmlElement& hardclip = xml::add_child(settings, "hardclipmodes");
    xml::set_int(hardclip, "global", patch.hardclip_mode_global);
    for (int s = 0; s < n_scenes; ++s)
        xml::set_int(hardclip, numbered("sc", s).c_str(), patch.hardclip_mode_scene[s]);
    add_value(settings, "tuningApplicationMode", patch.performance.tuning_application_mode);
}

void write_oscillators(const OvrinPatch& patch, TiXmlElement& oscillators)
{
    for (int s = 0; s < n_scenes; ++s)
        for (int o = 0; o < n_oscs; ++o) {
            const OscillatorStorage& osc = patch.scene[s].osc[o];
            const std::string name = numbered("osc_extra_sc", s) + numbered("_osc", o);
            TiXmlElement& element = xml::add_child(oscillators, name.c_str());
            xml::set_int(element, "scene", s);
            xml::set_int(element, "osc", o);
            if (osc.plays_wavetable()) xml::set_text(element, "wavetable_display_name", osc.wavetable_name());
            if (osc.extra.has_unipolar_feedback) xml::set_int(element, "unipolar_feedback", 1);
            // Tells how many numbered values follow; count may not exceed the 64 that the array
            // holds.
            xml::set_int(element, "extra_n", osc.extra.count);
            for (int i = 0; i < osc.extra.count; ++i)
                xml::set_float(element, numbered("extra_data_", i).c_str(), osc.extra.values[i]);
        }
}

// Scene and index have to identify the LFO, since the callers skip some and the position in the
// list then says nothing.
TiXmlElement& add_lfo(TiXmlElement& list, const char* name, int s, int l)
{
    TiXmlElement& element = xml::add_child(list, name);
    xml::set_int(element, "scene", s);
    xml::set_int(element, "i", l);
    return element;
}

// An LFO that plays another shape now keeps its steps and its envelope for later.
void write_step_sequences(const OvrinPatch& patch, TiXmlElement& list)
{
    for (int s = 0; s < n_scenes; ++s)
        for (int l = 0; l < n_lfos; ++l) {
            const StepSequencerStorage& sequence = patch.stepsequences[s][l];
            const bool plays = patch.scene[s].lfo[l].shape.value.i == ls_step_sequencer;
            // A sequence equal to the default is left out unless its LFO plays it. The last
            // argument is true for LFOs 0 to 5, those of the voices, and false for 6 to 11.
            if (plays || sequence != StepSequencerStorage())
                OvrinPatch::step_sequence_to_xml(sequence, add_lfo(list, "sequence", s, l), l < n_lfos_voice);
        }
}

void write_msegs(const OvrinPatch& patch, TiXmlElement& list)
{
    for (int s = 0; s < n_scenes; ++s)
        for (int l = 0; l < n_lfos; ++l) {
            // init_mseg takes the LFO's index, so the envelope to compare with is built anew for
            // each one. The comparison covers every member, snaps and derived times too, and any
            // difference gets the envelope written.
            MSEGStorage untouched;
            OvrinPatch::init_mseg(untouched, l);
            const bool plays = patch.scene[s].lfo[l].shape.value.i == ls_mseg;
            if (plays || patch.msegs[s][l] != untouched)
                OvrinPatch::mseg_to_xml(patch.msegs[s][l], add_lfo(list, "mseg", s, l));
        }
}

void write_controllers(const OvrinPatch& patch, TiXmlElement& root)
{
    TiXmlElement& macros = xml::add_child(root, "customcontroller");
    for (int i = 0; i < n_macros; ++i) {
        const auto& macro = patch.performance.macros[i];
        TiXmlElement& entry = xml::add_child(macros, "entry");
        xml::set_int(entry, "i", i);
        xml::set_int(entry, "bipolar", macro.bipolar);
        xml::set_fixed(entry, "v", macro.value);
        xml::set_text(entry, "label", patch.custom_controller_label[i]);
    }
    TiXmlElement& modwheel = xml::add_child(root, "modwheel");
    // A wheel without a value is stored as 0.
    for (int s = 0; s < n_scenes; ++s)
        xml::set_fixed(modwheel, numbered("s", s).c_str(), patch.performance.modwheel[s].value_or(0.f));
}

// Mappings from files are named by their path, which tells more of the user than others need to know.
void write_tuning(const PatchTuning& tuning, TiXmlElement& root)
{
    // Without a stored scale nothing is written, not even a mapping.
    if (!tuning.tuning_stored) return;
    TiXmlElement& element = xml::add_child(root, "patchTuning");
    // Base64 keeps the line breaks and quotes of the text out of the attribute.
    xml::set_text(element, "v", base64_encode(tuning.tuning_contents));
    if (tuning.mapping_contents.empty()) return;
    xml::set_text(element, "m", base64_encode(tuning.mapping_contents));
    xml::set_text(element, "mname", last_level(tuning.mapping_name));
}

// Reads editor, not on_show: what a window has changed since the last save must have been moved
// over beforehand.
void write_editor_state(const OvrinPatch& patch, TiXmlElement& element)
{
    const auto& editor = patch.daw_extra_state.editor;
    xml::set_int(element, "current_scene", editor.current_scene);
    xml::set_int(element, "current_fx", editor.current_fx);
    xml::set_int(element, "modsource", editor.modsource);
    xml::set_int(element, "isMSEGOpen", editor.isMSEGOpen);
    for (int s = 0; s < n_scenes; ++s) {
        xml::set_int(element, numbered("current_osc_", s).c_str(), editor.current_osc[s]);
        xml::set_int(element, numbered("modsource_editor_", s).c_str(), editor.modsource_editor[s]);
        // Skips only the LFO part; the next scene's oscillator and source still get written.
        if (!editor.mseg_state_populated) continue;
        for (int l = 0; l < n_lfos; ++l) {
            const std::string name = numbered("mseg_state_", s) + numbered("_", l);
            TiXmlElement& state = xml::add_child(element, name.c_str());
            // The snaps come from the patch's envelopes, only the edit mode from the editor state.
            xml::set_float(state, "hSnap", patch.msegs[s][l].hSnap);
            xml::set_float(state, "vSnap", patch.msegs[s][l].vSnap);
            xml::set_int(state, "timeEditMode", editor.mseg_time_edit_mode[s][l]);
        }
    }
}

// Entries come out in ascending order of key, as std::map keeps them; an empty map leaves an empty
// element.
void write_map(const std::map<int, int>& map, TiXmlElement& element)
{
    for (const auto& [key, value] : map) {
        TiXmlElement& entry = xml::add_child(element, "c");
        xml::set_int(entry, "p", key);
        xml::set_int(entry, "v", value);
    }
}

void write_daw_extra_state(const OvrinPatch& patch, TiXmlElement& root)
{
    const DawExtraState& state = patch.daw_extra_state;
    TiXmlElement& element = xml::add_child(root, "dawExtraState");
    xml::set_int(element, "populated", state.populated);
    // An unpopulated state leaves just the element with populated at 0.
    if (!state.populated) return;

    add_value(element, "instanceZoomFactor", state.editor.instanceZoomFactor);
    write_editor_state(patch, xml::add_child(element, "editor"));
    add_value(element, "mpeEnabled", state.mpeEnabled);
    add_value(element, "mpePitchBendRange", state.mpePitchBendRange);
    add_value(element, "monoPedalMode", state.monoPedalMode);
    add_value(element, "oddsoundRetuneMode", state.oddsoundRetuneMode);
    // Flags and contents are written independently: with hasTuning at 0, tuningContents still gets
    // its element. This tuning is separate from patchTuning, which comes from the description.
    add_value(element, "hasTuning", state.hasTuning);
    add_value(element, "tuningContents", base64_encode(state.tuningContents));
    add_value(element, "hasMapping", state.hasMapping);
    add_value(element, "mappingContents", base64_encode(state.mappingContents));
    add_value(element, "mappingName", last_level(state.mappingName));
    add_value(element, "tuningBypassed", state.tuningBypassed);
    write_map(state.midictrl_map, xml::add_child(element, "midictrl_map"));
    write_map(state.customcontrol_map, xml::add_child(element, "customcontrol_map"));
}
}

// Takes no lock although it reads routings and texts, so by the rule in sound_context.h the caller
// holds patch_mutex meanwhile. The elements belong to the local document, so references to them
// end with this call.
std::string OvrinPatch::save_xml(const PatchDescription& description) const
{
    TiXmlDocument document;
    TiXmlElement& root = xml::add_child(document, "patch");
    xml::set_int(root, "revision", current_revision);
    write_meta(description, xml::add_child(root, "meta"));
    write_parameters(*this, xml::add_child(root, "parameters"));
    write_settings(*this, xml::add_child(root, "nonparamconfig"));
    write_oscillators(*this, xml::add_child(root, "extraoscdata"));
    write_step_sequences(*this, xml::add_child(root, "stepsequences"));
    write_msegs(*this, xml::add_child(root, "msegs"));
    write_controllers(*this, root);
    TiXmlElement& compatibility = xml::add_child(root, "compatability");
    add_value(compatibility, "correctlyTunedCombFilter", correctly_tuned_comb_filter);
    add_value(compatibility, "sinesHaveCharacter", sines_have_character);
    write_tuning(description.patch_tuning, root);
    write_daw_extra_state(*this, root);
    return xml::print(document);
}
