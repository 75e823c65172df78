/*
 * Turns the XML of a patch into the state of an OvrinPatch. load_xml parses the text, and only
 * when it has found the element "patch" does a PatchReader, made for this one document, begin to
 * write. Its read() first resets the patch, then declares the slots by their types, reads the
 * parameters with their routings, upgrades them by revision and limits them, and at last reads
 * what is stored outside of the parameters. Many steps depend on what earlier ones left in the
 * patch, so their order matters. They share the document's revision, the caller's options and an
 * index of the parameters' elements.
 */
#include "common/base/base64.h"
#include "common/base/numbers.h"
#include "common/base/text.h"
#include "common/base/version.h"
#include "common/base/xml.h"
#include "common/parameters/filter_types.h"
#include "common/patch/modulation_sources.h"
#include "common/patch/mseg_model.h"
#include "common/patch/patch.h"
#include "common/patch/patch_upgrades.h"
#include "common/patch/slot_types.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string>
#include <string_view>
#include <unordered_map>

// The patch from XML. What a document doesn't say gets the values of a new patch; numbers that lead into a
// table are limited to it, since documents come from anywhere.

namespace
{
// An absent attribute counts as a different value, so a flag that a document leaves out is off.
bool has_value(const std::optional<int>& attribute, int value)
{
    return attribute && *attribute == value;
}

constexpr float largest = 1e9f; // beyond, sums are no numbers, and a note's release may have no end

// Nothing comes back for a missing attribute, and just as little for a number that isn't finite as
// a float. Finite ones are limited: 1e12 gives 1e9.
std::optional<float> finite_attribute(const TiXmlElement& element, const char* name)
{
    const auto number = xml::float_attribute(element, name);
    if (!number || !std::isfinite(float(*number))) return std::nullopt;
    return std::clamp(float(*number), -largest, largest);
}

// Without the attribute the field stays as it is, so it must hold its default before the call.
template <class Int> void read_int(Int& field, const TiXmlElement& element, const char* name)
{
    field = xml::int_attribute(element, name).value_or(field);
}

// The limit applies to the value that was there before as well, should the attribute be missing.
// With a count of 3, a stored 7 gives 2 and a stored -1 gives 0.
void read_index(int& field, const TiXmlElement& element, const char* name, int count)
{
    read_int(field, element, name);
    field = std::clamp(field, 0, count - 1);
}

// Some values are elements of their own, with the attribute "v".
std::optional<int> int_value(const TiXmlElement& parent, const char* name)
{
    const TiXmlElement* element = xml::child(parent, name);
    return element ? xml::int_attribute(*element, "v") : std::nullopt;
}

std::string text_value(const TiXmlElement& parent, const char* name)
{
    const TiXmlElement* element = xml::child(parent, name);
    return element ? xml::text_attribute(*element, "v") : std::string();
}

class PatchReader
{
public:
    // A missing or negative revision becomes 0, the oldest, so that tests such as revision < 9
    // treat the document as an old one.
    PatchReader(OvrinPatch& patch, const TiXmlElement& root, OvrinPatch::LoadOptions options)
        : patch(patch), root(root), options(options),
          revision(std::max(xml::int_attribute(root, "revision").value_or(0), 0))
    {
    }

    void read()
    {
        patch.streaming_revision = revision;
        reset();
        read_meta();
        // This and the next step must come before the loop over the parameters: element_of finds
        // nothing without the index, and read_value relies on the kind, control type and default
        // that a parameter has in its slot's type.
        index_parameters();
        declare_slots();
        for (Parameter* parameter : patch.param_ptr) read_parameter(*parameter);
        read_settings();
        upgrade_patch(patch, revision);
        if (revision < OvrinPatch::current_revision) upgrade_slots();
        patch.refresh_control_types(); // some have another name by their switches
        // Comes after the upgrades, so that they see the integers as the document gave them, and
        // so that what they write is limited too.
        limit_integers();
        read_oscillators();
        read_step_sequences();
        // Must come before read_daw_extra_state, which puts the project's snap into these shapes;
        // reset_mseg would wipe it out again.
        read_msegs();
        read_controllers();
        read_tuning();
        read_daw_extra_state();
        read_old_sounds();
        patch.routings_changed = true;
    }

private:
    void reset()
    {
        patch.init_default_values();
        // read_options reaches only the parameters that have an element in the document; the
        // others get their 0 here.
        for (Parameter* parameter : patch.param_ptr) parameter->deform_type = 0;
        // add_routing appends to these lists and sums up repeats, so routings of the last patch
        // would stay or mix with the new ones if the lists weren't emptied.
        for (SceneStorage& scene : patch.scene) {
            scene.modulation_scene.clear();
            scene.modulation_voice.clear();
        }
        patch.modulation_global.clear();
    }

