/*
 * Paints the canvas in layers, each over the ones before: loop region, fill, grids, axes, curves
 * and at last the handles. paint builds one plot and hands it to the methods, so that they agree
 * on the time on show. They only read: the curve and the handles come ready from envelopeChanged,
 * and the state of the mouse decides what is highlighted. Colours come from the skin.
 */
#include "common/base/numbers.h"
#include "common/layout/image_ids.h"
#include "gui/mseg/mseg_canvas.h"
#include "gui/window/fonts.h"

#include <cmath>
#include <tuple>

namespace
{
constexpr float axis_text_size = 9.f, fraction_text_size = 7.f;

void write(juce::Graphics& g, const std::string& text, float size, int style, float x, float baseline,
           juce::Justification where)
{
    // The text gets a box of this width around x if it is centred, or else one that begins at x.
    constexpr float room = 60.f;
    const float left = where == juce::Justification::centred ? x - 0.5f * room : x;
    g.setFont(getLatoAtSize(size, style));
    // The box is twice the text size high and the text is centred in it, so the middle has to lie
    // a little above the baseline: for size 9 the box begins 12.5 pixels above it and has its
    // middle 3.5 above.
    g.drawText(text, juce::Rectangle(left, baseline - 1.387f * size, room, 2.f * size), where, false);
}

void vertical_line(juce::Graphics& g, float x, float top, float bottom, float width = 1.f)
{
    // x is the middle of the line: 100.5 with a width of 1 fills 100 to 101.
    g.fillRect(x - 0.5f * width, top, width, bottom - top);
}

void horizontal_line(juce::Graphics& g, float y, float left, float right)
{
    g.fillRect(left, y - 0.5f, right - left, 1.f);
}
}

void MSEGCanvas::paint(juce::Graphics& g)
{
    // colour() reads from the skin, so nothing can be painted before there is one.
    if (!skin) return;
    const EnvelopePlot place = plot();
    g.fillAll(colour("background"));
    drawLoopRegion(g, place);
    drawFill(g, place);
    drawGrids(g, place);
    drawLoopOnAxis(g, place);
    drawAxes(g, place);

    const auto stroke = [&](const juce::Path& path, float width, const char* color) {
        g.setColour(colour(color));
        g.strokePath(path, juce::PathStrokeType(width));
    };
    // The highlighted segment comes last and is the widest, so it covers its part of the plain
    // curve.
    stroke(curve.deformed, 0.75f, "curve.deformed");
    stroke(curve.curve, 1.f, "curve");
    stroke(curve.of_segment(hoveredSegment), 1.5f, "curve.highlight");
    drawHandles(g, place);
}

void MSEGCanvas::drawLoopRegion(juce::Graphics& g, const EnvelopePlot& place) const
{
    const MSEGStorage& ms = envelope.shown();
    if (!has_loop(ms)) return;
    const auto [left, right, top, bottom] =
        std::tuple(place.area.getX(), place.area.getRight(), place.area.getY(), place.area.getBottom());
    const float start = place.x_of(loop_start_time(ms)), end = place.x_of(loop_end_time(ms));
    // x_of doesn't stop at the edges, so a loop outside the time on show gives places outside the
    // area.
    if (start > right || end < left) return;
    g.setColour(colour("loop.region.fill"));
    g.fillRect(juce::Rectangle<float>::leftTopRightBottom(std::max(start, left) - 0.5f, top,
                                                          std::min(end, right), bottom));
    g.setColour(colour("loop.region.border"));
    // Each border is drawn only if it is itself on show. With 0 to 16 on show, a loop from 2 to 20
    // is filled up to the edge and has a line at 2 alone.
    if (end > left && end <= right) vertical_line(g, end - 0.5f, top, bottom);
    if (start >= left && start < right) vertical_line(g, start - 0.5f, top, bottom);
}

