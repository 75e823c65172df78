#pragma once

#include "common/parameters/parameter.h"

// What an LFO's shape does to the LFO's other parameters. Both are shared by all LFOs of all patches.

// The start phase of most shapes is the shuffle of a running step sequence.
extern const ParameterDynamicNameFunction& lfo_phase_name;

// Envelope shapes have neither rate nor phase.
extern const ParameterDynamicDeactivationFunction& lfo_rate_phase_deactivation;
