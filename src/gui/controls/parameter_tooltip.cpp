/*
 * Draws a small framed box with a label and below it either one or two plain values or the depths
 * of a modulation. show() stores the texts and asks for a repaint; paint() lays them out anew from
 * the component's present size. Nothing here hides the box again.
 */
#include "gui/controls/parameter_tooltip.h"

#include "gui/window/fonts.h"

CParameterTooltip::CParameterTooltip()
{
    // Neither the box nor a child of it takes clicks, so they reach what lies beneath.
    setInterceptsMouseClicks(false, false);
    setVisible(false);
}

void CParameterTooltip::show(Texts now)
{
    texts = std::move(now);
    setVisible(true);
    repaint();
}

void CParameterTooltip::paint(juce::Graphics& g)
{
    if (!skin) return;
    const auto area = getLocalBounds().toFloat();
    g.fillAll(skin->getColor("infowindow.background"));
    g.setColour(skin->getColor("infowindow.border"));
    g.drawRect(getLocalBounds());

    g.setFont(infoTextFont());
    // A strip over the full width, inset by 4.75 at both sides. With a height of 48, the bottom
    // strip runs from 31.25 to 46.25 and the middle one from 16.75 to 28.25.
    const auto line = [&](float top, float bottom) {
        return area.withTop(top).withBottom(bottom).reduced(4.75f, 0.f);
    };
    using Side = juce::Justification;
    const auto write = [&](const std::string& text, juce::Rectangle<float> place, Side side,
                           const std::string& color = "") {
        g.setColour(skin->getColor("infowindow.text" + color));
        g.drawText(drawable_text(text), place, side, false);
    };
    const float height = area.getHeight();
    const auto top = line(1.75f, 14.75f), bottom = line(height - 16.75f, height - 1.75f);
    write(texts.label, top, Side::centredLeft);
    if (!texts.modulation) {
        write(texts.value, bottom, Side::centredRight);
        write(texts.second, bottom, Side::centredLeft);
        return;
    }
    // The names bind by the order of the members in ModulationDisplayInfo, so reordering those
    // would swap texts without an error.
    const auto& [value, value_plus, value_minus, delta_plus, delta_minus] = *texts.modulation;
    if (!texts.shows_modulated_values) {
        write(value, bottom, Side::centredLeft);
        write(delta_plus, bottom, Side::centredRight, ".modulation.positive");
        return;
    }
    const auto middle = line(16.75f, height - 19.75f);
    // A negative side takes the left end of the middle strip, so the value moves to the centre;
    // otherwise it stands at the left itself.
    const bool goes_both_ways = !value_minus.empty() || !delta_minus.empty();
    write(value, middle, goes_both_ways ? Side::centred : Side::centredLeft);
    write(delta_plus, middle, Side::centredRight, ".modulation.positive");
    write(delta_minus, middle, Side::centredLeft, ".modulation.negative");
    write(value_plus, bottom, Side::centredRight, ".modulation.value.positive");
    write(value_minus, bottom, Side::centredLeft, ".modulation.value.negative");
}
