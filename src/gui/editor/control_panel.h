#pragma once

#include "common/layout/connectors.h"
#include "common/patch/records.h"
#include "gui/controls/midi_learn_overlay.h"
#include "gui/skin/skin.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class CEffectSettings;
class CFxMenu;
class CLFOGui;
class CModulationSourceButton;
class CNumberField;
class COscillatorDisplay;
class COvrinSlider;
class COvrinVuMeter;
class CSwitchControl;
class CVerticalLabel;
class OvrinGUIEditor;
class ValueControl;

// All controls that are on show, over the window's background. It is made anew for each patch, scene and tab,
// and fills itself from the skin and the patch.
class ControlPanel final : public juce::Component
{
public:
    using Place = std::shared_ptr<Ovrin::UI::Skin::Control>; // where and how the skin wants a control

    explicit ControlPanel(OvrinGUIEditor&);
    ~ControlPanel() override;

    // Null for parameters that aren't on show.
    ValueControl* controlOf(int parameter) const { return ofParameter[std::size_t(parameter)]; }

    // Brings a control up to date with its parameter, and displays that draw it.
    void show(const Parameter&);
    void showAll();
    void showWhatDependsOn(const Parameter&);
    void showModulatorNames();
    void showMidiLearn(const juce::Component* control); // that waits for a controller; null: none does

    // A parameter's value as its control counts it, and back. Only where the scenes share
    // the keys, they differ.
    static float shownValue(const Parameter&);
    float valueOf(const Parameter&, const ValueControl&) const;

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override; // on the background

    std::vector<COvrinSlider*> sliders;
    std::array<CModulationSourceButton*, n_modsources> sources{}; // null: shares a button, or has none
    std::vector<COvrinVuMeter*> fxMeters;                         // of the effect on show

    // What else follows the engine. Null where the skin hides it.
    COvrinVuMeter* level = nullptr;
    CSwitchControl *mpe = nullptr, *tuning = nullptr, *msegButton = nullptr;
    CNumberField* polyphony = nullptr;
    CVerticalLabel* lfoTitle = nullptr;
    CEffectSettings* effectSettings = nullptr;
    COscillatorDisplay* oscDisplay = nullptr;
    CLFOGui* lfoDisplay = nullptr;

private:
    // ---- Controls that a skin places (skin_controls.cpp)
    struct Wanted
    {
        const Place& place;
        Parameter* parameter; // null: the control belongs to none
        int style;
    };
    struct Maker;
    static const Maker makers[];
    std::unique_ptr<ValueControl> makeSlider(const Wanted&) const;
    std::unique_ptr<ValueControl> makeFilterMenu(const Wanted&) const;
    std::unique_ptr<ValueControl> makeChoice(const Wanted&) const;
    std::unique_ptr<ValueControl> makeSwitch(const Wanted&) const;
    std::unique_ptr<ValueControl> makeNumberField(const Wanted&) const;
    std::unique_ptr<ValueControl> makeLfoDisplay(const Wanted&) const;
    std::unique_ptr<ValueControl> makeOscillatorMenu(const Wanted&) const;
    std::unique_ptr<ValueControl> makeEffectMenu(const Wanted&) const;
    ValueControl* createSkinControl(const Wanted&);

    // ---- The window's parts, from below
    void addModulationSources(); // modulation_display.cpp
    void addEffectPanel();
    void addMenuButtons();
    void addPatchButtons();
    void addSwitches(); // of what is no parameter
    void addDisplays();
    void addParameters();
    void addLabels();

    // Other than a plain one; answers whether it was taken.
    using Click = std::function<bool(const juce::MouseEvent&)>;
    Click unlessMiddle(Click);
    Place placeOf(const Ovrin::Skin::Connector&) const; // null where the skin hides it
    bool isOnShow(const Parameter&) const;
    void followParameter(ValueControl&, Parameter&);
    template <class T> T* widget(Ovrin::Skin::Connector::NonParameterConnection);
    template <class T> T* add(std::unique_ptr<T>, juce::Rectangle<int>);

    OvrinGUIEditor& editor;
    std::vector<std::unique_ptr<juce::Component>> components;
    CFxMenu* fxMenu = nullptr;
    CMidiLearnOverlay midiLearn;
    std::array<ValueControl*, n_total_params> ofParameter{};
    std::unordered_map<std::string, std::string> labels; // of the parameters on show, by UI identifier
};

template <class T> T* ControlPanel::add(std::unique_ptr<T> component, juce::Rectangle<int> bounds)
{
    T* added = component.get();
    added->setBounds(bounds);
    addAndMakeVisible(*added);
    components.push_back(std::move(component));
    return added;
}
