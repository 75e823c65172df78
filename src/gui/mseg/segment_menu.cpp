/*
 * Builds the canvas's menu for a segment, together with the edits behind its entries.
 * openSegmentMenu settles which segment and time are meant and hands them to the methods that add
 * the entries. Each entry wraps its edit in later, so the envelope stays as it is until one is
 * chosen, and the edit then works on the envelope of that moment. Ticks and enabled states,
 * however, are worked out once, while the menu is built.
 */
#include "gui/controls/editor_services.h"
#include "gui/mseg/mseg_canvas.h"

#include <algorithm>

// The action of an entry that changes the envelope.
template <class Edit> std::function<void()> MSEGCanvas::later(Edit edit)
{
    // The canvas may be gone when an entry is chosen, so the action holds a SafePointer and then
    // does nothing. The edit is copied into it and must itself capture by value, as the locals of
    // the methods that build the menu are gone by then.
    return [here = SafePointer<MSEGCanvas>(this), edit] {
        if (!here) return;
        here->envelope.change(edit);
        here->editor.projectChanged();
    };
}

void MSEGCanvas::openSegmentMenu(juce::Point<float> at)
{
    const MSEGStorage& ms = envelope.shown();
    const EnvelopePlot place = plot();
    // With a loop marker pointed at, the segment is looked up from x alone, at half the height of
    // the plot.
    const int segment =
        pointed && pointed->is_loop_marker() ? segmentAt({at.x, place.area.getCentreY()}) : hoveredSegment;
    Menu menu;
    menu.add_title("MSEG Segment", editor.helpUrl("mseg-editor"));
    menu.add_separator();
    if (segment >= 0) {
        // A node may be pressed beside its segment. Behind the last one, the end of the envelope is meant.
        const float start = ms.segment_start_time[std::size_t(segment)];
        const float end = ms.segment_end_time[std::size_t(segment)];
        const float time = std::min(place.time_at(at.x), ms.total_duration);
        // For a segment from 1 to 2, a press at 0.98 counts as its start, 1. With a total of 4, a
        // press at 4.3 is cut to 4, which is accepted although the end of a segment is otherwise
        // excluded.
        const bool is_there = time >= start && (time < end || time == ms.total_duration);
        const float time_in_segment = is_there ? time : start;

        if (has_loop(ms)) addLoopEntries(menu, segment, time_in_segment);
        addActions(menu, segment, time_in_segment, place.value_at(at.y));
        addShapes(menu);
        addSettings(menu, segment);
        menu.add_separator();
        addTypes(menu, segment);
    }
    show_menu(std::move(menu), *this, juce::Rectangle(at, at).toNearestInt());
}

void MSEGCanvas::addLoopEntries(Menu& menu, int segment, float time)
{
    const MSEGStorage& ms = envelope.shown();
    // With a loop from segment 2 to 4, a start is offered for 0, 1, 3, 4 and 5, and an end for 1,
    // 2, 3 and from 5 on.
    if (segment <= last_of_loop(ms) + 1 && segment != first_of_loop(ms))
        menu.add(toSentenceCaseForMenu("Set Loop Start"),
                 later([segment](MSEGStorage& ms) { MSEGModel::set_loop_start(ms, segment); }));
    if (segment >= first_of_loop(ms) - 1 && segment != last_of_loop(ms)) {
        // Just behind a node, that node is meant.
        const float start = ms.segment_start_time[std::size_t(segment)];
        // The first tenth of a segment counts as its start: in segment 3, running from 2 to 3, a
        // press at 2.05 ends the loop with segment 2, one at 2.5 with segment 3. Segment 0 has
        // none before it and stays.
        const bool is_at_start = time - start <= 0.1f * ms.segments[std::size_t(segment)].duration;
        const int end = is_at_start ? std::max(segment - 1, 0) : segment;
        menu.add(toSentenceCaseForMenu("Set Loop End"),
                 later([end](MSEGStorage& ms) { MSEGModel::set_loop_end(ms, end); }));
    }
    menu.add_separator();
}

void MSEGCanvas::addActions(Menu& menu, int segment, float time, float value)
{
    const MSEGStorage& ms = envelope.shown();
    const bool is_envelope = ms.editMode == MSEGModel::edit_envelope;
    Menu& actions = menu.add_submenu("Actions");
    // Returns the new entry, so that it can be disabled where it is added.
    const auto add = [&](const char* name, auto edit) -> Menu& {
        return actions.add(toSentenceCaseForMenu(name), later(edit));
    };
    const auto scale_durations = [](float factor) {
        return [factor](MSEGStorage& ms) {
            MSEGModel::scale_durations(ms, factor, longest_envelope);
            show_all(ms);
        };
    };

    // At the end there is nothing to split, and presses behind it were cut to total_duration.
    add("Split", [=](MSEGStorage& ms) { MSEGModel::split_segment_at(ms, time, value); }).enabled =
        time < ms.total_duration;
    // An envelope's only segment can't be deleted.
    add("Delete", [=](MSEGStorage& ms) { delete_segment(ms, segment); }).enabled = ms.n_activeSegments > 1;
    actions.add_separator();
    add("Double Duration", scale_durations(2.f));
    add("Half Duration", scale_durations(0.5f));
    actions.add_separator();
    add("Flip Vertically", [](MSEGStorage& ms) { MSEGModel::scale_values(ms, -1.f); });
    add("Flip Horizontally", MSEGModel::reverse_segments);
    actions.add_separator();
    add("Quantize Nodes to Snap Divisions", [](MSEGStorage& ms) {
        // Takes the default step, because hSnap is zero while snapping is off.
        MSEGModel::set_all_durations(ms, ms.hSnapDefault);
    }).enabled = is_envelope;
    add("Quantize Nodes to Whole Units", [](MSEGStorage& ms) {
        MSEGModel::set_all_durations(ms, 1.f);
    }).enabled = is_envelope;
    // Keeps the total duration: 4 units over 5 segments make 0.8 each.
    add("Distribute Nodes Evenly", [](MSEGStorage& ms) {
        MSEGModel::set_all_durations(ms, ms.total_duration / float(ms.n_activeSegments));
    });
}

