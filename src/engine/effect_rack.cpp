/*
 * Runs the effect slots as a group and keeps the modulation routings in step with them. reorder_fx
 * only leaves requests and packs the routings of the effect as luggage for the target slot. Later
 * update or apply_requests lets the slots carry out their changes and hands each result to
 * follow_change, which clears, drops or sets routings and raises the editor's flags. Luggage is
 * written when asking and read when carrying out, so both need the patch_mutex.
 */
#include "engine/effect_rack.h"

#include "common/storage/storage.h"
#include "engine/editor_sync.h"
#include "engine/modulation_matrix.h"

#include <algorithm>
#include <utility>

namespace
{
template <std::size_t... n>
std::array<EffectSlot, n_fx_slots> make_slots(OvrinStorage& storage, std::index_sequence<n...>)
{
    constexpr auto place = [](std::size_t slot) {
        return slot == send_1 || slot == send_2 ? EffectSlot::on_a_side : EffectSlot::in_the_way;
    };
    return {EffectSlot(storage, storage.get_patch().fx[n], place(n))...};
}
}

EffectRack::EffectRack(OvrinStorage& storage, ModulationMatrix& modulation, EditorSync& editor)
    : storage(storage), modulation(modulation), editor(editor),
      slots(make_slots(storage, std::make_index_sequence<n_fx_slots>()))
{
}

// ---- Requests

void EffectRack::reorder_fx(int source, int target, FxMove move)
{
    if (source < 0 || source >= n_fx_slots || target < 0 || target >= n_fx_slots || source == target) return;

    const std::lock_guard looking(storage.patch_mutex);
    // Requests change the patch only when they are carried out, so the second send of a swap still
    // reads the target's old effect and routings, and a move may empty the source right after its
    // send.
    send(storage.get_patch().fx[source], target);
    if (move == FxMove::swap) send(storage.get_patch().fx[target], source);
    if (move == FxMove::move) slots[source].request_type(fxt_off);
}

// Routings stay with the effect: their depth is read here and applied to the same control of the other slot.
void EffectRack::send(const FxStorage& from, int target)
{
    Luggage& with = luggage[target];
    // The number ties the luggage to this request. A later send to the same target replaces both,
    // so routings never arrive with a change that carries another number.
    with.request = slots[target].request(EffectSetting::of(from));
    with.routings.clear();
    for (const ModulationRouting& routing : storage.get_patch().modulation_global) {
        // The distance from the slot's first control is the control's index: with p[0].id at 100,
        // destination 103 is control 3. Anything outside 0 to n_fx_params - 1 belongs elsewhere.
        const int k = routing.destination_id - from.p[0].id;
        if (k < 0 || k >= n_fx_params) continue;
        with.routings.push_back({modulation.get_modulation_depth01(routing.destination_id, routing.source_id),
                                 k, routing.source_id});
    }
}

bool EffectRack::take_position(const Parameter& parameter, float position)
{
    if (parameter.control_group != ControlGroup::effect) return false;
    const int slot = parameter.control_group_entry;
    const int control = parameter.id - storage.get_patch().fx[slot].p[0].id;
    // The range is checked before the slot is asked, so it never gets an index outside its
    // controls.
    return control >= 0 && control < n_fx_params && slots[slot].take_position(control, position);
}

bool EffectRack::replaces_value(const Parameter& parameter) const
{
    return parameter.control_group == ControlGroup::effect &&
           slots[parameter.control_group_entry].has_request();
}

bool EffectRack::has_requests() const
{
    return std::any_of(slots.begin(), slots.end(), [](const EffectSlot& slot) { return slot.has_request(); });
}

bool EffectRack::has_work() const
{
    return std::any_of(slots.begin(), slots.end(), [](const EffectSlot& slot) { return slot.has_work(); });
}

void EffectRack::work()
{
    for (EffectSlot& slot : slots) slot.work();
}

// ---- Changes

void EffectRack::update()
{
    for (int n = 0; n < n_fx_slots; ++n) follow_change(n, slots[n].update());
}

void EffectRack::apply_requests()
{
    for (int n = 0; n < n_fx_slots; ++n) follow_change(n, slots[n].finish());
}

void EffectRack::follow_change(int n, EffectSlot::Change change)
{
    if (change.what == change.nothing) return;
    editor.refresh_editor = true;
    editor.values_replaced = true;
    const bool brings_routings = change.request == luggage[n].request;
    // Old routings go before the luggage is unpacked, or they would mix. Without luggage a new
    // type still clears them, while a new member loses only those that no longer fit.
    if (brings_routings || change.what == change.type) modulation.clear_fx_modulation(n);
    if (change.what == change.member) drop_routings_without_target(n);
    if (!brings_routings) return;
    for (const Routing& routing : luggage[n].routings)
        modulation.set_modulation_depth01(storage.get_patch().fx[n].p[routing.control].id, routing.source,
                                          routing.depth);
}

// Another member of a type has other controls: routings stay with their places, where something glides there.
void EffectRack::drop_routings_without_target(int n)
{
    const std::lock_guard lock(storage.engine_mutex);
    OvrinPatch& patch = storage.get_patch();
    const auto is_gone = [&](const ModulationRouting& routing) {
        const int k = routing.destination_id - patch.fx[n].p[0].id;
        return k >= 0 && k < n_fx_params && patch.fx[n].p[k].value_kind != ValueKind::floating;
    };
    // The flag is raised only if something was erased, and under the same lock as the erasing.
    if (std::erase_if(patch.modulation_global, is_gone) > 0) patch.routings_changed = true;
}

void EffectRack::reload_all()
{
    // This goes round follow_change: no routing is cleared and no luggage is unpacked.
    for (EffectSlot& slot : slots) slot.reload();
    editor.refresh_editor = true;
}

void EffectRack::follow_samplerate()
{
    for (EffectSlot& slot : slots) slot.follow_samplerate();
}

// ---- Playing

void EffectRack::follow_switches()
{
    const OvrinPatch& patch = storage.get_patch();
    // A set bit in either mask turns its slot off: if the two together give 5 (binary 101), slots
    // 0 and 2 are off and the others on. The bitset ignores the inverted bits above its size.
    is_on = std::bitset<n_fx_slots>(
        unsigned(~(bypassed_slots(patch.fx_bypass.value.i) | patch.fx_disable.value.i)));
}

void EffectRack::reset_all()
{
    for (EffectSlot& slot : slots) slot.reset();
}
