// What the controls ask of the editor.
#include "common/base/version.h"
#include "common/storage/factory_configuration.h"
#include "engine/synthesizer.h"
#include "gui/controls/about_box.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/layout_grid.h"
#include "gui/controls/menu_as_slider.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/editor/info_window.h"
#include "gui/editor/menus/menus.h"
#include "platform/dialogs.h"

// ---- Edits

void OvrinGUIEditor::beginEdit(int parameter)
{
    // Noted before the host hears of it, so that endEdit and controlReleased can tell an open edit
    // from one that has ended.
    openEdits.insert(parameter);
    host->beginEdit(parameter);
}

// May be called twice for one edit: the host hears of an end only while the parameter is still in
// openEdits.
void OvrinGUIEditor::endEdit(int parameter)
{
    const auto open = openEdits.find(parameter);
    if (open == openEdits.end()) return; // it has ended with the controls
    openEdits.erase(open);
    host->endEdit(parameter);
}

// What a click has set can be read for a moment longer; who dragged has read it.
void OvrinGUIEditor::controlReleased(const ValueControl& control)
{
    const auto* slider = dynamic_cast<const COvrinSlider*>(&control);
    // Letting go of a switch lifts the hold at once. A slider that was only clicked keeps its
    // value on show until the ticks of the info window run out.
    if (!slider) holdControl(false);
    if (!slider || slider->wasDragged()) info->hide();
    if (openEdits.contains(control.parameter))
        endEdit(control.parameter);
    else // it was a depth
        projectChanged();
}

// Sliders come first, as a depth never gets into openEdits. Whatever is left there is ended one by
// one; the loop comes to an end because endEdit removes the entry before it calls the host.
void OvrinGUIEditor::endOpenEdits()
{
    if (controls)
        for (COvrinSlider* slider : controls->sliders) slider->endOpenEdit(); // also of a depth
    while (!openEdits.empty()) endEdit(*openEdits.begin());
    endOpenChange();
}

// projectChanged clears hasOpenChange, so a second call does nothing.
void OvrinGUIEditor::endOpenChange()
{
    if (hasOpenChange) projectChanged();
}

// A whole gesture in one step, for changes without a drag. If the subject has gone, the host still
// gets a matching begin and end, with no move between them.
void OvrinGUIEditor::edit(const Subject& subject, float value01)
{
    beginEdit(subject.id);
    moveParameter(subject, value01, false);
    endEdit(subject.id);
}

// Nothing happens when the host has brought something else to that place.
void OvrinGUIEditor::moveParameter(const Subject& subject, float value01, bool snap)
{
    closeTypein();
    const int id = subject.id;
    bool needs_rebuild = false;
    {
        // Looking and changing share one lock, so nothing can take that place in between. It is
        // given up before the host and the other windows are told, as showParameter takes the same
        // mutex.
        const std::lock_guard looking(synth.storage.patch_mutex);
        if (!isPresent(subject)) return;
        needs_rebuild = synth.parameters.edit_parameter(id, value01, snap);
    }
    host->parameterMoved(id);
    if (needs_rebuild) requestRebuild();
    tellWindows([&](OvrinGUIEditor& window) {
        if (&window != this) window.showParameter(id);
    });
    if (id >= n_total_params) return; // a macro

    // Locked anew, since the first lock ended before the host was called. What is shown is
    // therefore read again and not taken from value01.
    const std::lock_guard looking(synth.storage.patch_mutex);
    const Parameter& parameter = parameterAt(id);
    const bool chooses_scene = parameter.control_type == ct_scene_select;
    auto* control = controls->controlOf(id);
    // A slider in the user's hand is only told the value that the parameter really took. Other
    // controls that are being edited are left alone, and idle ones are shown afresh.
    if (auto* slider = dynamic_cast<COvrinSlider*>(control); slider && slider->isBeingEdited())
        slider->showSnappedValue(parameter.get_value_normalized());
    else if (control && !control->isBeingEdited())
        controls->show(parameter);
    controls->showWhatDependsOn(parameter);
    if (parameter.control_group == ControlGroup::lfo) followModulator();
    // No value is shown where a rebuild is due, because the control beside it is about to be
    // replaced.
    if (control && control->isBeingEdited() && !needs_rebuild && !chooses_scene) showValue(id);
}

