/*
 * Paints the slider from bitmaps that hold several states in columns and rows, choosing a frame by
 * its offset. travel and handleAt turn a position from 0 to 1 into pixels, and the mouse code uses
 * them too, so picture and drag agree. paint works from back to front: tray, label, depth bar,
 * handle, and the depth handle on top.
 */
#include "gui/controls/ovrin_slider.h"
#include "gui/window/device_pixels.h"
#include "gui/window/fonts.h"

#include <algorithm>

using Property = Ovrin::Skin::Component;

namespace
{
constexpr float handle_length = 28.f, handle_width = 24.f; // along the way and across it

bool answer(const std::function<bool()>& question)
{
    // An unset question counts as no; calling an empty std::function would throw.
    return question && question();
}
}

float COvrinSlider::travel() const
{
    // short_travel matters only for vertical sliders. Their full 56 is the height of 84 less the
    // handle's 28.
    return isHorizontal() ? 112.f : style & short_travel ? 39.f : 56.f;
}

juce::Rectangle<float> COvrinSlider::handleAt(float at) const
{
    // Value plus depth can lie beyond 0 to 1; the handle then rests at the end. Vertical sliders
    // have 0 at the bottom: 0.25 of a travel of 56 gives y = 42.
    at = std::clamp(at, 0.f, 1.f);
    return isHorizontal() ? juce::Rectangle(1.f + at * travel(), 3.f, handle_length, handle_width)
                          : juce::Rectangle(1.f, (1.f - at) * travel(), handle_width, handle_length);
}

juce::Rectangle<float> COvrinSlider::sharpHandleAt(const juce::Graphics& g, float at) const
{
    const auto place = handleAt(at);
    const auto sharp = on_whole_pixel(g, place.getPosition());
    // Only the coordinate along the way is fitted to pixels; the one across keeps its fixed place.
    return isHorizontal() ? place.withX(sharp.x) : place.withY(sharp.y);
}

float COvrinSlider::opacity() const
{
    return isDisabled || answer(isDeactivated) ? 0.35f : 1.f;
}

void COvrinSlider::paint(juce::Graphics& g)
{
    drawTray(g);
    if (isHorizontal()) drawLabel(g);
    if (modulation.is_edited) drawDepth(g);
    // Disabled or deactivated alone fades the slider to 0.35; both together take its handles away.
    if (!handle || (isDisabled && answer(isDeactivated))) return;
    drawHandle(g);
    if (modulation.is_edited) drawDepthHandle(g);
}

void COvrinSlider::drawTray(juce::Graphics& g) const
{
    if (!tray) return;
    const int column = modulation.is_selected ? 2 : modulation.is_present ? 1 : 0;
    int row = answer(isBipolar);
    if (isHorizontal()) {
        if (style & semitones) row = 2;
        // Three rows for dark sliders come before three for light ones. A light one in semitones,
        // with a source present but not selected, takes row 5 and column 1: its frame begins at
        // (133, 70).
        if (style & light) row += 3;
        tray->draw(g, {2, 5, 133, 14}, {133.f * float(column), 14.f * float(row)}, opacity());
    }
    else {
        if (style & short_travel) row = 2;
        tray->draw(g, {2, 2, 16, 75}, {16.f * float(column), 75.f * float(row)}, opacity());
    }
}

void COvrinSlider::drawLabel(juce::Graphics& g) const
{
    if (!label || !skin || skin->propertyValue(skinControl, Property::HIDE_SLIDER_LABEL) == "true") return;
    const auto number = [&](Property::Properties property, int otherwise) {
        const auto text = skin->propertyValue(skinControl, property);
        return float(text ? Ovrin::UI::parseSkinNumber(*text) : otherwise);
    };
    const auto style_text = skin->propertyValue(skinControl, Property::FONT_STYLE, "normal");
    const auto align = skin->propertyValue(skinControl, Property::TEXT_ALIGN, "right");
    g.setFont(getLatoAtSize(number(Property::FONT_SIZE, 9), Ovrin::UI::parseSkinFontStyle(style_text)));
    g.setColour(skin->getColor(style & light ? "slider.light.label" : "slider.dark.label"));
    const auto place = juce::Rectangle(15.f, 12.f, 107.f, 13.f)
                           .translated(number(Property::TEXT_HOFFSET, 0), number(Property::TEXT_VOFFSET, 0));
    g.drawText(drawable_text(label()), place, Ovrin::UI::parseSkinTextAlign(align), false);
}

