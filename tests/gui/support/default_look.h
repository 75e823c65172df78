#pragma once

#include "gui/skin/skin.h"

#include <memory>

// The default skin, for controls that a test draws.
struct DefaultLook
{
    std::shared_ptr<OvrinBitmaps> bitmaps = std::make_shared<OvrinBitmaps>();
    std::shared_ptr<Ovrin::UI::Skin> skin =
        std::make_shared<Ovrin::UI::Skin>(FACTORY_DATA, "default.ovrin-skin/");

    DefaultLook() { skin->reloadSkin(bitmaps); }

    // As the skin places it, and at that size.
    template <class Control> void dress(Control& control, const char* connector) const
    {
        const auto placed = skin->findOrAddControl(Ovrin::Skin::Connector::connectorByID(connector));
        if (placed->w > 0) control.setSize(placed->w, placed->h);
        control.setSkin(skin, bitmaps, placed);
    }
};