// Beside its slider; menus show their values themselves.
void OvrinGUIEditor::showValue(int parameter)
{
    const auto* control = controls->controlOf(parameter);
    if (!control || dynamic_cast<const CMenuAsSlider*>(control)) return;
    // The empty label keeps the window to one line, as long as no modulation is given.
    info->show({.label = "",
                .value = synth.parameters.get_parameter_display(parameter),
                .second = synth.parameters.get_parameter_display_alt(parameter)},
               *control);
}

std::string OvrinGUIEditor::parameterText(int parameter) const
{
    return synth.parameters.get_parameter_display(parameter);
}

void OvrinGUIEditor::projectChanged()
{
    // Cleared first, so that endOpenChange does not report the same change again.
    hasOpenChange = false;
    tellWindows([this](OvrinGUIEditor& window) {
        if (&window == this) return;
        window.controls->repaint(); // no parameter tells of it
        window.followModulator();
    });
    host->projectChanged();
}

void OvrinGUIEditor::holdControl(bool held)
{
    // Text that is being typed gives way as soon as a control is taken hold of; letting go closes
    // nothing.
    if (held) closeTypein();
    isControlHeld = held;
    info->hold(held);
}

// Clicks with the right button open menus. A double click brings back the default, or takes the depth away
// that is being edited. Control leaves only this channel of the mixer muted, or alone.
bool OvrinGUIEditor::parameterClicked(ValueControl& control, const Subject& subject,
                                      const juce::MouseEvent& event)
{
    const int id = subject.id;
    int type = ct_none;
    float usual = 0.f;
    // Type and default are copied out while the parameter is looked at, so that nothing below
    // needs the parameter itself. Alt asks for the key as the default of a cutoff.
    const bool is_present = lookAt(subject, [&](const Parameter& parameter) {
        type = parameter.control_type;
        usual = defaultOf(parameter, event.mods.isAltDown());
    });
    // True means that the click is dealt with, even where nothing was done.
    if (!is_present) return true; // its controls follow
    if (event.mods.isRightButtonDown()) {
        // The place of the click as a share of the control, from 0 to 1. On a switch 40 wide with
        // its scenes side by side, x = 30 gives 0.75, which is at least 0.5 and so opens the menu
        // of scene 1, titled B.
        const auto at = event.position / juce::Point(float(control.getWidth()), float(control.getHeight()));
        const auto* scenes = dynamic_cast<const CHSwitch2*>(&control);
        if (scenes && type == ct_scene_select)
            openMenuAtMouse(scene_menu(*this, (scenes->columns > 1 ? at.x : at.y) >= 0.5f));
        else
            openMenuAtMouse(parameter_menu(*this, id), id);
        return true;
    }
    if (event.getNumberOfClicks() == 2) {
        if (editsDepthOf(id)) {
            synth.modulation.clear_modulation(id, view.modsource());
            refreshModulationDisplay();
            info->hide(); // it shows what the first click found
            projectChanged();
        }
        else {
            edit(subject, usual);
            // Asked for here because moveParameter shows the value only while the control is being
            // edited.
            showValue(id);
        }
        return true;
    }
    if (!event.mods.isCtrlDown() || (type != ct_toggle_mute && type != ct_toggle_solo)) return false;
    // Only buttons of the clicked type whose state differs are edited: the clicked one goes on,
    // the others off. With channels 1 and 3 muted, a click on 2 makes three edits; if 2 alone is
    // muted already, it makes none and 2 stays muted.
    for (const auto& channel : view.scene_storage().mixer)
        for (const Parameter* button : {&channel.mute, &channel.solo})
            if (button->control_type == type && button->value.b != (button->id == id))
                edit(button->id, button->id == id);
    return true;
}

