// What is stored comes back in a new instance: all that a host or a window can ask.
#include "player.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <random>

namespace
{
// Repeatable choices for one seed. The standard fixes the sequence of `mt19937`, and plain modulo
// is used instead of a library distribution, whose results may differ between platforms.
struct Dice
{
    std::mt19937 engine;
    // Gives 0 to count - 1; count must be above zero, since it is the divisor.
    int below(int count) { return int(engine() % unsigned(count)); }
    // Steps of 0.001 with both ends included: 1000 / 1000 is exactly 1.
    float position() { return float(below(1001)) / 1000.f; }
    bool flip() { return below(2); }
};

bool is_type(const Parameter& parameter)
{
    return parameter.control_type == ct_oscillator_type || parameter.control_type == ct_fx_type ||
           parameter.control_type == ct_filter_type;
}

// Gives the player a random but repeatable state. The order of the draws is part of it: a new draw
// in the middle changes everything that follows for the same seed.
void turn_everything(Player& player, Dice& dice)
{
    OvrinSynthesizer& synth = player.synth;
    synth.set_processing(false);
    for (const bool types : {true, false}) { // which give the others their meaning
        for (Parameter* parameter : player.patch.param_ptr) {
            if (is_type(*parameter) != types) continue;
            // The dice are thrown only if the parameter has the option; otherwise the flag becomes
            // false and no number is used up.
            parameter->temposync = parameter->can_temposync() && dice.flip();
            parameter->extend_range = parameter->can_extend_range() && dice.flip();
            parameter->absolute = parameter->can_be_absolute() && dice.flip();
            parameter->porta_const_rate = parameter->can_be_constant_rate() && dice.flip();
            if (parameter->has_deform_type()) parameter->deform_type = dice.below(2);
            if (parameter->can_deactivate()) parameter->deactivated = dice.flip();
            synth.parameters.set_parameter01(parameter->id, dice.position());
        }
        // Runs after both passes, so the type changes of the first are finished before the second
        // asks parameters what they can do and sets them.
        synth.finish_type_changes();
        player.patch.refresh_control_types(); // as the menus of these switches do
    }
    // Macros are set by ids counted from `first_macro_id`, apart from the loop over `param_ptr`;
    // `told_by` reads them the same way.
    for (int n = 0; n < n_macros; ++n) {
        player.patch.scene[0].modsources[ms_macro1 + n]->set_bipolar(dice.flip());
        synth.parameters.set_parameter01(Instrument::first_macro_id + n, dice.position());
    }
    synth.modulation.set_modulation_depth01(player.patch.volume.id, ms_slfo1, 0.75f);

    DawExtraState& state = synth.daw_extra_state();
    state.populated = true;
    // One of 100, 125, 150, 175 and 200.
    state.editor.instanceZoomFactor = 100 + 25 * dice.below(5);
    state.editor.current_scene = dice.below(n_scenes);
    state.editor.current_fx = dice.below(n_fx_slots);
    for (int& osc : state.editor.current_osc) osc = dice.below(n_oscs);
    state.editor.modsource = ms_lfo1 + dice.below(6);
    state.editor.isMSEGOpen = dice.flip();
}

// A line for each parameter. Slots without an effect have nothing to tell.
std::vector<std::string> told_by(Player& player, bool is_project)
{
    std::vector<std::string> lines;
    // Name, position and displayed text make up one line. Positions are compared as text with five
    // decimals, so 0.1234567 is told as 0.12346 and smaller differences do not show.
    const auto tell = [&](int id) {
        const float value = player.synth.parameters.get_parameter01(id);
        char number[32];
        std::snprintf(number, sizeof number, " %.5f ", value);
        lines.push_back(player.synth.parameters.get_parameter_name(id) + number +
                        player.synth.parameters.get_parameter_string(id, value));
    };
    for (const Parameter* parameter : player.patch.param_ptr) {
        const bool is_empty = parameter->control_group == ControlGroup::effect &&
                              player.patch.fx[parameter->control_group_entry].type.value.i == fxt_off;
        // The patch volume and the effect bypass are told for a project only, so the comparison
        // with a patch file leaves them out.
        const bool is_players = parameter == &player.patch.volume || parameter == &player.patch.fx_bypass;
        if (is_empty || (is_players && !is_project)) continue;
        tell(parameter->id);
        // Appended to the line that `tell` has just added, so a lost switch shows beside its
        // parameter. `deactivated` counts only where the parameter can be deactivated.
        for (const int option :
             {int(parameter->temposync), int(parameter->extend_range), int(parameter->absolute),
              int(parameter->can_deactivate() && parameter->deactivated), int(parameter->porta_const_rate),
              int(parameter->deform_type)})
            lines.back() += " " + std::to_string(option);
    }
    for (int n = 0; n < n_macros; ++n) tell(Instrument::first_macro_id + n);
    // The one modulation routing that `turn_everything` makes; it is told for files as well as
    // projects.
    lines.push_back(
        std::to_string(player.synth.modulation.get_modulation_depth01(player.patch.volume.id, ms_slfo1)));
    lines.push_back(player.patch.category + ": " + player.patch.name);
    if (!is_project) return lines;
    const auto& view = player.synth.daw_extra_state().editor;
    for (const int place : {view.instanceZoomFactor, view.current_scene, view.current_fx, view.current_osc[0],
                            view.current_osc[1], view.modsource, int(view.isMSEGOpen)})
        lines.push_back("view " + std::to_string(place));
    return lines;
}

void expect_same(const std::vector<std::string>& told, const std::vector<std::string>& expected)
{
    // Ends this function when the sizes differ, so the loop cannot read past the shorter list.
    ASSERT_EQ(told.size(), expected.size());
    for (std::size_t i = 0; i < told.size(); ++i) EXPECT_EQ(told[i], expected[i]);
}
}

TEST(Stored, ComesBackInANewInstance)
{
    for (unsigned seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE(seed);
        // A fresh engine for each seed, so a failing seed, which the trace names, can be run alone
        // with the same result.
        Dice dice{std::mt19937(seed)};
        Player player;
        turn_everything(player, dice);
        player.save("Lead", "Leads/Mono");

        Player project;
        project.synth.load_state(player.synth.save_state());
        expect_same(told_by(project, true), told_by(player, true));

        // Shares the player's folders, where the patch was just saved, so the restored state can
        // be matched to an entry of the browser. `project` has an empty installation of its own.
        OvrinSynthesizer same_user(player.folder.folders());
        same_user.load_state(player.synth.save_state());
        EXPECT_GE(same_user.patches.current_patch(), 0) << "the browser steps on from there";

        Player file;
        file.synth.set_processing(false);
        // No block is processed between this request and the comparison, so the patch has to be in
        // place when the call returns.
        file.synth.patches.request_file((player.folder / "Leads/Mono/Lead.fxp").string());
        // Taken from the player, so the category line says nothing here about loading; the name
        // beside it still has to come from the file.
        file.patch.category = player.patch.category; // it was dropped
        expect_same(told_by(file, false), told_by(player, false));
    }
}
