#pragma once

#include "common/effects/effect.h"

#include <memory>

// The types of effects, by the number that a slot stores (EffectType).

const EffectDescription* effect_description(int type);  // null: no effect
int effect_latency(const FxStorage&, float samplerate); // of what the parameters of a slot choose

// Null: no effect. The member counts for types that have some.
std::unique_ptr<Effect> create_effect(int type, SoundContext*, FxStorage*, const ParameterValue* values,
                                      int member = 0);
