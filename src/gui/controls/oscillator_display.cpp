/*
 * Draws the wave of one oscillator over a grid and turns clicks into steps between wavetables, a
 * menu of them, or the opening and closing of the additive editor. placeOf defines the clickable
 * places: zoneAt tests the mouse against them, and paint draws plates, arrows and text into the
 * same rectangles. The patch is read anew on each paint, so a change needs just a repaint. Of its
 * own state the display keeps the hovered zone; whether the editor is open is kept in the patch.
 */
#include "gui/controls/oscillator_display.h"

#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/controls/oscillator_display_wave.h"
#include "gui/controls/wavetable_menu.h"
#include "gui/window/device_pixels.h"
#include "gui/window/fonts.h"
#include "gui/window/menu.h"
#include "platform/files.h"

COscillatorDisplay::COscillatorDisplay(EditorServices& editor, OvrinStorage& storage, int scene, int index)
    : editor(editor), storage(storage), scene(scene), index(index),
      osc(storage.get_patch().scene[scene].osc[index]), additive(editor, storage, scene, index)
{
    addAndMakeVisible(additive);
}

void COscillatorDisplay::onSkinChanged()
{
    additive.setSkin(skin, bitmaps, skinControl);
    repaint();
}

void COscillatorDisplay::refreshIfShowsParameter(int id)
{
    // Takes the ids from type to retrigger, both included, as this oscillator's own, so the
    // parameters must keep their order for it to hold.
    if (id >= osc.type.id && id <= osc.retrigger.id) repaint();
}

void COscillatorDisplay::resized()
{
    // The lowest 11 pixels stay outside the child. The editor button is 8 high and ends 1 pixel
    // above the bottom, so it lies wholly in that strip and its clicks arrive here.
    additive.setBounds(getLocalBounds().withTrimmedTop(12).withTrimmedBottom(11));
}

// ---- Places

juce::Rectangle<float> COscillatorDisplay::placeOf(Zone zone) const
{
    const auto all = getLocalBounds().toFloat();
    // The bar is 12 high, from 16 to 4 pixels above the bottom. Taking 14 off each end leaves the
    // name's place: of a width of 140, the name gets 112.
    auto bar = all.withTop(all.getBottom() - 16.f).withTrimmedBottom(4.f);
    const auto previous = bar.removeFromLeft(14.f), next = bar.removeFromRight(14.f);
    switch (zone) {
    case previous_wavetable:
        return previous;
    case wavetable_name:
        return bar;
    case next_wavetable:
        return next;
    case editor_button:
        return {0.f, all.getBottom() - 9.f, 45.f, 8.f};
    case nowhere:
        break;
    }
    return {};
}

COscillatorDisplay::Zone COscillatorDisplay::zoneAt(juce::Point<float> at) const
{
    if (plays_additive_wave(osc)) return placeOf(editor_button).contains(at) ? editor_button : nowhere;
    if (osc.plays_wavetable())
        for (const Zone zone : {previous_wavetable, wavetable_name, next_wavetable})
            if (placeOf(zone).contains(at)) return zone;
    return nowhere;
}

void COscillatorDisplay::hover(Zone zone)
{
    if (std::exchange(hovered, zone) != zone) repaint();
}

// ---- The mouse

void COscillatorDisplay::mouseMove(const juce::MouseEvent& event)
{
    hover(zoneAt(event.position));
}

void COscillatorDisplay::mouseExit(const juce::MouseEvent&)
{
    hover(nowhere);
}

void COscillatorDisplay::mouseDown(const juce::MouseEvent& event)
{
    const Zone zone = zoneAt(event.position);
    // A middle click goes to the owner, if it has set a handler, even where no zone is. On the
    // editor button it falls through and toggles like a left click.
    if (event.mods.isMiddleButtonDown() && zone != editor_button) {
        if (onModifierClick) onModifierClick(event);
        return;
    }
    switch (zone) {
    case editor_button: {
        bool& is_open = storage.get_patch().custom_editor_open[scene][index];
        is_open = !is_open;
        return repaint();
    }
    case previous_wavetable:
    case next_wavetable: {
        // An index from find_wavetable has a meaning only within the list it was sought in, so one
        // list serves the search, the step and the path. A negative result ends the click without
        // a request.
        const auto list = storage.wt_list();
        const int next = list->adjacent(storage.find_wavetable(*list, osc), zone == next_wavetable);
        if (next < 0) return;
        return editor.requestWavetable(osc, platform::path_to_utf8(list->entries[next].path));
    }
    case wavetable_name:
        return show_menu(wavetable_menu(editor, storage, scene, index, *this), *this,
                         {event.getPosition(), event.getPosition()});
    case nowhere:
        return;
    }
}

// ---- Drawing

juce::Colour COscillatorDisplay::colour(const char* name, bool is_hovered) const
{
    return skin->getColor(is_hovered ? std::string(name) + ".hover" : name);
}

void COscillatorDisplay::paint(juce::Graphics& g)
{
    if (!skin) return;
    // Painting also clears the flag when the wave is not additive, so an editor left open does not
    // reappear by itself when an additive wave is chosen again later.
    if (!plays_additive_wave(osc)) storage.get_patch().custom_editor_open[scene][index] = false;
    if (!additive.isOpen()) {
        drawGrid(g);
        drawWave(g);
    }
    if (plays_additive_wave(osc)) drawEditorButton(g);
    if (!osc.plays_wavetable()) return;
    g.setColour(colour("osc.wavename.background")); // in one piece: between plates there would be seams
    g.fillRect(placeOf(previous_wavetable).getUnion(placeOf(next_wavetable)));
    for (const Zone zone : {previous_wavetable, wavetable_name, next_wavetable}) drawPlate(g, zone);
    for (const Zone zone : {previous_wavetable, next_wavetable}) drawArrow(g, zone);
    g.setColour(colour("osc.wavename.text", skin->version > 1 && hovered == wavetable_name));
    g.setFont(mainLabelFont());
    g.drawText(drawable_text(wavetableText()), placeOf(wavetable_name), juce::Justification::centred, true);
}

