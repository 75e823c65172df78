#pragma once

#include "common/patch/records.h"

// What a patch asks of the oscillator and effect types: to declare the parameters of a slot. The types live
// in rooms of their own, which define these functions; they touch nothing but the slot.

struct DeclareOptions
{
    int upgrade_from_revision = -1; // repairs the values of an older patch; -1: none
    bool set_defaults = false;
    int member = -1; // of an effect type that has some: chooses it, with its own defaults
};

void declare_oscillator(OscillatorStorage&, DeclareOptions);
void declare_effect(FxStorage&, DeclareOptions);