// Ratios are counted from 1, over their wide range from 16. A cutoff that is wide enough to be played may go
// to the key that filters follow from.
float OvrinGUIEditor::defaultOf(const Parameter& parameter, bool as_key) const
{
    const bool is_cutoff = parameter.control_type == ct_frequency_audible_extendable ||
                           parameter.control_type == ct_frequency_audible_very_low;
    // A root of 60 gives 60 - 69 = -9 on the parameter's own scale, which is then normalized.
    if (is_cutoff && (as_key || parameter.extend_range))
        return parameter.value_to_normalized(float(view.scene_storage().ktrkroot.value.i - 69));
    if (parameter.control_type == ct_fm_ratio && (parameter.extend_range || parameter.absolute))
        return parameter.value_to_normalized(16.f);
    return parameter.get_default_value_normalized();
}

// ---- Modulation

void OvrinGUIEditor::swapMacros(int first, int second)
{
    // Only a change that was really made counts as one of the project.
    if (changeShownPatch([&] { synth.parameters.swap_macros(first, second); })) projectChanged();
}

void OvrinGUIEditor::openModulationAmountTypein(int source, juce::Component& slider, int parameter)
{
    // Without a routing from this source there is no amount to type, and nothing opens.
    if (synth.modulation.is_valid_modulation(parameter, source))
        openValueTypein(*this, slider, parameter, source);
}

// ---- Oscillators, effects and patches

void OvrinGUIEditor::requestOscillator(int type, const TiXmlElement& settings)
{
    OscillatorStorage& osc = view.oscillator_storage();
    requestForShownPatch([&] { // both in the same block
        osc.request_type(type);
        // Only the address is kept, so the settings have to live until the request has been
        // carried out.
        osc.pending_settings = &settings;
    });
}

// Hardly anybody sees that an empty slot is switched off. What the user puts there shall be heard.
void OvrinGUIEditor::switchOnEmptySlot(int slot)
{
    const OvrinPatch& patch = synth.storage.get_patch();
    const Subject switches = subjectAt(patch.fx_disable.id);
    // Each slot has one bit, set when it is switched off. For slot 2 and a value of 6, others is 6
    // & ~4 = 2; had the bit been clear, both would be equal and nothing would be edited.
    const int off = patch.fx_disable.value.i, others = off & ~(1 << slot);
    if (showsPresentPatch() && patch.fx[slot].type.value.i == fxt_off && off != others)
        edit(switches, patch.fx_disable.normalized({.i = others}));
}

void OvrinGUIEditor::requestEffect(int slot, const EffectSetting& setting)
{
    // Has to come before the request: once an effect is in the slot, its type is no longer fxt_off
    // and the switch would stay off.
    switchOnEmptySlot(slot);
    requestForShownPatch([&] { synth.effects[slot].request(setting); });
}

void OvrinGUIEditor::requestWavetable(OscillatorStorage& osc, const std::string& file)
{
    requestForShownPatch([&] { osc.wt.request.exchange(file); });
}

void OvrinGUIEditor::loadWavetable(OscillatorStorage& osc, const std::string& file)
{
    requestForShownPatch([&] { osc.wt.request.load(file); });
}

void OvrinGUIEditor::requestForShownPatch(const std::function<void()>& request)
{
    closeTypein(); // other controls may come, and they wait for it
    // When the patch could not be changed, nothing is applied and the project does not count as
    // changed.
    if (!changeShownPatch(request)) return;
    synth.apply_requests();
    projectChanged();
}

void OvrinGUIEditor::openWavetableFile(OscillatorStorage& osc)
{
    // The path arrives later, so the callback works with the editor that it is handed and captures
    // only the oscillator.
    chooseFile("", "", "", inThisPatch([&osc](OvrinGUIEditor& editor, const std::string& path) {
                   editor.loadWavetable(osc, path);
               }));
}

// Empty when the host has put another effect there since.
ChosenSnapshot& OvrinGUIEditor::chosenEffect()
{
    ChosenSnapshot& last = chosen->effects[view.effect()];
    const FxStorage& effect = view.effect_storage();
    const int type = effect.type.value.i, member = has_members(type) ? int(effect.p[0].value.i) : -1;
    // While a request waits, the storage still holds the old effect. Comparing then would throw
    // away the choice that was just made.
    const bool has_come = !synth.effects[view.effect()].has_request();
    if (has_come && (last.type != type || last.member != member)) last = {};
    return last;
}

