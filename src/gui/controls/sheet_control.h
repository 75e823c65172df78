#pragma once

#include "gui/controls/value_control.h"

// A sheet of frames, with the sheets that lie over it while the mouse does.
struct Sheet
{
    CScalableBitmap* image = nullptr;
    CScalableBitmap* hover = nullptr;
    CScalableBitmap* hover_on = nullptr; // over the frame of the value
};

// A value control that is drawn as a frame of a sheet.
class SheetControl : public ValueControl
{
public:
    // Without a picture of its own it shows the one that its skin gives it.
    explicit SheetControl(CScalableBitmap* picture = nullptr) : picture(picture) {}

protected:
    void onSkinChanged() override;

    std::optional<int> skinNumber(Ovrin::UI::Skin::Property) const;

    Sheet sheet;

private:
    CScalableBitmap* const picture;
};
