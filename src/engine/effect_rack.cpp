#include "engine/effect_rack.h"

#include "common/effects/effect_types.h"
#include "common/patch/slot_types.h"
#include "common/storage/storage.h"
#include "engine/editor_sync.h"
#include "engine/modulation_matrix.h"

#include <algorithm>

namespace
{
constexpr const char* generic_labels[n_fx_params] = {"Param 1", "Param 2",  "Param 3",  "Param 4",
                                                     "Param 5", "Param 6",  "Param 7",  "Param 8",
                                                     "Param 9", "Param 10", "Param 11", "Param 12"};

void copy_settings(const FxStorage& from, FxStorage& to)
{
    for (int k = 0; k < n_fx_params; ++k) {
        to.p[k].value = from.p[k].value;
        to.p[k].temposync = from.p[k].temposync;
        to.p[k].extend_range = from.p[k].extend_range;
        to.p[k].absolute = from.p[k].absolute;
        to.p[k].deactivated = from.p[k].deactivated;
    }
}

void clamp_to_range(Parameter& parameter)
{
    if (parameter.control_type == ct_none) return;
    if (parameter.value_kind == ValueKind::integer)
        parameter.value.i =
            std::min(std::max<int>(parameter.value.i, parameter.min_value.i), parameter.max_value.i);
    else if (parameter.value_kind == ValueKind::floating)
        parameter.value.f =
            std::min(std::max<float>(parameter.value.f, parameter.min_value.f), parameter.max_value.f);
}
}

EffectRack::EffectRack(OvrinStorage& storage, ModulationMatrix& modulation, EditorSync& editor)
    : storage(storage), modulation(modulation), editor(editor)
{
    for (int n = 0; n < n_fx_slots; ++n) {
        pending[n].settings = storage.get_patch().fx[n];
        requested_type[n] = -1;
    }
}

void EffectRack::declare(FxStorage& slot)
{
    declare_effect(slot, {.set_defaults = true});
}

void EffectRack::reorder_fx(int source, int target, ReorderMode mode)
{
    if (source < 0 || source >= n_fx_slots || target < 0 || target >= n_fx_slots || source == target) return;

    const std::lock_guard looking(storage.patch_mutex);
    const std::lock_guard lock(storage.engine_mutex);
    const FxStorage& from = storage.get_patch().fx[source];
    const FxStorage& replaced = storage.get_patch().fx[target];
    pending[source].routings.clear();
    pending[target].routings.clear();

    pending[target].settings.type.value.i = from.type.value.i;
    declare(pending[target].settings);
    copy_settings(from, pending[target].settings);
    collect_routings(from, pending[target]);

    if (mode == move) pending[source].settings.type.value.i = 0;
    if (mode == swap) {
        pending[source].settings.type.value.i = replaced.type.value.i;
        declare(pending[source].settings);
        copy_settings(replaced, pending[source].settings);
        collect_routings(replaced, pending[source]);
    }
    pending[target].reload = true;
    pending[source].reload = mode != copy; // whose settings stay as they are
    load_fx_needed = true;
    editor.refresh_editor = true;
}

// Routings stay with the effect: their depth is read here and applied to the same parameter of the other
// slot.
void EffectRack::collect_routings(const FxStorage& from, PendingSlot& to)
{
    for (const ModulationRouting& routing : storage.get_patch().modulation_global) {
        const int k = routing.destination_id - from.p[0].id;
        if (k < 0 || k >= n_fx_params) continue;
        to.routings.push_back({modulation.get_modulation_depth01(routing.destination_id, routing.source_id),
                               k, routing.source_id});
        to.reload_routings = true;
    }
}

void EffectRack::apply_requests()
{
    if (load_fx_needed) load_fx(false);
    if (fx_reset_mask.load(std::memory_order_relaxed) != 0) {
        const int mask = fx_reset_mask.exchange(0);
        for (int n = 0; n < n_fx_slots; ++n)
            if (mask & 1 << n && fx[n]) fx[n]->reset();
    }
}

void EffectRack::reload_all()
{
    const std::lock_guard lock(storage.engine_mutex);
    for (int n = 0; n < n_fx_slots; ++n) {
        pending[n].settings = storage.get_patch().fx[n];
        pending[n].reload = true;
    }
    load_fx(true);
    delete_replaced();
}

void EffectRack::load_fx(bool force_all)
{
    load_fx_needed = false;
    for (int n = 0; n < n_fx_slots; ++n) {
        const int type = requested_type[n].exchange(-1);
        if (type < 0 || type == storage.get_patch().fx[n].type.value.i || force_all) continue;
        pending[n].settings.type.value.i = type;
        pending[n].reload = true;
        declare(pending[n].settings);
    }
    for (int n = 0; n < n_fx_slots; ++n) {
        FxStorage& slot = storage.get_patch().fx[n];
        PendingSlot& wanted = pending[n];

        if (!wanted.reload) continue;
        if (force_all || slot.type.value.i != wanted.settings.type.value.i)
            rebuild_slot(n, force_all);
        else if (fx[n]) {
            std::copy_n(wanted.settings.p, n_fx_params, slot.p);
            fx[n]->reset();
            fx[n]->init();
        }

        wanted.reload = wanted.reload_routings = false;
        wanted.routings.clear();
        editor.refresh_editor = true;
    }
}

void EffectRack::rebuild_slot(int n, bool keep_routings)
{
    FxStorage& slot = storage.get_patch().fx[n];
    PendingSlot& wanted = pending[n];
    ParameterValue* values = storage.get_patch().global_values();

    slot.type.value.i = wanted.settings.type.value.i;
    for (int k = 0; k < n_fx_params; ++k) {
        slot.p[k].set_type(ct_none);
        slot.p[k].set_label(generic_labels[k]);
        slot.p[k].value.f = 0.f;
    }
    if (slot.type.value.i != 0) std::copy_n(wanted.settings.p, n_fx_params, slot.p);

    replace(fx[n]);
    fx[n] = create_effect(slot.type.value.i, &storage, &slot, values);
    if (fx[n]) {
        declare_effect(slot, {});
        for (Parameter& parameter : slot.p) clamp_to_range(parameter);
    }
    for (const Parameter& parameter : slot.p) values[parameter.id] = parameter.value;
    if (fx[n]) fx[n]->init();
    if (keep_routings) return;
    modulation.clear_fx_modulation(n);
    if (wanted.reload_routings && fx[n])
        for (const PendingRouting& routing : wanted.routings)
            modulation.set_modulation_depth01(slot.p[routing.parameter].id, routing.source, routing.depth);
}

// Giving the memory of delay lines back takes long: that is left to another thread.
void EffectRack::replace(std::unique_ptr<Effect>& effect)
{
    if (!effect) return;
    for (std::atomic<Effect*>& place : replaced) {
        Effect* nothing = nullptr;
        if (!place.compare_exchange_strong(nothing, effect.get())) continue;
        (void)effect.release();
        has_replaced = true;
        return;
    }
    effect.reset();
}

void EffectRack::delete_replaced()
{
    has_replaced = false;
    for (std::atomic<Effect*>& place : replaced) delete place.exchange(nullptr);
}

void EffectRack::reset_all()
{
    for (auto& effect : fx)
        if (effect) effect->reset();
}

void EffectRack::init_all()
{
    for (auto& effect : fx)
        if (effect) effect->init();
}
