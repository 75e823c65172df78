/*
 * Turns mouse actions into edits of a step sequence in the patch. A press picks one kind of drag
 * by where it lands, and the moves and the release follow that kind. Steps and loop ends change
 * during the drag, while lines and triggers are only collected and then written at the release.
 * The edits go through change(), which holds the engine's lock. A drag holds the control from
 * press to release, and mouseUp() reports the finished change.
 */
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

// The LFO and the sequence are references into the storage's patch, so edits change the patch
// directly.
StepEditor::StepEditor(EditorServices& editor, OvrinStorage& storage, int scene, int index)
    : editor(editor), storage(storage), scene(scene), index(index),
      lfo(storage.get_patch().scene[scene].lfo[index]),
      sequence(storage.get_patch().stepsequences[scene][index]), hasTriggers(index < n_lfos_voice)
{
}

// ---- Places

juce::Rectangle<float> StepEditor::area() const
{
    return getLocalBounds().toFloat().withTrimmedLeft(left_of_steps);
}

juce::Rectangle<float> StepEditor::cell(int step) const
{
    // Bars start at 9 to leave room for the triggers, which cover 2 to 8. The 6 below the bars
    // hold the loop's handles.
    const float top = hasTriggers ? 9.f : 2.f;
    return {area().getX() + step_width * float(step), top, step_width - 1.f, area().getHeight() - 6.f - top};
}

juce::Rectangle<float> StepEditor::cells() const
{
    return cell(0).getUnion(cell(StepEdits::count - 1));
}

juce::Rectangle<float> StepEditor::triggerCell(int step) const
{
    return cell(step).withY(2.f).withHeight(6.f);
}

juce::Rectangle<float> StepEditor::loopHandle(bool is_end) const
{
    const float left = area().getX(), top = area().getBottom() - 5.f;
    // The end handle finishes at the right boundary of its step, the start handle begins 1 before
    // the left boundary of its own. A loop from 4 to 7 puts them at 15 + 72 - 1 = 86 and 15 + 144
    // - 7 = 152.
    return is_end ? juce::Rectangle(left + step_width * float(sequence.loop_end + 1) - 7.f, top, 7.f, 5.f)
                  : juce::Rectangle(left + step_width * float(sequence.loop_start) - 1.f, top, 7.f, 5.f);
}

juce::Rectangle<float> StepEditor::rotationButton(int direction) const
{
    return {1.f, direction < 0 ? 26.f : 42.f, 10.f, 16.f};
}

int StepEditor::stepAt(float x) const
{
    // The gap belongs to the step on its left: 32 gives step 0 and 33 gives step 1. Rounding down
    // matters left of the steps, where a plain conversion would turn 10 into step 0 instead of -1.
    const float step = std::floor((x - area().getX()) / step_width);
    return step >= 0.f && step < float(StepEdits::count) ? int(step) : -1;
}

// The inverse of valueAt() within the range. A bipolar 0 lies at half the height; a negative value
// of a unipolar LFO is shown at the bottom.
float StepEditor::yOf(juce::Rectangle<float> place, float value) const
{
    const float share = isBipolar() ? 0.5f * value + 0.5f : std::max(value, 0.f);
    return place.getBottom() - share * place.getHeight();
}

float StepEditor::valueAt(juce::Rectangle<float> place, float y) const
{
    // Clamped, so a drag above or below the bars gives the highest or lowest value.
    const float share = std::clamp((place.getBottom() - y) / place.getHeight(), 0.f, 1.f);
    return isBipolar() ? 2.f * share - 1.f : share;
}

// ---- Edits

template <class Edit> void StepEditor::change(Edit edit)
{
    {
        const std::lock_guard lock(storage.engine_mutex);
        // Asked under the lock, so that the answer still holds when the edit runs. If it is no,
        // the whole edit is dropped.
        if (!editor.showsPresentPatch()) return;
        edit();
    }
    // The lock is released by now; the engine need not wait for the editor's work.
    editor.projectChanges();
    repaint();
}

