#pragma once

#include "common/patch/fx_slots.h"

#include <functional>
#include <string>

namespace juce
{
class Component;
}
struct EffectSetting;
struct OscillatorStorage;
class TiXmlElement;

// What controls and overlays ask of the editor around them. They know nothing else of it, so that tests can
// give them a fake. Parameters go by their id in the patch, modulation sources by their number, scenes and
// slots from 0.
class EditorServices
{
public:
    virtual ~EditorServices() = default;

    // ---- Edits. The host records what happens between begin and end as one gesture.
    virtual void beginEdit(int parameter) = 0;
    virtual void setParameter(int parameter, float value01) = 0; // as if its own control had been moved
    virtual void endEdit(int parameter) = 0;
    virtual std::string parameterText(int parameter) const = 0; // its value, for people

    // After an edit that no parameter stands for (steps, envelopes, routings, names):
    // the project has changed.
    virtual void projectChanged() = 0;
    // While a drag makes such an edit, whose end may never come: its control may go before.
    virtual void projectChanges() = 0;

    // False from the moment that another patch has come until its controls are there. What changes the patch
    // by itself asks this with one of its locks held: it was meant for the one before.
    virtual bool showsPresentPatch() const = 0;

    // ---- While the mouse holds a control, the window with its value stays, and no controls are made anew.
    virtual void holdControl(bool held) = 0;

    // ---- Modulation
    virtual void highlightModSourcesOfParameter(int parameter) = 0;
    virtual void clearModSourceHighlights() = 0;
    virtual void refreshModulationDisplay() = 0;
    virtual void swapMacros(int first, int second) = 0; // 0 to 7
    virtual void openModulationAmountTypein(int source, juce::Component& slider, int parameter) = 0;

    // ---- Modulators
    virtual void handleLfoShapeChange(int before, int now) = 0;
    virtual bool isMsegEditorOpen() const = 0;
    virtual void showMsegEditor() = 0; // of the modulator on show
    virtual void closeMsegEditor() = 0;

    // ---- Types with their settings, as a whole: they come with the next block
    virtual void requestOscillator(int type, const TiXmlElement& settings) = 0; // the one on show
    virtual void requestEffect(int slot, const EffectSetting&) = 0;
    virtual void requestWavetable(OscillatorStorage&, const std::string& file) = 0; // if it still plays them
    virtual void openWavetableFile(OscillatorStorage&) = 0;                         // that the user chooses

    // ---- Effects
    virtual void moveFxSlot(int source, int target, FxMove) = 0;
    virtual void selectFxSlot(int slot) = 0; // whose controls are on show
    virtual void showFxSettingsMenu(int scene) = 0;

    // ---- Patches
    virtual int currentPatch() const = 0;                   // in the storage's list; -1: not there
    virtual int currentCategory() const = 0;                // -1: in none
    virtual void requestPatch(const std::string& file) = 0; // UTF-8. Warns if it doesn't come
    virtual void openPatchFile() = 0;                       // that the user chooses

    // ---- Texts and pages
    using TextTaker = std::function<void(const std::string&)>;
    // At the mouse. Calls back once it is confirmed, if it is still about the same patch.
    virtual void promptForText(const std::string& initial, const std::string& prompt,
                               const std::string& title, TextTaker) = 0;
    virtual std::string helpUrl(const std::string& key) const = 0; // empty: there is no such page
    virtual void openUrl(const std::string& url) = 0;
    virtual void dismissAboutBox() = 0;
};
