#pragma once

#include "common/base/random.h"
#include "common/patch/records.h"

// Where one reader of a multi-segment envelope stands in it. Every LFO has one, and every drawing.
struct MSEGEvaluatorState
{
    bool released = false; // set by the reader once its note has been released

    // The model's own
    bool release_taken = false;
    int last_segment = -1;
    float last_output = 0.f;
    float release_value = 0.f;
    double release_time = 0.;
    float walk_time = 0.f, walk_value = 0.f, walk_output = 0.f; // the random walk of "Brownian Bridge"
    MinimalStandard random{1};
};

// What can be done with a multi-segment envelope: its default shapes, its value at a time, and every edit.
// Values are -1..1. Times are in units of the envelope: one unit passes in one cycle of its LFO.
namespace MSEGModel
{
// The names of the stored numbers. Other segment types stay at the segment's start value.
enum EndpointMode
{
    endpoint_linked = 1,
    endpoint_free = 2
};
enum EditMode
{
    edit_envelope = 0,
    edit_lfo = 1
};
enum LoopMode
{
    loop_off = 1,
    loop_on = 2,
    loop_gated = 3 // until the note is released
};
enum SegmentType
{
    seg_linear = 1,
    seg_bezier = 2,
    seg_s_curve = 3,
    seg_sine = 4,
    seg_stairs = 5,
    seg_brownian = 6,
    seg_square = 7,
    seg_triangle = 8,
    seg_hold = 9,
    seg_sawtooth = 10,
    seg_bump = 12,
    seg_smooth_stairs = 13
};

// Derives everything that follows from the segments and brings what a file may have broken back into range.
// Every change ends with it; where an operation below doesn't say so, its caller does it.
void rebuild_cache(MSEGStorage&);

// ---- Reading

// The segment under a time; times past the end start again. -1: none.
int segment_index_at(const MSEGStorage&, double time);

// The same as it is played: with the loop region repeating, unless told to go without.
int timeline_segment_at(const MSEGStorage&, double time, bool without_loop_region, float& time_in_segment);

// The value after some whole units and a fraction. deform bends the segments that use it.
float value_at(const MSEGStorage&, MSEGEvaluatorState&, double cycle, float phase, float deform,
               bool force_one_shot);

// What "deform" does to a wave of -1..1: pulls its middle up, or down below 0; its ends stay.
inline float bend(float x, float amount)
{
    x = x - amount * x * x + amount;
    return x - amount * x * x + amount;
}

// ---- Whole shapes; each rebuilds the cache
void reset_segments(MSEGStorage&); // but for this one: it only clears the slots
void reset_to_single_segment(MSEGStorage&);
void create_default_lfo(MSEGStorage&);
void create_default_envelope(MSEGStorage&);
void create_sawtooth_plucks(MSEGStorage&, int count, float curvature);
void create_step_sequence(MSEGStorage&, int count);
void create_sine_shape(MSEGStorage&, int count);

// ---- Dragging nodes in time. A snap above 0 is a grid that the node lands on: the segment's drag_duration
// collects the unsnapped way.
void start_drag(MSEGStorage&); // before the first movement: the drag values begin at the segments' own
void snap_segment_duration(MSEGStorage&, int index, float delta, float snap, float maximum);
// These two rebuild the cache. At a boundary the next segment gives way.
void move_segment_boundary(MSEGStorage&, int index, float delta, float snap);
void adjust_segment_duration(MSEGStorage&, int index, float delta, float snap, float maximum_total);

// ---- One segment
void reset_control_point_at(MSEGStorage&, double time);
bool insert_segment(MSEGStorage&, int before); // false: no room
void remove_segment(MSEGStorage&, int index);
void split_segment_at(MSEGStorage&, double time, float value);
void unsplit_segment_at(MSEGStorage&, double time, bool wrap_time); // removes the node nearest to the time
void extend_to(MSEGStorage&, double time, float value); // envelopes only: a new segment at the end

// ---- All segments; each rebuilds the cache
void reverse_segments(MSEGStorage&);
void scale_durations(MSEGStorage&, float factor, float maximum_total);
void scale_values(MSEGStorage&, float factor);
void set_all_durations(MSEGStorage&, float duration);
void set_edit_mode(MSEGStorage&, int mode);

// ---- The loop region; its ends follow each other
void set_loop_start(MSEGStorage&, int index);
void set_loop_end(MSEGStorage&, int index);
}
