#pragma once

#include "gui/controls/snapshot_menu.h"

struct OscillatorStorage;

// Shows the type of an oscillator, and opens the menu of all types. The wheel goes through their snapshots.
class COscMenu final : public CSnapshotMenu
{
public:
    COscMenu(EditorServices&, OvrinStorage&, const OscillatorStorage&, ChosenSnapshot&);

    void paint(juce::Graphics&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void onSkinChanged() override;
    void applyEntry(int type, const TiXmlElement& settings) override;
    int presentType() const;
    int snapshotAfter(int step) const;

    const OscillatorStorage& oscillator;
    bool hasCapitals = false;
    juce::Font font;
    juce::Justification alignment = juce::Justification::centred;
    juce::Point<int> textOffset;
    WheelNotches wheel;
};
