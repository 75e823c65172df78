#pragma once

#include "common/patch/records.h"

// What a patch asks of the oscillator and effect types: to declare the parameters of a slot. The types live in
// rooms of their own, which define these functions; they touch nothing but the slot.

struct DeclareOptions
{
    int upgrade_from_revision = -1; // repairs the values of an older patch; -1: none
    bool set_defaults = false;
};

void declare_oscillator(OscillatorStorage&, int scene, int osc, DeclareOptions);
void declare_effect(FxStorage&, DeclareOptions);

// Value texts that belong to the types.
const char* string_exciter_mode_name(int mode);
int string_exciter_mode_count();
const char* ensemble_delay_type_name(int type);
int ensemble_delay_type_count();
const char* twist_engine_name(int engine);
const char* alias_wave_type_name(int type);
int alias_wave_type_count();
