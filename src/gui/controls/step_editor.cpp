#include "gui/controls/step_editor.h"

#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/controls/value_control.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float step_width = 18.f; // with the gap of a pixel between two
}

StepEditor::StepEditor(EditorServices& editor, OvrinStorage& storage, int scene, int index)
    : editor(editor), storage(storage), scene(scene), index(index),
      lfo(storage.get_patch().scene[scene].lfo[index]),
      sequence(storage.get_patch().stepsequences[scene][index]), has_triggers(index < n_lfos_voice)
{
}

// ---- Places

juce::Rectangle<float> StepEditor::area() const
{
    return getLocalBounds().toFloat().withTrimmedLeft(left_of_steps);
}

juce::Rectangle<float> StepEditor::cell(int step) const
{
    const float top = has_triggers ? 9.f : 2.f;
    return {area().getX() + step_width * float(step), top, step_width - 1.f, area().getHeight() - 6.f - top};
}

juce::Rectangle<float> StepEditor::cells() const
{
    return cell(0).getUnion(cell(StepEdits::count - 1));
}

juce::Rectangle<float> StepEditor::trigger_cell(int step) const
{
    return cell(step).withY(2.f).withHeight(6.f);
}

juce::Rectangle<float> StepEditor::loop_handle(bool is_end) const
{
    const float left = area().getX(), top = area().getBottom() - 5.f;
    return is_end ? juce::Rectangle(left + step_width * float(sequence.loop_end + 1) - 7.f, top, 7.f, 5.f)
                  : juce::Rectangle(left + step_width * float(sequence.loop_start) - 1.f, top, 7.f, 5.f);
}

juce::Rectangle<float> StepEditor::rotation_button(int direction) const
{
    return {1.f, direction < 0 ? 26.f : 42.f, 10.f, 16.f};
}

int StepEditor::step_at(float x) const
{
    const float step = std::floor((x - area().getX()) / step_width);
    return step >= 0.f && step < float(StepEdits::count) ? int(step) : -1;
}

float StepEditor::y_of(juce::Rectangle<float> place, float value) const
{
    const float share = is_bipolar() ? 0.5f * value + 0.5f : std::max(value, 0.f);
    return place.getBottom() - share * place.getHeight();
}

float StepEditor::value_at(juce::Rectangle<float> place, float y) const
{
    const float share = std::clamp((place.getBottom() - y) / place.getHeight(), 0.f, 1.f);
    return is_bipolar() ? 2.f * share - 1.f : share;
}

// ---- Edits

template <class Edit> void StepEditor::change(Edit edit)
{
    {
        const std::lock_guard lock(storage.engine_mutex);
        edit();
    }
    repaint();
}

// Of the scale's notes, or twice as fine.
int StepEditor::grid(const juce::ModifierKeys& keys) const
{
    if (!keys.isShiftDown()) return 0;
    const int notes = storage.notes_in_scale() > 1 ? storage.notes_in_scale() : 12;
    return keys.isAltDown() ? 2 * notes : notes;
}

void StepEditor::mouseDown(const juce::MouseEvent& event)
{
    if (event.mods.isMiddleButtonDown())
        return getParentComponent()->mouseDown(event.getEventRelativeTo(getParentComponent()));
    const auto at = event.position;
    const auto buttons = event.mods.withOnlyMouseButtons();
    drag_start = drag_end = at;
    dragged_step = -1;
    if (cells().contains(at)) {
        drag =
            buttons == juce::ModifierKeys(juce::ModifierKeys::rightButtonModifier) ? Drag::line : Drag::steps;
        resets = cursor.clicks(event) % 2 == 0;
        cursor.press(event, Ovrin::UI::cursorKeptVisible(storage));
        if (drag == Drag::steps) drag_step(event);
    }
    else if (has_triggers && trigger_cell(0).getUnion(trigger_cell(StepEdits::count - 1)).contains(at)) {
        drag = Drag::triggers;
        triggers_at_press = StepEdits::triggers(sequence, step_at(at.x));
        dragged_triggers = 0;
        mouseDrag(event);
    }
    else if (rotation_button(-1).contains(at) || rotation_button(1).contains(at)) {
        change([&] { StepEdits::rotate(sequence, rotation_button(-1).contains(at) ? -1 : 1); });
        editor.projectChanged();
    }
    else if (loop_handle(false).contains(at))
        drag = Drag::loop_start;
    else if (loop_handle(true).contains(at))
        drag = Drag::loop_end;
    if (drag != Drag::none) editor.holdControl(true);
}

