/*
 * Declares the strip of controls that edits an envelope's modes and grid. What the user changes
 * goes into the EditedEnvelope; after changes from elsewhere, the owner has to call
 * envelopeChanged to bring the controls up to date.
 */
#pragma once

#include "gui/controls/hswitch.h"
#include "gui/controls/number_field.h"
#include "gui/controls/switch_control.h"
#include "gui/mseg/edited_envelope.h"
#include "gui/mseg/envelope_gestures.h"

#include <string>
#include <vector>

class EditorServices;

// The strip below an envelope: how its nodes move, what it is for, and its grid.
class MSEGControlRegion final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    MSEGControlRegion(EditorServices&, OvrinStorage&, EditedEnvelope&, MovementMode);

    // May stay empty; it hears of choices by switch and by menu alike.
    std::function<void(MovementMode)> onMovementMode;

    void envelopeChanged();
    void paint(juce::Graphics&) override;

private:
    struct Option
    {
        std::string name;
        float value;
    };
    using Options = std::vector<Option>; // none: on or off

    void onSkinChanged() override;
    void add(ValueControl&, juce::Rectangle<int>, const std::string& title, const Options&);
    void openMenu(ValueControl&, const std::string& title, const Options&);
    template <class Edit> void letChange(ValueControl&, Edit); // the envelope

    // Both are only referred to and must outlive this strip.
    EditorServices& editor;
    EditedEnvelope& envelope;
    CHSwitch2 movementMode{1, 3}, editMode{1, 2}, loopMode{1, 3};
    CSwitchControl timeSnap, valueSnap;
    CNumberField timeDivisions, valueDivisions;
};
