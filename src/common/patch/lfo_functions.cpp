/*
 * Lets an LFO's shape decide what its phase parameter is called and whether its rate and phase
 * count as deactivated. Both function objects hold no state and find the LFO through the parameter
 * they are given.
 */
#include "common/patch/lfo_functions.h"

#include "common/patch/patch.h"

namespace
{
const LFOStorage& lfo_of(const Parameter& parameter)
{
    const OvrinPatch& patch = parameter.storage->get_patch();
    // Scenes count from 1 here, and the entry counts from first_lfo_source. The parameter must
    // belong to an LFO of a scene and have a storage, which both callers check.
    return patch.scene[parameter.scene - 1].lfo[parameter.control_group_entry - first_lfo_source];
}

struct PhaseName final : ParameterDynamicNameFunction
{
    const char* name(const Parameter& phase) const override
    {
        if (!phase.storage) return "Phase/Shuffle";
        const LFOStorage& lfo = lfo_of(phase);
        const bool shuffles = lfo.shape.value.i == ls_step_sequencer && !lfo.rate.deactivated;
        return shuffles ? "Shuffle" : "Phase";
    }
};

struct RatePhaseDeactivation final : ParameterDynamicDeactivationFunction
{
    bool value(const Parameter& parameter) const override
    {
        const int shape = parameter.storage ? lfo_of(parameter).shape.value.i : ls_sine;
        // These shapes win over the parameter's own deactivated flag.
        if (shape == ls_envelope || shape == ls_function) return true;
        return parameter.can_deactivate() && parameter.deactivated;
    }
};

const PhaseName phase_name;
const RatePhaseDeactivation rate_phase_deactivation;
}

const ParameterDynamicNameFunction& lfo_phase_name = phase_name;
const ParameterDynamicDeactivationFunction& lfo_rate_phase_deactivation = rate_phase_deactivation;
