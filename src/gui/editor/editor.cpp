/*
 * Sets up the synthesizer's window, renews its controls and takes it down, while the engine may
 * replace the patch at any time. A change of selection only asks for a rebuild: every window of
 * the instance gets a flag, and the controls are replaced later, when nothing is held or open.
 * Whatever outlasts an event keeps a Subject instead of a Parameter&, and lookAt() checks it under
 * the patch mutex before use. The view comes from the project in the constructor and goes back
 * there in the destructor, if the window was ever attached.
 */
#include "gui/editor/editor.h"

#include "common/storage/user_defaults.h"
#include "engine/synthesizer.h"
#include "gui/controls/modulation_source_button.h"
#include "gui/controls/modulation_sources.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/info_window.h"

#include <algorithm>

OvrinGUIEditor::OvrinGUIEditor(OvrinSynthesizer& synth, std::unique_ptr<EditorHost> owner)
    : HostOfWindow{std::move(owner)}, synth(synth), view(synth.storage),
      info(std::make_unique<InfoWindow>(*this)),
      panels(std::make_unique<Overlays>(
          *this, colours(), [this](juce::Graphics& g, juce::Rectangle<int> place) { drawIcon(g, place); }))
{
    // Before this window joins the list, so only others answer: windows of one instance share a
    // single Chosen, and the first one keeps its own.
    tellWindows([this](const OvrinGUIEditor& other) { chosen = other.chosen; });
    // The list runs from the least to the most recently used. A new window goes to the front until
    // noteUse() moves it to the end.
    windows.insert(windows.begin(), this);

    addMouseListener(this, true);
    setWantsKeyboardFocus(true);
    // The user's preference is only a start: restoreViewState() replaces it when the project has a
    // zoom of its own.
    zoomFactor = float(UserDefaults::get(synth.storage, preferences::zoom));
    restoreViewState();
    unreadableSkin = useSkinOrDefault(SkinCatalog::get().defaultSkin(synth.storage));
    // Only now, as the limits depend on the size and zoom levels of the skin that was just read.
    zoomFactor = limits.accepted(std::min(zoomFactor, limits.largestOnScreen(getScreenDimensions(*this))));
    rebuildControls();
    if (view.state().isMSEGOpen) showMsegEditor();
    startTimer(50);
}

OvrinGUIEditor::~OvrinGUIEditor()
{
    // First of all, so that nothing below can reach this window through tellWindows().
    std::erase(windows, this);
    stopTimer();
    cancelPendingUpdate();
    endOpenEdits();
    if (shownMessage && panels->isQuestionOpen()) // the next window shows it again
        synth.storage.messages.ask(shownMessage->text, shownMessage->title, shownMessage->answer);
    if (isAttached) {
        // Before editorClosed(), as the host relies on an open window for what it shows when a
        // project is saved.
        writeViewState();
        host->editorClosed(*this);
    }
}

// Some hosts make an editor only to ask for its size: that one leaves no traces in the project.
void OvrinGUIEditor::parentHierarchyChanged()
{
    // getPeer() is null until the editor is part of a real window. isAttached makes this happen
    // once, however often the parents change.
    if (!isAttached && getPeer()) {
        isAttached = true;
        noteUse();
        host->editorOpened(*this);
        tellOfUnreadableSkin();
    }
}

void OvrinGUIEditor::noteUse()
{
    // Taken out before it is added, so each window is listed once: with A, B, C, using A gives B,
    // C, A.
    std::erase(windows, this);
    windows.push_back(this);
}

// ---- What is on show

// A project that has just come keeps its own view until that is on show.
void OvrinGUIEditor::writeViewState() const
{
    const std::lock_guard lock(synth.storage.patch_mutex);
    if (synth.editor.raw_load_applied) return;
    auto& state = synth.daw_extra_state().on_show.emplace(view.state());
    // Whole percents only: 137.5 is kept as 137.
    state.instanceZoomFactor = int(zoomFactor);
    state.isMSEGOpen = isMsegEditorOpen();
    state.mseg_state_populated = true;
}

