/*
 * Paints a computed LFO curve in a space of 100 x 100 units, which place maps onto the control.
 * Layers go from back to front: grid, envelope, bar lines, waves, ticks of beats, then seconds.
 * Straight rules are filled as rectangles, curves are stroked as paths. The helpers share the
 * colour of the Graphics, so it has to be set again after text(), which changes it.
 */
#include "gui/controls/lfo_display_chart.h"

#include "gui/window/device_pixels.h"
#include "gui/window/fonts.h"

#include <cmath>
#include <span>

namespace
{
// What lies far beyond the chart, as in damaged patches, ends there: a line would have dots all the way.
float height_of(float value)
{
    // Heights run from -110 for a value of 4 to 210 for -4. fmax drops a NaN in favour of the
    // limit, so that ends at 210 too.
    constexpr float most = 4.f;
    return 50.f - 40.f * std::fmin(std::fmax(value, -most), most);
}

// Each column is a stroke over the values that it has, begun at the end that is nearer to the last one.
juce::Path path_of(const std::vector<LfoCurve::Column>& columns, float column_width)
{
    // The columns must not be empty. The first gives just the starting point, at its average.
    juce::Path path;
    const float slant = 0.1f * column_width;
    float x = 0.f, last = height_of(columns.front().average);
    path.startNewSubPath(x, last);
    for (const auto& column : std::span(columns).subspan(1)) {
        x += column_width;
        const float low = height_of(column.low), high = height_of(column.high);
        // From an average of 0.75, at height 20, to a column of 0 to 1, high at 10 is nearer than
        // low at 50, so the stroke goes up first and then down.
        const bool high_is_nearer = std::fabs(high - last) < std::fabs(low - last);
        path.lineTo(x - slant, high_is_nearer ? high : low);
        path.lineTo(x + slant, high_is_nearer ? low : high);
        last = height_of(column.average);
    }
    return path;
}
}

void LfoChart::draw(juce::Graphics& g) const
{
    draw_grid(g);
    draw_envelope(g);
    // The beats are gone through twice, since the long bar lines belong beneath the waves and the
    // ticks above them.
    if (beats) {
        set_colour(g, "lfo.waveform.ruler.ticks.extended");
        for_each_beat([&](int, float x, bool begins_bar, bool) {
            if (begins_bar) line(g, x, 15.f, x, 85.f);
        });
    }
    draw_waves(g);
    if (beats)
        for_each_beat([&](int number, float x, bool begins_bar, bool has_room) {
            if (begins_bar) {
                set_colour(g, "lfo.waveform.ruler.ticks");
                line(g, x, 1.f, x, 10.f);
                text(g, juce::String(number), x + 1.f, 0.f);
            }
            else if (has_room) {
                set_colour(g, "lfo.waveform.ruler.ticks.small");
                line(g, x, 6.f, x, 10.f, 0.5f);
            }
        });
    draw_seconds(g);
}

void LfoChart::set_colour(juce::Graphics& g, const char* name) const
{
    g.setColour(skin.getColor(name));
}

void LfoChart::line(juce::Graphics& g, float x1, float y1, float x2, float y2, float width) const
{
    // Made for upright and level lines; a slanted one would fill its whole bounding box. The width
    // is added after the transform, so it doesn't scale with the chart.
    const auto area = juce::Rectangle(juce::Point(x1, y1), juce::Point(x2, y2)).transformedBy(place);
    g.fillRect(on_whole_pixels(g, area.expanded(x1 == x2 ? width / 2.f : 0.f, y1 == y2 ? width / 2.f : 0.f)));
}

// Nothing where the chart ends before the text does.
void LfoChart::text(juce::Graphics& g, const juce::String& text, float x, float y) const
{
    const auto font = smallLabelFont();
    const auto area = juce::Rectangle(x, y, 10.f, 10.f).transformedBy(place);
    if (area.getX() + font.getStringWidthFloat(text) > juce::Point(100.f, y).transformedBy(place).x) return;
    set_colour(g, "lfo.waveform.ruler.text");
    g.setFont(font);
    g.drawText(text, area, juce::Justification::centredLeft, false);
}

void LfoChart::stroke(juce::Graphics& g, const juce::Path& path, bool is_dotted) const
{
    const juce::PathStrokeType pen(1.f, juce::PathStrokeType::beveled, juce::PathStrokeType::butt);
    if (!is_dotted) return g.strokePath(path, pen, place);
    constexpr float dots[] = {1.f, 2.f};
    // The path is transformed before it is cut into dots, which keeps them 1 long and 2 apart at
    // any scale of the chart.
    juce::Path dotted, placed = path;
    placed.applyTransform(place);
    pen.createDashedStroke(dotted, placed, dots, 2);
    g.fillPath(dotted);
}

