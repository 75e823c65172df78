/*
 * Reaches other parameters of an effect slot through the patch and passes on whether one of them
 * is switched off.
 */
#include "common/effects/shared/slot_functions.h"

#include "common/patch/patch.h"

Parameter* parameter_beside(const Parameter& parameter, int index)
{
    if (!parameter.storage) return nullptr;
    return &parameter.storage->get_patch().fx[parameter.control_group_entry].p[index];
}

Parameter* FollowsSwitchOf::driver(const Parameter& parameter) const
{
    return parameter_beside(parameter, leader);
}

bool FollowsSwitchOf::value(const Parameter& parameter) const
{
    const Parameter* switched = driver(parameter);
    // Without a storage nothing counts as off.
    return switched && switched->deactivated;
}
