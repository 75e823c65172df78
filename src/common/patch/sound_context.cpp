/*
 * Creates and owns the patch, and answers parameters' questions from its current values and the
 * tuning state.
 */
#include "common/patch/sound_context.h"

#include "common/patch/patch.h"

SoundContext::SoundContext() : patch(std::make_unique<OvrinPatch>(this)) {}

SoundContext::~SoundContext() = default;

bool SoundContext::semitones_are_keys() const
{
    return !is_standard_tuning && tuning_application_mode == after_modulation;
}

bool SoundContext::is_channel_split() const
{
    return patch->scenemode.value.i == sm_channel_split;
}

int SoundContext::filter_type_beside(const Parameter& subtype) const
{
    // Scenes count from 1 here, so the subtype must belong to a scene: a global parameter's 0
    // would index -1.
    return patch->scene[subtype.scene - 1].filterunit[subtype.control_group_entry].type.value.i;
}
