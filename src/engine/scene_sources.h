#pragma once

#include "common/patch/modulation_sources.h"
#include "engine/modulation/controller_source.h"
#include "engine/modulation/lfo_source.h"
#include "engine/modulation/random_source.h"

class OvrinStorage;

// The modulation sources that a scene has for all its notes. Everyone else reaches them through the patch's
// tables.
class SceneSources
{
public:
    explicit SceneSources(OvrinStorage&);

    void move(int controller, float target);      // a source of both scenes
    void settle_macros();                         // while nobody hears where they come from
    void set_controller_smoothing_mode(int mode); // also for parameters that follow a controller

private:
    struct Scene
    {
        ControllerModulationSource controllers[n_modsources]; // where the source is one
        RandomModulationSource random_bipolar{-1.f}, random_unipolar{0.f};
        AlternateModulationSource alternate_bipolar{-1.f}, alternate_unipolar{0.f};
        LfoModulationSource lfo[n_lfos - n_lfos_voice];
    };
    void connect(int scene);

    OvrinStorage& storage;
    Scene scenes[n_scenes];
    ModulationSource always;                     // at 1: moves what glides to its new value
    ControllerModulationSource macros[n_macros]; // shared by both scenes
};