namespace
{
// Of a chart of 100 x 100, whose values of 1 and -1 lie at 11.75 and 88.25. A wavetable's name needs room
// below it.
juce::AffineTransform chart_place(juce::Rectangle<int> bounds, bool has_name)
{
    // With a name, 14.5 pixels are left free. At a height of 100 the lower bound of 88.25 lands at
    // 88.25 * 0.855 + 1.2 = 76.65, clear of the bar, which begins at 84.
    const float height = float(bounds.getHeight()) - (has_name ? 14.5f : 0.f);
    return juce::AffineTransform::scale(float(bounds.getWidth()) / 100.f, height / 100.f)
        .translated(0.f, has_name ? 1.2f : 0.f);
}
}

void COscillatorDisplay::drawGrid(juce::Graphics& g) const
{
    const auto place = chart_place(getLocalBounds(), osc.plays_wavetable());
    const auto line = [&](float y) {
        const float top = juce::Point(0.f, y).transformedBy(place).y - 0.5f;
        g.fillRect(on_whole_pixels(g, {0.f, top, float(getWidth()), 1.f}));
    };
    g.setColour(colour("osc.line.center"));
    line(50.f);
    g.setColour(colour("osc.line.bounds"));
    line(88.25f);
    line(11.75f);

    g.setColour(colour("osc.waveform.dots"));
    for (int column = 0; column <= 20; ++column)
        for (int row = 1; row < 12; ++row) {
            // Row 6 lies at 10 + 6 * 80 / 12 = 50, where the centre line already is.
            if (row == 6) continue;
            const auto dot =
                juce::Point(float(column) * 4.95f, 10.f + float(row) * 80.f / 12.f).transformedBy(place);
            // Dots are centred on their points, except across the first column, where half of each
            // would fall outside the left edge.
            const auto corner = on_whole_pixel(g, {dot.x - (column ? 0.5f : 0.f), dot.y - 0.5f});
            g.fillEllipse(corner.x, corner.y, 1.f, 1.f);
        }
}

void COscillatorDisplay::drawWave(juce::Graphics& g) const
{
    // The call takes the patch and wavetable locks itself, so they are not taken here. An
    // oscillator with nothing to show gives an empty wave, and just the grid remains.
    const auto wave = draw_oscillator(storage, scene, index, getWidth());
    juce::Path path;
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const float x = 100.f * float(i) / float(wave.size()), y = 50.f - 38.25f * wave[i];
        i ? path.lineTo(x, y) : path.startNewSubPath(x, y);
    }
    g.setColour(colour("osc.waveform"));
    // The transform moves the points before they are stroked, so the line stays 1.3 thick however
    // the chart is stretched.
    g.strokePath(path, juce::PathStrokeType(1.3f, juce::PathStrokeType::beveled),
                 chart_place(getLocalBounds(), osc.plays_wavetable()));
}

// Old skins have no frames and no colours for the mouse here.
void COscillatorDisplay::drawPlate(juce::Graphics& g, Zone zone) const
{
    const bool has_frame = skin->version > 1 || zone == editor_button,
               is_hovered = has_frame && hovered == zone;
    g.setColour(colour("osc.wavename.background", is_hovered));
    g.fillRect(placeOf(zone));
    if (!has_frame) return;
    g.setColour(colour("osc.wavename.frame", is_hovered));
    g.drawRect(placeOf(zone), 1.f);
}

void COscillatorDisplay::drawArrow(juce::Graphics& g, Zone zone) const
{
    const auto place = placeOf(zone).withSizeKeepingCentre(6.f, 8.f);
    const bool is_next = zone == next_wavetable;
    const float tip = is_next ? place.getRight() : place.getX(),
                back = is_next ? place.getX() : place.getRight();
    juce::Path arrow;
    arrow.addTriangle(back, place.getY(), tip, place.getCentreY(), back, place.getBottom());
    g.setColour(colour("osc.wavename.text", skin->version > 1 && hovered == zone));
    g.fillPath(arrow);
}

void COscillatorDisplay::drawEditorButton(juce::Graphics& g) const
{
    drawPlate(g, editor_button);
    g.setColour(colour("osc.wavename.text", hovered == editor_button));
    g.setFont(getLatoAtSize(7, juce::Font::bold));
    g.drawText(additive.isOpen() ? "CLOSE" : "EDIT", placeOf(editor_button), juce::Justification::centred,
               false);
}

std::string COscillatorDisplay::wavetableText() const
{
    // The same order as in draw_oscillator, patch before wavetable: two threads taking them in
    // opposite orders could wait for each other forever.
    const std::lock_guard looking(storage.patch_mutex);
    const std::lock_guard reading(storage.wavetable_mutex);
    std::string name = osc.wavetable_name();
    if (name.empty())
        return osc.wt.flags & WavetableHeader::one_shot_sample ? "(Patch Sample)" : "(Patch Wavetable)";
    // Compared in lower case but cut from the original, so Saw.WAV becomes Saw. The endings are
    // tried in turn: a.wav.wt loses both, a.wt.wav only the last.
    for (const std::string_view type : {".wt", ".wav"}) // older patches keep the file's whole name
        if (lower_case(name).ends_with(type)) name.resize(name.size() - type.size());
    return name;
}
