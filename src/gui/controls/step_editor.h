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
    juce::Rectangle<float> trigger_cell(int step) const;
    juce::Rectangle<float> loop_handle(bool is_end) const;
    juce::Rectangle<float> rotation_button(int direction) const;
    int step_at(float x) const; // -1: none
    float y_of(juce::Rectangle<float> cell, float value) const;
    float value_at(juce::Rectangle<float> cell, float y) const;
    bool is_bipolar() const { return !lfo.unipolar.value.b; }

    // ---- Drawing
    juce::Colour colour(const char* name) const { return skin->getColor(name); }
    void draw_step(juce::Graphics&, int step) const;
    void draw_triggers(juce::Graphics&, int step, juce::Colour on, juce::Colour off) const;
    void draw_loop(juce::Graphics&) const;
    void draw_rotation_button(juce::Graphics&, int direction) const;
    void draw_curve(juce::Graphics&);
    void draw_line_drag(juce::Graphics&) const;
    void draw_value(juce::Graphics&) const;
    int frozen_step() const; // of a sequence that stands still, else -1

    // ---- Edits
    template <class Edit> void change(Edit); // of the sequence, which the voices play meanwhile
    void drag_step(const juce::MouseEvent&);
    void drag_line(juce::Point<float>);
    void drag_loop(float x);
    void finish_line(const juce::MouseEvent&);
    void finish_triggers();
    int grid(const juce::ModifierKeys&) const; // 0: none

    EditorServices& editor;
    OvrinStorage& storage;
    const int scene, index;
    const LFOStorage& lfo;
    StepSequencerStorage& sequence;
    const bool has_triggers; // the scene's LFOs start no envelopes

    Drag drag = Drag::none;
    Ovrin::UI::CursorControlAdapter cursor;
    juce::Point<float> drag_start, drag_end;
    int dragged_step = -1, dragged_grid = 0;
    bool resets = false;            // a double click
    unsigned dragged_triggers = 0;  // steps that the mouse has passed
    unsigned triggers_at_press = 0; // of the first one
    bool triggers_one_by_one = false;
    int hovered_button = 0;

    struct Drawn
    {
        LfoSettings settings;
        LfoCurve curve;
    };
    std::unique_ptr<Drawn> drawn;
};
