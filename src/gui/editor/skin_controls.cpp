// Makes the controls that a skin places, by the built-in class that each of its own classes ends in.
#include "engine/synthesizer.h"
#include "gui/controls/fx_menu.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/lfo_display.h"
#include "gui/controls/menu_as_slider.h"
#include "gui/controls/number_field.h"
#include "gui/controls/osc_menu.h"
#include "gui/controls/ovrin_slider.h"
#include "gui/controls/switch_control.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/editor.h"

#include <algorithm>
#include <iostream>
#include <string_view>

using Property = Ovrin::Skin::Component;

// One row of the table: a class name as skins end in it, and the method that builds the control. A
// maker returns null if it can't build one, and leaves adding the control to createSkinControl().
struct ControlPanel::Maker
{
    std::string_view class_name;
    std::unique_ptr<ValueControl> (ControlPanel::*make)(const Wanted&) const;
};

const ControlPanel::Maker ControlPanel::makers[] = {
    {"CHSwitch2", &ControlPanel::makeChoice},          {"CSwitchControl", &ControlPanel::makeSwitch},
    {"CNumberField", &ControlPanel::makeNumberField},  {"COvrinSlider", &ControlPanel::makeSlider},
    {"FilterSelector", &ControlPanel::makeFilterMenu}, {"CLFOGui", &ControlPanel::makeLfoDisplay},
    {"COSCMenu", &ControlPanel::makeOscillatorMenu},   {"CFXMenu", &ControlPanel::makeEffectMenu},
};

// Looks up the maker for the built-in class, then gives the new control its skin, its bounds and
// its parameter, in this order. Returns null if the class is unknown or the maker declines, so
// callers must expect that.
ValueControl* ControlPanel::createSkinControl(const Wanted& wanted)
{
    const auto& place = *wanted.place;
    const auto maker = std::ranges::find(makers, place.ultimateparentclassname, &Maker::class_name);
    if (maker == std::end(makers)) {
        std::cout << "Unable to make control with upc " << place.ultimateparentclassname << std::endl;
        return nullptr;
    }
    auto control = (this->*maker->make)(wanted);
    if (!control) return nullptr;
    control->setSkin(editor.skin(), editor.bitmaps(), wanted.place);
    // Bounds that are not empty win over the skin's rectangle, which lets a maker such as
    // makeSlider() shift its control. They must be read here, before the control is moved into
    // add().
    const auto own = control->getBounds();
    auto* added =
        add(std::move(control), own.isEmpty() ? juce::Rectangle(place.x, place.y, place.w, place.h) : own);
    // Some makers, such as makeChoice(), accept a place without a parameter, and then there is
    // nothing to follow.
    if (wanted.parameter) followParameter(*added, *wanted.parameter);
    return added;
}

std::unique_ptr<ValueControl> ControlPanel::makeChoice(const Wanted& wanted) const
{
    // The switch depends on a background from the skin; without one no control is made.
    if (!editor.skin()->backgroundBitmapForControl(wanted.place, editor.bitmaps())) {
        std::cout << "Can't get a CHSwitch2 BG" << std::endl;
        return nullptr;
    }
    return std::make_unique<CHSwitch2>();
}

std::unique_ptr<ValueControl> ControlPanel::makeSwitch(const Wanted& wanted) const
{
    if (!editor.skin()->backgroundBitmapForControl(wanted.place, editor.bitmaps())) return nullptr;
    return std::make_unique<CSwitchControl>();
}

std::unique_ptr<ValueControl> ControlPanel::makeNumberField(const Wanted& wanted) const
{
    if (!wanted.parameter) return nullptr;
    return std::make_unique<CNumberField>(&editor.synth.storage);
}

