/*
 * Builds the strip of switches and number fields that set how nodes move, the edit and loop modes,
 * and the grid. Each control goes through add, which gives it a place and a menu. Those that
 * belong to the envelope also go through letChange, which turns a new value into an edit of the
 * envelope and reports it to the editor. In the other direction, envelopeChanged fills the
 * controls from the envelope. The movement mode isn't stored there and goes to onMovementMode
 * instead.
 */
#include "gui/mseg/mseg_control_region.h"

#include "common/layout/image_ids.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"
#include "gui/window/menu.h"

#include <algorithm>
#include <cmath>

namespace
{
// The steps of grids are shown as how many make a unit.
int divisions_of(float step)
{
    // A step of 0.125 gives 8 and one of 0.3 gives 3. Zero and other steps up to 0.01 give 100,
    // which also avoids a division by zero.
    return step > 0.01f ? int(std::lround(1.f / step)) : 100;
}
float step_of(const CNumberField& divisions)
{
    return 1.f / float(std::max(divisions.getIntValue(), 1));
}

void set_snap(float& snap, const CSwitchControl& button, float step)
{
    // A snap of zero means off. The step stays in the default, so switching on again brings the
    // same grid back.
    snap = button.isOn() ? step : 0.f;
}
void set_divisions(float& step, float& snap, const CNumberField& divisions)
{
    step = step_of(divisions);
    // Only a grid in use follows at once; while snapping is off, the new step just waits in the
    // default.
    if (snap > 0.f) snap = step;
}

void set_edit_mode(MSEGStorage& ms, int mode)
{
    MSEGModel::set_edit_mode(ms, mode);
    // Shows the envelope from start to end. This comes after the change of mode, as total_duration
    // has to be the one which that change leaves.
    ms.axisStart = 0.f;
    ms.axisWidth = ms.total_duration;
    clamp_view(ms);
}
}

MSEGControlRegion::MSEGControlRegion(EditorServices& editor, OvrinStorage& storage, EditedEnvelope& envelope,
                                     MovementMode mode)
    : editor(editor), envelope(envelope), timeDivisions(&storage), valueDivisions(&storage)
{
    timeDivisions.setControlMode(NumberFieldMode::horizontal_snap);
    valueDivisions.setControlMode(NumberFieldMode::vertical_snap);
    const auto& range = NumberFieldMode::of(NumberFieldMode::horizontal_snap).range;
    Options divisions;
    // The entries hold normalized values, since openMenu hands them to setValue and compares them
    // with getValue.
    for (const int count : {2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 16, 24, 32})
        divisions.push_back({std::to_string(count), range.normalized(count)});

    add(movementMode, {12, 14, 94, 14}, "Movement Mode", {{"Single", 0.f}, {"Shift", 0.5f}, {"Draw", 1.f}});
    add(editMode, {183, 14, 90, 14}, "Edit Mode", {{"Envelope", 0.f}, {"LFO", 1.f}});
    add(loopMode, {290, 14, 94, 14}, "Loop Mode",
        {{"Off", 0.f}, {"Loop", 0.5f}, {toSentenceCaseForMenu("Gate (Loop Until Release)"), 1.f}});
    add(timeSnap, {400, 14, 49, 14}, "Horizontal Snap", {});
    add(timeDivisions, {454, 15, 32, 12}, "Horizontal Snap Value", divisions);
    add(valueSnap, {491, 14, 49, 14}, "Vertical Snap", {});
    add(valueDivisions, {545, 15, 32, 12}, "Vertical Snap Value", divisions);

    movementMode.setValue(value_of_cell(mode, 3));
    movementMode.onChange = [this] {
        if (onMovementMode) onMovementMode(MovementMode(movementMode.getCellIndex()));
    };
    letChange(editMode, [this](MSEGStorage& ms) { set_edit_mode(ms, editMode.getCellIndex()); });
    // Counts on the loop modes being numbered in a row from loop_off, in the order of the cells:
    // cell 2 stores loop_off + 2. envelopeChanged goes the same way back.
    letChange(loopMode,
              [this](MSEGStorage& ms) { ms.loopMode = MSEGModel::loop_off + loopMode.getCellIndex(); });
    letChange(timeSnap, [this](MSEGStorage& ms) { set_snap(ms.hSnap, timeSnap, ms.hSnapDefault); });
    letChange(valueSnap, [this](MSEGStorage& ms) { set_snap(ms.vSnap, valueSnap, ms.vSnapDefault); });
    letChange(timeDivisions,
              [this](MSEGStorage& ms) { set_divisions(ms.hSnapDefault, ms.hSnap, timeDivisions); });
    letChange(valueDivisions,
              [this](MSEGStorage& ms) { set_divisions(ms.vSnapDefault, ms.vSnap, valueDivisions); });
    envelopeChanged();
}

