/*
 * Puts the value window beside a control and lets it go after a while. Showing a text restarts the
 * countdown, holding makes it pause, and the regular ticks hide the window at zero.
 */
#include "gui/editor/info_window.h"

#include <algorithm>

void InfoWindow::show(CParameterTooltip::Texts texts, const juce::Component& control)
{
    const auto letters = std::max(texts.label.size(), texts.value.size() + texts.second.size());
    const bool has_two_lines = !texts.label.empty() || texts.modulation;
    // Up to 24 letters fit into 148; 30 letters need 5 * 30 + 28 = 178.
    int width = letters <= 24 ? 148 : int(5 * letters) + 28, height = 18;
    if (has_two_lines) height += texts.shows_modulated_values && texts.modulation ? 36 : 18;
    if (has_two_lines && texts.shows_modulated_values) width += 20;

    const auto beside = editor.getLocalArea(&control, control.getLocalBounds());
    const bool fits_below = beside.getBottom() + height + 2 <= editor.getHeight();
    const auto place = juce::Rectangle(
        beside.getX(), fits_below ? beside.getBottom() : beside.getY() - height - 2, width, height);
    window.setBounds(place.constrainedWithin(editor.getLocalBounds().reduced(2)));
    window.show(std::move(texts));
    ticks_left = 40;
}

void InfoWindow::hold(bool held)
{
    is_held = held;
    // Shortens what is left, but never prolongs it.
    if (!held) ticks_left = std::min(ticks_left, 15);
}

void InfoWindow::tick()
{
    if (!is_held && ticks_left > 0 && --ticks_left == 0) hide();
}