// A project may come from anywhere.
void OvrinGUIEditor::restoreViewState()
{
    const std::lock_guard lock(synth.storage.patch_mutex);
    const DawExtraState& project = synth.daw_extra_state();
    // What a window wrote to on_show wins over the project's own editor state, which counts only
    // when populated. With neither, zoom and view stay as they are.
    if (!project.on_show && !project.populated) return;
    const auto state = project.on_show.value_or(project.editor);
    const int zoom = state.instanceZoomFactor;
    // Compared as whole numbers, so a stored 137 doesn't replace a present 137.5. Zero or less
    // means that no zoom was stored.
    if (zoom > 0 && zoom != int(zoomFactor)) zoomFactor = limits.accepted(float(zoom));
    view.restore(state);
}

void OvrinGUIEditor::selectOscillator(int oscillator)
{
    view.select_oscillator(oscillator);
    requestRebuild();
}

void OvrinGUIEditor::selectFxSlot(int slot)
{
    if (slot == view.effect()) return;
    view.select_effect(slot);
    requestRebuild();
}

void OvrinGUIEditor::selectModulator(int source)
{
    if (!is_lfo(source) || source == view.modulator()) return;
    view.select_modulator(source);
    requestRebuild();
}

// ---- Controls

Parameter& OvrinGUIEditor::parameterAt(int id) const
{
    // The id isn't checked. A negative one, with which openValueTypein() is asked for macros, must
    // not get here.
    return *synth.storage.get_patch().param_ptr[std::size_t(id)];
}

Subject OvrinGUIEditor::subjectAt(int id) const
{
    // One lock for both, so that the patch and its number belong together.
    const std::lock_guard looking(synth.storage.patch_mutex);
    return {synth.storage.get_patch(), patchNumber(), id};
}

unsigned OvrinGUIEditor::patchNumber() const
{
    return synth.patches.patch_number();
}

bool OvrinGUIEditor::showsPresentPatch() const
{
    // False from the moment the engine has another patch until rebuildControls() has run.
    return shownPatch == patchNumber();
}

bool OvrinGUIEditor::changeShownPatch(const std::function<void()>& change) const
{
    // The check and the change share one lock, so no other patch can come between them.
    const std::lock_guard lock(synth.storage.patch_mutex);
    if (!showsPresentPatch()) return false;
    change();
    return true;
}

bool OvrinGUIEditor::isPresent(const Subject& subject) const
{
    return subject == subjectAt(subject.id);
}

bool OvrinGUIEditor::lookAt(const Subject& subject, const std::function<void(Parameter&)>& look) const
{
    // Kept until look() returns, so the parameter can't change its identity meanwhile. isPresent()
    // locks the same mutex again on this thread, which therefore has to be recursive.
    const std::lock_guard looking(synth.storage.patch_mutex);
    if (!isPresent(subject)) return false;
    look(parameterAt(subject.id));
    return true;
}

juce::Component* OvrinGUIEditor::controlOf(int parameter) const
{
    return controls->controlOf(parameter);
}

juce::Component* OvrinGUIEditor::buttonOf(int source) const
{
    return controls->sources[std::size_t(source_with_button(source))];
}

void OvrinGUIEditor::requestRebuild()
{
    tellWindows([](OvrinGUIEditor& window) {
        window.rebuildRequested = true;
        // Several requests before the next message make one rebuild. If the window is busy by
        // then, the flag stays set for a later rebuildIfPossible().
        window.triggerAsyncUpdate(); // the control that wants it may be calling
    });
}

bool OvrinGUIEditor::isBusy() const
{
    return isControlHeld || is_menu_open(*this) || panels->isQuestionOpen() || isTypeinOpen();
}

void OvrinGUIEditor::rebuildIfPossible()
{
    if (rebuildRequested && !isBusy() && !synth.is_halted()) rebuildControls();
}