// Of the scale's notes, or twice as fine.
int StepEditor::grid(const juce::ModifierKeys& keys) const
{
    // Alt works only together with shift. With fewer than two notes in the scale 12 are taken, so
    // the grid is 12, or 24 with alt.
    if (!keys.isShiftDown()) return 0;
    const int notes = storage.notes_in_scale() > 1 ? storage.notes_in_scale() : 12;
    return keys.isAltDown() ? 2 * notes : notes;
}

void StepEditor::mouseDown(const juce::MouseEvent& event)
{
    // The parent gets the middle button's press in its own coordinates.
    if (event.mods.isMiddleButtonDown())
        return getParentComponent()->mouseDown(event.getEventRelativeTo(getParentComponent()));
    const auto at = event.position;
    const auto buttons = event.mods.withOnlyMouseButtons();
    dragStart = dragEnd = at;
    draggedStep = -1;
    if (cells().contains(at)) {
        // Only the right button by itself draws a line. Keys are left out of the comparison, so
        // they do not prevent it.
        drag =
            buttons == juce::ModifierKeys(juce::ModifierKeys::rightButtonModifier) ? Drag::line : Drag::steps;
        resets = cursor.clicks(event) == 2;
        cursor.press(event, Ovrin::UI::cursorKeptVisible(storage));
        // Sets the step at the press, so a click without a move is enough. A line waits for the
        // release.
        if (drag == Drag::steps) dragStep(event);
    }
    else if (hasTriggers && triggerCell(0).getUnion(triggerCell(StepEdits::count - 1)).contains(at)) {
        drag = Drag::triggers;
        // The first step's triggers decide what all steps passed in this drag will get.
        triggersAtPress = StepEdits::triggers(sequence, stepAt(at.x));
        draggedTriggers = 0;
        // Marks the pressed step through the same path as those passed later.
        mouseDrag(event);
    }
    else if (rotationButton(-1).contains(at) || rotationButton(1).contains(at)) {
        // Takes effect at the press and starts no drag, so the change is reported here rather than
        // in mouseUp().
        change([&] { StepEdits::rotate(sequence, rotationButton(-1).contains(at) ? -1 : 1); });
        editor.projectChanged();
    }
    else if (loopHandle(false).contains(at))
        drag = Drag::loop_start;
    else if (loopHandle(true).contains(at))
        drag = Drag::loop_end;
    // mouseUp() gives up the hold under the same condition, which keeps the two calls paired.
    if (drag != Drag::none) editor.holdControl(true);
}

void StepEditor::mouseDrag(const juce::MouseEvent& event)
{
    switch (drag) {
    case Drag::none:
        return;
    case Drag::steps:
        cursor.movement(event);
        return dragStep(event);
    case Drag::line:
        cursor.movement(event);
        return dragLine(event.position);
    case Drag::triggers:
        if (const int step = stepAt(event.position.x); step >= 0) {
            // Fills in the steps that a fast move skipped: from step 3 to step 6 it marks bits 3
            // to 6. Moving back unmarks nothing.
            const int before = std::exchange(draggedStep, step);
            const auto [first, last] = std::minmax(before < 0 ? step : before, step);
            for (int passed = first; passed <= last; ++passed) draggedTriggers |= 1u << passed;
        }
        // Read anew at each move; what held at the last one counts at the release.
        triggersOneByOne = event.mods.isRightButtonDown() || event.mods.isShiftDown();
        return repaint();
    case Drag::loop_start:
    case Drag::loop_end:
        return dragLoop(event.position.x);
    }
}

void StepEditor::mouseUp(const juce::MouseEvent& event)
{
    // Cleared first, so the repaint below no longer shows a drag. Releases without a drag end at
    // the next line.
    const Drag done = std::exchange(drag, Drag::none);
    if (done == Drag::none) return;
    if (done == Drag::line) finishLine(event);
    if (done == Drag::triggers) finishTriggers();
    if (done == Drag::line || done == Drag::steps) cursor.release(event, dragEnd);
    repaint();
    editor.holdControl(false);
    editor.projectChanged();
}

