/*
 * Copies the patch's values for a block, compares them with the last copy and lets changes fade
 * instead of jump. The refresh methods copy and pass on to follow(), which hands what changed to
 * go(); move_depth() does the same for the depth of a routing. step() shortens the ways once a
 * block, and modulate() adds what is left of them, together with the routings, to the copied
 * values. These must be fresh before modulate(), or its sums would pile up.
 */
#include "engine/played_values.h"

#include "common/patch/modulation_sources.h"
#include "common/storage/storage.h"

#include <cmath>
#include <cstring>
#include <utility>

PlayedValues::PlayedValues(OvrinStorage& storage) : storage(storage)
{
    // go() checks this capacity before it adds a way, so push_back never has to allocate.
    ways.reserve(256); // more at a time hold at once
}

// ---- The ways

void PlayedValues::move_depth(const Parameter& parameter, int source, const Routings& routings, float way)
{
    go({&parameter, source, &routings, smoothing_of_edits, way});
}

// From where it is, if it was on its way already.
void PlayedValues::go(Way next)
{
    // What is left of an older way joins the new one: 0.2 left and 0.3 more make 0.5. The old way
    // goes even if no new one is added below.
    std::erase_if(ways, [&](const Way& old) {
        if (old.parameter != next.parameter || old.source != next.source) return false;
        next.rest += old.rest;
        return true;
    });
    next.whole = next.rest;
    const bool is_possible = std::fabs(next.rest) <= 2.f; // else the value was something else before
    if (next.smoothing_mode != ControllerModulationSource::direct && is_possible &&
        ways.size() < ways.capacity())
        ways.push_back(next);
}

void PlayedValues::end(int scene)
{
    std::erase_if(ways, [=](const Way& way) { return way.parameter->scene == scene; });
}

void PlayedValues::step()
{
    for (Way& way : ways)
        way.rest = ControllerModulationSource::next_value(way.smoothing_mode, way.whole, way.rest, 0.f,
                                                          0.001f, storage);
    // A way ends only at exactly 0, where next_value() has reached its target.
    std::erase_if(ways, [](const Way& way) { return way.rest == 0.f; });
}

// ---- The values

void PlayedValues::refresh_globals(bool is_heard)
{
    OvrinPatch& patch = storage.get_patch();
    patch.copy_global_values(patch.global_values());
    follow({patch.global_values(), n_global_params}, 0, patch.modulation_global);
    if (!is_heard) end(0);
}

bool PlayedValues::refresh_scene(int s, bool is_heard)
{
    OvrinPatch& patch = storage.get_patch();
    patch.copy_scene_values(patch.scene_values(s), s);
    const bool were_set = follow({patch.scene_values(s), n_scene_params}, OvrinPatch::scene_start[s],
                                 patch.scene[s].modulation_scene);
    // Parameters of scene s carry s + 1, because 0 stands for the global ones.
    if (!is_heard) end(s + 1);
    return were_set;
}

void PlayedValues::refresh_effect(const FxStorage& slot, bool is_heard)
{
    OvrinPatch& patch = storage.get_patch();
    // The slot's parameters have consecutive ids, so this one id places them all in the copy and
    // in last_set.
    const int first_id = slot.p[0].id;
    const std::span values(patch.global_values() + first_id, n_fx_params);
    for (int k = 0; k < n_fx_params; ++k) values[k] = slot.p[k].value;
    follow(values, first_id, patch.modulation_global);
    if (!is_heard) end(0);
}

bool PlayedValues::follow(std::span<const ParameterValue> values, int first_id, const Routings& routings)
{
    ParameterValue* const last = last_set.data() + first_id;
    if (std::memcmp(last, values.data(), values.size_bytes()) == 0) return false; // most of the time
    for (std::size_t i = 0; i < values.size(); ++i) {
        const ParameterValue now = values[i], before = std::exchange(last[i], now);
        if (now.i == before.i) continue;
        const Parameter& parameter = *storage.get_patch().param_ptr[first_id + i];
        const Setting setting = settings[parameter.id];
        // Only what set() wrote may glide: either its call is still running, or the value it
        // stored has the same bits as this one.
        const bool glides = (setting.is_under_way || setting.value == now.i) &&
                            parameter.value_kind == ValueKind::floating && !parameter.temposync;
        const int at_once = ControllerModulationSource::direct;
        // Needed for values that hold at once too, since go() drops their older way. From 0.8 down
        // to 0.5 the rest is 0.3, so the sum still begins at 0.8.
        go({&parameter, ms_off, &routings, glides ? setting.smoothing_mode : at_once,
            parameter.value_to_normalized(before.f) - parameter.value_to_normalized(now.f)});
    }
    return true;
}

void PlayedValues::modulate(ParameterValue* values, const Routings& routings,
                            std::span<ModulationSource* const> sources) const
{
    for (const ModulationRouting& routing : routings)
        if (const ModulationSource* source = sources[routing.source_id])
            values[routing.destination_id].f += routing.depth * source->get_output();
    for (const Way& way : ways) {
        const Parameter& parameter = *way.parameter;
        // A way belongs to one list of routings, which keeps those of one scene out of the other's
        // values.
        if (way.routings != &routings || way.control_type != parameter.control_type) continue;
        const int destination = parameter.scene ? parameter.scene_index : parameter.id;
        if (const ModulationSource* source = sources[way.source])
            values[destination].f +=
                parameter.normalized_to_modulation_depth(way.rest) * source->get_output();
    }
}
