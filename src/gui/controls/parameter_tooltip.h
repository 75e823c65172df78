#pragma once

#include "common/parameters/parameter.h"
#include "gui/skin/skin_consuming_component.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <optional>

// Shows the value that is being changed, or the depth of a modulation and where it takes the value.
class CParameterTooltip final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    struct Texts
    {
        std::string label;                                    // above
        std::string value = {}, second = {};                  // to the right and to the left
        std::optional<ModulationDisplayInfo> modulation = {}; // in place of both
        bool shows_modulated_values = false;                  // of the modulation: what it makes of the value
    };

    CParameterTooltip();

    void show(Texts); // until it is hidden like any component

    void paint(juce::Graphics&) override;

private:
    Texts texts;
};