// Strong where the value is far from its ground.
void MSEGCanvas::drawFill(juce::Graphics& g, const EnvelopePlot& place) const
{
    const auto strong = colour("fill.gradient.start"), weak = colour("fill.gradient.end");
    const bool is_unipolar = envelope.is_unipolar();
    // The ground is the bottom for a unipolar envelope and the middle for others, where y_of puts
    // 0. So the latter are strong at both ends and get a weak colour halfway.
    auto gradient = juce::ColourGradient::vertical(strong, place.area.getY(), is_unipolar ? weak : strong,
                                                   place.area.getBottom());
    if (!is_unipolar) gradient.addColour(0.5, weak);
    g.setGradientFill(gradient);
    g.fillPath(curve.fill);
}

void MSEGCanvas::drawGrids(juce::Graphics& g, const EnvelopePlot& place) const
{
    const MSEGStorage& ms = envelope.shown();
    const float left = place.area.getX(), right = place.area.getRight();
    for (const TimeLine& line : time_grid(ms)) {
        const float x = place.x_of(line.time) - 0.5f;
        // Near time 0 a line would crowd the axis line when the view starts there. The other
        // checks drop what time_grid gives beyond the area.
        if (line.time <= 0.1f || x < left || x > right) continue;
        g.setColour(colour(line.is_whole_unit ? "grid.primary" : "grid.secondary.vertical"));
        // The 4 pixels below the area serve as ticks on the time axis.
        vertical_line(g, x, place.area.getY(), place.area.getBottom() + 4.f);
    }
    for (const ValueLine& line : value_grid(ms, envelope.is_unipolar())) {
        const float y = place.y_of(line.value);
        if (line.is_primary) {
            // In a bipolar envelope the outer lines reach 20 pixels into the value axis, while the
            // one at 0 begins at the area, as all primary ones do in a unipolar envelope.
            const bool begins_on_axis = !envelope.is_unipolar() && line.value != 0.f;
            g.setColour(colour("grid.primary"));
            horizontal_line(g, y, begins_on_axis ? left - 20.f : left, right);
        }
        else {
            constexpr float dashes[] = {2.f, 5.f};
            g.setColour(colour("grid.secondary.horizontal"));
            g.drawDashedLine({left, y, right, y}, dashes, 2);
        }
    }
}

// ---- Axes

void MSEGCanvas::drawLoopMarker(juce::Graphics& g, const EnvelopePlot& place, EnvelopeHandle::Kind kind,
                                float x, float top) const
{
    // x is the upright side and the foot points into the loop: a start at 100 has its foot at 107,
    // an end at 300 has it at 293.
    const float foot = kind == EnvelopeHandle::loop_end ? x - loop_marker_width : x + loop_marker_width;
    // A marker is shown whole or not at all. The pixel to spare on the left is for one at the very
    // start of the view, which comes in half a pixel further left.
    if (std::min(x, foot) < place.area.getX() - 1.f || std::max(x, foot) > place.area.getRight()) return;
    const float bottom = top + loop_marker_height;
    juce::Path triangle;
    triangle.addTriangle(x, top, x, bottom, foot, bottom);
    g.setColour(colour("loop.marker"));
    g.fillPath(triangle);
    vertical_line(g, x, top, bottom);
}

// A marker that is dragged follows the mouse while the loop keeps to the nodes.
void MSEGCanvas::drawLoopOnAxis(juce::Graphics& g, const EnvelopePlot& place) const
{
    const MSEGStorage& ms = envelope.shown();
    if (!has_loop(ms)) return;
    const float left = place.area.getX(), right = place.area.getRight(), top = place.area.getBottom();
    const float start = std::clamp(place.x_of(loop_start_time(ms)), left, right);
    const float end = std::clamp(place.x_of(loop_end_time(ms)), left, right);
    // Both ends are clamped to the area, so a loop that is out of sight shrinks to nothing here.
    if (end > start) {
        g.setColour(colour("loop.region.axis"));
        g.fillRect(start, top, end - start, loop_marker_height);
    }
    for (const auto kind : {EnvelopeHandle::loop_start, EnvelopeHandle::loop_end}) {
        const bool is_dragged = drag == Drag::handle && dragged.kind == kind;
        // The dragged marker shows the time kept by dragHandleBy, which can lie between two nodes;
        // the other one shows its end of the loop.
        const float time = is_dragged                           ? loopMarkerTime
                           : kind == EnvelopeHandle::loop_start ? loop_start_time(ms)
                                                                : loop_end_time(ms);
        const float x = place.x_of(time) - 0.5f;
        drawLoopMarker(g, place, kind, x, top);
        if (pointed && pointed->kind == kind) drawLoopMarker(g, place, kind, x, top); // stronger
    }
}

