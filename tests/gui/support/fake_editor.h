/*
 * Stands in for the editor when a control is tested alone. A request is added to one string, in
 * the order in which it came, and a test compares that string with what it expects. Questions are
 * answered from public fields, which the test sets beforehand; requests don't change them.
 */
#pragma once

#include "common/base/numbers.h"
#include "common/base/xml.h"
#include "common/effects/effect_slot.h"
#include "gui/controls/editor_services.h"
#include "platform/files.h"

#include <string>
#include <utility>

// An editor that writes down what controls ask of it: "begin 7; set 7 0.50; end 7; ".
class FakeEditor : public EditorServices
{
public:
    std::string calls;
    std::string valueText = "440.00 Hz"; // of every parameter
    std::string typedText = "typed";     // the answer to every question
    // Set by the test alone: showMsegEditor() and closeMsegEditor() are noted but leave it as it
    // is.
    bool msegEditorOpen = false;
    int patch = -1, category = -1;

    // Empties the record, so that the next check sees only what came after this one.
    std::string takeCalls() { return std::exchange(calls, {}); }

    void beginEdit(int parameter) override { note("begin", parameter); }
    void setParameter(int parameter, float value) override { note("set", parameter, fixed_text(value, 2)); }
    void endEdit(int parameter) override { note("end", parameter); }
    std::string parameterText(int) const override { return valueText; }
    void projectChanged() override { note("changed"); }
    // Leaves no note, like holdControl(), so neither turns up in what a test expects.
    void projectChanges() override {}
    bool showsPresentPatch() const override { return true; }
    void holdControl(bool) override {}
    void highlightModSourcesOfParameter(int parameter) override { note("highlight", parameter); }
    void clearModSourceHighlights() override { note("no highlight"); }
    void refreshModulationDisplay() override { note("refresh"); }
    void swapMacros(int first, int second) override { note("swap", first, second); }
    void openModulationAmountTypein(int source, juce::Component&, int parameter) override
    {
        note("type depth", source, parameter);
    }
    void handleLfoShapeChange(int before, int now) override { note("shape", before, now); }
    bool isMsegEditorOpen() const override { return msegEditorOpen; }
    void showMsegEditor() override { note("open envelope editor"); }
    void closeMsegEditor() override { note("close envelope editor"); }
    void requestOscillator(int type, const TiXmlElement& settings) override
    {
        // Of the settings, only the name is noted.
        note("oscillator", type, xml::text_attribute(settings, "name"));
    }
    void requestEffect(int slot, const EffectSetting& setting) override
    {
        note("effect", slot, setting.type);
    }
    void requestWavetable(OscillatorStorage&, const std::string& file) override
    {
        // Only the name without folder and extension, so that the text doesn't depend on where a
        // test keeps its files: "some/folder/Saw.wav" gives "Saw".
        note("wavetable", platform::path_to_utf8(platform::path_from_utf8(file).stem()));
    }
    void openWavetableFile(OscillatorStorage&) override { note("open wavetable file"); }
    void moveFxSlot(int source, int target, FxMove move) override { note("fx", source, target, int(move)); }
    void showFxSettingsMenu(int scene) override { note("fx settings", scene); }
    void selectFxSlot(int slot) override { note("select fx", slot); }
    int currentPatch() const override { return patch; }
    int currentCategory() const override { return category; }
    void openPatchFile() override { note("open patch file"); }
    void requestPatch(const std::string& file) override { note("patch", file); }
    void promptForText(const std::string& initial, const std::string& prompt, const std::string& title,
                       TextTaker take) override
    {
        note("ask", initial, prompt, title);
        // Answers at once, before this function returns. Whatever the control does with the text
        // is therefore noted right after "ask".
        take(typedText);
    }
    std::string helpUrl(const std::string& key) const override { return "https://help/" + key; }
    void openUrl(const std::string& url) override { note("open", url); }
    void dismissAboutBox() override { note("close about box"); }

private:
    // Details are numbers or strings. Anything else is converted before it gets to note(), as
    // setParameter() does with its value and moveFxSlot() with its move.
    static std::string text(int number) { return std::to_string(number); }
    static std::string text(const std::string& text) { return text; }
    // Puts a space before each detail and "; " after the last: note("swap", 1, 2) adds "swap 1 2;
    // ". Strings aren't quoted, so an empty one shows as two spaces in a row.
    template <class... Details> void note(const char* what, const Details&... details)
    {
        calls += what;
        ((calls += " " + text(details)), ...);
        calls += "; ";
    }
};