    void read_meta()
    {
        const TiXmlElement* meta = xml::child(root, "meta");
        const auto text = [&](const char* name) {
            return meta ? xml::text_attribute(*meta, name) : std::string();
        };
        if (!options.is_preset) {
            patch.name = text("name");
            patch.category = category_name(text("category"));
        }
        // Replaced for presets as well, and left empty if the document has no "meta".
        patch.comment = text("comment");
        patch.author = text("author");
    }

    // ---- Parameters

    void index_parameters()
    {
        const TiXmlElement* parameters = xml::child(root, "parameters");
        if (!parameters) return;
        // If a name comes twice, emplace keeps the first element. The keys are views of names
        // inside the document and the values point into it, so the document must outlive the
        // reader, as it does in load_xml.
        for (const TiXmlElement& element : xml::children(*parameters))
            elements.emplace(element.ValueStr(), &element);
    }

    const TiXmlElement* element_of(const Parameter& parameter) const
    {
        const auto found = elements.find(parameter.storage_name);
        return found == elements.end() ? nullptr : found->second;
    }

    // What an oscillator's or effect's parameters are depends on its type, and in some types of effects on
    // the first of them, too: so these come first.
    void declare_slots()
    {
        for (SceneStorage& scene : patch.scene)
            for (OscillatorStorage& osc : scene.osc) {
                osc.type.value.i = read_type(osc.type, n_osc_types, ot_sine);
                declare_oscillator(osc, {.set_defaults = true});
            }
        for (FxStorage& slot : patch.fx) {
            slot.type.value.i = read_type(slot.type, slot.type.max_value.i + 1, 0);
            for (Parameter& parameter : slot.p) {
                // The last patch's type and value go from each parameter first. One that
                // declare_effect doesn't touch thus stays ct_none with 0, and read_value then
                // stores whatever the document has for it.
                parameter.set_type(ct_none);
                parameter.value.i = 0;
            }
            const TiXmlElement* first = element_of(slot.p[0]);
            const int member = first ? xml::int_attribute(*first, "value").value_or(-1) : -1;
            declare_effect(slot, {.set_defaults = true, .member = member});
        }
    }

    // The fallback "unknown" is only for numbers outside 0 to count - 1. A missing element or
    // number gives type 0 instead: an oscillator without a type becomes type 0, while one with the
    // number n_osc_types becomes ot_sine.
    int read_type(const Parameter& parameter, int count, int unknown) const
    {
        const TiXmlElement* element = element_of(parameter);
        const int type = element ? xml::int_attribute(*element, "value").value_or(0) : 0;
        return type >= 0 && type < count ? type : unknown;
    }

    void read_parameter(Parameter& parameter)
    {
        // declare_slots has read the types already. Reading them here again would bring back the
        // numbers that read_type had turned down.
        const bool is_type =
            parameter.control_type == ct_oscillator_type || parameter.control_type == ct_fx_type;
        const bool is_players = // who keeps the value; what modulates it belongs to the patch
            options.is_preset && (&parameter == &patch.volume || &parameter == &patch.fx_bypass);
        const TiXmlElement* element = is_type ? nullptr : element_of(parameter);
        if (!element) return;

        // The type says how the document wrote the number, and 2 is a float. It may differ from
        // what the parameter is today; only without it does the present kind decide.
        const auto stored_type = xml::int_attribute(*element, "type");
        const bool is_float = stored_type ? *stored_type == 2 : parameter.value_kind == ValueKind::floating;
        if (!is_players) {
            read_value(parameter, *element, is_float);
            read_options(parameter, *element);
        }
        // What was stored as an integer gets no routings even if it is floating today; the
        // opposite case is turned away in read_routings.
        if (is_float || !stored_type) read_routings(parameter, *element);
    }

