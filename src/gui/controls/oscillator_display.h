#pragma once

#include "gui/controls/additive_editor.h"

#include <functional>

// Shows the wave of one oscillator. Those that play wavetables have a bar below it, with the wavetable's
// name, which opens a menu of all, and arrows to the ones beside it.
// An additive wave can be edited in its place.
class COscillatorDisplay final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    COscillatorDisplay(EditorServices&, OvrinStorage&, int scene, int oscillator);

    std::function<bool(const juce::MouseEvent&)> onModifierClick; // the middle button's

    void refreshIfShowsParameter(int parameter);

    void resized() override;
    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseMove(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;

private:
    void onSkinChanged() override;

    enum Zone
    {
        nowhere,
        previous_wavetable,
        wavetable_name,
        next_wavetable,
        editor_button
    };
    juce::Rectangle<float> placeOf(Zone) const;
    Zone zoneAt(juce::Point<float>) const;
    void hover(Zone);

    juce::Colour colour(const char* name, bool is_hovered = false) const;
    void drawGrid(juce::Graphics&) const;
    void drawWave(juce::Graphics&) const;
    void drawPlate(juce::Graphics&, Zone) const;
    void drawArrow(juce::Graphics&, Zone) const;
    void drawEditorButton(juce::Graphics&) const;
    std::string wavetableText() const;

    EditorServices& editor;
    OvrinStorage& storage;
    const int scene, index;
    OscillatorStorage& osc;
    AliasAdditive additive;
    Zone hovered = nowhere;
};
