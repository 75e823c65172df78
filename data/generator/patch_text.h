#pragma once

#include "common/patch/patch.h"

#include <filesystem>
#include <string_view>

// What the parameters of a patch ask, outside an instance.
class PatchContext final : public ParameterContext
{
public:
    OvrinPatch& get_patch() override { return patch; }
    bool high_precision_readouts() const override { return false; }
    int middle_c_octave() const override { return 1; }
    bool semitones_are_keys() const override { return false; }
    bool is_channel_split() const override { return false; }
    int filter_type_beside(const Parameter& subtype) const override
    {
        return patch.scene[subtype.scene - 1].filterunit[subtype.control_group_entry].type.value.i;
    }

    OvrinPatch patch{this};
};

// Changes a new patch into the one that a text describes, in the form that data/patches/README.md explains.
// Wavetables are looked for in the folder. Throws std::runtime_error with the line that can't be understood.
void read_patch_text(OvrinPatch&, std::string_view text, const std::filesystem::path& wavetables);
