#pragma once

#include "gui/skin/skin_consuming_component.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

class EditorServices;
class OvrinPatch;

// The map of the eight effect slots. A click chooses the one whose controls are on show, the right button
// switches one off or on, and dragging swaps, copies or moves effects.
class CEffectSettings final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    CEffectSettings(EditorServices&, const OvrinPatch&, int slot_on_show);

    std::function<bool(const juce::MouseEvent&)> onModifierClick; // the middle button's

    // It shows the patch as it is now: whoever changes that asks for a repaint.
    void paint(juce::Graphics&) override;

    void mouseMove(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    bool has_pictures() const;
    void draw_slot(juce::Graphics&, juce::Rectangle<int> cell, int slot, bool is_dragged = false) const;
    void draw_picture(juce::Graphics&, juce::Rectangle<int> cell, int slot, bool is_dragged) const;
    bool is_off(int slot) const;
    bool is_bypassed(int slot) const;
    void point_at(int slot);
    void toggle(int slot);

    EditorServices& editor;
    const OvrinPatch& patch;
    int current;
    int pointed = -1, grabbed = -1;
    bool is_dragging = false;
    juce::Point<int> dragged_to; // the cell's corner
};