// Deletes the present controls, so none of them may call this while handling an event;
// requestRebuild() is for them.
void OvrinGUIEditor::rebuildControls()
{
    // The controls that would end these edits, or let go of the mouse below, are about to
    // disappear.
    endOpenEdits();
    closeTypein();
    if (isControlHeld) holdControl(false);
    rebuildRequested = false;
    // For the whole build, so that shownPatch is the number of the very patch that the controls
    // are made from.
    const std::lock_guard lock(synth.storage.patch_mutex);
    shownPatch = patchNumber();
    view.follow_scene();
    COvrinSlider::sliderMoveRateState = UserDefaults::get(synth.storage, preferences::slider_rate);
    auto next = std::make_unique<ControlPanel>(*this);
    // Position 0 is behind all other children, so open overlays stay on top of the new controls.
    addAndMakeVisible(*next, 0);
    if (controls) controls->setVisible(false); // at once: each control that went would ask where the mouse is
    controls = std::move(next);
    info->setSkin(currentSkin);
    refreshModulationDisplay();
    followModulator();
}

void OvrinGUIEditor::openTypein(std::unique_ptr<juce::Component> window, const Subject& subject)
{
    closeTypein();
    typein = std::move(window);
    typedSubject.emplace(subject);
    addAndMakeVisible(*typein);
}

void OvrinGUIEditor::closeTypein()
{
    // The move empties typein, so isTypeinOpen() is false at once and a second call does nothing.
    if (typein) discard(std::move(typein));
}

// A moment later, as it may be what is calling.
void OvrinGUIEditor::discard(std::unique_ptr<juce::Component> closed)
{
    closed->setVisible(false);
    // The empty function only owns the component, which goes with it. The pointer is shared
    // because callAsync() takes a std::function, whose content must be copyable.
    juce::MessageManager::callAsync([gone = std::shared_ptr<juce::Component>(std::move(closed))] {});
}

// ---- Menus, files, keys

void OvrinGUIEditor::openMenu(Menu menu, juce::Component& button)
{
    closeTypein();
    if (!menu.entries.empty()) show_menu(std::move(menu), button, button.getLocalBounds());
}

void OvrinGUIEditor::openMenuAtMouse(Menu menu)
{
    closeTypein();
    if (!menu.entries.empty()) show_menu_at_mouse(std::move(menu), *this);
}

void OvrinGUIEditor::openMenuAtMouse(Menu menu, int parameter)
{
    closeTypein();
    // The host gets the menu first and may call back after adding to it. The plain EditorHost does
    // so at once, with the menu unchanged.
    if (!menu.entries.empty())
        host->openMenu(std::move(menu), parameter, later([](OvrinGUIEditor& editor, const Menu& complete) {
                           editor.openMenuAtMouse(complete);
                       }));
}

bool OvrinGUIEditor::isInterestedInFileDrag(const juce::StringArray&)
{
    return true; // refused ones would block the next drop at the same place
}

void OvrinGUIEditor::filesDropped(const juce::StringArray& files, int, int)
{
    // A drop comes without mouseDown(), which otherwise marks the window as the last one used.
    noteUse();
    if (files.size() == 1)
        dropFile(*this, files[0].toStdString());
    else
        synth.storage.messages.show_info("Please drop one file at a time.", "Error");
}

// What isn't used here goes on to the host.
bool OvrinGUIEditor::keyPressed(const juce::KeyPress& key)
{
    if (key == juce::KeyPress::tabKey) {
        if (isTypeinOpen() || panels->isAnyOverlayPresent(storePatchOverlay)) return false;
        toggleModulationEditing();
        return true;
    }
    if (key == juce::KeyPress::escapeKey && isTypeinOpen()) {
        closeTypein();
        return true;
    }
    // Doesn't return here: the typed text is dropped without being confirmed, and the key still
    // goes on to the host.
    if (key == juce::KeyPress::returnKey) closeTypein(); // when its field hasn't the keyboard
    if (key == juce::KeyPress::F5Key) {
        // The key counts as used even when the preference is off.
        if (UserDefaults::get(synth.storage, preferences::reloads_skin_by_key)) reloadSkin();
        return true;
    }
    return false;
}
