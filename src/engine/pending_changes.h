#pragma once

#include <atomic>

class AudioGate;
class EffectRack;
class ModulationMatrix;
class OvrinStorage;
struct EditorSync;
struct SceneStorage;

// What somebody chose that makes other things of the patch's parameters: types, whole settings, effects,
// wavetables. It waits for the control step of the next block. While no blocks come, whoever needs the result
// finishes it.
class PendingChanges
{
public:
    enum Kind
    {
        types, // which bring other parameters
        all    // also wavetables
    };

    PendingChanges(OvrinStorage&, EffectRack&, ModulationMatrix&, EditorSync&, AudioGate&);

    // ---- In the control step, under the storage's patch_mutex
    void carry_out();

    // ---- On a thread of the host or the editor
    void settle();              // right after a choice: oscillators have their new parameters then
    void wait_for_blocks(Kind); // which carry it out, as long as they come
    void finish(Kind);          // leaves nothing waiting

    // ---- Memory for all notes of the patch, which start on the audio thread
    void expect_other_notes() { lacks_memory = true; } // more of them, or with other oscillators
    bool has_work() const { return lacks_memory; }
    void reserve_oscillators(); // on a thread with time

private:
    bool any() const;
    bool any(Kind) const;
    void change_oscillators();
    void change_oscillator(int scene, int osc);
    static void follow_filter2_switch(SceneStorage&);

    OvrinStorage& storage;
    EffectRack& effects;
    ModulationMatrix& modulation;
    EditorSync& editor;
    AudioGate& gate;
    std::atomic<bool> lacks_memory{false};
};
