#pragma once

#include "common/base/text.h"

#include <filesystem>
#include <string>
#include <vector>

class OvrinPatch;
class OvrinStorage;

struct ModulatorPreset
{
    std::string name;
    std::filesystem::path path;
};

// A folder of presets, the factory's and the user's of the same name being one.
struct ModulatorPresetCategory
{
    std::string path; // "Slow\Wide"; empty: they lie in no folder
    std::vector<ModulatorPreset> presets;

    std::string name() const { return last_level(path); }
    std::string parent() const { return path.substr(0, path.rfind('\\') + 1 ? path.rfind('\\') : 0); }
};

// The settings of one LFO as a file, with its steps or its envelope: for any LFO of any patch.
// For the UI thread.
namespace ModulatorPresetLibrary
{
const char* kind_of(int lfo_shape); // "LFO", "Envelope", "Step Seq" or "MSEG": what it calls itself

// Every folder comes after the one that it lies in.
const std::vector<ModulatorPresetCategory>& scanPresetFolders(const OvrinStorage&);

// Tells the user why it can't be used, and leaves the LFO as it was.
bool loadPresetFile(const std::filesystem::path&, OvrinStorage&, int scene, int lfo);

std::string text_of(const OvrinPatch&, int scene, int lfo); // as such a file has it

// Under a name that the user typed. Asks before it replaces another one.
void savePresetFile(const std::string& name, OvrinStorage&, int scene, int lfo);
}
