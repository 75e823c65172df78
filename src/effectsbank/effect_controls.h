#pragma once

#include "common/effects/effect_slot.h"
#include "common/effects/effect_types.h"
#include "effectsbank/host_parameters.h"

#include <array>
#include <optional>
#include <string>

class PlayedValues;

// The controls of the chosen effect as the host and the window know them: twelve places, from the top of the
// effect's panel to its end. They are complete as soon as a type is chosen; what sounds follows when the
// effect is built.
class EffectControls
{
public:
    explicit EffectControls(FxStorage& slot) : slot(slot) {}

    int type() const { return slot.type.value.i; }
    int latency(float samplerate) const { return effect_latency(slot, samplerate); }
    void choose(int type); // with its own settings

    // Of a type with members, the first place chooses one, which then comes with its own settings.
    int member_at(float position) const; // -1: the type has none
    bool chooses_member(float position) const { return member_at(position) != member(); }
    void choose_member(int number);

    const Parameter& operator[](int place) const { return slot.p[order[place]]; }
    std::string group(int place) const; // the heading that it stands under

    int features(int place) const; // FxFeatureBits
    void set_features(int place, int bits);
    void set_position(int place, float position);
    float usual_position(int place) const; // as the effect came

    // Of controls with choices: the number that stands for one of them for good. Its position moves when the
    // control gets another choice.
    std::optional<int> choice(int place) const;
    float position_of_choice(int place, int number, float usual) const; // `usual`, if it means that choice
    float offered_position(int place, float position) const;            // passes what no menu offers

    // To what sounds, which must be of the same type and member. It glides to what the user has turned.
    void copy_to(FxStorage&, PlayedValues&, const FxBankParameterLayout::Set& turned) const;
    EffectSetting setting() const { return EffectSetting::of(slot); }

private:
    int member() const { return has_members(type()) ? int(slot.p[0].value.i) : -1; }
    void declare(int type, int member);
    Parameter& at(int place) const { return slot.p[order[place]]; }
    int row(int index) const { return 2 * index + slot.p[index].pos_y_offset; }

    FxStorage& slot;
    std::array<int, n_fx_params> order{};
    std::array<ParameterValue, n_fx_params> usual_values{};
};
