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
    return question && question();
}
}

float COvrinSlider::travel() const
{
    return is_horizontal() ? 112.f : style & short_travel ? 39.f : 56.f;
}

juce::Rectangle<float> COvrinSlider::handle_at(float at) const
{
    at = std::clamp(at, 0.f, 1.f);
    return is_horizontal() ? juce::Rectangle(1.f + at * travel(), 3.f, handle_length, handle_width)
                           : juce::Rectangle(1.f, (1.f - at) * travel(), handle_width, handle_length);
}

juce::Rectangle<float> COvrinSlider::sharp_handle_at(const juce::Graphics& g, float at) const
{
    const auto place = handle_at(at);
    const auto sharp = on_whole_pixel(g, place.getPosition());
    return is_horizontal() ? place.withX(sharp.x) : place.withY(sharp.y);
}

float COvrinSlider::opacity() const
{
    return is_disabled || answer(isDeactivated) ? 0.35f : 1.f;
}

void COvrinSlider::paint(juce::Graphics& g)
{
    draw_tray(g);
    if (is_horizontal()) draw_label(g);
    if (modulation.is_edited) draw_depth(g);
    if (!handle || (is_disabled && answer(isDeactivated))) return;
    draw_handle(g);
    if (modulation.is_edited) draw_depth_handle(g);
}

void COvrinSlider::draw_tray(juce::Graphics& g) const
{
    if (!tray) return;
    const int column = modulation.is_selected ? 2 : modulation.is_present ? 1 : 0;
    int row = answer(isBipolar);
    if (is_horizontal()) {
        if (style & semitones) row = 2;
        if (style & light) row += 3;
        tray->draw(g, {2, 5, 133, 14}, {133.f * float(column), 14.f * float(row)}, opacity());
    }
    else {
        if (style & short_travel) row = 2;
        tray->draw(g, {2, 2, 16, 75}, {16.f * float(column), 75.f * float(row)}, opacity());
    }
}

void COvrinSlider::draw_label(juce::Graphics& g) const
{
    if (!label || !skin || skin->propertyValue(skin_control, Property::HIDE_SLIDER_LABEL) == "true") return;
    const auto number = [&](Property::Properties property, int otherwise) {
        const auto text = skin->propertyValue(skin_control, property);
        return float(text ? Ovrin::UI::parseSkinNumber(*text) : otherwise);
    };
    const auto style_text = skin->propertyValue(skin_control, Property::FONT_STYLE, "normal");
    const auto align = skin->propertyValue(skin_control, Property::TEXT_ALIGN, "right");
    g.setFont(getLatoAtSize(number(Property::FONT_SIZE, 9), Ovrin::UI::parseSkinFontStyle(style_text)));
    g.setColour(skin->getColor(style & light ? "slider.light.label" : "slider.dark.label"));
    const auto place = juce::Rectangle(15.f, 12.f, 107.f, 13.f)
                           .translated(number(Property::TEXT_HOFFSET, 0), number(Property::TEXT_VOFFSET, 0));
    g.drawText(drawable_text(label()), place, Ovrin::UI::parseSkinTextAlign(align), false);
}

// A bar from the value by the depth, to both sides if the source moves to both. What lies beyond the ends
// shows as a block there.
void COvrinSlider::draw_depth(juce::Graphics& g) const
{
    const auto fill = [&](float from, float to) { // pixels along the way
        if (is_horizontal())
            g.fillRect(juce::Rectangle<float>::leftTopRightBottom(12.f + from, 11.f, 12.f + to, 13.f));
        else
            g.fillRect(juce::Rectangle<float>::leftTopRightBottom(9.f, 11.f + travel() - to, 11.f,
                                                                  11.f + travel() - from));
    };
    const auto draw = [&](float depth, const char* color) {
        g.setColour(skin->getColor(color).withAlpha(opacity()));
        const float end = std::clamp(shown + depth, 0.f, 1.f);
        fill(std::min(shown, end) * travel(), std::max(shown, end) * travel());
        if (shown + depth > 1.f) fill(travel() + 1.f, travel() + 5.f);
        if (shown + depth < 0.f) fill(-5.f, -1.f);
    };
    if (!skin) return;
    draw(modulation.depth, "slider.modulation.positive");
    if (modulation.is_two_sided) draw(-modulation.depth, "slider.modulation.negative");
}

void COvrinSlider::draw_handle(juce::Graphics& g) const
{
    const auto place = sharp_handle_at(g, shown);
    const bool is_pointed_at = hovered && !modulation.is_edited;
    const bool other_row = is_horizontal() == bool(style & light);
    const juce::Point<float> frame(0.f, other_row ? place.getHeight() : 0.f);
    handle->draw(g, place, frame, opacity());
    if (is_pointed_at && handle_hover) handle_hover->draw(g, place, frame, opacity());
    if (!is_synced) return;
    if (auto* overlay = is_pointed_at && sync_hover ? sync_hover : sync)
        overlay->draw(g, place, {}, opacity());
    else
        draw_tempo_sync(g, place);
}

void COvrinSlider::draw_tempo_sync(juce::Graphics& g, juce::Rectangle<float> place) const
{
    g.setColour(juce::Colour(80, 80, 100));
    g.setFont(mainLabelFont());
    const auto write = [&](const char* letter, juce::Rectangle<float> where) {
        g.drawText(letter, where + place.getPosition(), juce::Justification::centred, false);
    };
    write("T", is_horizontal() ? juce::Rectangle(3.f, 1.f, 9.f, 15.f) : juce::Rectangle(1.f, 3.f, 16.f, 9.f));
    write("S",
          is_horizontal() ? juce::Rectangle(12.f, 1.f, 8.f, 15.f) : juce::Rectangle(1.f, 12.f, 16.f, 7.f));
}

void COvrinSlider::draw_depth_handle(juce::Graphics& g) const
{
    const auto place = sharp_handle_at(g, value + modulation.depth);
    const bool other_row = is_horizontal() == bool(style & light);
    const juce::Point<float> frame(place.getWidth(), other_row ? place.getHeight() : 0.f);
    for (auto* bitmap : {handle, hovered ? handle_hover : nullptr})
        if (bitmap) bitmap->draw(g, place, frame, opacity());
}
