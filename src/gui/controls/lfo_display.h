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

    juce::Rectangle<float> shapePlace(int shape) const;
    int shapeAt(juce::Point<float>) const; // -1: none
    void hover(int shape);
    void choose(int shape); // while the mouse is held
    void drawShapes(juce::Graphics&) const;

    bool isOverEnvelope(juce::Point<float>) const;
    void toggleEnvelopeEditor();
    void openEnvelopeMenu(juce::Point<int>);
    void setLoopMode(int);

    const LfoCurve& currentCurve();

    EditorServices& editor;
    OvrinStorage& storage;
    const int scene, index;
    LFOStorage& lfo;

    StepEditor steps;
    int hoveredShape = -1;
    WheelNotches notches;
    CScalableBitmap *shapes = nullptr, *hoverShapes = nullptr, *hoverChosen = nullptr;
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
