#pragma once

#include "gui/mseg/edited_envelope.h"
#include "gui/mseg/envelope_curve.h"
#include "gui/mseg/envelope_gestures.h"
#include "gui/skin/skin_consuming_component.h"
#include "gui/window/cursor_control.h"
#include "gui/window/menu.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <optional>

class EditorServices;

// The curve of an envelope over its axes, with nodes and control points to drag. Empty places are dragged to
// scroll and zoom, and the right button opens the menu of a segment.
class MSEGCanvas final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    MSEGCanvas(EditorServices&, const OvrinStorage&, EditedEnvelope&);

    MovementMode movementMode = move_single;

    void envelopeChanged();

    void paint(juce::Graphics&) override;
    void resized() override { envelopeChanged(); }
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseMove(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void mouseMagnify(const juce::MouseEvent&, float scale) override;

private:
    void onSkinChanged() override { setOpaque(skin && colour("background").isOpaque()); }

    enum class Drag
    {
        none,
        handle,
        values, // draws them
        view
    };

    // ---- Places
    EnvelopePlot plot() const { return {getLocalBounds().toFloat(), envelope.shown()}; }
    std::optional<EnvelopeHandle> handleAt(juce::Point<float>) const;
    int segmentAt(juce::Point<float>) const; // -1: outside the curve's area
    void pointAt(juce::Point<float>);

    // ---- Gestures
    void dragHandleBy(juce::Point<float> movement, const juce::MouseEvent&);
    void drawValues(const juce::MouseEvent&);
    void dragViewBy(juce::Point<float> movement, const juce::MouseEvent&);
    void zoom(float x, float amount);
    void scroll(float amount);
    SnapSteps snap(const juce::ModifierKeys&) const;

    // ---- The menu of a segment (segment_menu.cpp)
    void openSegmentMenu(juce::Point<float>);
    template <class Edit> std::function<void()> later(Edit); // as the action of a menu's entry
    void addLoopEntries(Menu&, int segment, float time);
    void addActions(Menu&, int segment, float time, float value);
    void addShapes(Menu&);
    void addSettings(Menu&, int segment);
    void addTypes(Menu&, int segment);

    // ---- Drawing (mseg_canvas_drawing.cpp)
    juce::Colour colour(const char* name) const { return skin->getColor(std::string("msegeditor.") + name); }
    void drawLoopRegion(juce::Graphics&, const EnvelopePlot&) const;
    void drawFill(juce::Graphics&, const EnvelopePlot&) const;
    void drawGrids(juce::Graphics&, const EnvelopePlot&) const;
    void drawLoopOnAxis(juce::Graphics&, const EnvelopePlot&) const;
    void drawLoopMarker(juce::Graphics&, const EnvelopePlot&, EnvelopeHandle::Kind, float x, float y) const;
    void drawAxes(juce::Graphics&, const EnvelopePlot&) const;
    void drawHandles(juce::Graphics&, const EnvelopePlot&) const;

    EditorServices& editor;
    const OvrinStorage& storage;
    EditedEnvelope& envelope;
    EnvelopeCurve curve;
    std::vector<PlacedHandle> handles;

    static constexpr juce::Point<float> nowhere{-1000.f, -1000.f};
    juce::Point<float> mouse = nowhere;
    std::optional<EnvelopeHandle> pointed;
    int hoveredSegment = -1;

    Drag drag = Drag::none;
    EnvelopeHandle dragged{};
    juce::Point<float> viewMovement; // not yet followed
    juce::Point<float> drawnTo;      // where values are drawn
    float loopMarkerTime = 0.f;      // of the dragged one: between the nodes
    bool hasEdited = false;
    Ovrin::UI::CursorControlAdapter cursor;
    int wheelDirection = 0; // of the last few turns: below -1 sideways
};
