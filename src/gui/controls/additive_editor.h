#pragma once

#include "common/patch/records.h"
#include "gui/controls/value_control.h"
#include "gui/window/cursor_control.h"

class EditorServices;
class OvrinStorage;

bool plays_additive_wave(const OscillatorStorage&);

// The sixteen harmonics of an additive wave, from -1 to 1: a slider for each, and a menu of whole waves for
// the right button. It lies over the oscillator's wave while it is open.
class AliasAdditive final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    AliasAdditive(EditorServices&, OvrinStorage&, int scene, int oscillator);

    bool isOpen() const; // the patch knows, so it stays open while the window is closed

    bool hitTest(int x, int y) override;
    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

    static constexpr int harmonics = 16;

private:
    int harmonicAt(float x) const;           // the nearest
    template <class Edit> void change(Edit); // of the harmonics, while the voices play them
    void setHarmonic(const juce::MouseEvent&);
    void openMenu(juce::Point<int>);

    EditorServices& editor;
    OvrinStorage& storage;
    const int scene, index;
    OscillatorStorage& osc;
    Ovrin::UI::CursorControlAdapter cursor;
    int dragged = -1; // harmonic; -1: none
};