void MSEGCanvas::drawAxes(juce::Graphics& g, const EnvelopePlot& place) const
{
    const float bottom = place.area.getBottom(), left = place.area.getX();
    for (const TimeLine& line : time_grid(envelope.shown())) {
        const float x = place.x_of(line.time);
        const bool is_whole = line.is_whole_unit;
        g.setColour(colour(is_whole ? "axis.text" : "axis.text.secondary"));
        // Whole units are larger, bold and without decimals, so they stand out among fractions
        // such as 0.25.
        write(g, fixed_text(line.time, is_whole ? 0 : 2), is_whole ? axis_text_size : fraction_text_size,
              is_whole ? juce::Font::bold : juce::Font::plain, x, bottom + 13.f,
              juce::Justification::centred);
    }

    g.setColour(colour("axis.line"));
    // Begins at 10, a little above the area, and ends level with the ticks of the time grid.
    vertical_line(g, left - 1.f, 10.f, bottom + 4.f, 1.5f);

    for (const ValueLine& line : value_grid(envelope.shown(), envelope.is_unipolar())) {
        const float y = place.y_of(line.value);
        if (line.is_primary) {
            // Shifts the baseline so that the label at 1 hangs below its line and the one at -1
            // stands above it, while the others are about level with theirs.
            const float below = line.label == 1.f ? 10.f : line.label == -1.f ? -3.f : 3.f;
            g.setColour(colour("axis.text"));
            write(g, fixed_text(line.label, 1), axis_text_size, juce::Font::bold, 6.f, y + below,
                  juce::Justification::centredLeft);
        }
        else {
            g.setColour(colour("grid.secondary.horizontal"));
            // With the area beginning at 28, this is a tick from 21 to 26, just short of the axis
            // line.
            horizontal_line(g, y, 21.f, left - 2.f);
        }
    }
}

// ---- Handles

void MSEGCanvas::drawHandles(juce::Graphics& g, const EnvelopePlot& place) const
{
    auto* sheet = bitmaps ? bitmaps->getBitmap(Ovrin::Skin::MSEG_NODES) : nullptr;
    // Without the image the handles aren't painted, though the mouse still finds them.
    if (!sheet) return;
    for (const PlacedHandle& handle : handles) {
        // Rounded down, so a node that is a fraction of a pixel past the right edge still shows.
        // Loop markers are skipped, as drawLoopOnAxis has painted them.
        const float middle = std::floor(handle.place.getCentreX());
        if (handle.is_loop_marker() || middle < place.area.getX() || middle > place.area.getRight()) continue;
        const bool is_dragged = drag == Drag::handle && dragged == handle;
        // While something is dragged, no other handle lights up.
        const bool is_pointed = drag == Drag::none && pointed == handle;
        // The offset into the image: nodes in the first column, control points in the second, with
        // rows for resting, pointed and dragged. A pointed control point is at 13, 13 and a
        // dragged node at 0, 26.
        sheet->draw(
            g, handle.place,
            {handle.kind == EnvelopeHandle::control_point ? handle_size : 0.f, is_dragged ? 2.f * handle_size
                                                                               : is_pointed ? handle_size
                                                                                            : 0.f});
    }
}
