/*
 * Draws a text or an icon, with another look under the mouse, and runs its action when the button
 * is released.
 */
#include "gui/controls/hyperlink.h"

#include "gui/window/fonts.h"

COvrinHyperlink::COvrinHyperlink(Text text, std::function<void()> on_click)
    : text(std::move(text)), icon{}, onClick(std::move(on_click))
{
}

COvrinHyperlink::COvrinHyperlink(Icon icon, std::function<void()> on_click)
    : text{}, icon(icon), onClick(std::move(on_click))
{
}

void COvrinHyperlink::paint(juce::Graphics& g)
{
    const bool is_hovered = isMouseOver(true);
    // Each constructor leaves the other look empty, so the sheet's pointer tells which one this
    // is.
    if (icon.sheet) {
        // The hover look lies one control height further down.
        const juce::Point offset(icon.left, is_hovered ? getHeight() : 0);
        return icon.sheet->draw(g, getLocalBounds().toFloat(), offset.toFloat());
    }
    g.setColour(is_hovered ? text.hover_colour : text.colour);
    g.setFont(text.font);
    g.drawText(drawable_text(text.text), getLocalBounds(), juce::Justification::centredLeft, true);
}

void COvrinHyperlink::mouseUp(const juce::MouseEvent&)
{
    const auto call = onClick; // this may go
    call();
}
