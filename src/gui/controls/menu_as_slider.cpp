/*
 * Shows the current entry of a menu as text, with an icon in the filter look, and lets it be
 * stepped through by dragging the icon or turning the wheel. A new skin picks the bitmaps, then
 * the icon's size and side, then the layout; painting and the mouse work from the two rectangles
 * that result. Drag and wheel both find the next entry with valueAfter(), while other presses go
 * to onModifierClick.
 */
#include "gui/controls/menu_as_slider.h"

#include "common/layout/image_ids.h"
#include "common/parameters/filter_types.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"

#include <algorithm>
#include <cmath>

using Property = Ovrin::Skin::Component;
using Ovrin::UI::Skin;

namespace
{
// Where each filter type's icon lies on its sheet.
constexpr struct
{
    // Counted in frames, not pixels: with icons of 18 x 18, {3, 1} begins at 54, 18 on the sheet.
    int column, row;
} filter_icons[] = {
    {0, 0}, {0, 1}, {1, 1}, {3, 1}, {0, 3}, {1, 3}, {0, 2}, {0, 4}, {1, 5}, {3, 5}, {4, 1},
    {6, 1}, {7, 1}, {2, 1}, {2, 3}, {5, 1}, {8, 1}, {4, 3}, {3, 4}, {3, 2}, {3, 3}, {2, 4},
    {2, 2}, {1, 2}, {1, 4}, {2, 5}, {0, 5}, {0, 5}, {9, 1}, {5, 3}, {4, 4}, {4, 2}, {0, 5},
};
static_assert(std::size(filter_icons) == filter_type_count, "each type has an icon");
}

CMenuAsSlider::CMenuAsSlider(Look look, EditorServices& editor, const OvrinStorage* storage)
    : look(look), editor(editor), storage(storage)
{
    setSize(133, 22);
}

void CMenuAsSlider::setDeactivated(bool now)
{
    if (now != std::exchange(deactivated, now)) repaint();
}

// ---- Its look

void CMenuAsSlider::onSkinChanged()
{
    // Cleared first, because some paths below leave them unset, and a bitmap of the former skin
    // would go on being drawn.
    background = backgroundHover = glyphs = glyphsHover = nullptr;
    if (!skin || !bitmaps) return;
    background = skin->backgroundBitmapForControl(skinControl, bitmaps);
    if (background) {
        if (const auto id = skin->propertyValue(skinControl, Property::HOVER_IMAGE))
            backgroundHover = bitmaps->getBitmapByStringID(*id);
    }
    else {
        background =
            bitmaps->getBitmap(look == filter ? Ovrin::Skin::FILTER_MENU : Ovrin::Skin::MENU_AS_SLIDER);
        backgroundHover = skin->hoverBitmapOverlayForBackgroundBitmap(background, bitmaps, Skin::HOVER);
    }
    // Comes before the layout, which needs to know whether there is an icon, its size and its
    // side.
    if (look == filter) readGlyph();
    layOut();
    repaint();
}

void CMenuAsSlider::readGlyph()
{
    const auto text = [&](Property::Properties property, const char* otherwise) {
        return skin->propertyValue(skinControl, property, otherwise);
    };
    const auto pixels = [&](Property::Properties property) {
        // At least 1, since mouseDrag() divides by the icon's width.
        return float(std::max(1, Ovrin::UI::parseSkinNumber(text(property, "18"), 18)));
    };
    if (text(Property::GLYPH_ACTIVE, "true") == "false") return;
    glyphSide = text(Property::GLYPH_PLACEMENT, "left");
    glyphSize = {pixels(Property::GLYPH_W), pixels(Property::GLYPH_H)};
    // A skin's own sheet has to be arranged like filter_icons, as drawGlyph() finds the frame
    // there for either sheet.
    glyphs = bitmaps->getBitmapByStringID(text(Property::GLYPH_IMAGE, ""));
    if (glyphs)
        glyphsHover = bitmaps->getBitmapByStringID(text(Property::GLYPH_HOVER_IMAGE, ""));
    else {
        glyphs = bitmaps->getBitmap(Ovrin::Skin::FILTER_ICONS);
        glyphsHover = skin->hoverBitmapOverlayForBackgroundBitmap(glyphs, bitmaps, Skin::HOVER);
    }
}

void CMenuAsSlider::layOut()
{
    auto area = getLocalBounds().toFloat();
    bar = area.withTrimmedTop(2.f).withTrimmedBottom(2.f);
    // Without an icon this stays empty, so no press can land in it and start a drag.
    glyph = {};
    if (!glyphs) return;
    const auto [width, height] = glyphSize;
    if (glyphSide == "above" || glyphSide == "below") {
        const bool is_above = glyphSide == "above";
        (is_above ? bar.removeFromTop(height) : bar.removeFromBottom(height));
        glyph = is_above ? area.removeFromTop(height) : area.removeFromBottom(height);
    }
    else {
        const bool is_right = glyphSide == "right";
        (is_right ? bar.removeFromRight(width) : bar.removeFromLeft(width));
        glyph = is_right ? area.removeFromRight(width) : area.removeFromLeft(width);
    }
    // An icon of 18 x 18 at the left of 133 x 22 gets a strip of 18 x 22 and sits at 2 to 20
    // within it; the bar covers 18 to 133.
    glyph = juce::Rectangle(width, height).withCentre(glyph.getCentre());
}

