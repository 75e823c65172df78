// What the engine changed by itself since the last look comes on show: 20 times a second.
#include "engine/synthesizer.h"
#include "gui/controls/lfo_display.h"
#include "gui/controls/modulation_source_button.h"
#include "gui/controls/number_field.h"
#include "gui/controls/oscillator_display.h"
#include "gui/controls/switch_control.h"
#include "gui/controls/vu_meter.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/editor.h"
#include "gui/editor/info_window.h"
#include "platform/dialogs.h"

#include <algorithm>

// The order matters: flags about the whole patch come first, then the rebuild that they ask for,
// and only then the values, which so reach the new controls.
void OvrinGUIEditor::runIdleCycle()
{
    host->idle();
    PlatformDialogs::deliver_choices();
    showMessages();
    // The flags below are not touched on this path, so their news waits for a later cycle.
    if (synth.is_halted()) return; // the patch is being replaced

    using Window = OvrinGUIEditor;
    EditorSync& news = synth.editor;
    // Reading and clearing are one step, so a flag raised meanwhile is kept for the next cycle.
    // The first window that looks takes the news away from the others, which is why it passes it
    // on through tellWindows.
    const bool is_project = news.raw_load_applied.exchange(false);
    if (is_project) tellWindows([](Window& window) { window.showProject(); });
    if (news.patch_changed.exchange(false))
        tellWindows([is_project](Window& window) {
            window.showPatch();
            // After a project has come, its restored view decides which effect is selected.
            if (!is_project) window.showUsedEffect();
        });
    if (news.refresh_editor.exchange(false))
        tellWindows([](Window& window) { window.rebuildRequested = true; });
    if (news.project_changed.exchange(false)) host->projectChanged();
    if (typein && !isPresent(*typedSubject)) closeTypein(); // another effect has come
    followPatchRequest();
    followFolders();
    rebuildIfPossible();

    followStatus();
    followLevels();
    followMidiLearn();
    refreshModulationDisplay();
    info->tick();
    // A negative id stands for all parameters; showParameter tells them apart.
    news.changed_parameters.drain(
        [this](int id) { tellWindows([id](Window& window) { window.showParameter(id); }); });
    if (isAttached) writeViewState(); // the host may save on another thread
}

void OvrinGUIEditor::showProject()
{
    const float zoom_before = zoomFactor;
    restoreViewState();
    if (zoomFactor != zoom_before) setZoom(zoomFactor); // a window keeps the size that it was dragged to
    // Done at once and not merely requested, because showMsegEditor sets the button among the new
    // controls.
    rebuildControls();
    if (view.state().isMSEGOpen) showMsegEditor();
}

// Whatever is typed or dragged is meant for the patch that has gone.
void OvrinGUIEditor::showPatch()
{
    panels->dismissOverlays(storePatchOverlay);
    panels->closePrompt();
    // Only the question about tuning belongs to a patch. It is closed when the patch it was asked
    // for is no longer the present one.
    if (shownMessage && shownMessage->title == PatchKeeper::tuning_question && messagePatch != patchNumber())
        panels->closeQuestion();
    closeTypein();
    if (isMsegEditorOpen()) showMsegEditor();
    if (isControlHeld) holdControl(false);
    editsModulation = false;
    *chosen = {};
    // The controls are replaced later, by rebuildIfPossible.
    rebuildRequested = true;
}

// Somebody who chose a patch wants to see what makes its sound, not an empty slot.
void OvrinGUIEditor::showUsedEffect()
{
    const auto& slots = synth.storage.get_patch().fx;
    const auto is_used = [](const FxStorage& slot) { return slot.type.value.i != fxt_off; };
    // A used slot stays selected. If slot 0 is selected and empty and slot 2 is the first in use,
    // slot 2 is selected; if all are empty, nothing changes.
    if (is_used(slots[view.effect()])) return;
    const auto first = std::ranges::find_if(slots, is_used);
    if (first != std::end(slots)) view.select_effect(int(first - slots));
}

void OvrinGUIEditor::showParameter(int id)
{
    if (id >= n_total_params) return; // macros are always followed
    const std::lock_guard looking(synth.storage.patch_mutex);
    if (id < 0)
        controls->showAll();
    else {
        controls->show(parameterAt(id));
        controls->showWhatDependsOn(parameterAt(id));
    }
    // The shape may have changed, and the envelope editor has to close, refresh or be opened anew
    // with it.
    if (id < 0 || parameterAt(id).control_group == ControlGroup::lfo) followModulator();
}

