#pragma once

#include "common/patch/records.h"

// The parameters of the Twist oscillator's slot.
enum TwistParameter
{
    p_engine,
    p_harmonics,
    p_timbre,
    p_morph,
    p_aux_mix,
    p_lpg_response,
    p_lpg_decay
};

// Lets the names and ranges of the middle four follow the engine, and the gate's decay its switch.
void attach_engine_meanings(OscillatorStorage&);
