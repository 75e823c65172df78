/*
 * Reads, changes and describes the parameters and macros by id. A new value from a host, the
 * editor or a controller goes through change_parameter, which sets it or leaves a request for a
 * new type, adjusts what depends on it and lets the editor know. Calls from outside the audio
 * thread hold the patch_mutex and settle the requests afterwards; those on the audio thread do not
 * wait for it here. The first values and two signatures are kept or worked out so that a change of
 * defaults, names or texts can be noticed.
 */
#include "engine/parameters.h"

#include "common/base/numbers.h"
#include "common/dsp/block_ops.h"
#include "common/storage/storage.h"
#include "engine/editor_sync.h"
#include "engine/effect_rack.h"
#include "engine/instrument.h"
#include "engine/pending_changes.h"
#include "engine/played_values.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace
{
bool is_macro(int id)
{
    // There is no upper end here: an id beyond the last macro still counts as one, and macro_name
    // answers it with an error text.
    return id >= Instrument::first_macro_id;
}
bool is_parameter(int id)
{
    return id >= 0 && id < n_total_params;
}

// Null when the id is no macro's.
ControllerModulationSource* macro_with(const OvrinPatch& patch, int id)
{
    const int n = id - Instrument::first_macro_id;
    if (n < 0 || n >= n_macros) return nullptr;
    // The cast is unchecked: these places must hold a ControllerModulationSource. Scene 0 answers
    // for the macro as a whole.
    return static_cast<ControllerModulationSource*>(patch.scene[0].modsources[ms_macro1 + n]);
}

const char* scene_prefix(const Parameter& parameter)
{
    constexpr const char* prefixes[] = {"", "A ", "B "};
    return prefixes[parameter.scene];
}

std::string percent_text(float share, int decimals = 2)
{
    // A share of 0.25 is shown as 25, with two decimals unless the caller asks for others.
    return fixed_text(share * 100.f, decimals) + " %";
}

std::string macro_name(const OvrinPatch& patch, int id)
{
    const int n = id - Instrument::first_macro_id;
    if (n >= n_macros) return "Macro: ERROR";
    return "Macro " + std::to_string(n + 1) + ": " + patch.custom_controller_label[n];
}

// The parameter's oscillator while that waits for another type.
OscillatorStorage* changing_oscillator(OvrinPatch& patch, const Parameter& parameter)
{
    // Parameters outside this group may be global, with scene 0, and would make the index below
    // -1.
    if (parameter.control_group != ControlGroup::oscillator) return nullptr;
    OscillatorStorage& osc = patch.scene[parameter.scene - 1].osc[parameter.control_group_entry];
    return osc.pending_type >= 0 ? &osc : nullptr;
}

// Each type of a filter comes back with the subtype that it had.
void recall_subtype(FilterStorage& filter, SharedWord<int> (&remembered)[filter_type_count], int old_type)
{
    const auto subtype_of = [&](int type) -> SharedWord<int>& {
        // The type is limited before it picks a place, so a number out of range shares the first
        // or the last one.
        return remembered[limit_range(type, 0, filter_type_count - 1)];
    };
    // The present subtype has to be stored before the next line overwrites it. From type 2 to type
    // 5, place 2 takes the present subtype and place 5 gives the new one.
    subtype_of(old_type) = filter.subtype.value.i;
    filter.subtype.value.i = subtype_of(filter.type.value.i);
}

// A number that is another one as soon as something of it is.
struct Signature
{
    std::uint64_t word = 0xCBF29CE484222325;
    // The xor takes the next word in and the multiplication, which wraps at 64 bits, spreads it.
    // The result depends on the order, so things must be added in the same order each time.
    void add(std::uint64_t next) { word = (word ^ next) * 0x100000001B3; }
};

// Of the oscillator or effect, from whose type this control has its meaning. -1: it always means the same.
int type_behind(const OvrinPatch& patch, const Parameter& parameter)
{
    const int id = parameter.id, entry = parameter.control_group_entry;
    if (parameter.control_group == ControlGroup::oscillator) {
        const OscillatorStorage& osc = patch.scene[parameter.scene - 1].osc[entry];
        // The type itself and what else lies outside these controls means the same with every
        // type.
        if (id >= osc.p[0].id && id < osc.p[0].id + n_osc_params) return osc.type.value.i;
    }
    if (parameter.control_group == ControlGroup::effect) {
        const FxStorage& slot = patch.fx[entry];
        if (id >= slot.p[0].id && id < slot.p[0].id + n_fx_params) return slot.type.value.i;
    }
    return -1;
}

// True for a control that keeps the position for its oscillator's next type.
bool keep_for_next_type(OvrinPatch& patch, const Parameter& parameter, float position)
{
    OscillatorStorage* osc = changing_oscillator(patch, parameter);
    // Without a waiting type this is -1, which the next line turns away together with parameters
    // that are not among the type's own controls.
    const int control = osc ? parameter.id - osc->p[0].id : -1;
    if (control < 0 || control >= n_osc_params) return false;
    osc->pending_positions[control] = position;
    return true;
}

// True when somebody only repeats where it is: a click in the window, or a host that writes back what it
// read. That must not move what lies beyond its range, which hosts know nothing of.
bool stands_at(const Parameter& parameter, float position, bool as_hosts_know_it)
{
    const float place = parameter.get_value_normalized();
    // A value that stands at 1.2 is told to hosts as 1. When a host writes 1 back, that is a
    // repetition and the 1.2 stays; a 1 from the editor is a real change.
    return position == (as_hosts_know_it ? limit_range(place, 0.f, 1.f) : place);
}

// Whether the editor shows other controls after a change of this one, or the same ones for something else.
bool changes_controls(int control_type)
{
    switch (control_type) {
    case ct_oscillator_type:
    case ct_filter_type:
    case ct_envelope_mode:
    case ct_toggle_solo:
    case ct_toggle_filter2_offset:
    case ct_toggle_link_resonance:
        return true;
    default:
        return false;
    }
}
}

