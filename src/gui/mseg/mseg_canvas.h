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
    std::optional<EnvelopeHandle> handle_at(juce::Point<float>) const;
    int segment_at(juce::Point<float>) const; // -1: outside the curve's area
    void point_at(juce::Point<float>);

    // ---- Gestures
    void drag_handle_by(juce::Point<float> movement, const juce::MouseEvent&);
    void draw_values(const juce::MouseEvent&);
    void drag_view_by(juce::Point<float> movement, const juce::MouseEvent&);
    void zoom(float x, float amount);
    void scroll(float amount);
    SnapSteps snap(const juce::ModifierKeys&) const;

    // ---- The menu of a segment (segment_menu.cpp)
    void open_segment_menu(juce::Point<float>);
    template <class Edit> std::function<void()> later(Edit); // as the action of a menu's entry
    void add_loop_entries(Menu&, int segment, float time);
    void add_actions(Menu&, int segment, float time, float value);
    void add_shapes(Menu&);
    void add_settings(Menu&, int segment);
    void add_types(Menu&, int segment);

    // ---- Drawing (mseg_canvas_drawing.cpp)
    juce::Colour colour(const char* name) const { return skin->getColor(std::string("msegeditor.") + name); }
    void draw_loop_region(juce::Graphics&, const EnvelopePlot&) const;
    void draw_fill(juce::Graphics&, const EnvelopePlot&) const;
    void draw_grids(juce::Graphics&, const EnvelopePlot&) const;
    void draw_loop_on_axis(juce::Graphics&, const EnvelopePlot&) const;
    void draw_loop_marker(juce::Graphics&, const EnvelopePlot&, EnvelopeHandle::Kind, float x, float y) const;
    void draw_axes(juce::Graphics&, const EnvelopePlot&) const;
    void draw_handles(juce::Graphics&, const EnvelopePlot&) const;

    EditorServices& editor;
    const OvrinStorage& storage;
    EditedEnvelope& envelope;
    EnvelopeCurve curve;
    std::vector<PlacedHandle> handles;

    static constexpr juce::Point<float> nowhere{-1000.f, -1000.f};
    juce::Point<float> mouse = nowhere;
    std::optional<EnvelopeHandle> pointed;
    int hovered_segment = -1;

    Drag drag = Drag::none;
    EnvelopeHandle dragged{};
    juce::Point<float> view_movement; // not yet followed
    juce::Point<float> drawn_to;      // where values are drawn
    float loop_marker_time = 0.f;     // of the dragged one: between the nodes
    bool has_edited = false;
    Ovrin::UI::CursorControlAdapter cursor;
    int wheel_direction = 0; // of the last few turns: below -1 sideways
};
