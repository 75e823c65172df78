/*
 * Carries out choices that wait in the oscillators' pending fields, the filter 2 switch and the
 * queues of effects and wavetables. While audio runs, carry_out takes them up in the control step;
 * settle changes oscillators right after a choice, and finish holds the engine while it applies
 * what is left. These paths meet in change_oscillators, where taking an oscillator's choice also
 * clears it, so it is applied once.
 */
#include "engine/pending_changes.h"

#include "common/base/xml.h"
#include "common/oscillators/oscillator_types.h"
#include "common/storage/storage.h"
#include "engine/audio_gate.h"
#include "engine/editor_sync.h"
#include "engine/effect_rack.h"
#include "engine/modulation_matrix.h"
#include "engine/scene_player.h"

#include <string>

namespace
{
// A choice of the oscillator menu: values for some of the parameters.
void apply_settings(OscillatorStorage& osc, const TiXmlElement& settings)
{
    // Missing attributes leave their parameter untouched: with only p0 and p2_extend_range given,
    // the first gets a value, the third a flag, and the rest stay.
    for (int n = 0; n < n_osc_params; ++n) {
        const std::string key = "p" + std::to_string(n);
        Parameter& parameter = osc.p[n];
        if (const auto value = xml::float_attribute(settings, key.c_str())) {
            if (parameter.value_kind == ValueKind::floating)
                parameter.value.f = float(*value);
            else
                parameter.value.i = int(*value);
        }
        if (const auto type = xml::int_attribute(settings, (key + "_deform_type").c_str()))
            parameter.deform_type = *type;
        if (const auto on = xml::int_attribute(settings, (key + "_extend_range").c_str()))
            parameter.extend_range = *on != 0;
        if (const auto off = xml::int_attribute(settings, (key + "_deactivated").c_str()))
            parameter.deactivated = *off != 0;
    }
    if (const auto on = xml::int_attribute(settings, "retrigger")) osc.retrigger.value.b = *on != 0;
}

bool is_offset(const Parameter& cutoff)
{
    // The control type records how filter 2 counts now, f2_cf_is_offset how it should; a
    // difference between them is the pending change.
    return cutoff.control_type == ct_frequency_modulation;
}
}

PendingChanges::PendingChanges(OvrinStorage& storage, EffectRack& effects, ModulationMatrix& modulation,
                               EditorSync& editor, AudioGate& gate)
    : storage(storage), effects(effects), modulation(modulation), editor(editor), gate(gate)
{
}

// ---- Who carries them out

void PendingChanges::carry_out()
{
    storage.perform_queued_wavetable_loads();
    if (any()) change_oscillators();
    effects.update();
}

void PendingChanges::settle()
{
    if (has_work()) reserve_oscillators();
    if (!any()) return;
    if (!gate.is_processing()) return finish(types);
    // Done before the engine_mutex is taken, so that nobody waits on it for memory. Pending types
    // are counted already.
    reserve_oscillators();
    const std::lock_guard lock(storage.engine_mutex);
    change_oscillators();
}

void PendingChanges::wait_for_blocks(Kind kind)
{
    gate.wait_for_blocks([&] { return any(kind); });
}

void PendingChanges::finish(Kind kind)
{
    if (!any(kind)) return;
    const AudioGate::Exclusive exclusive(gate);
    if (kind == all) storage.finish_wavetable_loads();
    reserve_oscillators();
    change_oscillators();
    effects.apply_requests();
}

bool PendingChanges::any() const
{
    for (const SceneStorage& scene : storage.get_patch().scene) {
        for (const OscillatorStorage& osc : scene.osc)
            if (osc.pending_type >= 0 || osc.pending_settings) return true;
        if (scene.f2_cf_is_offset.value.b != is_offset(scene.filterunit[1].cutoff)) return true;
    }
    return effects.has_requests();
}

bool PendingChanges::any(Kind kind) const
{
    const std::lock_guard lock(storage.patch_mutex);
    return any() || (kind == all && storage.awaits_wavetables());
}

// For each type that the patch plays, and will play.
void PendingChanges::reserve_oscillators()
{
    // Cleared before the count: a choice that comes during it sets the flag again and isn't lost.
    lacks_memory = false;
    const OvrinPatch& patch = storage.get_patch();
    const int voices = ScenePlayer::most_voices(patch);
    int wanted[n_osc_types] = {};
    for (const SceneStorage& scene : patch.scene)
        for (const OscillatorStorage& osc : scene.osc) {
            // Read once, since another thread may set it to -1 between test and use. With 16
            // voices, three oscillators of one type want 48.
            const int pending = osc.pending_type;
            wanted[pending >= 0 ? pending : int(osc.type.value.i)] += voices;
        }
    for (int type = 0; type < n_osc_types; ++type) ::reserve_oscillators(type, wanted[type]);
}

// ---- What they do

void PendingChanges::change_oscillators()
{
    for (int scene = 0; scene < n_scenes; ++scene) {
        for (int osc = 0; osc < n_oscs; ++osc) change_oscillator(scene, osc);
        follow_filter2_switch(storage.get_patch().scene[scene]);
    }
}

void PendingChanges::change_oscillator(int s, int o)
{
    OvrinPatch& patch = storage.get_patch();
    OscillatorStorage& osc = patch.scene[s].osc[o];
    const int type = osc.pending_type.exchange(-1);
    const TiXmlElement* settings = osc.pending_settings.exchange(nullptr);
    if (type < 0 && !settings) return;
    editor.values_replaced = true;

    if (type >= 0) {
        // Choosing the present type again keeps its modulation but still resets the options below.
        if (type != osc.type.value.i) modulation.clear_osc_modulation(s, o);
        osc.type.value.i = type;
        expect_other_notes();
        for (Parameter& parameter : osc.p) parameter.reset_option_flags();
        patch.refresh_control_types(&osc);
        editor.refresh_editor = true;
    }
    // After the type, because keys such as p0 mean the new type's parameters.
    if (settings) {
        apply_settings(osc, *settings);
        if (osc.type.value.i == ot_modern) editor.refresh_editor = true; // a control has another name
    }
    for (int k = 0; k < n_osc_params; ++k) {
        // -1 means no position, while 0 is a valid one. Positions come last and so override the
        // settings.
        const float position = osc.pending_positions[k];
        osc.pending_positions[k] = -1.f;
        if (position >= 0.f) osc.p[k].set_value_normalized(position);
    }
}

// Filter 2 counts from filter 1 or from A 440 Hz; its values move so that the sound stays the same.
void PendingChanges::follow_filter2_switch(SceneStorage& scene)
{
    const FilterStorage& first = scene.filterunit[0];
    FilterStorage& second = scene.filterunit[1];
    const bool on = scene.f2_cf_is_offset.value.b;
    if (on == is_offset(second.cutoff)) return;
    // With filter 1 at 10 and filter 2 at 30, switching on gives 30 - 10 = 20, and switching off
    // gives 20 + 10 = 30 again.
    const float sign = on ? -1.f : 1.f;
    second.cutoff.value.f += sign * first.cutoff.value.f;
    second.envmod.value.f += sign * first.envmod.value.f;
    second.keytrack.value.f += sign * first.keytrack.value.f;
    // Brings the control type into line with the switch; as long as they differ, each call would
    // shift the values again.
    OvrinPatch::declare_filter2_cutoff(scene);
}
