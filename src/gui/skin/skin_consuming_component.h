#pragma once

#include "gui/skin/skin.h"

#include <memory>
#include <utility>

namespace Ovrin::UI
{
// What every control of the editor has beside its juce::Component: the skin, the window's images, and how the
// skin placed it. The editor sets them right after making the control.
class SkinConsumingComponent
{
public:
    virtual ~SkinConsumingComponent() = default;

    void setSkin(std::shared_ptr<Skin> new_skin, std::shared_ptr<OvrinBitmaps> new_bitmaps = {},
                 std::shared_ptr<Skin::Control> new_control = {})
    {
        skin = std::move(new_skin);
        bitmaps = std::move(new_bitmaps);
        skinControl = std::move(new_control);
        onSkinChanged();
    }

protected:
    virtual void onSkinChanged() {} // to fetch what it draws with

    std::shared_ptr<Skin> skin;
    std::shared_ptr<OvrinBitmaps> bitmaps;
    std::shared_ptr<Skin::Control> skinControl;
};
}
