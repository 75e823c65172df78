/*
 * Chooses the bitmaps for a control drawn from a sheet, anew with each skin, and reads numbers
 * from the skin's properties.
 */
#include "gui/controls/sheet_control.h"

using Property = Ovrin::Skin::Component;
using Ovrin::UI::Skin;

void SheetControl::onSkinChanged()
{
    // Clears the old skin's bitmaps first, so that none remain if there is no new skin.
    sheet = {};
    if (!skin || !bitmaps) return;
    sheet.image = picture ? picture : skin->backgroundBitmapForControl(skinControl, bitmaps);

    // An image named by the skin wins; otherwise the overlay is looked up by the base sheet, which
    // must therefore be set before.
    const auto overlay = [&](Skin::Property property, Skin::HoverType type) {
        const auto name = skin->propertyValue(skinControl, property);
        return name ? bitmaps->getBitmapByStringID(*name)
                    : skin->hoverBitmapOverlayForBackgroundBitmap(sheet.image, bitmaps, type);
    };
    sheet.hover = overlay(Property::HOVER_IMAGE, Skin::HOVER);
    sheet.hover_on = overlay(Property::HOVER_ON_IMAGE, Skin::HOVER_OVER_ON);
    repaint();
}

std::optional<int> SheetControl::skinNumber(Skin::Property property) const
{
    const auto text = skin ? skin->propertyValue(skinControl, property) : std::nullopt;
    if (!text) return {};
    // Text that reads as true gives 1; other text is parsed as a number.
    return Ovrin::UI::parseSkinBool(*text) ? 1 : Ovrin::UI::parseSkinNumber(*text);
}
