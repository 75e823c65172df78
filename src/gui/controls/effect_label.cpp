/*
 * Draws a group's name with a line two pixels high along the bottom edge, and lets mouse clicks
 * through to what lies beneath.
 */
#include "gui/controls/effect_label.h"

#include "gui/window/device_pixels.h"
#include "gui/window/fonts.h"

CEffectLabel::CEffectLabel(const std::string& text) : text(drawable_text(text))
{
    setInterceptsMouseClicks(false, false);
}

void CEffectLabel::paint(juce::Graphics& g)
{
    // Both colours come from the skin, so nothing is drawn before there is one.
    if (!skin) return;
    g.setColour(skin->getColor("effect.label.separator"));
    g.fillRect(on_whole_pixels(g, getLocalBounds().removeFromBottom(2).toFloat()));
    g.setColour(skin->getColor("effect.label.text"));
    g.setFont(mainLabelFont());
    g.drawText(text, getLocalBounds().withTrimmedBottom(1), juce::Justification::centredLeft, false);
}
