/*
 * Paints the step editor from back to front: the ground, the sixteen steps with their triggers,
 * the loop's markers, the rotation buttons, the curve that the LFO makes of the steps and, on top,
 * whatever belongs to a drag in progress. The helpers read the sequence, the LFO and the state of
 * the drag as they are at that moment and change none of them. Just the curve is kept between two
 * paints, in drawn, and it is worked out again when the LFO's settings no longer equal those it
 * was made from.
 */
#include "common/base/numbers.h"
#include "common/storage/storage.h"
#include "gui/controls/step_editor.h"
#include "gui/window/fonts.h"

#include <algorithm>
#include <cmath>

void StepEditor::paint(juce::Graphics& g)
{
    // drawRotationButton reads the skin's version through this pointer, so nothing may be drawn
    // before there is a skin.
    if (!skin) return;
    g.setColour(colour("lfo.stepseq.background"));
    g.fillRect(area().withLeft(area().getX() - 1.f)); // up to the edge of the chart that is printed there
    for (int step = 0; step < StepEdits::count; ++step) drawStep(g, step);
    drawLoop(g);

    g.setColour(colour("lfo.stepseq.button.border"));
    // One rectangle lies under both buttons and reaches a pixel beyond them. The buttons are
    // painted over it, so it has to come first to remain as their border.
    g.fillRect(rotationButton(-1).getUnion(rotationButton(1)).expanded(1.f));
    for (const int direction : {-1, 1}) drawRotationButton(g, direction);

    drawCurve(g);
    if (drag == Drag::line) drawLineDrag(g);
    // drawValue uses draggedStep as an index, so a drag that holds no step, which is a negative
    // number, must not get there.
    if (drag == Drag::steps && draggedStep >= 0) drawValue(g);
}

void StepEditor::drawStep(juce::Graphics& g, int step) const
{
    const auto place = cell(step);
    // The ends of the loop may be stored in either order and both belong to it: a loop_start of 12
    // and a loop_end of 3 mark steps 3 to 12.
    const bool in_loop = step >= std::min(sequence.loop_start, sequence.loop_end) &&
                         step <= std::max(sequence.loop_start, sequence.loop_end);
    const bool on_beat = step % 4 == 0;
    const auto ground =
        colour(in_loop   ? on_beat ? "lfo.stepseq.loop.step.secondary" : "lfo.stepseq.loop.step.primary"
               : on_beat ? "lfo.stepseq.loop.outside.step.secondary"
                         : "lfo.stepseq.loop.outside.step.primary");
    const auto fill = colour(in_loop ? "lfo.stepseq.step.fill" : "lfo.stepseq.step.fill.outside");
    const auto shadow = colour("lfo.stepseq.column.shadow");

    g.setColour(shadow);
    // A pixel wider than the cell on both sides. The ground painted over it leaves those pixels as
    // lines between the columns.
    g.fillRect(place.getX() - 1.f, 1.f, place.getWidth() + 2.f, area().getHeight() - 6.f);
    if (hasTriggers) drawTriggers(g, step, fill, ground);
    g.setColour(ground);
    g.fillRect(place);

    float base = place.getBottom();
    if (isBipolar()) {
        // Bipolar steps grow from the middle, rounded down to a whole pixel so that the line and
        // the bars meet without a blurred edge.
        base = std::floor(place.getCentreY());
        g.setColour(shadow);
        g.fillRect(place.withY(base).withHeight(1.f));
    }
    const float top = std::floor(yOf(place, sequence.steps[step]));
    g.setColour(step == frozenStep() ? colour("lfo.stepseq.step.fill.deactivated") : fill);
    // A negative bipolar value puts top below base, hence the smaller of the two as the upper edge
    // and the distance without its sign. A value right at the base gives no bar.
    g.fillRect(place.withY(std::min(top, base)).withHeight(std::fabs(top - base)));
}

int StepEditor::frozenStep() const
{
    if (!lfo.rate.deactivated) return -1;
    // With the rate deactivated the start phase picks the step: 0.5 gives step 8. A phase of 1
    // would give 16, which the remainder brings back to step 0. The -1 above matches no step.
    return int(lfo.start_phase.value.f * float(StepEdits::count)) % StepEdits::count;
}

// The left half stands for the filter's envelope, the right half for the amplitude's.
void StepEditor::drawTriggers(juce::Graphics& g, int step, juce::Colour on, juce::Colour off) const
{
    // Bit number step of draggedTriggers tells whether the drag has touched this step. Such a step
    // shows what a click makes of triggersAtPress instead of what the sequence holds.
    const bool is_dragged = drag == Drag::triggers && draggedTriggers >> step & 1;
    const unsigned triggers = is_dragged ? StepEdits::triggers_after_click(triggersAtPress, triggersOneByOne)
                                         : StepEdits::triggers(sequence, step);
    const auto place = triggerCell(step);
    const float half = place.getWidth() / 2.f;
    // trigger_both lights the whole cell. Without it the cell is first painted as off, and the
    // single triggers then light their halves over that.
    g.setColour(triggers & StepEdits::trigger_both ? on : off);
    g.fillRect(place);
    g.setColour(on);
    if (triggers & StepEdits::trigger_filter) g.fillRect(place.withTrimmedRight(half));
    if (triggers & StepEdits::trigger_amp) g.fillRect(place.withTrimmedLeft(half));
}

void StepEditor::drawLoop(juce::Graphics& g) const
{
    const auto start = loopHandle(false), end = loopHandle(true);
    const float height = area().getHeight() - 3.f;
    g.setColour(colour("lfo.stepseq.loop.markers"));
    g.fillRect(start);
    g.fillRect(end);
    g.fillRect(start.getX(), 0.f, 1.f, height);
    g.fillRect(end.getRight() - 1.f, 0.f, 1.f, height);
}

