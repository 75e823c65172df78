#pragma once

#include "common/effects/effect.h"
#include "common/patch/records.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

class ModulationMatrix;
class OvrinStorage;
struct EditorSync;

// The eight effect slots: A1, A2, B1, B2, send 1, send 2, global 1, global 2. A change is written beside the
// patch first and carried out by load_fx, so that an effect is never replaced under a block that uses it.
class EffectRack
{
public:
    enum ReorderMode
    {
        swap = 1,
        copy = 2,
        move = 3
    };

    EffectRack(OvrinStorage&, ModulationMatrix&, EditorSync&);
    ~EffectRack() { delete_replaced(); }

    // The running effects. They stay while the storage's patch_mutex is held.
    std::array<std::unique_ptr<Effect>, n_fx_slots> fx;

    // ---- From any thread of the host or the editor
    void request_type(int slot, int type)
    {
        requested_type[slot] = type;
        load_fx_needed = true;
    }
    void reorder_fx(int source, int target, ReorderMode mode); // routings travel along
    bool has_requests() const { return load_fx_needed; }
    void request_reset(int slot) { fx_reset_mask |= 1 << slot; }

    std::atomic<bool> has_replaced{false}; // effects that a thread with time should delete
    void delete_replaced();

    // ---- In the control step, or while no audio runs. Under the patch_mutex.
    void apply_requests();
    void reload_all(); // after a patch was read: keeps its routings
    void reset_all();
    void init_all(); // after the sample rate changed

private:
    struct PendingRouting
    {
        float depth; // normalised
        int parameter;
        int source;
    };
    struct PendingSlot
    {
        FxStorage settings;
        bool reload = false;
        bool reload_routings = false;
        std::vector<PendingRouting> routings;
    };

    void load_fx(bool force_all);
    void rebuild_slot(int slot, bool keep_routings);
    void declare(FxStorage&);
    void collect_routings(const FxStorage& from, PendingSlot& to);
    void replace(std::unique_ptr<Effect>&);

    OvrinStorage& storage;
    ModulationMatrix& modulation;
    EditorSync& editor;
    std::array<PendingSlot, n_fx_slots> pending;             // guarded by the storage's engine_mutex
    std::array<std::atomic<int>, n_fx_slots> requested_type; // -1: none
    std::array<std::atomic<Effect*>, n_fx_slots> replaced{};
    std::atomic<bool> load_fx_needed{true};
    std::atomic<int> fx_reset_mask{0};
};