// One at a time; what is asked needs an answer before the next.
void OvrinGUIEditor::showMessages()
{
    // Of the windows on the same synth, only the last in the list shows messages, so that none
    // appears twice. This window has to be in the list, since the result is used without a check.
    const auto last_used = std::find_if(windows.rbegin(), windows.rend(),
                                        [this](const auto* window) { return &window->synth == &synth; });
    // While a question is open, further messages stay in the queue.
    if (*last_used != this || panels->isQuestionOpen()) return;
    shownMessage = synth.storage.messages.take();
    if (!shownMessage) return;
    // Kept so that showPatch can see whether a question has outlived its patch.
    messagePatch = patchNumber();
    const auto& [text, title, answer] = *shownMessage;
    if (answer)
        panels->ask(text, title, [answer = answer] { answer(true); });
    else
        panels->tell(text, title);
}

// Patches are loaded by audio that runs, or by a host that has stopped it.
// Where neither comes, the user is told.
void OvrinGUIEditor::followPatchRequest()
{
    // A negative count means that no patch is awaited. An open question stops the count without
    // resetting it.
    if (patchCountdown < 0 || panels->isQuestionOpen()) return;
    const int waiting = synth.patches.waiting_patch();
    if (waiting < 0)
        patchCountdown = -1;
    else if (--patchCountdown < 0)
        panels->tell(
            "Loading patch " + std::to_string(waiting) +
                " has not occured after 200 idle cycles. This means"
                "that the audio system is not running in your host, or that your system is delayed while"
                " loading many patches in a row. The audio system has to be "
                "running in order to load Ovrin patches. If the audio system is working, you can probably"
                " ignore this message and continue once Ovrin catches up.",
            "Patch Loading Error");
}

void OvrinGUIEditor::followStatus()
{
    const OvrinStorage& storage = synth.storage;
    // The pointers are checked one by one, as the controls need not all be there.
    if (controls->mpe) controls->mpe->setValue(storage.mpe_enabled);
    if (controls->tuning) {
        controls->tuning->setValue(!storage.is_standard_tuning || storage.mts_connected);
        controls->tuning->opensMenu = // there is nothing to switch
            storage.is_standard_tuning && !storage.tuning_bypassed;
    }
    if (view.oscillator_storage().wt.refresh_display.exchange(false))
        tellWindows([](const OvrinGUIEditor& window) { window.controls->repaint(); });
    if (controls->lfoDisplay) {
        controls->lfoDisplay->setTimeSignature(synth.editor.time_sig_numerator,
                                               synth.editor.time_sig_denominator);
        controls->lfoDisplay->refreshIfTempoSynced();
    }
    if (controls->polyphony) controls->polyphony->setPlayingVoices(synth.editor.voice_count);
}

void OvrinGUIEditor::followLevels()
{
    if (controls->level) controls->level->setLevels(synth.editor.vu_peak[0], synth.editor.vu_peak[1]);
    // Never waits for the lock: if it is taken, the effect meters keep their levels until the next
    // look.
    const std::unique_lock lock(synth.storage.patch_mutex, std::try_to_lock); // while the effect stays
    const Effect* effect = lock ? synth.effects[view.effect()].running_effect() : nullptr;
    if (!effect) return;
    // Each meter takes two neighbouring values: meter 0 reads 0 and 1, meter 1 reads 2 and 3.
    for (std::size_t i = 0; i < controls->fxMeters.size(); ++i)
        controls->fxMeters[i]->setLevels(effect->meter_values[2 * i], effect->meter_values[2 * i + 1]);
}

void OvrinGUIEditor::followMidiLearn()
{
    const int parameter = synth.editor.learn_param, macro = synth.editor.learn_macro;
    const juce::Component* waiting = nullptr;
    if (parameter >= 0) waiting = controls->controlOf(parameter);
    // A macro goes before a parameter if both are set. With neither, null is passed on.
    if (macro >= 0) waiting = controls->sources[std::size_t(ms_macro1 + macro)];
    controls->showMidiLearn(waiting);
}