// A bar from the value by the depth, to both sides if the source moves to both. What lies beyond the ends
// shows as a block there.
void COvrinSlider::drawDepth(juce::Graphics& g) const
{
    // The 12 is handleAt's margin of 1 plus 11, the same point on the handle that mouseUp gives
    // the cursor. Vertically, from and to swap ends, since y grows downwards.
    const auto fill = [&](float from, float to) { // pixels along the way
        if (isHorizontal())
            g.fillRect(juce::Rectangle<float>::leftTopRightBottom(12.f + from, 11.f, 12.f + to, 13.f));
        else
            g.fillRect(juce::Rectangle<float>::leftTopRightBottom(9.f, 11.f + travel() - to, 11.f,
                                                                  11.f + travel() - from));
    };
    const auto draw = [&](float depth, const char* color) {
        g.setColour(skin->getColor(color).withAlpha(opacity()));
        // On a horizontal slider with shown at 0.8 and a depth of 0.5, the bar runs from 89.6 to
        // 112, and a block from 113 to 117 stands for the rest.
        const float end = std::clamp(shown + depth, 0.f, 1.f);
        fill(std::min(shown, end) * travel(), std::max(shown, end) * travel());
        if (shown + depth > 1.f) fill(travel() + 1.f, travel() + 5.f);
        if (shown + depth < 0.f) fill(-5.f, -1.f);
    };
    if (!skin) return;
    draw(modulation.depth, "slider.modulation.positive");
    if (modulation.is_two_sided) draw(-modulation.depth, "slider.modulation.negative");
}

void COvrinSlider::drawHandle(juce::Graphics& g) const
{
    const auto place = sharpHandleAt(g, shown);
    const bool is_pointed_at = hovered && !modulation.is_edited;
    // Horizontal sliders find their light handle in the second row, vertical ones their dark one.
    // The cast is needed because a masked bit need not be 1.
    const bool other_row = isHorizontal() == bool(style & light);
    const juce::Point<float> frame(0.f, other_row ? place.getHeight() : 0.f);
    handle->draw(g, place, frame, opacity());
    if (is_pointed_at && handleHover) handleHover->draw(g, place, frame, opacity());
    if (!isSynced) return;
    if (auto* overlay = is_pointed_at && syncHover ? syncHover : sync)
        overlay->draw(g, place, {}, opacity());
    else
        drawTempoSync(g, place);
}

void COvrinSlider::drawTempoSync(juce::Graphics& g, juce::Rectangle<float> place) const
{
    g.setColour(juce::Colour(80, 80, 100));
    g.setFont(mainLabelFont());
    const auto write = [&](const char* letter, juce::Rectangle<float> where) {
        g.drawText(letter, where + place.getPosition(), juce::Justification::centred, false);
    };
    write("T", isHorizontal() ? juce::Rectangle(3.f, 1.f, 9.f, 15.f) : juce::Rectangle(1.f, 3.f, 16.f, 9.f));
    write("S",
          isHorizontal() ? juce::Rectangle(12.f, 1.f, 8.f, 15.f) : juce::Rectangle(1.f, 12.f, 16.f, 7.f));
}

void COvrinSlider::drawDepthHandle(juce::Graphics& g) const
{
    const auto place = sharpHandleAt(g, value + modulation.depth);
    const bool other_row = isHorizontal() == bool(style & light);
    // The depth handle comes from the second column of the same bitmap, one handle's width to the
    // right.
    const juce::Point<float> frame(place.getWidth(), other_row ? place.getHeight() : 0.f);
    for (auto* bitmap : {handle, hovered ? handleHover : nullptr})
        if (bitmap) bitmap->draw(g, place, frame, opacity());
}
