/*
 * Draws the skin's MIDI-learn picture across the component's bounds, or nothing if none is found.
 */
#include "gui/controls/midi_learn_overlay.h"

#include "common/layout/image_ids.h"

void CMidiLearnOverlay::paint(juce::Graphics& g)
{
    if (auto* picture = bitmaps ? bitmaps->getBitmap(Ovrin::Skin::MIDI_LEARN) : nullptr)
        picture->draw(g, getLocalBounds().toFloat());
}