InstrumentParameters::InstrumentParameters(OvrinStorage& storage, PlayedValues& played, EffectRack& effects,
                                           PendingChanges& changes, EditorSync& editor)
    : storage(storage), played(played), effects(effects), changes(changes), editor(editor)
{
}

// ---- Where they stand

float InstrumentParameters::get_parameter01(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    if (const auto* macro = macro_with(patch, id)) return macro->get_target_unipolar();
    if (!is_parameter(id)) return 0.f;
    // Patches of another version may hold more than the range, which hosts know no position for.
    return limit_range(patch.param_ptr[id]->get_value_normalized(), 0.f, 1.f);
}

void InstrumentParameters::set_parameter01(int id, float normalised)
{
    const std::lock_guard lock(storage.patch_mutex);
    change_parameter(id, normalised, Origin::host);
    changes.settle();
}

bool InstrumentParameters::edit_parameter(int id, float normalised, bool snap)
{
    const std::lock_guard lock(storage.patch_mutex);
    const Parameter& scene_active = storage.get_patch().scene_active;
    // Read before the change, which may be the one that switches the active scene. The scene that
    // was left is then marked, for take_scene_release to report.
    const int scene = scene_active.value.i;
    const bool rebuild = change_parameter(id, normalised, Origin::editor, snap);
    if (scene_active.value.i != scene) scene_release_pending[scene] = true;
    changes.settle();
    return rebuild;
}

void InstrumentParameters::swap_macros(int a, int b)
{
    // Numbers out of range, and a macro swapped with itself, change nothing.
    if (a < 0 || a >= n_macros || b < 0 || b >= n_macros || a == b) return;
    const std::lock_guard looking(storage.patch_mutex);
    OvrinPatch& patch = storage.get_patch();
    std::swap_ranges(patch.custom_controller_label[a], patch.custom_controller_label[a] + 16,
                     patch.custom_controller_label[b]);

    const int source_a = ms_macro1 + a, source_b = ms_macro1 + b;
    const auto swap_sources = [=](std::vector<ModulationRouting>& list) {
        for (ModulationRouting& routing : list) {
            // The else matters: two separate ifs would turn a into b and straight back into a.
            if (routing.source_id == source_a)
                routing.source_id = source_b;
            else if (routing.source_id == source_b)
                routing.source_id = source_a;
        }
    };
    const std::lock_guard lock(storage.engine_mutex);
    swap_sources(patch.modulation_global);
    for (SceneStorage& scene : patch.scene) {
        // Sources and routings change their numbers together, so each routing still follows the
        // same object with its present value. What changes is the number under which each macro is
        // found.
        std::swap(scene.modsources[source_a], scene.modsources[source_b]);
        swap_sources(scene.modulation_scene);
        swap_sources(scene.modulation_voice);
    }
    // The scenes' tables of used sources go by source number, so they have to be built again.
    patch.routings_changed = true;
    editor.refresh_editor = true;
    editor.values_replaced = true;
}

// ---- On the audio thread

void InstrumentParameters::follow_controller(int id, float normalised)
{
    // Unlike the calls above, this takes no lock itself and leaves requests for the next block.
    change_parameter(id, normalised, Origin::controller);
}

