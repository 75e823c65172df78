#pragma once

#include "common/parameters/parameter.h"

// Another parameter of the effect slot that this one belongs to; null outside an instance.
Parameter* parameter_beside(const Parameter&, int index);

// Attached to a parameter, it shows that one off while the switch of the slot's parameter "leader" is off:
//
//   static constexpr FollowsSwitchOf gain(0);
//   p[1].dynamic_deactivation = &gain;
class FollowsSwitchOf final : public ParameterDynamicDeactivationFunction
{
public:
    constexpr explicit FollowsSwitchOf(int leader) : leader(leader) {}
    bool value(const Parameter&) const override;
    Parameter* driver(const Parameter&) const override;

private:
    int leader;
};
