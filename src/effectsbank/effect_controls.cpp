/*
 * Presents the parameters of an effect slot in the order of its panel. Choosing a type or member
 * declares the slot anew, notes the values it came with and sorts the slot's indices into places.
 * The methods that take a place go through that order, so a type must have been chosen first:
 * until then each place leads to index 0. What was set here reaches the sounding effect by
 * copy_to.
 */
#include "effectsbank/effect_controls.h"

#include "common/effects/collection/registry.h"
#include "engine/played_values.h"

#include <algorithm>
#include <numeric>

void EffectControls::choose(int type)
{
    declare(type, -1);
}

int EffectControls::member_at(float position) const
{
    // Without members this is -1, as member() is, so chooses_member is then false for every
    // position.
    return has_members(type()) ? int(slot.p[0].value_at(position).i) : -1;
}

void EffectControls::choose_member(int number)
{
    if (has_members(type())) declare(type(), number);
}

// Places follow the rows of the panel; what has no meaning comes last.
void EffectControls::declare(int type, int member)
{
    declare_anew(slot, type, member);
    // Kept by index in the slot, not by place, so usual_position has to go through order.
    for (int index = 0; index < n_fx_params; ++index) usual_values[index] = slot.p[index].value;
    const auto place_key = [this](int index) {
        // Far beyond the rows of real controls; adding the index keeps the unused ones in their
        // own order.
        return slot.p[index].control_type == ct_none ? 1000 + index : row(index);
    };
    std::iota(order.begin(), order.end(), 0);
    // Insertion sort: what stands before next is sorted already, and the rotation brings next to
    // its place there. With the keys 0, 4, 2 the last moves between the others. Taking the upper
    // bound keeps equal keys in index order.
    for (auto next = order.begin(); next != order.end(); ++next) // twelve; std::stable_sort takes memory
        std::rotate(std::upper_bound(order.begin(), next, *next,
                                     [&](int a, int b) { return place_key(a) < place_key(b); }),
                    next, next + 1);
}

std::string EffectControls::group(int place) const
{
    const EffectDescription* effect = effect_description(type());
    if (!effect || at(place).control_type == ct_none) return {};
    const EffectHeading* above = nullptr;
    // The last heading at or above the control wins, which relies on headings being listed from
    // top to bottom. With headings at rows 1 and 7, a control at row 6 gets the first.
    for (const EffectHeading& heading : effect->headings)
        if (heading.row <= row(order[place])) above = &heading;
    if (!above) return {};
    // This marker stands for the name of the chosen member, which the first parameter displays.
    return above->text == EffectHeading::name_of_member ? slot.p[0].get_display_text() : above->text;
}

// ---- Switches: only those that a control has

int EffectControls::features(int place) const
{
    const Parameter& control = at(place);
    // A flag may be set on a control that lacks the switch; it isn't reported then.
    return (control.can_temposync() && control.temposync ? temposync_bit : 0) |
           (control.can_extend_range() && control.extend_range ? extend_range_bit : 0) |
           (control.can_be_absolute() && control.absolute ? absolute_bit : 0) |
           (control.can_deactivate() && control.deactivated ? deactivated_bit : 0);
}

void EffectControls::set_features(int place, int bits)
{
    Parameter& control = at(place);
    // Bits for switches that the control lacks are ignored; a bit that is absent turns its switch
    // off.
    if (control.can_temposync()) control.temposync = bits & temposync_bit;
    if (control.can_extend_range()) control.extend_range = bits & extend_range_bit;
    if (control.can_be_absolute()) control.absolute = bits & absolute_bit;
    if (control.can_deactivate()) control.deactivated = bits & deactivated_bit;
    control.apply_extended_range(0.f); // some have a range for each position of that switch
}

void EffectControls::set_position(int place, float position)
{
    at(place).set_value_normalized(position);
}

float EffectControls::usual_position(int place) const
{
    // Works on a copy, so the slot keeps its value. The copy has the present switches, and the
    // position fits them.
    Parameter control = at(place);
    control.value = usual_values[order[place]];
    return control.get_value_normalized();
}

std::optional<int> EffectControls::choice(int place) const
{
    const Parameter& control = at(place);
    if (control.control_type == ct_none || control.value_kind == ValueKind::floating) return {};
    return control.value.i;
}

float EffectControls::position_of_choice(int place, int number, float usual) const
{
    if (!choice(place)) return usual;
    Parameter control = at(place);
    // Several positions can mean the same choice. If the given one already means it, it is
    // returned unchanged rather than moved to the choice's own position.
    control.set_value_normalized(usual);
    if (control.value.i == number) return usual;
    // A number outside the range gets the nearest choice: with choices 0 to 3, 9 becomes 3.
    control.value.i = std::clamp(number, int(control.min_value.i), int(control.max_value.i));
    return control.get_value_normalized();
}

float EffectControls::offered_position(int place, float position) const
{
    const int wanted = member_at(position);
    const auto members = strandel_registry();
    const bool is_offered =
        std::size_t(wanted) >= members.size() || members[std::size_t(wanted)].display_order != hidden_member;
    if (place != 0 || is_offered) return position;
    // Goes on in the direction of the move: from member 2 to a hidden 3 gives 4, from 4 to a
    // hidden 3 gives 2.
    return position_of_choice(place, wanted < member() ? wanted - 1 : wanted + 1, position);
}

void EffectControls::copy_to(FxStorage& sounding, PlayedValues& played,
                             const FxBankParameterLayout::Set& turned) const
{
    for (int place = 0; place < n_fx_params; ++place) {
        const Parameter& from = at(place);
        // Both slots are addressed by the same index, which is why type and member must agree.
        Parameter& to = sounding.p[order[place]];
        // Switches and range come before the value, which is meant within them.
        to.set_switches(from.switches());
        to.apply_extended_range(0.f);
        // A value that is the same already is left alone, so no new glide begins for it.
        if (to.value.i != from.value.i)
            played.set(to,
                       turned[FxBankParameterLayout::values + place] ? PlayedValues::smoothing_of_edits
                                                                     : ControllerModulationSource::direct,
                       [&] { to.value = from.value; });
    }
}
