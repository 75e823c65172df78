#pragma once

#include "common/effects/effect_slot.h"
#include "common/patch/fx_slots.h"

#include <array>
#include <bitset>
#include <vector>

class ModulationMatrix;
class OvrinStorage;
struct EditorSync;

// The eight effect slots: A1, A2, B1, B2, send 1, send 2, global 1, global 2. What belongs to a slot beside
// its effect are the routings to its controls, and the patch's switches.
class EffectRack
{
public:
    EffectRack(OvrinStorage&, ModulationMatrix&, EditorSync&);

    EffectSlot& operator[](int slot) { return slots[slot]; }

    // ---- From any thread of the host or the editor
    void reorder_fx(int source, int target, FxMove move); // routings travel along
    bool take_position(const Parameter&, float position); // see EffectSlot; false for all other parameters
    bool replaces_value(const Parameter&) const;          // which is still that of an effect that makes room
    bool has_requests() const;

    // ---- On a thread with time, under the storage's patch_mutex
    bool has_work() const;
    void work();

    // ---- In the control step, under the patch_mutex
    void update(); // carries out the requests that are ready

    // ---- While no audio runs, under the patch_mutex
    void apply_requests(); // at once
    void reload_all();     // after a patch was read: keeps its routings
    void follow_samplerate();

    // ---- On the audio thread
    void follow_switches(); // once per block: FX Bypass, FX Disable
    bool plays(int slot) const { return slots[slot].is_heard(is_on[slot]); }
    bool process(int slot, float* left, float* right, bool input_active)
    {
        return slots[slot].process(left, right, input_active, is_on[slot]);
    }
    void reset_all();

private:
    // Routings that come with a request.
    struct Routing
    {
        float depth; // normalised
        int control;
        int source;
    };
    struct Luggage
    {
        int request = 0;
        std::vector<Routing> routings;
    };

    void send(const FxStorage& from, int target);
    void follow_change(int slot, EffectSlot::Change);
    void drop_routings_without_target(int slot);

    OvrinStorage& storage;
    ModulationMatrix& modulation;
    EditorSync& editor;
    std::array<EffectSlot, n_fx_slots> slots;
    std::array<Luggage, n_fx_slots> luggage; // guarded by the patch_mutex
    std::bitset<n_fx_slots> is_on;
};