void InstrumentParameters::automate_parameter(int id, float normalised, float way, bool is_due)
{
    const OvrinPatch& patch = storage.get_patch();
    if (const auto* macro = macro_with(patch, id)) {
        const float present = macro->get_target_unipolar();
        change_parameter(id, present + std::min(way, 1.f) * (normalised - present), Origin::host);
        return;
    }
    if (!is_parameter(id)) return;

    const Parameter& parameter = *patch.param_ptr[id];
    // Switches, types and the controls of something about to be replaced cannot move gradually.
    // They wait until the way is complete or is_due is set, and then jump.
    if (is_replaced(parameter) || parameter.value_kind != ValueKind::floating) {
        if (way < 1.f && !is_due) return;
        change_parameter(id, normalised, Origin::host);
        // Only those with turn 0 go on from here. The lock below is only tried, so that the audio
        // thread does not wait for whoever holds it.
        if (turn_of(id) != 0) return;
        // What the host sends behind it already means the new type's. While somebody looks at the patch, the
        // next block sees to that.
        if (const std::unique_lock unseen(storage.patch_mutex, std::try_to_lock); unseen) changes.carry_out();
        return;
    }
    AutomatedPlace& place = automated_places[id];
    // The remembered position counts only while the parameter still holds the value that was
    // written for it and has the same control type. Reading the position back from the value
    // instead may lose a little at each step, so that a slow line would drift.
    const bool is_there = place.value == parameter.value.i && place.control_type == parameter.control_type;
    const float present = is_there ? place.position : parameter.get_value_normalized();
    if (present == normalised) return;
    const float next = way >= 1.f ? normalised : present + way * (normalised - present);
    change_parameter(id, next, Origin::host);
    // Stored after the change, so that the value is the one that the parameter really took.
    place = {next, parameter.control_type, parameter.value.i};
}

bool InstrumentParameters::take_scene_release(int scene)
{
    // The plain read spares an exchange while nothing is pending; the exchange makes sure that a
    // request is reported once.
    return scene_release_pending[scene] && scene_release_pending[scene].exchange(false);
}

// ---- A change

// Writes values and leaves requests, so that any thread may do it at any time. Returns whether the editor's
// controls stand for something else now.
bool InstrumentParameters::change_parameter(int id, float normalised, Origin origin, bool snap)
{
    const OvrinPatch& patch = storage.get_patch();
    // A macro's position is limited here, while a parameter's goes on as it came.
    if (auto* macro = macro_with(patch, id)) macro->set_target01(limit_range(normalised, 0.f, 1.f));
    if (!is_parameter(id)) return false;

    Parameter& parameter = *patch.param_ptr[id];
    // Taken as an integer whatever the kind, so a floating value counts as changed when its bits
    // differ.
    const int old = parameter.value.i;
    choose_value(parameter, normalised, origin, snap);
    // A request for a type leaves the value as it was, so an equal value ends the matter only when
    // no replacement is waiting.
    if (parameter.value.i == old && !is_replaced(parameter)) return false; // hosts repeat themselves

    change_what_depends_on(parameter, old);
    const bool rebuild = changes_controls(parameter.control_type);
    // The editor learns of its own change from the return value; the marks below are for changes
    // that came from elsewhere.
    if (origin == Origin::editor) return rebuild;
    if (rebuild)
        editor.refresh_editor = true;
    else
        editor.changed_parameters.put(id);
    return rebuild;
}

// Types are only asked for: they change in the next block, with all that depends on them.
void InstrumentParameters::choose_value(Parameter& parameter, float normalised, Origin origin, bool snap)
{
    OvrinPatch& patch = storage.get_patch();
    // Only works out which type the position means; the parameter keeps its present one.
    const auto type = [&] { return parameter.value_at(normalised).i; };
    if (parameter.control_type == ct_fx_type)
        effects[parameter.control_group_entry].request_type(type());
    else if (parameter.control_type == ct_oscillator_type)
        patch.scene[parameter.scene - 1].osc[parameter.control_group_entry].request_type(
            type() != parameter.value.i ? type() : -1);
    else if (!effects.take_position(parameter, normalised) &&
             !keep_for_next_type(patch, parameter, normalised) &&
             (snap || !stands_at(parameter, normalised, origin == Origin::host)))
        played.set(parameter, smoothing_of(origin),
                   [&] { parameter.set_value_normalized(normalised, snap); });
}

