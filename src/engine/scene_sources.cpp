/*
 * Owns the modulation sources that belong to scenes rather than to single voices, and enters them
 * in each scene's table in the patch. The constructor connects every scene; after that, controller
 * moves and smoothing modes are passed on to the sources themselves. The tables hold plain
 * pointers into this object, so it must stay in place while they are used.
 */
#include "engine/scene_sources.h"

#include "common/storage/storage.h"

SceneSources::SceneSources(OvrinStorage& storage) : storage(storage)
{
    // A constant 1 under ms_off lets PlayedValues::modulate() add the rest of a value's own way in
    // full.
    always.set_output(1.f);
    for (ControllerModulationSource& macro : macros) macro.assign(storage, storage.controller_smoothing_mode);
    for (int scene = 0; scene < n_scenes; ++scene) connect(scene);
}

void SceneSources::connect(int s)
{
    OvrinPatch& patch = storage.get_patch();
    Scene& scene = scenes[s];
    auto& table = patch.scene[s].modsources;
    // Entries that stay null are passed over by modulate().
    table.assign(n_modsources, nullptr);
    table[ms_off] = &always;
    for (int source = 0; source < n_modsources; ++source) {
        if (!modulation_source_info(source).is_scene_controller()) continue;
        scene.controllers[source].assign(storage, storage.controller_smoothing_mode);
        table[source] = &scene.controllers[source];
    }
    // Both scenes point to the same macros, while their controllers are separate.
    for (int n = 0; n < n_macros; ++n) table[ms_macro1 + n] = &macros[n];
    for (RandomModulationSource* random : {&scene.random_bipolar, &scene.random_unipolar})
        random->set_seed(storage.rand_u32());
    table[ms_random_bipolar] = &scene.random_bipolar;
    table[ms_random_unipolar] = &scene.random_unipolar;
    table[ms_alternate_bipolar] = &scene.alternate_bipolar;
    table[ms_alternate_unipolar] = &scene.alternate_unipolar;
    for (int i = 0; i < n_lfos - n_lfos_voice; ++i) {
        // The scene's LFOs follow those of the voices in the patch: i = 0 takes number
        // n_lfos_voice.
        const int l = n_lfos_voice + i;
        scene.lfo[i].assign(storage, patch.scene[s].lfo[l], patch.scene_values(s), patch.stepsequences[s][l],
                            patch.msegs[s][l]);
        table[ms_slfo1 + i] = &scene.lfo[i];
    }
}

void SceneSources::move(int controller, float target)
{
    for (Scene& scene : scenes) scene.controllers[controller].set_target(target);
}

void SceneSources::settle_macros()
{
    for (ControllerModulationSource& macro : macros) macro.arrive();
}

void SceneSources::set_controller_smoothing_mode(int mode)
{
    // Kept for later calls of connect(); sources already assigned have to be told below.
    storage.controller_smoothing_mode = mode;
    for (Scene& scene : scenes)
        for (ControllerModulationSource& controller : scene.controllers) controller.set_smoothing_mode(mode);
    for (ControllerModulationSource& macro : macros) macro.set_smoothing_mode(mode);
}