    // Puts the number into the word that value.i and value.f share, in the form that the parameter
    // has today, and leaves the default if there is no usable number. A pitch bend range above 255
    // is taken for the bits of a float: 1073741824 is 2.0 and becomes 2. There 0.f has to be the
    // first argument of std::max, so that a NaN gives 0.
    static void read_value(Parameter& parameter, const TiXmlElement& element, bool is_float)
    {
        auto& value = parameter.value;
        value = parameter.default_value;
        // What belongs to no type that is known here is kept as it came, for the next document.
        const bool takes_float =
            parameter.value_kind == ValueKind::floating || parameter.control_type == ct_none;
        if (is_float) {
            // The limit of 1e9 also keeps the cast to int below within its range. That cast cuts
            // towards zero: 3.9 becomes 3.
            const auto number = finite_attribute(element, "value");
            if (!number) return;
            if (takes_float)
                value.f = *number;
            else // the parameter became an integer in a later revision
                value.i = int(*number);
        }
        else if (const auto number = xml::int_attribute(element, "value")) {
            // Parameters of the effect collection change their kind with the first block, and keep this word.
            value.i = *number;
            // Here the integer's bits are looked at as a float: 1065353216 is 1.0 and stays. The
            // test is written as a negation because each comparison with a NaN is false; so NaNs,
            // infinities and numbers beyond 1e9 all end as the default.
            if (takes_float && !(std::abs(value.f) <= largest)) value = parameter.default_value;
            // Some old versions took the float of a still older one for the integer that it had become.
            if (parameter.control_type == ct_pitch_bend_range && *number > 255)
                value.i = int(std::min(std::max(0.f, std::bit_cast<float>(*number)), 255.f));
        }
        if (parameter.value_kind == ValueKind::boolean) value.i = value.i != 0;
    }

    void read_options(Parameter& parameter, const TiXmlElement& element) const
    {
        const auto flag = [&](const char* name) { return xml::int_attribute(element, name); };
        parameter.temposync = has_value(flag("temposync"), 1);
        parameter.absolute = has_value(flag("absolute"), 1);
        parameter.porta_const_rate = has_value(flag("porta_const_rate"), 1);
        parameter.porta_gliss = has_value(flag("porta_gliss"), 1);
        parameter.porta_retrigger = has_value(flag("porta_retrigger"), 1);
        const int curve = flag("porta_curve").value_or(0);
        parameter.porta_curve = curve >= -1 && curve <= 1 ? curve : 0;
        parameter.deform_type = flag("deform_type").value_or(0);

        // From revision 16 on, a parameter of this type without the attribute is extended; in
        // older documents, and for other types, a missing attribute means not extended. The bool
        // turns into the 1 or 0 that is compared.
        const bool always_extended = parameter.control_type == ct_percent_extendable && revision >= 16;
        parameter.extend_range = flag("extend_range").value_or(always_extended) == 1;

        // A stored flag wins. Without one, a parameter that can be switched off is off, unless it
        // comes from a group that used to be always active: an LFO's rate must not fall silent
        // because an old document doesn't mention the flag. If none of the cases fits, the flag
        // stays as the reset and the declaration left it.
        if (const auto deactivated = flag("deactivated"))
            parameter.deactivated = *deactivated == 1;
        else if (parameter.can_deactivate())
            parameter.deactivated = !was_always_active(parameter);
        else if (parameter.control_group == ControlGroup::effect && revision == OvrinPatch::current_revision)
            parameter.deactivated = false;
    }

    // These could not be switched off in older revisions.
    static bool was_always_active(const Parameter& parameter)
    {
        return parameter.control_group == ControlGroup::lfo ||
               (parameter.control_group == ControlGroup::global &&
                parameter.control_type == ct_frequency_lowcut);
    }

    void read_routings(const Parameter& parameter, const TiXmlElement& element)
    {
        if (!parameter.modulatable || parameter.value_kind != ValueKind::floating) return;
        for (const TiXmlElement& entry : xml::children(element, "modrouting")) {
            // A missing source becomes 0, which the test for source < 1 drops below.
            int source = xml::int_attribute(entry, "source").value_or(0);
            const auto depth = finite_attribute(entry, "depth");
            // In a document of revision 8, source 13 stays 13 and 14 becomes 15. The last source
            // would be moved to n_modsources, so the test of the range has to follow this step.
            if (revision < 9 && source > 13 && source < n_modsources)
                ++source; // an eighth macro came in between
            if (source < 1 || source >= n_modsources || !depth) continue;
            // 0 means a global parameter, 1 and 2 the scenes, hence the - 1 below. The global list
            // names its destinations by id, those of the scenes by the index within the scene;
            // whoever reads or writes a list must keep to its kind of number.
            if (parameter.scene == 0) {
                add_routing(patch.modulation_global, {source, parameter.id, *depth});
                continue;
            }
            SceneStorage& scene = patch.scene[parameter.scene - 1];
            auto& list = is_scene_level_source(source) ? scene.modulation_scene : scene.modulation_voice;
            add_routing(list, {source, parameter.scene_index, *depth});
        }
    }

