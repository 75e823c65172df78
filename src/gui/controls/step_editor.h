#pragma once

#include "gui/controls/lfo_display_curve.h"
#include "gui/controls/step_edits.h"
#include "gui/skin/skin_consuming_component.h"
#include "gui/window/cursor_control.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>

class EditorServices;
class OvrinStorage;

// The steps of an LFO: bars to drag, their loop below them, and above them which envelopes a step starts. The
// right button draws a line through several steps; two buttons on the left rotate the sequence.
class StepEditor final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    StepEditor(EditorServices&, OvrinStorage&, int scene, int lfo);

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseMove(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

    static constexpr int left_of_steps = 15; // the buttons lie there

private:
    enum class Drag
    {
        none,
        steps,
        line,
        triggers,
        loop_start,
        loop_end
    };

    // ---- Places
    juce::Rectangle<float> area() const; // of all steps, with what lies above and below them
    juce::Rectangle<float> cell(int step) const;
    juce::Rectangle<float> cells() const;
    juce::Rectangle<float> triggerCell(int step) const;
    juce::Rectangle<float> loopHandle(bool is_end) const;
    juce::Rectangle<float> rotationButton(int direction) const;
    int stepAt(float x) const; // -1: none
    float yOf(juce::Rectangle<float> cell, float value) const;
    float valueAt(juce::Rectangle<float> cell, float y) const;
    bool isBipolar() const { return !lfo.unipolar.value.b; }

    // ---- Drawing
    juce::Colour colour(const char* name) const { return skin->getColor(name); }
    void drawStep(juce::Graphics&, int step) const;
    void drawTriggers(juce::Graphics&, int step, juce::Colour on, juce::Colour off) const;
    void drawLoop(juce::Graphics&) const;
    void drawRotationButton(juce::Graphics&, int direction) const;
    void drawCurve(juce::Graphics&);
    void drawLineDrag(juce::Graphics&) const;
    void drawValue(juce::Graphics&) const;
    int frozenStep() const; // of a sequence that stands still, else -1

    // ---- Edits
    template <class Edit> void change(Edit); // of the sequence, which the voices play meanwhile
    void dragStep(const juce::MouseEvent&);
    void dragLine(juce::Point<float>);
    void dragLoop(float x);
    void finishLine(const juce::MouseEvent&);
    void finishTriggers();
    int grid(const juce::ModifierKeys&) const; // 0: none

    EditorServices& editor;
    OvrinStorage& storage;
    const int scene, index;
    const LFOStorage& lfo;
    StepSequencerStorage& sequence;
    const bool hasTriggers; // the scene's LFOs start no envelopes

    Drag drag = Drag::none;
    Ovrin::UI::CursorControlAdapter cursor;
    juce::Point<float> dragStart, dragEnd;
    int draggedStep = -1, draggedGrid = 0;
    bool resets = false;          // a double click
    unsigned draggedTriggers = 0; // steps that the mouse has passed
    unsigned triggersAtPress = 0; // of the first one
    bool triggersOneByOne = false;
    int hoveredButton = 0;

    struct Drawn
    {
        LfoSettings settings;
        LfoCurve curve;
    };
    std::unique_ptr<Drawn> drawn;
};