void LfoChart::draw_grid(juce::Graphics& g) const
{
    set_colour(g, "lfo.waveform.center");
    line(g, 0.f, 50.f, 100.f, 50.f);
    set_colour(g, "lfo.waveform.bounds");
    line(g, 0.f, 90.f, 100.f, 90.f);
    line(g, 0.f, 10.f, 100.f, 10.f);

    set_colour(g, "lfo.waveform.dots");
    for (int column = 0; column <= 60; ++column)
        for (const float y : {20.f, 30.f, 40.f, 60.f, 70.f, 80.f}) {
            const auto dot = juce::Point(float(column) * 1.65f, y).transformedBy(place);
            const auto corner = on_whole_pixel(g, {dot.x - (column ? 0.5f : 0.f), dot.y - 0.5f});
            g.fillEllipse(corner.x, corner.y, 1.f, 1.f);
        }
}

void LfoChart::draw_envelope(juce::Graphics& g) const
{
    juce::Path upper, lower;
    for (std::size_t i = 0; i < curve.envelope.size(); ++i) {
        const float x = 100.f * curve.column_width * float(i), value = curve.envelope[i];
        i ? upper.lineTo(x, height_of(value)) : upper.startNewSubPath(x, height_of(value));
        i ? lower.lineTo(x, height_of(-value)) : lower.startNewSubPath(x, height_of(-value));
    }
    set_colour(g, "lfo.waveform.envelope");
    stroke(g, upper);
    if (has_lower_envelope) stroke(g, lower);
}

void LfoChart::draw_waves(juce::Graphics& g) const
{
    const float column_width = 100.f * curve.column_width;
    // Drawn first, so that the LFO's own wave covers it. A kind other than none needs columns in
    // curve.reference, as path_of reads the first.
    if (reference != LfoReference::none) {
        const bool is_ghost = reference == LfoReference::full_amplitude;
        set_colour(g, is_ghost ? "lfo.waveform.wave.ghosted" : "lfo.waveform.wave.deactivated");
        stroke(g, path_of(curve.reference, column_width), is_ghost);
    }
    set_colour(g, "lfo.waveform.wave");
    stroke(g, path_of(curve.wave, column_width));
}

void LfoChart::draw_seconds(juce::Graphics& g) const
{
    // Ends as the narrowest spacing that gives at most five intervals: 3 s passes 5, 2.5 and 1 but
    // not 0.5, so it gets 1. Beyond 25 s it stays 10.
    float spacing = 10.f;
    for (const float wider : {5.f, 2.5f, 1.f, 0.5f})
        if (curve.seconds / wider <= 5.f) spacing = wider;
    for (int tick = 0; float(tick) * spacing <= curve.seconds; ++tick) {
        const float time = float(tick) * spacing, x = 100.f * time / curve.seconds;
        const int whole = int(std::lround(time));
        const bool is_whole = std::fabs(time - float(whole)) < 0.05f;
        text(g, (is_whole ? juce::String(whole) : juce::String(time, 1)) + " s", x + 0.5f, 90.5f);
        set_colour(g, "lfo.waveform.ruler.ticks");
        line(g, x, 95.f, x, 90.f);
    }
}

// Calls with the beat's number, its place, whether it begins a bar that is marked, and whether there is room
// to mark the beats between.
template <class Each> void LfoChart::for_each_beat(Each each) const
{
    const float beats_on_show = curve.seconds * beats->per_second;
    // Written as a negation so that NaN, which fails the comparison, leaves here too.
    if (!(beats_on_show < 1e5f)) return; // some hosts say anything
    const float beat_width = 100.f / beats_on_show;
    const int count = int(beats_on_show);
    // At least 1, or the doubling would never end. With 200 beats on show, each is 0.5 wide: a bar
    // of 4 takes up 2, so every 8th beat is marked instead. has_room is taken before that, and the
    // small ticks are left out.
    int marked = std::max(beats->per_bar, 1); // each so many beats
    const bool has_room = float(marked) * beat_width >= 4.f;
    while (float(marked) * beat_width < 4.f) marked *= 2;
    for (int beat = 0; beat < count; ++beat)
        each(beat + 1, float(beat) * beat_width, beat % marked == 0, has_room);
}
