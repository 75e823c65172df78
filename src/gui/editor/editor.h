#pragma once

#include "common/patch/records.h"
#include "common/storage/messages.h"
#include "gui/controls/editor_services.h"
#include "gui/controls/ovrin_slider.h"
#include "gui/controls/snapshot_menu.h"
#include "gui/editor/editor_host.h"
#include "gui/editor/patch_view.h"
#include "gui/editor/subject.h"
#include "gui/skin/skin_catalog.h"
#include "gui/window/host_calls.h"
#include "gui/window/menu.h"
#include "gui/window/overlays.h"
#include "gui/window/view.h"
#include "gui/window/window_zoom.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

class ControlPanel;
class InfoWindow;
class OvrinSynthesizer;
struct StoreEntries;
class ValueControl;

// The window of the synthesizer: builds its controls from the skin, follows the engine 20 times a second and
// hands on what the user does. The engine never calls it. UI thread only.
class OvrinGUIEditor final : public HostOfWindow<std::unique_ptr<EditorHost>>,
                             public WindowContent,
                             public EditorServices,
                             public juce::FileDragAndDropTarget,
                             private juce::Timer,
                             private juce::AsyncUpdater
{
public:
    explicit OvrinGUIEditor(OvrinSynthesizer&, std::unique_ptr<EditorHost> = std::make_unique<EditorHost>());
    ~OvrinGUIEditor() override;

    OvrinSynthesizer& synth;

    // ---- What is on show
    PatchView view;
    void useAlternate(int source, bool);
    bool isEditingModulation() const { return editsModulation; }
    Parameter& parameterAt(int id) const;
    Subject subjectAt(int id) const;
    // Calls with the parameter, which stays what it is meanwhile. False: it has become another one before.
    bool lookAt(const Subject&, const std::function<void(Parameter&)>&) const;

    ChosenSnapshot& chosenOscillator() { return chosen->oscillators[view.scene()][view.oscillator()]; }
    ChosenSnapshot& chosenEffect();

    void selectOscillator(int);
    void selectModulator(int source); // for the panel of LFOs
    void modulationSourceClicked(int source, bool on_right_edge);
    void toggleModulationEditing();
    void requestRebuild(); // of the controls in all windows, as soon as nothing is open that belongs to one
    void writeViewState() const;

    // ---- Look (editor_look.cpp)
    const std::shared_ptr<Ovrin::UI::Skin>& skin() const { return currentSkin; }
    const std::shared_ptr<OvrinBitmaps>& bitmaps() const { return bitmapStore; }
    ColourFinder colours() const;
    Overlays& overlays() { return *panels; }
    void setupSkinFromEntry(const SkinCatalog::Entry&); // the default skin when it can't be read
    void reloadSkin();                                  // from its folder
    void rescanFolders(); // aside. After that the skin is shown anew, or the default one when it has gone

    float zoomPercent() const { return zoomFactor; }
    const WindowZoom& zoomLimits() const { return limits; }
    void setZoom(float percent, bool resize_window = true);

    // ---- For menus and dialogs. Their actions run, with the answer of a dialog, when the editor may be
    // gone: with `later`, nothing happens then.
    template <class Action> auto later(Action&& action)
    {
        return [editor = juce::Component::SafePointer(this),
                action = std::forward<Action>(action)](const auto&... answer) {
            if (editor) action(*editor, answer...);
        };
    }
    template <class Action> auto inThisPatch(Action&& action) // nor when another one has come
    {
        return later([patch = shownPatch, action = std::forward<Action>(action)](OvrinGUIEditor& editor,
                                                                                 const auto&... answer) {
            if (editor.patchNumber() == patch) action(editor, answer...);
        });
    }
    // A file that ends in the extension, or a folder.
    using FileTaker = std::function<void(const std::string& path)>;
    void chooseFile(const std::string& initial_folder, const std::string& extension,
                    const std::string& description, FileTaker, bool choose_folder = false);
    static std::string resolveHelpUrl(const std::string& page); // "#..." is an anchor in the manual
    void openMenu(Menu, juce::Component& button);
    void openMenuAtMouse(Menu);
    void openMenuAtMouse(Menu, int parameter); // with what the host offers for it
    void edit(const Subject&, float value01);  // as the user would, with one gesture for the host
    void edit(int id, float value01) { edit(subjectAt(id), value01); }
    juce::Component* controlOf(int parameter) const; // null: it isn't on show
    juce::Component* buttonOf(int source) const;
    int copiedTimeEditMode = 0;                          // of the envelope in the clipboard
    std::shared_ptr<const StoreEntries> unstoredEntries; // of the last store dialog, until they are a file

    // A small window beside a control, one at a time. It closes when any control is used, and when the host
    // brings something else to the place of its subject.
    void openTypein(std::unique_ptr<juce::Component>, const Subject&);
    void closeTypein();
    bool isTypeinOpen() const { return typein != nullptr; }

    // ---- What controls ask (editor_services.cpp)
    void beginEdit(int parameter) override;
    void setParameter(int id, float value01) override { moveParameter(subjectAt(id), value01, false); }
    void moveParameter(const Subject&, float value01, bool snap); // to the next round value
    void endEdit(int parameter) override;
    std::string parameterText(int parameter) const override;
    void projectChanged() override;
    void projectChanges() override { hasOpenChange = true; }
    bool showsPresentPatch() const override;
    void holdControl(bool held) override;
    void highlightModSourcesOfParameter(int parameter) override;
    void clearModSourceHighlights() override;
    void refreshModulationDisplay() override;
    void swapMacros(int first, int second) override;
    void openModulationAmountTypein(int source, juce::Component& slider, int parameter) override;
    void handleLfoShapeChange(int before, int now) override;
    bool isMsegEditorOpen() const override;
    void showMsegEditor() override;
    void closeMsegEditor() override;
    void requestOscillator(int type, const TiXmlElement& settings) override;
    void requestEffect(int slot, const EffectSetting&) override;
    void requestWavetable(OscillatorStorage&, const std::string& file) override;
    void openWavetableFile(OscillatorStorage&) override;
    void loadWavetable(OscillatorStorage&, const std::string& file); // which makes it one that plays them
    void moveFxSlot(int source, int target, FxMove) override;
    void selectFxSlot(int slot) override;
    void showFxSettingsMenu(int scene) override;
    int currentPatch() const override;
    int currentCategory() const override;
    void requestPatch(const std::string& file) override;
    void openPatchFile() override;
    void promptForText(const std::string& initial, const std::string& prompt, const std::string& title,
                       TextTaker) override;
    std::string helpUrl(const std::string& key) const override;
    void openUrl(const std::string& url) override;
    void dismissAboutBox() override;
    void showAboutBox(int grid = 0); // above 0: lines at that distance, for makers of skins

    // ---- The window
    float zoom() const override { return zoomFactor / 100.f * limits.screenScale; }
    void screenScaled(float scale) override;
    bool constrainWindow(int& width, int& height) const override;
    juce::Point<int> smallestWindow() const override;
    void windowResized(int width, int height) override;
    bool keyPressed(const juce::KeyPress&) override;
    bool isInterestedInFileDrag(const juce::StringArray&) override;
    void filesDropped(const juce::StringArray&, int x, int y) override;

    void runIdleCycle(); // follow_engine.cpp

    // ---- For the controls of parameters
    // By another button than the left one, or with a key. True: the click was taken.
    bool parameterClicked(ValueControl&, const Subject&, const juce::MouseEvent&);
    bool editsDepthOf(int parameter) const; // and not its value
    void moveDepth(COvrinSlider&, const Subject&);
    void setDepth(const Parameter&, int source, float depth01);
    void controlReleased(const ValueControl&);

private:
    void parentHierarchyChanged() override;
    void mouseDown(const juce::MouseEvent&) override { noteUse(); } // anywhere in it

    // ---- Following the engine (follow_engine.cpp)
    void timerCallback() override { runIdleCycle(); }
    void handleAsyncUpdate() override { rebuildIfPossible(); }
    bool isBusy() const; // with the user, whose work would be lost with the controls
    void rebuildIfPossible();
    void restoreViewState();
    void followPatchRequest();
    void followStatus();
    void followLevels();
    void followMidiLearn();
    void showMessages();
    std::optional<Messages::Message> shownMessage; // the last one, which may still be open
    unsigned messagePatch = 0;                     // the number of the present patch when it came

    void rebuildControls();
    // An instance may have several windows. Its news come once: whoever finds them tells the others. What it
    // has to say to the user is for the one that was used last.
    template <class Tell> void tellWindows(const Tell& tell)
    {
        for (auto* window : windows)
            if (&window->synth == &synth) tell(*window);
    }
    static inline std::vector<OvrinGUIEditor*> windows; // of all instances, by their last use
    void noteUse();
    void showProject();
    void showPatch();
    void showUsedEffect();
    void showParameter(int);

    void followModulator();
    void endOpenEdits();
    void endOpenChange();
    float defaultOf(const Parameter&, bool as_key) const;
    void showValue(int parameter);
    bool isPresent(const Subject&) const;
    unsigned patchNumber() const; // of the engine, which may have another one before it is on show
    unsigned shownPatch = 0;      // its number
    // False without a change when another patch has come: it was meant for the one on show.
    bool changeShownPatch(const std::function<void()>& change) const;
    void requestForShownPatch(const std::function<void()>& request); // which the engine carries out
    void switchOnEmptySlot(int slot);

    // ---- Modulation (modulation_display.cpp)
    COvrinSlider::Modulation modulationOf(int parameter) const;
    void showModulationSources();

    // ---- Look (editor_look.cpp)
    bool useSkin(std::shared_ptr<Ovrin::UI::Skin>);
    std::string useSkinOrDefault(const std::shared_ptr<Ovrin::UI::Skin>&);
    void tellOfUnreadableSkin();
    void followFolders();
    void changeSkin(std::shared_ptr<Ovrin::UI::Skin>, const std::string& complaint);
    void drawIcon(juce::Graphics&, juce::Rectangle<int>) const;

    std::shared_ptr<Ovrin::UI::Skin> currentSkin;
    std::shared_ptr<OvrinBitmaps> bitmapStore;
    std::string unreadableSkin; // why the user's choice isn't on show
    WindowZoom limits;
    float zoomFactor = 100.f; // percent

    struct Chosen
    {
        ChosenSnapshot oscillators[n_scenes][n_oscs], effects[n_fx_slots];
    };
    std::shared_ptr<Chosen> chosen = std::make_shared<Chosen>(); // in any window of the instance
    std::unique_ptr<ControlPanel> controls; // below the overlays
    std::unique_ptr<InfoWindow> info;
    std::unique_ptr<Overlays> panels;
    std::pair<int, int> editedEnvelope; // scene and source that the envelope editor is open for
    std::unique_ptr<juce::Component> typein, aboutBox;
    static void discard(std::unique_ptr<juce::Component>);
    std::optional<Subject> typedSubject;

    bool editsModulation = false;
    int pointedParameter = -1; // the mouse is over its slider
    bool rebuildRequested = false;
    bool awaitsFolders = false; // that are being read
    bool isAttached = false;    // to a window
    bool isControlHeld = false;
    int patchCountdown = -1; // cycles until a patch that was asked for is missed; -1: none was
    std::multiset<int> openEdits;
    bool hasOpenChange = false; // in what no parameter stands for
};