void StepEditor::dragStep(const juce::MouseEvent& event)
{
    const int step = stepAt(event.position.x);
    // Beyond either end nothing changes, and draggedStep stays, so the way back in is bridged from
    // the last step set.
    if (step < 0) return;
    const int before = std::exchange(draggedStep, step);
    draggedGrid = 0;
    dragEnd = event.position;
    float value = 0.f;
    // A double click or ctrl sets the steps to 0 all along the drag, without a grid.
    if (!resets && !event.mods.isCtrlDown()) {
        draggedGrid = grid(event.mods);
        value = StepEdits::on_grid(valueAt(cell(step), event.position.y), draggedGrid);
    }
    change([&] {
        // From step 2 straight to step 6, steps 3 to 5 would otherwise keep their old values. The
        // line starts from the value already stored in step 2.
        if (before >= 0 && std::abs(step - before) > 1) // a quick hand: the mouse has told of no step between
            StepEdits::draw_line(sequence.steps, before, sequence.steps[before], step, value, draggedGrid);
        sequence.steps[step] = value;
    });
}

// Outside the steps, the line ends just before their edge.
void StepEditor::dragLine(juce::Point<float> to)
{
    // Slightly smaller than the cells, because a rectangle does not contain its own right and
    // bottom edges.
    const auto inside = cells().withTrimmedRight(1.f).withTrimmedBottom(1.f);
    const juce::Line<float> line(dragStart, to);
    if (!cells().contains(to)) {
        const juce::Point<float> corners[] = {inside.getTopLeft(), inside.getTopRight(),
                                              inside.getBottomRight(), inside.getBottomLeft(),
                                              inside.getTopLeft()};
        // Five corners close the outline for four edges. The line was made from the original
        // point, so changing the end here does not affect the later tests.
        for (int edge = 0; edge < 4; ++edge)
            if (juce::Point<float> crossing; line.intersects({corners[edge], corners[edge + 1]}, crossing))
                to = crossing;
    }
    dragEnd = inside.getConstrainedPoint(to);
    repaint();
}

void StepEditor::finishLine(const juce::MouseEvent& event)
{
    const int from = stepAt(dragStart.x), to = stepAt(dragEnd.x);
    // A line within one step changes nothing.
    if (from < 0 || to < 0 || from == to) return;
    change([&] {
        // The end values come from the mouse's heights, not from the steps, and the grid from the
        // keys held at the release.
        StepEdits::draw_line(sequence.steps, from, valueAt(cell(from), dragStart.y), to,
                             valueAt(cell(to), dragEnd.y), grid(event.mods));
    });
}

void StepEditor::finishTriggers()
{
    // Worked out once, so all marked steps end up alike whatever they had before.
    const unsigned now = StepEdits::triggers_after_click(triggersAtPress, triggersOneByOne);
    change([&] {
        for (int step = 0; step < StepEdits::count; ++step)
            if (draggedTriggers >> step & 1) StepEdits::set_triggers(sequence, step, now);
    });
}

void StepEditor::dragLoop(float x)
{
    const bool is_end = drag == Drag::loop_end;
    // Shifted by half a step so that the nearest boundary wins. The end handle of step 5 finishes
    // at boundary 6: 6 - 0.5 = 5.5 gives 5, and half a step further right gives 6.
    const float boundary = (x - area().getX()) / step_width + (is_end ? -0.5f : 0.5f);
    const int step = int(std::clamp(boundary, 0.f, float(StepEdits::count - 1)));
    change([&] { (is_end ? sequence.loop_end : sequence.loop_start) = step; });
}

void StepEditor::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const int step = stepAt(event.position.x);
    if (step < 0 || !cells().contains(event.position)) return;
    // One unit of turn changes the value by 0.1, or by about 0.033 with shift. The grid plays no
    // part.
    const float turn = WheelNotches::turned(wheel) / (event.mods.isShiftDown() ? 30.f : 10.f);
    change([&] { sequence.steps[step] = std::clamp(sequence.steps[step] + turn, -1.f, 1.f); });
    editor.projectChanged();
}

void StepEditor::mouseMove(const juce::MouseEvent& event)
{
    const int button = rotationButton(-1).contains(event.position)  ? -1
                       : rotationButton(1).contains(event.position) ? 1
                                                                    : 0;
    // Repaints only when the mouse enters or leaves a button, not at each move.
    if (std::exchange(hoveredButton, button) != button) repaint();
}

void StepEditor::mouseExit(const juce::MouseEvent&)
{
    if (std::exchange(hoveredButton, 0)) repaint();
}
