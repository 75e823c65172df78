/*
 * Lets one effect slot hold a member of strandel_registry. Parameter 0 selects it by id, and
 * control i of its data sheet sits at parameter i + 1. In each block take_values reads the
 * targets, then the member runs four samples at a time while glide moves the continuous controls
 * towards them; choices wait until the sound has faded out. An id outside the registry leaves
 * sheet and member null, and the sound passes unchanged.
 */
#include "common/effects/strandel.h"

#include <algorithm>
#include <cmath>

namespace
{
// Also the range check for ids: null for a negative one or one past the end.
const DataSheet* sheet_of(int id)
{
    const auto members = strandel_registry();
    return id >= 0 && id < int(members.size()) ? &members[std::size_t(id)].sheet : nullptr;
}

class SDFxSelectorMapper final : public ParameterDiscreteIndexRemapper
{
public:
    int position(int id) const override { return member(id).display_order; }
    std::string name(int id) const override { return sheet_of(id) ? member(id).display_name : "Unknown"; }
    bool has_groups() const override { return true; }
    std::string group(int id) const override { return member(id).group; }
    bool sorts_groups() const override { return true; }
    bool has_total_order() const override { return true; }
    std::vector<std::pair<int, std::string>> total_order() const override
    {
        // Pairs of id and group; the places that hold hidden_member are left out.
        std::vector<std::pair<int, std::string>> order;
        for (int id : strandel_menu_order())
            if (id != hidden_member) order.emplace_back(id, group(id));
        return order;
    }

private:
    static const StrandelRegistration& member(int id)
    {
        static constexpr StrandelRegistration unknown{"", "", hidden_member, collection::no_op};
        return sheet_of(id) ? strandel_registry()[std::size_t(id)] : unknown;
    }
};

class SDFxParamFormatter final : public ParameterExternalFormatter
{
public:
    explicit SDFxParamFormatter(const Control& control) : control(control) {}
    std::string format(float value, int decimals) const override { return control.text(value, decimals); }
    bool parse(std::string_view text, float& value) const override
    {
        // Text that can't be read leaves value as it was.
        const std::optional<float> parsed = control.parse(text);
        value = parsed.value_or(value);
        return parsed.has_value();
    }

private:
    const Control& control;
};

using Formatters = std::vector<std::vector<SDFxParamFormatter>>;

// One list per member, in the order of the registry, so that [id][i] finds control i. Parameters
// get pointers to the entries, so the lists mustn't change later.
Formatters make_formatters()
{
    Formatters all;
    for (const StrandelRegistration& member : strandel_registry())
        all.emplace_back(std::begin(member.sheet.controls), std::end(member.sheet.controls));
    return all;
}

// Made when the module is loaded, for slots are also declared on the audio thread. They are never destroyed:
// hosts let sound play on while the program ends.
SDFxSelectorMapper& selector_mapper = *new SDFxSelectorMapper;
Formatters& formatters = *new Formatters(make_formatters());

// Of the controls that a member doesn't have, in its own count.
constexpr const char* spare_labels[] = {"Param 0", "Param 1", "Param 2", "Param 3", "Param 4", "Param 5",
                                        "Param 6", "Param 7", "Param 8", "Param 9", "Param 10"};

void declare_controls(std::span<Parameter> parameters)
{
    Parameter& selector = parameters[0];
    const int id = selector.value.i, last_id = int(strandel_registry().size()) - 1;
    selector.max_value.i = std::max(last_id, id); // what a newer version knows stays as it is
    selector.modulatable = false;
    selector.set_user_data(&selector_mapper);

    // All labels are reset first, since the member before may have had more controls.
    for (std::size_t i = 0; i < std::size(spare_labels); ++i) parameters[i + 1].set_label(spare_labels[i]);
    const DataSheet* sheet = sheet_of(id);
    for (int i = 0; sheet && i < sheet->parameter_count(); ++i) {
        const Control& control = sheet->controls[i];
        Parameter& parameter = parameters[std::size_t(i + 1)];
        if (control.is_choice()) {
            parameter.set_type(ct_formatted_int);
            // With last_choice() at 3 there are four choices, 0 to 3.
            parameter.max_value.i = control.last_choice();
            parameter.default_value.i = choice_of(control.initial, control.last_choice() + 1);
            parameter.modulatable = false;
        }
        else {
            parameter.set_type(control.law.is_bipolar ? ct_formatted_float_bipolar : ct_formatted_float);
            parameter.default_value.f = control.initial;
        }
        parameter.set_label(control.name);
        parameter.set_user_data(&formatters[std::size_t(id)][std::size_t(i)]);
        parameter.pos_y_offset = 3;
    }
}
}

