/*
 * Draws either a picture or a framed text across its whole area, and lets mouse clicks pass to
 * what lies beneath.
 */
#include "gui/editor/text_label.h"

#include "gui/skin/scalable_bitmap.h"
#include "gui/window/fonts.h"

TextLabel::TextLabel(const Look& look, const std::string& text) : look(look), text(drawable_text(text))
{
    setInterceptsMouseClicks(false, false);
}

TextLabel::TextLabel(CScalableBitmap& picture) : look{mainLabelFont(), {}}, picture(&picture)
{
    setInterceptsMouseClicks(false, false);
}

void TextLabel::setText(const std::string& new_text)
{
    const auto next = drawable_text(new_text);
    // Compares the drawable form, so repeated updates with the same text cost no repaint.
    if (next == text) return;
    text = next;
    repaint();
}

void TextLabel::paint(juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    // A picture replaces ground, frame and text alike.
    if (picture) return picture->draw(g, area);
    g.setColour(look.ground);
    g.fillRect(area);
    g.setColour(look.frame);
    g.drawRect(area);
    g.setColour(look.text);
    g.setFont(look.font);
    g.drawText(text, area, look.where, true);
}
