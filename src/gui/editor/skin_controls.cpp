// Makes the controls that a skin places, by the built-in class that each of its own classes ends in.
#include "common/parameters/filter_types.h"
#include "engine/synthesizer.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/number_field.h"
#include "gui/controls/switch_control.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/editor.h"

#include <algorithm>
#include <iostream>
#include <string_view>

using Property = Ovrin::Skin::Component;

struct ControlPanel::Maker
{
    std::string_view class_name;
    std::unique_ptr<ValueControl> (ControlPanel::*make)(const Wanted&) const;
};

const ControlPanel::Maker ControlPanel::makers[] = {
    {"CHSwitch2", &ControlPanel::makeChoice},
    {"CSwitchControl", &ControlPanel::makeSwitch},
    {"CNumberField", &ControlPanel::makeNumberField},
    {"COvrinSlider", nullptr}, // not yet
    {"FilterSelector", nullptr},
    {"CLFOGui", nullptr},
    {"COSCMenu", nullptr},
    {"CFXMenu", nullptr},
};

ValueControl* ControlPanel::createSkinControl(const Wanted& wanted)
{
    const auto& place = *wanted.place;
    const auto maker = std::ranges::find(makers, place.ultimateparentclassname, &Maker::class_name);
    if (maker == std::end(makers)) {
        std::cout << "Unable to make control with upc " << place.ultimateparentclassname << std::endl;
        return nullptr;
    }
    auto control = maker->make ? (this->*maker->make)(wanted) : nullptr;
    if (!control) return nullptr;
    control->setSkin(editor.skin(), editor.bitmaps(), wanted.place);
    auto* added = add(std::move(control), {place.x, place.y, place.w, place.h});
    if (wanted.parameter) followParameter(*added, *wanted.parameter);
    return added;
}

std::unique_ptr<ValueControl> ControlPanel::makeChoice(const Wanted& wanted) const
{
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