void StepEditor::drawRotationButton(juce::Graphics& g, int direction) const
{
    const auto place = rotationButton(direction);
    const bool is_hovered = hoveredButton == direction;
    g.setColour(colour(is_hovered ? "lfo.stepseq.button.hover" : "lfo.stepseq.button.background"));
    g.fillRect(place);

    const auto arrow = place.reduced(2.f).withTrimmedLeft(1.f);
    const bool to_left = direction < 0;
    const float tip = to_left ? arrow.getX() : arrow.getRight(),
                back = to_left ? arrow.getRight() : arrow.getX();
    juce::Path path;
    path.addTriangle(back, arrow.getY(), tip, arrow.getCentreY(), back, arrow.getBottom());
    // The arrow has a hover colour of its own just in skins above version 1. Under older ones the
    // ground alone shows the hovering.
    g.setColour(colour(is_hovered && skin->version > 1 ? "lfo.stepseq.button.arrow.hover"
                                                       : "lfo.stepseq.button.arrow"));
    g.fillPath(path);
}

// What the LFO makes of the steps, over the steps.
void StepEditor::drawCurve(juce::Graphics& g)
{
    LfoSettings settings = LfoSettings::now(storage, scene, index);
    if (!drawn || !(drawn->settings == settings)) {
        LfoCurve curve = draw_step_sequence(storage, settings, int(cells().getWidth()));
        // The settings are moved away here, so the curve must have been made from them before.
        drawn = std::make_unique<Drawn>(std::move(settings), std::move(curve));
    }
    const LfoCurve& curve = drawn->curve;
    const auto place = cells();
    juce::Path wave, upper, lower;
    const auto add = [&](juce::Path& path, std::size_t column, float value) {
        const float x = place.getX() + place.getWidth() * curve.column_width * float(column);
        // Values from -1 to 1 fill the height: 1 lies at the top, 0 in the middle and -1 at the
        // bottom.
        const float y = place.getCentreY() - 0.5f * value * place.getHeight();
        column ? path.lineTo(x, y) : path.startNewSubPath(x, y);
    };
    for (std::size_t i = 0; i < curve.wave.size(); ++i) {
        const float value = curve.wave[i].average;
        // A unipolar wave is stretched from 0..1 to -1..1 to use the whole height, so 0.5 becomes
        // 0 and lies in the middle. The envelope is read with the wave's index and needs at least
        // as many columns.
        add(wave, i, isBipolar() ? value : 2.f * value - 1.f);
        add(upper, i, curve.envelope[i]);
        add(lower, i, -curve.envelope[i]);
    }

    const juce::Graphics::ScopedSaveState unclipped(g);
    // Strokes along the edge would reach half a pen's width beyond the cells. The saved state
    // takes the clipping back at the end of the method.
    g.reduceClipRegion(place.getSmallestIntegerContainer());
    const juce::PathStrokeType pen(1.f, juce::PathStrokeType::beveled, juce::PathStrokeType::butt);
    g.setColour(colour("lfo.stepseq.envelope"));
    g.strokePath(upper, pen);
    if (isBipolar()) g.strokePath(lower, pen);
    g.setColour(colour("lfo.stepseq.wave"));
    g.strokePath(wave, pen);
}

void StepEditor::drawLineDrag(juce::Graphics& g) const
{
    g.setColour(colour("lfo.stepseq.drag.line"));
    g.fillEllipse(dragStart.x - 1.f, dragStart.y - 1.f, 3.f, 3.f);
    // Without any movement there is no direction for an arrow, so the dot stands alone.
    if (dragStart != dragEnd) g.drawArrow({dragStart, dragEnd}, 1.f, 6.f, 6.f);
}

// Beside the step that is dragged, on the side where there is room.
void StepEditor::drawValue(juce::Graphics& g) const
{
    const auto place = cell(draggedStep);
    const float value = sequence.steps[draggedStep];
    const int decimals = storage.high_precision_readouts() ? 6 : 2;
    const float width = decimals > 4 ? 60.f : 40.f, height = draggedGrid ? 22.f : 12.f;
    const float y = yOf(place, value);
    // Steps 0 to 7 have the popup on their right and 8 to 15 on their left, which keeps it off the
    // outer edges. Below the middle it is lifted by its own height, and it stays at least 2 from
    // the top.
    juce::Rectangle popup(draggedStep < StepEdits::count / 2 ? place.getRight() : place.getX() - width,
                          std::max(y > place.getCentreY() ? y - height : y, 2.f), width, height);

    g.setColour(colour("lfo.stepseq.popup.border"));
    g.fillRect(popup);
    g.setColour(colour("lfo.stepseq.popup.background"));
    g.fillRect(popup.reduced(1.f));
    g.setColour(colour("lfo.stepseq.popup.text"));
    g.setFont(smallLabelFont());
    popup = popup.reduced(1.f).withTrimmedLeft(1.f);
    const auto write = [&](const std::string& text, juce::Rectangle<float> line) {
        g.drawText(text, line, juce::Justification::centredLeft, false);
    };
    write(fixed_text(100.f * value, decimals) + " %", popup.removeFromTop(10.f));
    // The first line has been cut off popup by now, so the rest is the second line. With a grid of
    // 12, a value of 0.583 gives 6.996 and is written as 7/12.
    if (draggedGrid)
        write(std::to_string(int(std::lround(float(draggedGrid) * value))) + "/" +
                  std::to_string(draggedGrid),
              popup);
}
