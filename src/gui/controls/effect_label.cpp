#include "gui/controls/effect_label.h"

#include "common/layout/image_ids.h"
#include "gui/window/fonts.h"

CEffectLabel::CEffectLabel(const std::string& text) : text(drawable_text(text))
{
    setInterceptsMouseClicks(false, false);
}

void CEffectLabel::paint(juce::Graphics& g)
{
    if (!skin) return;
    g.setColour(skin->getColor("effect.label.separator"));
    g.fillRect(getLocalBounds().removeFromBottom(2));
    g.setColour(skin->getColor("effect.label.text"));
    g.setFont(mainLabelFont());
    g.drawText(text, getLocalBounds(), juce::Justification::centredLeft, false);
}

void CMidiLearnOverlay::paint(juce::Graphics& g)
{
    if (auto* picture = bitmaps ? bitmaps->getBitmap(Ovrin::Skin::MIDI_LEARN) : nullptr)
        picture->draw(g, getLocalBounds().toFloat());
}