void StepEditor::mouseDrag(const juce::MouseEvent& event)
{
    switch (drag) {
    case Drag::none:
        return;
    case Drag::steps:
        cursor.movement(event);
        return drag_step(event);
    case Drag::line:
        cursor.movement(event);
        return drag_line(event.position);
    case Drag::triggers:
        if (const int step = step_at(event.position.x); step >= 0) {
            const int before = std::exchange(dragged_step, step);
            const auto [first, last] = std::minmax(before < 0 ? step : before, step);
            for (int passed = first; passed <= last; ++passed) dragged_triggers |= 1u << passed;
        }
        triggers_one_by_one = event.mods.isRightButtonDown() || event.mods.isShiftDown();
        return repaint();
    case Drag::loop_start:
    case Drag::loop_end:
        return drag_loop(event.position.x);
    }
}

void StepEditor::mouseUp(const juce::MouseEvent& event)
{
    const Drag done = std::exchange(drag, Drag::none);
    if (done == Drag::none) return;
    if (done == Drag::line) finish_line(event);
    if (done == Drag::triggers) finish_triggers();
    if (done == Drag::line || done == Drag::steps) cursor.release(event, drag_end);
    repaint();
    editor.holdControl(false);
    editor.projectChanged();
}

void StepEditor::drag_step(const juce::MouseEvent& event)
{
    const int step = step_at(event.position.x);
    if (step < 0) return;
    const int before = std::exchange(dragged_step, step);
    dragged_grid = 0;
    drag_end = event.position;
    float value = 0.f;
    if (!resets && !event.mods.isCtrlDown()) {
        dragged_grid = grid(event.mods);
        value = StepEdits::on_grid(value_at(cell(step), event.position.y), dragged_grid);
    }
    change([&] {
        if (before >= 0 && std::abs(step - before) > 1) // a quick hand: the mouse has told of no step between
            StepEdits::draw_line(sequence.steps, before, sequence.steps[before], step, value, dragged_grid);
        sequence.steps[step] = value;
    });
}

// Outside the steps, the line ends just before their edge.
void StepEditor::drag_line(juce::Point<float> to)
{
    const auto inside = cells().withTrimmedRight(1.f).withTrimmedBottom(1.f);
    const juce::Line<float> line(drag_start, to);
    if (!cells().contains(to)) {
        const juce::Point<float> corners[] = {inside.getTopLeft(), inside.getTopRight(),
                                              inside.getBottomRight(), inside.getBottomLeft(),
                                              inside.getTopLeft()};
        for (int edge = 0; edge < 4; ++edge)
            if (juce::Point<float> crossing; line.intersects({corners[edge], corners[edge + 1]}, crossing))
                to = crossing;
    }
    drag_end = inside.getConstrainedPoint(to);
    repaint();
}

void StepEditor::finish_line(const juce::MouseEvent& event)
{
    const int from = step_at(drag_start.x), to = step_at(drag_end.x);
    if (from < 0 || to < 0 || from == to) return;
    change([&] {
        StepEdits::draw_line(sequence.steps, from, value_at(cell(from), drag_start.y), to,
                             value_at(cell(to), drag_end.y), grid(event.mods));
    });
}

void StepEditor::finish_triggers()
{
    const unsigned now = StepEdits::triggers_after_click(triggers_at_press, triggers_one_by_one);
    change([&] {
        for (int step = 0; step < StepEdits::count; ++step)
            if (dragged_triggers >> step & 1) StepEdits::set_triggers(sequence, step, now);
    });
}

void StepEditor::drag_loop(float x)
{
    const bool is_end = drag == Drag::loop_end;
    const float boundary = (x - area().getX()) / step_width + (is_end ? -0.5f : 0.5f);
    const int step = int(std::clamp(boundary, 0.f, float(StepEdits::count - 1)));
    change([&] { (is_end ? sequence.loop_end : sequence.loop_start) = step; });
}

void StepEditor::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const int step = step_at(event.position.x);
    if (step < 0 || !cells().contains(event.position)) return;
    const float turn = WheelNotches::turned(wheel) / (event.mods.isShiftDown() ? 30.f : 10.f);
    change([&] { sequence.steps[step] = std::clamp(sequence.steps[step] + turn, -1.f, 1.f); });
    editor.projectChanged();
}

void StepEditor::mouseMove(const juce::MouseEvent& event)
{
    const int button = rotation_button(-1).contains(event.position)  ? -1
                       : rotation_button(1).contains(event.position) ? 1
                                                                     : 0;
    if (std::exchange(hovered_button, button) != button) repaint();
}

void StepEditor::mouseExit(const juce::MouseEvent&)
{
    if (std::exchange(hovered_button, 0)) repaint();
}