void CMenuAsSlider::paint(juce::Graphics& g)
{
    for (auto* bitmap : {background, hovered ? backgroundHover : nullptr})
        if (bitmap) bitmap->draw(g, bar);
    if (skin) drawTexts(g);
    if (glyphs) drawGlyph(g);
}

void CMenuAsSlider::drawTexts(juce::Graphics& g) const
{
    const auto font = mainLabelFont();
    g.setFont(font);
    const auto write = [&](const std::string& text, juce::Rectangle<float> place, const std::string& color,
                           juce::Justification side) {
        g.setColour(skin->getColor(color));
        g.drawText(drawable_text(text_that_fits(text, font, place.getWidth())), place, side, false);
    };
    const auto value_text = editor.parameterText(parameter);
    if (look == filter) {
        write(value_text, bar.withTrimmedLeft(6.f).withTrimmedRight(20.f).withTrimmedTop(1.f),
              hovered ? "filtermenu.value.hover" : "filtermenu.value", juce::Justification::centredLeft);
        return;
    }
    const char* state = deactivated ? ".deactivated" : hovered ? ".hover" : "";
    write(value_text, bar.withTrimmedLeft(46.f).withTrimmedRight(14.f), std::string("menu.value") + state,
          juce::Justification::centredRight);
    write(label, bar.withTrimmedLeft(6.f).withWidth(42.f), std::string("menu.name") + state,
          juce::Justification::centredLeft);
}

void CMenuAsSlider::drawGlyph(juce::Graphics& g) const
{
    const auto index = std::size_t(std::max(0, range.at(value) - range.min));
    // A value past the table has no icon, and one below the range takes the first.
    if (index >= std::size(filter_icons)) return;
    const auto& [column, row] = filter_icons[index];
    const juce::Point<float> frame(float(column) * glyphSize.x, float(row) * glyphSize.y);
    for (auto* bitmap : {glyphs, hovered ? glyphsHover : nullptr})
        if (bitmap) bitmap->draw(g, glyph, frame);
}

// ---- The mouse

void CMenuAsSlider::mouseDown(const juce::MouseEvent& event)
{
    // The left button on the icon drags or, on a double click, chooses the lowest entry. Other
    // presses are passed on as the right button's, unless the control is deactivated.
    if (event.mods.isLeftButtonDown() && glyph.contains(event.position)) {
        if (cursor.clicks(event) == 2) {
            editOnce(range.normalized(range.min));
            return;
        }
        cursor.press(event, storage && Ovrin::UI::cursorKeptVisible(*storage));
        dragged = {};
        direction = undecided;
        beginEdit();
    }
    else if (onModifierClick && !deactivated)
        onModifierClick(changed_press(event, event.mods.withFlags(juce::ModifierKeys::rightButtonModifier),
                                      event.getNumberOfClicks()));
}

// A third of the icon's width is one step, to the right or downwards as it began.
void CMenuAsSlider::mouseDrag(const juce::MouseEvent& event)
{
    if (!isBeingEdited()) return;
    dragged += cursor.movement(event);
    // An icon 18 wide makes a step of 6 pixels.
    const auto steps = dragged * 3.f / glyph.getWidth();
    // The direction is settled once per press. The vertical is tested first, so a diagonal
    // movement that passes one step in both counts as upright.
    if (direction == undecided)
        direction = std::abs(steps.y) > 1.f ? upright : std::abs(steps.x) > 1.f ? sideways : undecided;
    const float distance = direction == upright ? steps.y : direction == sideways ? steps.x : 0.f;
    if (std::abs(distance) <= 1.f) return;
    // The rest is dropped: 20 pixels in one event still make one step.
    dragged = {};
    change(valueAfter(distance > 0.f ? 1 : -1));
}

void CMenuAsSlider::mouseUp(const juce::MouseEvent& event)
{
    if (!isBeingEdited()) return;
    cursor.release(event);
    endEdit();
}

void CMenuAsSlider::mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails& details)
{
    const int notches = wheel.collect(details);
    // Positive notches go back an entry, one at a time however many came together. During a drag
    // they are collected but change nothing.
    if (notches && !isBeingEdited()) editOnce(valueAfter(notches > 0 ? -1 : 1));
}

// In the menu's order, round and round.
float CMenuAsSlider::valueAfter(int step) const
{
    const int now = range.at(value);
    // Adding count keeps the remainder from being negative: from 0 by -1 among 5 gives 4.
    const auto next = [step](int at, int count) { return (at + step + count) % count; };
    const int count = range.max + 1;
    // The order is used if it has range.max + 1 places and at least one entry that isn't negative;
    // without such an entry the loop below would never end. Otherwise the numbers themselves are
    // gone through.
    if (int(order.size()) != count || std::ranges::none_of(order, [](int entry) { return entry >= 0; }))
        return range.normalized(range.min + next(now - range.min, std::max(1, count - range.min)));

    // Negative entries are skipped: in {2, -1, 0}, a step forward from 2 passes -1 and ends at 0.
    // A value that isn't in the order steps from its first place.
    const auto found = std::ranges::find(order, now);
    int at = next(found == order.end() ? 0 : int(found - order.begin()), count);
    while (order[std::size_t(at)] < 0) at = next(at, count);
    return range.normalized(order[std::size_t(at)]);
}