void OvrinGUIEditor::moveFxSlot(int source, int target, FxMove move)
{
    const auto is_slot = [](int slot) { return slot >= 0 && slot < n_fx_slots; };
    // Both numbers serve as indices and as bit positions below, so any other slot ends the move
    // here.
    if (!is_slot(source) || !is_slot(target)) return;
    switchOnEmptySlot(target);
    // A swap fills the source as well, so its switch needs the same care as that of the target.
    if (move == FxMove::swap) switchOnEmptySlot(source);
    if (!changeShownPatch([&] { synth.effects.reorder_fx(source, target, move); })) return;
    auto& effects = chosen->effects;
    // The names of the chosen settings travel with the effects. The target takes over that of the
    // source; the source then gets the replaced one in a swap, keeps its own in a copy, and is
    // left empty otherwise.
    const ChosenSnapshot replaced = std::exchange(effects[target], effects[source]);
    if (move != FxMove::copy) effects[source] = move == FxMove::swap ? replaced : ChosenSnapshot();
    synth.apply_requests();
    projectChanged();
}

void OvrinGUIEditor::showFxSettingsMenu(int scene)
{
    openMenuAtMouse(effect_settings_menu(*this, scene));
}

int OvrinGUIEditor::currentPatch() const
{
    return synth.patches.current_patch();
}

int OvrinGUIEditor::currentCategory() const
{
    return synth.patches.current_category();
}

void OvrinGUIEditor::openPatchFile()
{
    chooseFile("", ".fxp", "Ovrin FXP Files", later([](OvrinGUIEditor& editor, const std::string& path) {
                   editor.synth.patches.request_file(path);
               }));
}

void OvrinGUIEditor::requestPatch(const std::string& file)
{
    // followPatchRequest counts this down while the patch is waiting, and tells the user when it
    // falls below zero.
    patchCountdown = 200; // 10 seconds
    synth.patches.request_file(file);
}

// ---- Texts and pages

void OvrinGUIEditor::promptForText(const std::string& initial, const std::string& prompt,
                                   const std::string& title, TextTaker take)
{
    panels->promptForText(
        initial, prompt, title, {-1, -1},
        inThisPatch([take = std::move(take)](OvrinGUIEditor&, const std::string& text) { take(text); }));
}

void OvrinGUIEditor::chooseFile(const std::string& initial_folder, const std::string& extension,
                                const std::string& description, FileTaker take, bool choose_folder)
{
    if (!PlatformDialogs::promptFileOpen(initial_folder, extension, description, std::move(take),
                                         choose_folder))
        panels->tell("This desktop has no file chooser that Ovrin knows. Please install zenity or kdialog.",
                     "Error");
}

// A page that starts with # is a place in the manual and is appended to its address; others are
// returned as they are. Without a manual the result is empty.
std::string OvrinGUIEditor::resolveHelpUrl(const std::string& page)
{
    if (!page.starts_with('#')) return page;
    const std::string manual = program_manual;
    return manual.empty() ? "" : manual + page;
}

std::string OvrinGUIEditor::helpUrl(const std::string& key) const
{
    const auto& pages = synth.storage.configuration->help_url_for_special_key;
    const auto page = pages.find(key);
    // An unknown key gives an empty address, not an error.
    return page == pages.end() ? "" : resolveHelpUrl(page->second);
}

void OvrinGUIEditor::openUrl(const std::string& url)
{
    if (!PlatformDialogs::openUrl(url))
        panels->tell("This desktop has no program that Ovrin knows to open this. Please install xdg-utils.",
                     "Error");
}

void OvrinGUIEditor::showAboutBox(int grid)
{
    // Both kinds of box share one member, so the open one has to go through discard before another
    // takes its place.
    dismissAboutBox();
    if (grid > 0)
        aboutBox = std::make_unique<CGridOverlay>(*this, grid);
    else
        aboutBox = std::make_unique<CAboutBox>(*this, synth.storage, synth.host_name(), skin(), bitmaps());
    aboutBox->setBounds(0, 0, skin()->szx, skin()->szy);
    addAndMakeVisible(*aboutBox);
}

void OvrinGUIEditor::dismissAboutBox()
{
    if (aboutBox) discard(std::move(aboutBox));
}
