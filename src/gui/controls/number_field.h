#pragma once

#include "gui/controls/number_field_modes.h"
#include "gui/controls/sheet_control.h"

class OvrinStorage;

// A number that is dragged, upwards or to the right.
class CNumberField final : public SheetControl
{
public:
    // The storage has the user's preferences.
    explicit CNumberField(const OvrinStorage* = nullptr, CScalableBitmap* picture = nullptr);

    void setControlMode(int); // one of NumberFieldMode's; a skin's control may say another

    void setValue(float) override;
    int getIntValue() const { return mode().range.at(value); }
    void setIntValue(int number) { setValue(mode().range.normalized(number)); }

    void setPlayingVoices(int); // beside the limit of polyphony
    std::string text() const;

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void onSkinChanged() override;
    const NumberFieldMode& mode() const { return NumberFieldMode::of(modeNumber); }
    bool moveChangesValue(float by);

    const OvrinStorage* const storage;
    int modeNumber = 1;
    int playingVoices = 0;
    float position = 0.f; // as far as it was dragged, between the steps too
};
