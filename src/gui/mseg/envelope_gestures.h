#pragma once

#include "gui/mseg/envelope_plot.h"

#include <optional>

// What the mouse does to an envelope. Every change ends with MSEGModel::rebuild_cache,
// which is left to the caller.

constexpr float longest_envelope = 128.f; // units: dragging and scaling end there

// What gives way when a node is dragged in time.
enum MovementMode
{
    move_single = 0, // only its two segments
    move_shift = 1,  // all that follows
    move_draw = 2    // it stays; the mouse draws the nodes' values
};

// Steps that nodes land on; 0: none. Values are steps of -1..1.
struct SnapSteps
{
    float time = 0.f, value = 0.f;
};
SnapSteps snap_steps(const MSEGStorage&, bool is_unipolar, bool force_time, bool force_value);
float snapped_value(float value, float step); // within -1..1 in any case

struct HandleMovement
{
    float time = 0.f, value = 0.f; // since the last one
    float time_under_mouse = 0.f;  // loop markers go there, to the nearest node
    MovementMode mode = move_single;
    SnapSteps snap = {};
};
// Begins with MSEGModel::start_drag.
void drag_handle(MSEGStorage&, EnvelopeHandle, const HandleMovement&);

// The node near that time gets the value.
void draw_value(MSEGStorage&, float time, float value, float snap);

void delete_segment(MSEGStorage&, int segment); // but the only one

// A double click on no handle adds a node, one on a node takes it away, one on a control point brings it back
// to the middle. Nodes and segments can be deleted with what they last.
void double_click(MSEGStorage&, std::optional<EnvelopeHandle>, float time, float value, bool deletes);