void MSEGControlRegion::add(ValueControl& control, juce::Rectangle<int> place, const std::string& title,
                            const Options& options)
{
    control.setBounds(place);
    addAndMakeVisible(control);
    // Title and options are copied, as the constructor's arguments are gone by the time of a
    // click. The control is a member and can be referred to.
    control.onModifierClick = [this, &control, title, options](const juce::MouseEvent&) {
        openMenu(control, title, options);
        return true;
    };
}

template <class Edit> void MSEGControlRegion::letChange(ValueControl& control, Edit edit)
{
    // projectChanges follows each new value, projectChanged only the end of the edit.
    control.onChange = [this, edit] {
        envelope.change(edit);
        editor.projectChanges();
    };
    control.onEndEdit = [this] { editor.projectChanged(); };
}

void MSEGControlRegion::envelopeChanged()
{
    const MSEGStorage& ms = envelope.shown();
    editMode.setValue(ms.editMode == MSEGModel::edit_lfo);
    loopMode.setValue(value_of_cell(std::clamp(ms.loopMode - MSEGModel::loop_off, 0, 2), 3));
    timeSnap.setValue(ms.hSnap >= 0.001f);
    valueSnap.setValue(ms.vSnap >= 0.001f);
    // The fields show the default steps, so they keep their numbers while snapping is off.
    timeDivisions.setIntValue(divisions_of(ms.hSnapDefault));
    valueDivisions.setIntValue(divisions_of(ms.vSnapDefault));
}

void MSEGControlRegion::openMenu(ValueControl& control, const std::string& title, const Options& options)
{
    const SafePointer<MSEGControlRegion> here(this);
    const auto choose = [&](float value) {
        // The menu may outlast this strip and its controls, so here is checked before control is
        // touched. The value is set first because the onChange handlers read it from the control.
        // movementMode has no onEndEdit, hence the test.
        return [here, &control, value] {
            if (!here) return;
            control.setValue(value);
            control.onChange();
            if (control.onEndEdit) control.onEndEdit();
        };
    };
    Menu menu;
    menu.add_title(title, editor.helpUrl("mseg-editor"));
    menu.add_separator();
    if (options.empty()) {
        // The entry names the state it leads to: a switch that is on offers Off and gets 0.
        const bool is_on = control.getValue() > 0.5f;
        menu.add(toSentenceCaseForMenu("Edit Value") + (is_on ? ": Off" : ": On"), choose(is_on ? 0.f : 1.f));
    }
    for (const auto& [name, value] : options)
        menu.add(name, choose(value)).ticked = value == control.getValue();
    show_menu_at_mouse(std::move(menu), *this);
}

// ---- Look

void MSEGControlRegion::onSkinChanged()
{
    using Ovrin::Skin::Component;
    const auto dress = [&](ValueControl& control, Component::Id component, int image) {
        auto look = std::make_shared<Ovrin::UI::Skin::Control>();
        look->defaultComponent = Component::componentById(component);
        look->allprops = {{"bg_id", std::to_string(image)},
                          {"text_color", "msegeditor.numberfield.text"},
                          {"text_color.hover", "msegeditor.numberfield.text.hover"}};
        control.setSkin(skin, bitmaps, look);
    };
    dress(movementMode, Component::CHSwitch2, Ovrin::Skin::MSEG_MOVEMENT_MODE);
    dress(editMode, Component::CHSwitch2, Ovrin::Skin::MSEG_EDIT_MODE);
    dress(loopMode, Component::CHSwitch2, Ovrin::Skin::MSEG_LOOP_MODE);
    dress(timeSnap, Component::CSwitchControl, Ovrin::Skin::MSEG_HORIZONTAL_SNAP);
    dress(valueSnap, Component::CSwitchControl, Ovrin::Skin::MSEG_VERTICAL_SNAP);
    for (CNumberField* field : {&timeDivisions, &valueDivisions})
        dress(*field, Component::CNumberField, Ovrin::Skin::MSEG_SNAPVALUE_NUMFIELD);
    repaint();
}

void MSEGControlRegion::paint(juce::Graphics& g)
{
    if (!skin) return;
    g.fillAll(skin->getColor("msegeditor.panel"));
    g.setColour(skin->getColor("msegeditor.panel.text"));
    g.setFont(getLatoAtSize(9, juce::Font::bold));
    // The x positions repeat left edges set in the constructor, so both have to move together. The
    // last label heads all four controls of the grid, from 400 on.
    for (const auto& [name, x] :
         {std::pair{"Movement Mode", 12}, {"Edit Mode", 183}, {"Loop Mode", 290}, {"Snap To Grid", 400}})
        g.drawText(name, x, 1, 107, 12, juce::Justification::centredLeft, false);
}
