#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <optional>

class OvrinStorage;

namespace Ovrin::UI
{
// Whether the user wants to see the mouse while dragging: so set, or because the screen is touched.
bool cursorKeptVisible(const OvrinStorage&);

// Held by controls that are dragged. Hides the mouse from its first movement on, so that it can go beyond the
// edges of the screen, and brings it back where the control wants it.
class CursorControlAdapter
{
public:
    // 2 for the second press of a double click, else 1: also for a drag that comes quickly after a double
    // click or before one.
    int clicks(const juce::MouseEvent&) const;

    void press(const juce::MouseEvent&, bool keep_visible);
    juce::Point<float> movement(const juce::MouseEvent&); // since the last one
    bool is_hidden() const { return hidden; }
    void release(const juce::MouseEvent&, std::optional<juce::Point<float>> show_at = {}); // in the control

private:
    juce::Point<float> last;
    bool hides = false, hidden = false;
    int pressed = 0, dragged = 0; // the last press and the last drag, as JUCE counts clicks in a row
};
}