int InstrumentParameters::smoothing_of(Origin origin) const
{
    if (origin == Origin::host) return ControllerModulationSource::direct; // it draws lines of its own
    return origin == Origin::editor ? PlayedValues::smoothing_of_edits
                                    : int(storage.controller_smoothing_mode);
}

// Whether another effect or oscillator takes its place in the next block.
bool InstrumentParameters::is_replaced(const Parameter& parameter) const
{
    return effects.replaces_value(parameter) || changing_oscillator(storage.get_patch(), parameter);
}

void InstrumentParameters::change_what_depends_on(Parameter& parameter, int old_value)
{
    OvrinPatch& patch = storage.get_patch();
    // Global parameters have scene 0, which would give -1 without the limit.
    const int s = std::max(parameter.scene - 1, 0), entry = parameter.control_group_entry;
    switch (parameter.control_type) {
    case ct_polyphony_limit:
        changes.expect_other_notes();
        break;
    case ct_toggle_filter2_offset: // the cutoff follows
        editor.values_replaced = true;
        break;
    case ct_filter_type:
        // The parameter holds the new type by now, so the old one has to be passed in. The subtype
        // changes along with it, hence values_replaced.
        recall_subtype(patch.scene[s].filterunit[entry], remembered_subtype[s][entry], old_value);
        editor.values_replaced = true;
        break;
    case ct_filter_subtype: {
        // The value may lie beyond what this type has. With 3 subtypes a 5 becomes 2; a type
        // without subtypes gets 0, where count - 1 would give -1.
        const int count = filter_type_info(patch.scene[s].filterunit[entry].type.value.i).subtype_count;
        parameter.value.i = count == 0 ? 0 : std::min<int>(parameter.value.i, count - 1);
        break;
    }
    case ct_scene_mode:
        // Which scenes play may change either way, so all are marked and not just the one that was
        // active.
        for (auto& pending : scene_release_pending) pending = true;
        break;
    default:
        break;
    }
}

// ---- Their texts

std::string InstrumentParameters::get_parameter_name(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    if (is_macro(id)) return macro_name(storage.get_patch(), id);
    if (!is_parameter(id)) return "-";
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    return scene_prefix(parameter) + parameter.get_full_name();
}

std::string InstrumentParameters::get_parameter_short_name(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    if (is_macro(id)) return macro_name(storage.get_patch(), id);
    if (!is_parameter(id)) return "-";
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    return scene_prefix(parameter) + parameter.get_label();
}

std::string InstrumentParameters::get_parameter_display(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    if (const auto* macro = macro_with(patch, id))
        return percent_text(macro->get_target(), storage.high_precision_readouts() ? 6 : 2);
    return is_parameter(id) ? patch.param_ptr[id]->get_display_text() : "-";
}

std::string InstrumentParameters::get_parameter_display_alt(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    return is_parameter(id) ? storage.get_patch().param_ptr[id]->get_secondary_display_text() : "";
}

std::string InstrumentParameters::get_parameter_string(int id, float normalised) const
{
    const std::lock_guard lock(storage.patch_mutex);
    // A macro's text follows from the position alone, so its present value is not looked up.
    if (is_macro(id)) return percent_text(normalised);
    return is_parameter(id) ? storage.get_patch().param_ptr[id]->get_display_text_at(normalised) : "-";
}

bool InstrumentParameters::string_to_normalized(int id, const std::string& text, float& normalised) const
{
    const std::lock_guard lock(storage.patch_mutex);
    if (!is_parameter(id)) return false;
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    // Parsing works on a copy, so the parameter keeps its value. When it fails, normalised stays
    // untouched as well.
    ParameterValue value = parameter.value;
    if (parameter.value_kind != ValueKind::floating || !parameter.parse_text_to_value(text, value))
        return false;
    normalised = parameter.value_to_normalized(value.f);
    return true;
}

// Hosts may ask for a range once and keep it: what changes its meaning has the same in every type.
float InstrumentParameters::normalized_to_plain(int id, float normalised) const
{
    const std::lock_guard lock(storage.patch_mutex);
    if (is_macro(id)) return normalised;
    if (!is_parameter(id)) return 0.f;
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    // For controls that belong to a type, the plain value is the position itself.
    // plain_to_normalized has to make the same choice, or a value would not survive the way there
    // and back.
    return type_behind(storage.get_patch(), parameter) >= 0 ? normalised
                                                            : parameter.normalized_to_value(normalised);
}

float InstrumentParameters::plain_to_normalized(int id, float plain) const
{
    const std::lock_guard lock(storage.patch_mutex);
    if (is_macro(id)) return plain;
    if (!is_parameter(id)) return 0.f;
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    return type_behind(storage.get_patch(), parameter) >= 0 ? plain : parameter.value_to_normalized(plain);
}

