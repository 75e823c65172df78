#pragma once

#include "common/patch/records.h"

#include <juce_graphics/juce_graphics.h>

#include <algorithm>
#include <vector>

// Where an envelope lies in its canvas. It knows itself which time is on show.
class EnvelopePlot
{
public:
    EnvelopePlot(juce::Rectangle<float> canvas, const MSEGStorage&);

    const juce::Rectangle<float> canvas; // with the axes
    const juce::Rectangle<float> area;   // of the curve
    const float start, duration;         // on show

    float x_of(float time) const { return area.getX() + (time - start) * area.getWidth() / duration; }
    float y_of(float value) const // what lies beyond -1..1 shows at the edge
    {
        return area.getY() + (0.5f - 0.5f * std::clamp(value, -1.f, 1.f)) * area.getHeight();
    }
    float time_at(float x) const { return start + duration_of(x - area.getX()); }
    float value_at(float y) const { return 1.f - 2.f * (y - area.getY()) / area.getHeight(); }
    float duration_of(float pixels) const { return pixels * duration / area.getWidth(); }
    bool is_on_time_axis(juce::Point<float>) const;
};

// ---- Grids

struct TimeLine
{
    float time;
    bool is_whole_unit;
};
std::vector<TimeLine> time_grid(const MSEGStorage&);

struct ValueLine
{
    float label; // 0..1 where the LFO is unipolar
    float value;
    bool is_primary;
};
std::vector<ValueLine> value_grid(const MSEGStorage&, bool is_unipolar);

// ---- Segments

int segment_under(const MSEGStorage&, float time); // the last one behind the end; there is one at least

// ---- Handles

// What the mouse drags: the same one before and after the envelope has changed.
struct EnvelopeHandle
{
    enum Kind
    {
        node,
        control_point,
        loop_start,
        loop_end
    };
    Kind kind;
    int index = 0; // of the segment that begins at the node; the last node has none. Or of the one that bends

    bool is_loop_marker() const { return kind == loop_start || kind == loop_end; }
    int segment(const MSEGStorage&) const; // the one to show with it; -1: none
    bool operator==(const EnvelopeHandle&) const = default;
};

struct PlacedHandle : EnvelopeHandle
{
    juce::Rectangle<float> place;
};

constexpr float handle_size = 13.f, loop_marker_width = 7.f, loop_marker_height = 15.f;

// In the order in which the mouse finds them.
std::vector<PlacedHandle> place_handles(const EnvelopePlot&, const MSEGStorage&);

bool has_control_point(const MSEGStorage::Segment&);
bool control_point_moves(const MSEGStorage::Segment&);         // or else stays in the middle while dragged
bool control_point_moves_in_time(const MSEGStorage::Segment&); // for dragging

// ---- Loops

bool has_loop(const MSEGStorage&);
int first_of_loop(const MSEGStorage&); // patches may leave them open
int last_of_loop(const MSEGStorage&);
float loop_start_time(const MSEGStorage&);
float loop_end_time(const MSEGStorage&);
float reachable_time(const MSEGStorage&, EnvelopeHandle::Kind marker, float time); // for that loop marker

// ---- The time on show: 0.05 units at least, and room behind the end

bool has_view(const MSEGStorage&); // old and damaged patches have none
void show_all(MSEGStorage&);
void clamp_view(MSEGStorage&);
void follow_node(MSEGStorage&, int node);                                 // so that it is on show
void zoom_view(MSEGStorage&, const EnvelopePlot&, float x, float amount); // that place stays
void scroll_view(MSEGStorage&, float amount);                             // in widths
