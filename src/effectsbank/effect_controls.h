#pragma once

#include "common/effects/effect_slot.h"

#include <array>
#include <string>

// The controls of the chosen effect as the host and the window know them: twelve places, from the top of the
// effect's panel to its end. They are complete as soon as a type is chosen; what sounds follows when the
// effect is built.
class EffectControls
{
public:
    explicit EffectControls(FxStorage& slot) : slot(slot) {}

    int type() const { return slot.type.value.i; }
    void choose(int type); // with its own settings

    // Of a type with members, the first place chooses one, which then comes with its own settings.
    bool chooses_member(float position) const; // another one than now
    void choose_member(float position);

    const Parameter& operator[](int place) const { return slot.p[order[place]]; }
    std::string group(int place) const; // the heading that it stands under

    int features(int place) const; // FxFeatureBits
    void set_features(int place, int bits);
    void set_position(int place, float position);
    float usual_position(int place) const; // as the effect came

    // To what sounds, which must be of the same type and member
    void copy_to(FxStorage&, ParameterValue* values) const;
    EffectSetting setting() const { return EffectSetting::of(slot); }

private:
    void declare(int type, int member);
    Parameter& at(int place) const { return slot.p[order[place]]; }
    int row(int index) const { return 2 * index + slot.p[index].pos_y_offset; }

    FxStorage& slot;
    std::array<int, n_fx_params> order{};
    std::array<ParameterValue, n_fx_params> usual_values{};
};