    // There is one from a source to a parameter: others could be neither seen nor removed. Old patches may
    // repeat it, and sound like the sum.
    static void add_routing(std::vector<ModulationRouting>& list, const ModulationRouting& routing)
    {
        // Looking back to the first entry of another destination is enough, because read_routings
        // finishes one parameter before the next begins. Two entries from the same source with
        // depths 0.3 and 0.2 leave one of 0.5.
        for (auto last = list.rbegin(); // those of a parameter stand together
             last != list.rend() && last->destination_id == routing.destination_id; ++last)
            if (last->source_id == routing.source_id) {
                if (std::isfinite(last->depth + routing.depth)) last->depth += routing.depth;
                return;
            }
        list.push_back(routing);
    }

    // The first declaration took place before the values were read. This one meets the values as
    // they came, and passes on the document's revision so that they can be adapted to it.
    void upgrade_slots()
    {
        const DeclareOptions upgrade = {.upgrade_from_revision = revision};
        for (SceneStorage& scene : patch.scene)
            for (OscillatorStorage& osc : scene.osc) declare_oscillator(osc, upgrade);
        for (FxStorage& slot : patch.fx) declare_effect(slot, upgrade);
    }

    void limit_integers()
    {
        for (Parameter* parameter : patch.param_ptr) {
            // A pitch bend range isn't held to max_value here; read_value has its own limit of 255
            // for it.
            const bool is_amount = parameter->control_type == ct_pitch_bend_range;
            if (parameter->value_kind != ValueKind::integer || is_amount) continue;
            parameter->value.i =
                std::clamp<int>(parameter->value.i, parameter->min_value.i, parameter->max_value.i);
        }
        // How many subtypes there are depends on the filter's type, so the types must have been
        // limited in the loop above before they are looked up. With 3 subtypes a stored 5 becomes
        // 2; with none, std::max keeps the upper bound at 0, since std::clamp needs bounds in
        // order.
        for (SceneStorage& scene : patch.scene)
            for (FilterStorage& filter : scene.filterunit) {
                const int count = filter_type_info(filter.type.value.i).subtype_count;
                filter.subtype.value.i = std::clamp<int>(filter.subtype.value.i, 0, std::max(count - 1, 0));
            }
    }

    // ---- Everything else

    void read_settings()
    {
        // These are set before the return below, so that a document without "nonparamconfig" gets
        // them too and nothing remains of the last patch: mode 1 from revision 16 on, 0 for older
        // ones.
        patch.performance.tuning_application_mode = revision > 15 ? 1 : 0;
        patch.hardclip_mode_global = 1;
        for (auto& mode : patch.hardclip_mode_scene) mode = 1;

        const TiXmlElement* settings = xml::child(root, "nonparamconfig");
        if (!settings) return;
        for (int s = 0; s < n_scenes; ++s)
            patch.scene[s].mono_voice_priority =
                int_value(*settings, numbered("monoVoicePrority_", s).c_str()).value_or(1);
        if (const auto mode = int_value(*settings, "tuningApplicationMode"))
            patch.performance.tuning_application_mode = *mode;
        if (const TiXmlElement* hardclip = xml::child(*settings, "hardclipmodes")) {
            read_int(patch.hardclip_mode_global, *hardclip, "global");
            for (int s = 0; s < n_scenes; ++s)
                read_int(patch.hardclip_mode_scene[s], *hardclip, numbered("sc", s).c_str());
        }
    }

