#pragma once

#include "common/effects/effect_slot.h"

#include <string>
#include <vector>

class OvrinStorage;

// An effect with its settings, which the user keeps in a file.
struct UserFxPreset
{
    std::string name;
    EffectSetting setting;
};

// All of them, in the user's folder. For the UI thread.
namespace UserFxPresets
{
const std::vector<UserFxPreset>& of_type(int effect_type, const OvrinStorage&); // by name

// Under a name that the user typed. Asks before it replaces another one, and tells when it can't.
void save(const std::string& name, const FxStorage&, const OvrinStorage&);
}
