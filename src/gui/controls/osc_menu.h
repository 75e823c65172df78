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
    int present_type() const;
    int snapshot_after(int step) const;

    const OscillatorStorage& oscillator;
    bool has_capitals = false;
    juce::Font font;
    juce::Justification alignment = juce::Justification::centred;
    juce::Point<int> text_offset;
    WheelNotches wheel;
};
