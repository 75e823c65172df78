#pragma once

#include "common/parameters/integer_range.h"
#include "gui/controls/value_control.h"

#include <vector>

class EditorServices;
class OvrinStorage;

// A parameter that is one of several names. It opens the parameter's menu, and the wheel goes through it.
class CMenuAsSlider final : public ValueControl
{
public:
    enum Look
    {
        plate,  // in a slider's place, with the parameter's name
        filter, // with an icon of the filter type, which can be dragged from one to the next
    };
    CMenuAsSlider(Look, EditorServices&, const OvrinStorage* = nullptr);

    IntegerRange range;
    std::vector<int> order; // of the values in the menu, with negative ones between them. Empty: their own
    std::string label;
    void setDeactivated(bool);
    bool isDeactivated() const { return deactivated; }

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void onSkinChanged() override;
    void readGlyph();
    void resized() override { layOut(); }
    void layOut();
    void drawTexts(juce::Graphics&) const;
    void drawGlyph(juce::Graphics&) const;
    float valueAfter(int step) const;

    const Look look;
    EditorServices& editor;
    const OvrinStorage* const storage;
    bool deactivated = false;

    CScalableBitmap *background = nullptr, *backgroundHover = nullptr;
    CScalableBitmap *glyphs = nullptr, *glyphsHover = nullptr;
    juce::Point<float> glyphSize;
    std::string glyphSide;
    juce::Rectangle<float> bar, glyph; // where they are

    enum
    {
        undecided,
        sideways,
        upright
    } direction = undecided; // of the present drag
    juce::Point<float> dragged;
    WheelNotches wheel;
};