void MSEGCanvas::addShapes(Menu& menu)
{
    Menu& shapes = menu.add_submenu("Create");
    const auto add = [&](const std::string& name, auto create) {
        // Creating and showing are a single edit, so the envelope is changed once.
        shapes.add(toSentenceCaseForMenu(name), later([create](MSEGStorage& ms) {
                       create(ms);
                       show_all(ms);
                   }));
    };
    const auto add_sizes = [&](const char* name, auto create) {
        shapes.add_separator();
        for (const int count : {8, 16, 32})
            add(std::to_string(count) + name, [=](MSEGStorage& ms) { create(ms, count); });
    };
    add("Minimal MSEG", MSEGModel::reset_to_single_segment);
    shapes.add_separator();
    add("Default Voice MSEG", MSEGModel::create_default_envelope);
    add("Default Scene MSEG", MSEGModel::create_default_lfo);
    add_sizes(" Step Sequencer", MSEGModel::create_step_sequence);
    // Fits the plucks to the two arguments that add_sizes passes.
    add_sizes(" Sawtooth Plucks",
              [](MSEGStorage& ms, int count) { MSEGModel::create_sawtooth_plucks(ms, count, 0.5f); });
    add_sizes(" Lines Sine", MSEGModel::create_sine_shape);
}

void MSEGCanvas::addSettings(Menu& menu, int index)
{
    // Serves only the ticks. The edits find the segment by its index again, in the envelope they
    // are given.
    const MSEGStorage::Segment& segment = envelope.shown().segments[std::size_t(index)];
    Menu& settings = menu.add_submenu("Settings");
    const auto add = [&](const char* name, bool is_set, auto edit) {
        settings.add(toSentenceCaseForMenu(name), later(edit)).ticked = is_set;
    };
    add("Link Start and End Nodes", envelope.shown().endpointMode == MSEGModel::endpoint_linked,
        [](MSEGStorage& ms) {
            // The state is read when the entry is chosen, so the edit flips what holds then, not
            // what the tick showed.
            const bool is_linked = ms.endpointMode == MSEGModel::endpoint_linked;
            ms.endpointMode = is_linked ? MSEGModel::endpoint_free : MSEGModel::endpoint_linked;
        });
    settings.add_separator();
    add("Deform Applied to Segment", segment.useDeform, [index](MSEGStorage& ms) {
        bool& is_used = ms.segments[std::size_t(index)].useDeform;
        is_used = !is_used;
    });
    add("Invert Deform Value", segment.invertDeform, [index](MSEGStorage& ms) {
        bool& is_inverted = ms.segments[std::size_t(index)].invertDeform;
        is_inverted = !is_inverted;
    });
}

void MSEGCanvas::addTypes(Menu& menu, int segment)
{
    struct Type
    {
        const char* name; // null: a separator
        int number;
    };
    for (const auto& [name, number] : {Type{"Hold", MSEGModel::seg_hold},
                                       {"Linear", MSEGModel::seg_linear},
                                       {"S-Curve", MSEGModel::seg_s_curve},
                                       {"Bezier", MSEGModel::seg_bezier},
                                       {nullptr, 0},
                                       {"Sine", MSEGModel::seg_sine},
                                       {"Triangle", MSEGModel::seg_triangle},
                                       {"Sawtooth", MSEGModel::seg_sawtooth},
                                       {"Square", MSEGModel::seg_square},
                                       {nullptr, 0},
                                       {"Bump", MSEGModel::seg_bump},
                                       {"Stairs", MSEGModel::seg_stairs},
                                       {"Smooth Stairs", MSEGModel::seg_smooth_stairs},
                                       {"Brownian Bridge", MSEGModel::seg_brownian}})
    {
        if (!name) {
            menu.add_separator();
            continue;
        }
        // Structured bindings can't be captured directly before C++20, hence the copy in number =
        // number.
        menu.add(toSentenceCaseForMenu(name), later([segment, number = number](MSEGStorage& ms) {
                     ms.segments[std::size_t(segment)].type = number;
                 }))
            .ticked = envelope.shown().segments[std::size_t(segment)].type == number;
    }
}