    void read_oscillators()
    {
        for (SceneStorage& scene : patch.scene)
            for (OscillatorStorage& osc : scene.osc) { // the last patch's table goes with its name
                osc.wt.copy_from(Wavetable());
                osc.wavetable_display_name[0] = '\0';
            }
        const TiXmlElement* list = xml::child(root, "extraoscdata");
        if (!list) return;
        for (const TiXmlElement& element : xml::children(*list)) {
            // Unlike for the shapes of LFOs, an entry must name both numbers: a missing one
            // becomes -1 and the entry is skipped.
            const int s = xml::int_attribute(element, "scene").value_or(-1);
            const int o = xml::int_attribute(element, "osc").value_or(-1);
            if (s < 0 || s >= n_scenes || o < 0 || o >= n_oscs) continue;
            OscillatorStorage& osc = patch.scene[s].osc[o];
            copy_text(osc.wavetable_display_name, xml::text_attribute(element, "wavetable_display_name"));
            read_extra_data(osc.extra, element);
            if (has_value(xml::int_attribute(element, "unipolar_feedback"), 1)) {
                // The flag comes after the oscillator was declared, so it is declared once more
                // with the flag in place; the empty options ask neither for defaults nor for an
                // upgrade.
                osc.extra.has_unipolar_feedback = true;
                declare_oscillator(osc, {});
            }
        }
    }

    static void read_extra_data(OscillatorExtraData& extra, const TiXmlElement& element)
    {
        // A missing count, or one larger than the array, leaves the extra data as it was instead
        // of taking a part of it. Within a valid count, values that are missing or not finite
        // become 0.
        const int count = xml::int_attribute(element, "extra_n").value_or(-1);
        if (count < 0 || count > int(std::size(extra.values))) return;
        extra.count = count;
        for (int i = 0; i < count; ++i)
            extra.values[i] = finite_attribute(element, numbered("extra_data_", i).c_str()).value_or(0.f);
    }

    // Calls read(scene, lfo, element) for the entries of a list that name an LFO.
    template <class Read> void read_lfo_shapes(const char* list_name, const char* name, const Read& read)
    {
        const TiXmlElement* list = xml::child(root, list_name);
        if (!list) return;
        for (const TiXmlElement& element : xml::children(*list, name)) {
            // Missing numbers mean 0 here: an entry with only i = 2 belongs to LFO 2 of the first
            // scene. Numbers out of range drop the entry, and of several for one LFO each is read
            // in turn.
            const int s = xml::int_attribute(element, "scene").value_or(0);
            const int l = xml::int_attribute(element, "i").value_or(0);
            if (s >= 0 && s < n_scenes && l >= 0 && l < n_lfos) read(s, l, element);
        }
    }

    void read_step_sequences()
    {
        read_lfo_shapes("stepsequences", "sequence", [&](int s, int l, const TiXmlElement& element) {
            OvrinPatch::step_sequence_from_xml(patch.stepsequences[s][l], element);
        });
    }

    void read_msegs()
    {
        // The document may list only some of the shapes, so each is reset before any is read.
        for (auto& scene : patch.msegs)
            for (int l = 0; l < n_lfos; ++l) reset_mseg(scene[l], l);
        read_lfo_shapes("msegs", "mseg", [&](int s, int l, const TiXmlElement& element) {
            OvrinPatch::mseg_from_xml(patch.msegs[s][l], element, options.restore_mseg_snap);
        });
        // In older documents a shape in the mode edit_lfo gets linked endpoints, whatever was read
        // for it. The cache is rebuilt because the mode was changed directly in the shape.
        if (revision >= 16) return;
        for (auto& scene : patch.msegs)
            for (MSEGStorage& mseg : scene) {
                if (mseg.editMode != MSEGModel::edit_lfo) continue;
                mseg.endpointMode = MSEGModel::endpoint_linked;
                MSEGModel::rebuild_cache(mseg);
            }
    }

    void reset_mseg(MSEGStorage& mseg, int lfo) const
    {
        MSEGStorage fresh;
        // If the user's own snap is to stay, it must move into the fresh shape before that
        // replaces the old one. mseg_from_xml gets the same option, so that reading the shape
        // respects the choice too.
        if (!options.restore_mseg_snap) {
            fresh.hSnap = mseg.hSnap;
            fresh.vSnap = mseg.vSnap;
        }
        mseg = fresh;
        OvrinPatch::init_mseg(mseg, lfo);
    }