// ---- What hosts keep of them

void InstrumentParameters::keep_first_values()
{
    // Has to run before get_parameter_meta and turn_of, which read first_values, and before
    // take_patch_change, which compares with the signature taken here.
    const OvrinPatch& patch = storage.get_patch();
    for (const Parameter* parameter : patch.param_ptr)
        first_values[parameter->id] = {parameter->control_type, type_behind(patch, *parameter),
                                       parameter->get_value_normalized()};
    announced_texts = text_signature();
}

HostParameters::ParameterMeta InstrumentParameters::get_parameter_meta(int id) const
{
    const std::lock_guard lock(storage.patch_mutex);
    if (!is_parameter(id)) return {};
    const Parameter& parameter = *storage.get_patch().param_ptr[id];
    const FirstValue& first = first_values[id];
    // The first position serves as the default only while the control still means what it meant
    // then. Under another type it would belong to something else, so the parameter's own default
    // is given.
    const bool is_same = parameter.control_type == first.control_type &&
                         type_behind(storage.get_patch(), parameter) == first.type;
    return {.default_value = is_same ? first.normalised : parameter.get_default_value_normalized()};
}

// Types, then what may choose one of many effects, then all others.
int InstrumentParameters::turn_of(int id) const
{
    if (!is_parameter(id)) return 2;
    // The control type kept at the start is used, not the present one, so that a parameter keeps
    // its turn when its control changes.
    const int type = first_values[id].control_type;
    if (type == ct_fx_type || type == ct_filter_type || type == ct_oscillator_type ||
        type == ct_toggle_filter2_offset)
        return 0;
    const std::span<const FxStorage> slots = storage.get_patch().fx;
    // The first control of each effect slot gets turn 1, whatever effect is in the slot now.
    return std::ranges::any_of(slots, [id](const FxStorage& slot) { return slot.p[0].id == id; }) ? 1 : 2;
}

std::uint64_t InstrumentParameters::parameter_signature() const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    Signature signature;
    // Present values are not added themselves: what counts is how a parameter is named, what kind
    // it is and where its default lies.
    for (const Parameter* parameter : patch.param_ptr) {
        signature.add(std::uint64_t(parameter->label_text()));
        signature.add(std::uint64_t(parameter->control_type));
        // The type counts by itself, since two types may give a control the same label and control
        // type.
        signature.add(std::uint64_t(type_behind(patch, *parameter)));
        // An extended range may have another place for it.
        signature.add(std::bit_cast<std::uint32_t>(parameter->get_default_value_normalized()));
    }
    // Renaming a macro has to give another number too.
    for (const auto& label : patch.custom_controller_label)
        for (const char letter : std::string_view(label)) signature.add(std::uint64_t(letter));
    return signature.word;
}

// Another one when the same values may read differently, as after a switch of their range.
std::uint64_t InstrumentParameters::text_signature() const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    Signature signature;
    for (const Parameter* parameter : patch.param_ptr) {
        const auto [synced, extended, absolute, deactivated] = parameter->switches();
        // Each switch has a bit of its own, so no two combinations give the same number: synced,
        // absolute and bipolar make 1 + 4 + 16 = 21.
        signature.add(std::uint64_t(synced | extended << 1 | absolute << 2 | deactivated << 3 |
                                    parameter->is_bipolar() << 4)); // other parameters may decide that
        signature.add(std::uint64_t(parameter->deform_type));
    }
    for (const SceneStorage& scene : patch.scene) {
        for (const FilterStorage& filter : scene.filterunit)
            signature.add(std::uint64_t(filter.type.value.i));
        for (const OscillatorStorage& osc : scene.osc) signature.add(std::uint64_t(osc.count()));
    }
    // Settings outside the parameters change texts as well, such as the number of decimals that a
    // macro shows.
    signature.add(storage.high_precision_readouts());
    signature.add(std::uint64_t(storage.middle_c_octave()));
    signature.add(storage.semitones_are_keys());
    signature.add(storage.is_channel_split());
    return signature.word;
}

bool InstrumentParameters::take_patch_change()
{
    const std::uint64_t present = text_signature();
    // The new signature is stored even when values_replaced is set, and values_replaced is cleared
    // first in the line below, whatever the texts did. If either were skipped, the next call would
    // report the same change again.
    const bool has_new_texts = std::exchange(announced_texts, present) != present;
    return editor.values_replaced.exchange(false) || has_new_texts;
}
