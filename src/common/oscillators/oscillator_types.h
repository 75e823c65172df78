#pragma once

#include "common/oscillators/oscillator.h"

#include <memory>

// The types of oscillators, by the number that a slot stores (OscillatorType).

// Never null: an unknown type is a sine.
std::unique_ptr<Oscillator> create_oscillator(int type, SoundContext*, OscillatorStorage*,
                                              const ParameterValue* values);

// So many of this type can then start without asking the system for memory.
void reserve_oscillators(int type, int count);
