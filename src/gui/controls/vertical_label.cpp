/*
 * Stacks the letters of a text from top to bottom, centred as one block.
 */
#include "gui/controls/vertical_label.h"

#include "gui/window/fonts.h"

void CVerticalLabel::setText(const std::string& new_text)
{
    text = drawable_text(new_text).removeCharacters("-"); // "S-LFO" has no room for it
    repaint();
}

void CVerticalLabel::paint(juce::Graphics& g)
{
    const float size = font.getHeightInPoints();
    // A space takes half a letter's height. The sum and the drawing must both use this, or the
    // block would be off centre.
    const auto height = [=](juce::juce_wchar letter) { return letter == ' ' ? size / 2 : size; };
    float total = 0.f;
    for (const auto letter : text) total += height(letter);

    g.setFont(font);
    g.setColour(colour);
    // Each letter cuts its own strip off the top of this block. A text that is too long sticks out
    // equally at both ends.
    auto place = getLocalBounds().toFloat().withSizeKeepingCentre(float(getWidth()), total);
    for (const auto letter : text)
        g.drawText(juce::String::charToString(letter), place.removeFromTop(height(letter)),
                   juce::Justification::centred, false);
}
