/*
 * Draws evenly spaced lines across and down, with a number at each fourth, and asks the editor to
 * close the overlay on a click.
 */
#include "gui/controls/layout_grid.h"

#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"

#include <algorithm>

// A spacing of 0 would keep the loop in paint from ending, so it is at least 1.
CGridOverlay::CGridOverlay(EditorServices& editor, int spacing)
    : editor(editor), spacing(std::max(1, spacing))
{
}

void CGridOverlay::paint(juce::Graphics& g)
{
    g.setFont(getLatoAtSize(9));
    const auto draw_lines = [&](int length, auto draw_line, auto label_area) {
        // Starts at 1, as the edge itself needs no line. With a spacing of 20, lines come at 20,
        // 40, 60 and 80, and 80 gets the number.
        for (int i = 1; i * spacing < length; ++i) {
            const int at = i * spacing;
            const bool is_numbered = i % 4 == 0;
            g.setColour(juce::Colours::red);
            if (is_numbered) // wider than its place: it stays in the middle of it
                g.drawText(juce::String(at), label_area(at).expanded(10, 0), juce::Justification::centred,
                           false);
            g.setColour(is_numbered ? juce::Colour(250, 30, 30).withAlpha(juce::uint8(140))
                                    : juce::Colour(180, 100, 100).withAlpha(juce::uint8(100)));
            draw_line(at);
        }
    };
    draw_lines(
        getHeight(), [&](int y) { g.fillRect(0, y, getWidth(), 1); },
        [](int y) { return juce::Rectangle(3, y + 1, 10, 10); });
    draw_lines(
        getWidth(), [&](int x) { g.fillRect(x, 0, 1, getHeight()); },
        [](int x) { return juce::Rectangle(x + 1, 3, 10, 10); });
}

void CGridOverlay::mouseUp(const juce::MouseEvent&)
{
    editor.dismissAboutBox();
}