// Only the selector is fixed; declare_controls sets up the other parameters by its value.
constinit const EffectDescription StrandelEffect::description = {
    .name = "Strandel",
    .parameters = {{0, "FX", ct_remapped_choice, {.row = 1, .value = 0.f}}},
    .headings = {{"Type", 1}, {EffectHeading::name_of_member, 5}},
    .declare_member = declare_controls,
};

// sheet has to be declared before member in the class, for member is made from it. A member
// therefore implies a sheet, which the other methods rely on.
StrandelEffect::StrandelEffect(SoundContext* storage, FxStorage* slot, const ParameterValue* values, int id)
    : Effect(storage, slot, values), sheet(sheet_of(id)),
      member(sheet ? sheet->create(storage->samplerate) : nullptr)
{
}

void StrandelEffect::init()
{
    // Makes the next take_values set all controls at once instead of gliding from old values.
    starts = true;
    choice_change.restart();
    if (!member) return;
    member->set_sample_rate(storage->samplerate);
    member->reset();
}

bool StrandelEffect::resets_slowly() const
{
    return member && member->resets_slowly();
}

// From 0 to 1, wherever modulation carries it.
float StrandelEffect::control_value(int control) const
{
    if (sheet->controls[control].is_choice())
        return value_of_choice(int_value(control + 1), sheet->controls[control].last_choice() + 1);
    const float given = value(control + 1);
    // The comparison fails for NaN too, which gives 0.
    return given > 0.f ? std::min(given, 1.f) : 0.f;
}

// Some bring noise, or an old sound, when they are turned up in silence.
bool StrandelEffect::sounds_by_itself() const
{
    // A difference means that a glide or a change of choice is still to come.
    for (int i = 0; member && i < sheet->parameter_count(); ++i)
        if (current[i] != control_value(i)) return true;
    return false;
}

void StrandelEffect::process(float* left, float* right)
{
    if (!member) return;
    take_values();
    const int controls = sheet->parameter_count();
    for (int start = 0; start < BLOCK_SIZE; start += 4) {
        for (int i = 0; i < controls; ++i) member->set_parameter(i, current[i]);
        member->process_float(left + start, right + start);
        glide();
    }
    choice_change.level.multiply_2_blocks(left, right, BLOCK_QUADS);
}

void StrandelEffect::take_values()
{
    const int controls = sheet->parameter_count();
    const auto is_choice = [this](int control) { return sheet->controls[control].is_choice(); };

    bool chooses = false;
    for (int i = 0; i < controls; ++i) {
        target[i] = control_value(i);
        chooses |= is_choice(i) && current[i] != target[i];
    }
    // Has to run in each block, even with nothing to choose: it also brings the level back to 1.
    // If a choice returns to its old value during the fade, the sound comes back without a change.
    const bool takes_choices = choice_change.is_time(chooses);
    for (int i = 0; i < controls; ++i)
        if (starts || (takes_choices && is_choice(i))) current[i] = target[i];
    starts = false;
}

void StrandelEffect::glide()
{
    for (int i = 0; i < max_controls; ++i) {
        if (sheet->controls[i].is_choice()) continue;
        const float distance = target[i] - current[i];
        // Each step of four samples covers 1.6 % of what is left, so half the way takes about 43
        // steps or 172 samples. The last bit is jumped, since sounds_by_itself compares for
        // equality.
        current[i] = std::abs(distance) < 1e-5f ? target[i] : current[i] + 0.016f * distance;
    }
}