    void read_controllers()
    {
        PerformanceState& performance = patch.performance;
        for (auto& macro : performance.macros) macro = {};
        if (const TiXmlElement* macros = xml::child(root, "customcontroller"))
            for (const TiXmlElement& entry : xml::children(*macros, "entry")) {
                const int i = xml::int_attribute(entry, "i").value_or(-1);
                // An entry without a scene counts as one of scene 0, and those of other scenes are
                // skipped: the macros exist once for the whole patch.
                if (i < 0 || i >= n_macros || xml::int_attribute(entry, "scene").value_or(0) != 0) continue;
                auto& macro = performance.macros[i];
                macro.bipolar = xml::int_attribute(entry, "bipolar").value_or(0) != 0;
                macro.value = std::clamp(finite_attribute(entry, "v").value_or(0.f), -1.f, 1.f);
                // Only the presence of the attribute counts: an empty label replaces the one that
                // is there, a missing one leaves it.
                if (entry.Attribute("label"))
                    copy_text(patch.custom_controller_label[i], entry.Attribute("label"));
            }

        const TiXmlElement* modwheel = options.is_preset ? nullptr : xml::child(root, "modwheel");
        // An empty optional means that the patch brings no position for this wheel. That holds for
        // both scenes with a preset or without the element, and for a single scene if only its
        // attribute is missing.
        for (int s = 0; s < n_scenes; ++s)
            performance.modwheel[s] =
                modwheel ? finite_attribute(*modwheel, numbered("s", s).c_str()) : std::nullopt;
    }

    void read_tuning()
    {
        PatchTuning& tuning = patch.patch_tuning;
        tuning = {};
        const TiXmlElement* element = xml::child(root, "patchTuning");
        if (!element) return;
        // Either of the two is enough, a tuning or a keyboard mapping, and an attribute that is
        // there but empty counts as well.
        tuning.tuning_stored = element->Attribute("v") || element->Attribute("m");
        tuning.tuning_contents = base64_decode(xml::text_attribute(*element, "v"));
        tuning.mapping_contents = base64_decode(xml::text_attribute(*element, "m"));
        if (tuning.tuning_stored) tuning.mapping_name = xml::text_attribute(*element, "mname");
    }

    void read_daw_extra_state()
    {
        DawExtraState& state = patch.daw_extra_state;
        const TiXmlElement* element = xml::child(root, "dawExtraState");
        state.populated = element && xml::int_attribute(*element, "populated").value_or(0) != 0;
        if (!state.populated) return; // a patch file, which leaves the window as it is

        state = DawExtraState();
        // The fresh object has also replaced the flag that was read above, so it has to be set
        // again.
        state.populated = true;
        state.editor.instanceZoomFactor = int_value(*element, "instanceZoomFactor").value_or(-1);
        if (const TiXmlElement* editor = xml::child(*element, "editor")) read_editor_state(*editor);
        state.mpeEnabled = int_value(*element, "mpeEnabled").value_or(0) != 0;
        state.mpePitchBendRange = int_value(*element, "mpePitchBendRange").value_or(state.mpePitchBendRange);
        state.monoPedalMode = int_value(*element, "monoPedalMode").value_or(0);
        state.oddsoundRetuneMode = int_value(*element, "oddsoundRetuneMode").value_or(0);
        state.hasTuning = int_value(*element, "hasTuning").value_or(0) != 0;
        state.tuningContents = base64_decode(text_value(*element, "tuningContents"));
        state.hasMapping = int_value(*element, "hasMapping").value_or(0) != 0;
        state.mappingContents = base64_decode(text_value(*element, "mappingContents"));
        state.mappingName = text_value(*element, "mappingName");
        state.tuningBypassed = int_value(*element, "tuningBypassed").value_or(0) != 0;
        read_map(state.midictrl_map, *element, "midictrl_map");
        read_map(state.customcontrol_map, *element, "customcontrol_map");
    }