std::unique_ptr<ValueControl> ControlPanel::makeLfoDisplay(const Wanted& wanted) const
{
    const Parameter* parameter = wanted.parameter;
    // The display belongs to one LFO, and only an LFO's parameter tells which. Its entry is a
    // modulation source, so subtracting ms_lfo1 gives the index from 0.
    if (!parameter || parameter->control_group != ControlGroup::lfo) return nullptr;
    return std::make_unique<CLFOGui>(editor, editor.synth.storage, editor.view.scene(),
                                     parameter->control_group_entry - ms_lfo1);
}

std::unique_ptr<ValueControl> ControlPanel::makeOscillatorMenu(const Wanted&) const
{
    // No parameter is needed: the menu is bound to the oscillator that is on show while it is
    // made.
    return std::make_unique<COscMenu>(editor, editor.synth.storage, editor.view.oscillator_storage(),
                                      editor.chosenOscillator());
}

std::unique_ptr<ValueControl> ControlPanel::makeEffectMenu(const Wanted&) const
{
    return std::make_unique<CFxMenu>(editor, editor.synth.storage, editor.view.effect(),
                                     editor.chosenEffect());
}

// ---- Sliders, and menus for what has names

static std::unique_ptr<CMenuAsSlider> make_menu(CMenuAsSlider::Look look, OvrinGUIEditor& editor,
                                                const Parameter& parameter)
{
    auto menu = std::make_unique<CMenuAsSlider>(look, editor, &editor.synth.storage);
    // The integer side of the limits is read, so the parameter must hold whole numbers.
    menu->range = {parameter.min_value.i, parameter.max_value.i};
    menu->label = parameter.get_label();
    // The user data may be absent or of another kind. The cast then gives null, and the menu's
    // order stays empty.
    const auto* names = dynamic_cast<const ParameterDiscreteIndexRemapper*>(parameter.user_data);
    if (names && names->has_total_order())
        for (const auto& [value, name] : names->total_order()) menu->order.push_back(value);
    return menu;
}

std::unique_ptr<ValueControl> ControlPanel::makeFilterMenu(const Wanted& wanted) const
{
    if (!wanted.parameter) return nullptr;
    auto menu = make_menu(CMenuAsSlider::filter, editor, *wanted.parameter);
    const auto& place = *wanted.place;
    menu->setBounds(place.x, place.y, place.w, place.h);
    return menu;
}

std::unique_ptr<ValueControl> ControlPanel::makeSlider(const Wanted& wanted) const
{
    if (!wanted.parameter) return nullptr;
    const Parameter& parameter = *wanted.parameter;
    // The offset moves the control down in steps of 10: an offset of 3 at y 100 gives 130.
    const juce::Point place(wanted.place->x, wanted.place->y + 10 * parameter.pos_y_offset);
    if (parameter.is_discrete_menu()) {
        auto menu = make_menu(CMenuAsSlider::plate, editor, parameter);
        // The plate sits a little inside the slider's place: from (50, 130) it goes to (52, 134).
        menu->setTopLeftPosition(place.translated(2, 4));
        menu->setDeactivated(parameter.is_deactivated());
        return menu;
    }
    auto slider = std::make_unique<COvrinSlider>(wanted.style, editor, &editor.synth.storage);
    slider->placeAt(place);
    // Turns a question to the parameter into a callback without arguments, so the slider gets the
    // present answer at each call. Storage and parameter are captured by reference and must
    // outlive the slider.
    const auto ask = [&storage = editor.synth.storage, &parameter](auto question) {
        return [&storage, &parameter, question] { // while it is drawn, when another patch may be on its way
            const std::lock_guard looking(storage.patch_mutex);
            return (parameter.*question)();
        };
    };
    slider->label = ask(&Parameter::get_label);
    slider->isBipolar = ask(&Parameter::is_bipolar);
    slider->isDeactivated = ask(&Parameter::is_deactivated);
    slider->moveRate = parameter.move_rate;
    // Steps count the gaps between values, not the values: a range from 0 to 4 has 4 steps.
    if (parameter.value_kind != ValueKind::floating)
        slider->steps = parameter.max_value.i - parameter.min_value.i;
    return slider;
}
