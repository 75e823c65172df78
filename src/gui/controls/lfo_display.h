#pragma once

#include "gui/controls/lfo_display_curve.h"
#include "gui/controls/step_editor.h"
#include "gui/controls/value_control.h"

class EditorServices;
class OvrinStorage;

// Shows one LFO of a scene: on the left its shapes, to choose one, beside them what it will do after a note
// starts. Step sequences are edited in that place, and a click there opens the editor of envelopes. Its value
// is that of the shape's parameter.
class CLFOGui final : public ValueControl
{
public:
    CLFOGui(EditorServices&, OvrinStorage&, int scene, int lfo);

    // ---- From the editor's idle cycle
    void setTimeSignature(int numerator, int denominator); // the host's
    void refreshIfTempoSynced();                           // does nothing while the tempo stays
    void refreshIfShowsParameter(int parameter);

    void setValue(float) override;
    void resized() override;
    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseMove(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    int shape() const { return lfo.shape.value.i; }
    void followShape();
    void onSkinChanged() override;

    juce::Rectangle<float> shape_place(int shape) const;
    int shape_at(juce::Point<float>) const; // -1: none
    void hover(int shape);
    void choose(int shape); // while the mouse is held
    void draw_shapes(juce::Graphics&) const;

    bool is_over_envelope(juce::Point<float>) const;
    void toggle_envelope_editor();
    void open_envelope_menu(juce::Point<int>);
    void set_loop_mode(int);

    const LfoCurve& current_curve();

    EditorServices& editor;
    OvrinStorage& storage;
    const int scene, index;
    LFOStorage& lfo;

    StepEditor steps;
    int hovered_shape = -1;
    WheelNotches notches;
    CScalableBitmap *shapes = nullptr, *hover_shapes = nullptr, *hover_chosen = nullptr;
    struct Bar
    {
        int beats = 4, beat_unit = 4;
        bool operator==(const Bar&) const = default;
    } bar;
    float tempo = 0.f; // 1 is 120 beats per minute

    // What was drawn last, for as long as it holds.
    struct Drawn
    {
        LfoSettings settings;
        LfoReference reference;
        int width;
        LfoCurve curve;
    };
    std::unique_ptr<Drawn> drawn;
};