    void read_editor_state(const TiXmlElement& element)
    {
        auto& editor = patch.daw_extra_state.editor;
        // The editor's state was made anew just before, so whatever is missing here gets the
        // defaults of a fresh one, not those of the last project.
        read_index(editor.current_scene, element, "current_scene", n_scenes);
        read_index(editor.current_fx, element, "current_fx", n_fx_slots);
        read_index(editor.modsource, element, "modsource", n_modsources);
        editor.isMSEGOpen = xml::int_attribute(element, "isMSEGOpen").value_or(0) != 0;
        editor.mseg_state_populated = false;
        for (int s = 0; s < n_scenes; ++s) {
            read_index(editor.current_osc[s], element, numbered("current_osc_", s).c_str(), n_oscs);
            read_index(editor.modsource_editor[s], element, numbered("modsource_editor_", s).c_str(),
                       n_modsources);
            for (int l = 0; l < n_lfos; ++l) {
                const std::string name = numbered("mseg_state_", s) + numbered("_", l);
                const TiXmlElement* mseg_state = xml::child(element, name.c_str());
                if (!mseg_state) continue;
                // Becomes true with the first entry found, so a project without any such entries
                // can be told from one that has them.
                editor.mseg_state_populated = true;
                read_snap(patch.msegs[s][l], *mseg_state);
                read_int(editor.mseg_time_edit_mode[s][l], *mseg_state, "timeEditMode");
            }
        }
    }

    // Whoever doesn't want the snap of patches still gets that of the project.
    void read_snap(MSEGStorage& mseg, const TiXmlElement& element) const
    {
        const auto read_float = [&](float& field, const char* name) {
            field = finite_attribute(element, name).value_or(field);
        };
        if (!options.restore_mseg_snap) {
            read_float(mseg.hSnap, "hSnap");
            read_float(mseg.vSnap, "vSnap");
        }
        // The project's defaults are taken only while the shape still holds exactly 0.125 or 0.25;
        // one that has 0.5 keeps it. Comparing with == works because both numbers are exact as
        // floats.
        if (mseg.hSnapDefault == 0.125f) read_float(mseg.hSnapDefault, "hSnapDefault");
        if (mseg.vSnapDefault == 0.25f) read_float(mseg.vSnapDefault, "vSnapDefault");
    }

    static void read_map(std::map<int, int>& map, const TiXmlElement& parent, const char* name)
    {
        map.clear();
        const TiXmlElement* list = xml::child(parent, name);
        if (!list) return;
        // An entry needs both numbers to count. If a key comes twice, the last one wins, other
        // than in the index of parameters, where the first does.
        for (const TiXmlElement& entry : xml::children(*list, "c")) {
            const auto key = xml::int_attribute(entry, "p");
            const auto value = xml::int_attribute(entry, "v");
            if (key && value) map[*key] = *value;
        }
    }

    // An old patch keeps these also after it was saved anew.
    void read_old_sounds()
    {
        const TiXmlElement* element = xml::child(root, "compatability");
        // What the document says comes first, and the revision decides only if it says nothing. A
        // document of revision 14 without either entry thus gets the tuned comb filter, as 14 >
        // 13, but sines without character, as 14 is not above 15.
        const auto read = [&](const char* name, bool otherwise) {
            const auto value = element ? int_value(*element, name) : std::nullopt;
            return value ? *value != 0 : otherwise;
        };
        patch.correctly_tuned_comb_filter = read("correctlyTunedCombFilter", revision > 13);
        patch.sines_have_character = read("sinesHaveCharacter", revision > 15);
    }

    OvrinPatch& patch;
    const TiXmlElement& root;
    const OvrinPatch::LoadOptions options;
    const int revision;
    std::unordered_map<std::string_view, const TiXmlElement*> elements; // of the parameters, by name
};
}

bool OvrinPatch::load_xml(std::string_view text, LoadOptions options)
{
    TiXmlDocument document;
    const TiXmlElement* root = xml::parse(document, text) ? xml::child(document, "patch") : nullptr;
    if (!root) return false;
    PatchReader(*this, *root, options).read();
    return true;
}

std::string OvrinPatch::warning_of_newer_revision() const
{
    // A newer document is read like any other, and load_xml still returns true; this text is the
    // only sign of it. A patch of revision 17 gives a message while current_revision is 16, and
    // one of revision 16 gives none.
    if (streaming_revision <= current_revision) return {};
    std::string message = "The version of Ovrin you are running is older than the version with which this "
                          "patch was created. Your version of Ovrin (";
    message += program_version;
    message += ") has a streaming revision of " + std::to_string(current_revision);
    message += ", whereas the patch you are loading was created with streaming revision ";
    message +=
        std::to_string(streaming_revision) + ". Features of the patch will not be available in your session.";
    if (*program_website)
        message += std::string(" You can always find the latest Ovrin at ") + program_website;
    return message;
}
