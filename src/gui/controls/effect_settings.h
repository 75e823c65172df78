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
    bool hasPictures() const;
    void drawSlot(juce::Graphics&, juce::Rectangle<int> cell, int slot, bool is_dragged = false) const;
    void drawPicture(juce::Graphics&, juce::Rectangle<int> cell, int slot, bool is_dragged) const;
    bool isOff(int slot) const;
    bool isBypassed(int slot) const;
    void pointAt(int slot);
    void toggle(int slot);

    EditorServices& editor;
    const OvrinPatch& patch;
    int current;
    int pointed = -1, grabbed = -1;
    bool isDragging = false;
    juce::Point<int> draggedTo; // the cell's corner
};
