/*
 * Fills the editor's main panel with the controls that the skin has places for and keeps them in
 * step with the patch. The constructor adds what stands for no parameter, then the controls of the
 * parameters on show, then labels, and at last lets showAll fill in the values. What the user does
 * leaves through the callbacks set here, towards the editor and the synthesizer. Values come back
 * through show, and showWhatDependsOn updates whatever follows from them. Members for controls
 * that the skin leaves out stay null and are tested before use.
 */
#include "gui/editor/control_panel.h"

#include "common/effects/effect_types.h"
#include "common/layout/image_ids.h"
#include "common/parameters/filter_types.h"
#include "common/storage/user_defaults.h"
#include "engine/synthesizer.h"
#include "gui/controls/effect_label.h"
#include "gui/controls/effect_settings.h"
#include "gui/controls/fx_menu.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/lfo_display.h"
#include "gui/controls/modulation_source_button.h"
#include "gui/controls/number_field.h"
#include "gui/controls/oscillator_display.h"
#include "gui/controls/ovrin_slider.h"
#include "gui/controls/patch_browser.h"
#include "gui/controls/switch_control.h"
#include "gui/controls/vertical_label.h"
#include "gui/controls/vu_meter.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/editor/menus/menus.h"
#include "gui/editor/text_label.h"
#include "gui/window/fonts.h"

#include <algorithm>

using Ovrin::Skin::Connector;
using Property = Ovrin::Skin::Component;

ControlPanel::ControlPanel(OvrinGUIEditor& editor) : editor(editor)
{
    // A promise to JUCE that nothing behind shows through. paint keeps it by filling the whole
    // area before it draws the picture.
    setOpaque(true);
    setSize(editor.skin()->szx, editor.skin()->szy);
    addModulationSources();
    addEffectPanel();
    addMenuButtons();
    addPatchButtons();
    addSwitches();
    addDisplays();
    // Collects the parameters' label texts, which addLabels looks up, so it has to run before
    // that.
    addParameters();
    addLabels();
    midiLearn.setSkin(editor.skin(), editor.bitmaps());
    // Added last to lie in front of the other controls, and hidden until showMidiLearn is given
    // one.
    addChildComponent(midiLearn);
    // Needs the finished controls: it sets their values and greys out the sliders without effect.
    showAll();
}

ControlPanel::~ControlPanel() = default;

void ControlPanel::paint(juce::Graphics& g)
{
    // The scale is passed in percent, so a factor of 1.5 asks for 150. This has to happen before
    // the bitmaps are drawn.
    editor.bitmaps()->prepare(100.f * g.getInternalContext().getPhysicalPixelScaleFactor());
    auto* picture = editor.bitmaps()->getBitmapByStringID(editor.skin()->bgimg);
    // The skin's own background comes first and the built-in one stands in for it. With neither,
    // the panel stays black.
    if (!picture) picture = editor.bitmaps()->getBitmap(Ovrin::Skin::MAIN_BG);
    g.fillAll(juce::Colours::black);
    if (picture) picture->draw(g, getLocalBounds().toFloat());
}

// Gets the presses that no control has taken. The left button does nothing here.
void ControlPanel::mouseDown(const juce::MouseEvent& event)
{
    if (event.mods.isMiddleButtonDown())
        editor.toggleModulationEditing();
    else if (event.mods.isRightButtonDown())
        editor.openMenuAtMouse(settings_menu(editor, false));
}

// Gives a null pointer when the skin switches a control off by giving it the class for none.
// Callers have to test for that.
ControlPanel::Place ControlPanel::placeOf(const Connector& connector) const
{
    const auto place = editor.skin()->findOrAddControl(connector);
    // Places may be given relative to a parent in the skin. The offsets must be resolved before x
    // and y are read.
    editor.skin()->resolveBaseParentOffsets(place);
    return place->classname == Ovrin::UI::NoneClassName ? nullptr : place;
}

static juce::Rectangle<int> bounds_of(const ControlPanel::Place& place)
{
    return {place->x, place->y, place->w, place->h};
}

// Headings and meters between the sliders of the effect.
void ControlPanel::addEffectPanel()
{
    const auto panel = placeOf(Connector::connectorByID("fx.param.panel"));
    const FxStorage& slot = editor.view.effect_storage();
    const auto* effect = effect_description(slot.type.value.i);
    // Without a panel in the skin or a description for the effect's type, there is nothing to
    // place.
    if (!panel || !effect) return;
    for (const auto& meter : effect->meters) {
        const int kind =
            meter.kind == EffectMeter::stereo_level ? COvrinVuMeter::stereo : COvrinVuMeter::gain_reduction;
        // Rows are 10 apart, counted from a little above the panel: row 2 puts a meter at the
        // panel's y + 6.
        fxMeters.push_back(add(std::make_unique<COvrinVuMeter>(kind),
                               {panel->x + 6, panel->y - 14 + 10 * meter.row, 123, 13}));
        fxMeters.back()->setSkin(editor.skin(), editor.bitmaps());
    }
    // One kind of heading has no fixed text and shows that of the effect's first parameter
    // instead.
    for (const auto& heading : effect->headings)
        add(std::make_unique<CEffectLabel>(
                heading.text == EffectHeading::name_of_member ? slot.p[0].get_display_text() : heading.text),
            {panel->x + 5, panel->y - 11 + 10 * heading.row, 128, 13})
            ->setSkin(editor.skin(), editor.bitmaps());
}

// ---- What stands for no parameter

// The middle button edits depths wherever it is pressed. What the others do is up to the control.
ControlPanel::Click ControlPanel::unlessMiddle(Click click)
{
    // The answer tells the control whether the press was taken. An empty click answers false,
    // which leaves the press to the control.
    return [&editor = editor, click = std::move(click)](const juce::MouseEvent& event) {
        if (!event.mods.isMiddleButtonDown()) return click && click(event);
        editor.toggleModulationEditing();
        return true;
    };
}

// The control that a skin has for it, if that is of the class.
template <class T> T* ControlPanel::widget(Connector::NonParameterConnection connection)
{
    const auto place = placeOf(Connector::connectorByNonParameterConnection(connection));
    // The cast gives null when the skin uses another class for this place, and the caller then
    // sets nothing up. No parameter goes with the control, hence the null pointer in the middle.
    auto* control = place ? dynamic_cast<T*>(createSkinControl({place, nullptr, 0})) : nullptr;
    if (!control) return nullptr;
    // An edit that begins here closes an open field for typing first.
    control->onBeginEdit = [&editor = editor] { editor.closeTypein(); };
    // A default that handles the middle button alone. Callers with more to do replace it as a
    // whole and must wrap their own handler in unlessMiddle again.
    control->onModifierClick = unlessMiddle({});
    return control;
}

void ControlPanel::addMenuButtons()
{
    // Every click opens a menu below the button.
    const auto add_button = [&](Connector::NonParameterConnection connection, auto make_menu) {
        auto* button = widget<CSwitchControl>(connection);
        if (!button) return;
        // With this the switch passes plain left presses to onModifierClick too and leaves its own
        // value alone.
        button->opensMenu = true;
        button->onModifierClick =
            unlessMiddle([&editor = editor, button, make_menu](const juce::MouseEvent&) {
                editor.openMenu(make_menu(editor), *button);
                return true;
            });
    };
    add_button(Connector::zoom_status, [](OvrinGUIEditor& e) { return zoom_menu(e, true); });
    add_button(Connector::lfo_presets, lfo_presets_menu);

    if (auto* menu = widget<ValueControl>(Connector::main_menu)) {
        // This control reports a plain press as a change, which opens the menu below it. The right
        // button opens one at the mouse instead, and further presses are answered with false.
        menu->onChange = [&editor = editor, menu] { editor.openMenu(settings_menu(editor, false), *menu); };
        menu->onModifierClick = unlessMiddle([&editor = editor](const juce::MouseEvent& event) {
            if (event.mods.isRightButtonDown()) editor.openMenuAtMouse(settings_menu(editor, true));
            return event.mods.isRightButtonDown();
        });
    }
}

void ControlPanel::addPatchButtons()
{
    // Steps to the next one or the one before, or to any with Control.
    const auto add_arrows = [&](Connector::NonParameterConnection connection, auto step) {
        auto* arrows = widget<CHSwitch2>(connection);
        if (!arrows) return;
        arrows->onChange = [&editor = editor, arrows, step] {
            // The dialog for storing is closed before the patch changes underneath it.
            editor.overlays().dismissOverlays(storePatchOverlay);
            // The first cell goes back and the second goes on.
            step(editor, arrows->getCellIndex() > 0);
        };
        arrows->onModifierClick = unlessMiddle([&editor = editor](const juce::MouseEvent& event) {
            // Presses without Control are answered with true as well, so a right click neither
            // steps nor does anything else.
            if (event.mods.isCtrlDown()) editor.synth.patches.select_random_patch();
            return true;
        });
    };
    add_arrows(Connector::category_jog,
               [](OvrinGUIEditor& e, bool next) { e.synth.patches.jog_category(next); });
    add_arrows(Connector::patch_jog, [](OvrinGUIEditor& e, bool next) {
        e.synth.patches.jog_patch(
            next, UserDefaults::get(e.synth.storage, preferences::jog_stays_in_category) != 0);
    });
    if (auto* arrows = widget<CHSwitch2>(Connector::fx_preset_jog))
        arrows->onChange = [this, arrows] {
            // fxMenu is read when the arrow is clicked. It is still null while this runs, as
            // followParameter sets it later, and it stays null if the skin has no such menu.
            if (fxMenu) fxMenu->step(arrows->getCellIndex() > 0);
        };
    if (auto* store = widget<ValueControl>(Connector::store_patch))
        store->onChange = [&editor = editor] { openStoreDialog(editor); };
}

void ControlPanel::addSwitches()
{
    if (auto* tabs = widget<CHSwitch2>(Connector::osc_selector)) {
        // Set before the callback is there, and setValue reports to nobody in any case, so this
        // selects no oscillator anew.
        tabs->setValue(value_of_cell(editor.view.oscillator(), n_oscs));
        tabs->onChange = [&editor = editor, tabs] { editor.selectOscillator(tabs->getCellIndex()); };
        tabs->onModifierClick = unlessMiddle([&editor = editor, tabs](const juce::MouseEvent& event) {
            if (!event.mods.isRightButtonDown()) return false;
            // The tab is worked out from the position, as a right click doesn't move the switch.
            // With three tabs on 90 pixels, x = 70 gives 2.33 and so tab 2. At the right edge the
            // result would be one too many, which the clamp below prevents.
            const int clicked = int(event.position.x * n_oscs / float(tabs->getWidth()));
            editor.openMenuAtMouse(oscillator_menu(editor, std::clamp(clicked, 0, n_oscs - 1)));
            return true;
        });
    }
    mpe = widget<CSwitchControl>(Connector::mpe_status);
    if (mpe) {
        mpe->onChange = [&editor = editor, button = mpe] {
            editor.synth.storage.mpe_enabled = button->isOn();
            editor.projectChanged();
        };
        mpe->onModifierClick = unlessMiddle([&editor = editor](const juce::MouseEvent&) {
            editor.openMenuAtMouse(mpe_menu(editor, true));
            return true;
        });
    }
    tuning = widget<CSwitchControl>(Connector::tuning_status);
    if (tuning) {
        tuning->onChange = [&editor = editor] {
            editor.synth.storage.toggle_tuning_bypass();
            editor.projectChanged();
            editor.requestRebuild(); // texts change
        };
        tuning->onModifierClick = unlessMiddle([&editor = editor](const juce::MouseEvent&) {
            editor.openMenuAtMouse(tuning_menu(editor, true));
            return true;
        });
    }
    msegButton = widget<CSwitchControl>(Connector::mseg_editor_button);
    if (msegButton) {
        // The button starts out as the MSEG editor is, open or closed. Later changes come from the
        // user and open or close it.
        msegButton->setValue(editor.isMsegEditorOpen());
        msegButton->onChange = [&editor = editor, button = msegButton] {
            button->isOn() ? editor.showMsegEditor() : editor.closeMsegEditor();
        };
    }
}

void ControlPanel::addDisplays()
{
    const auto place_of = [&](Connector::NonParameterConnection connection) {
        return placeOf(Connector::connectorByNonParameterConnection(connection));
    };
    if (const auto place = place_of(Connector::osc_display)) {
        oscDisplay = add(std::make_unique<COscillatorDisplay>(editor, editor.synth.storage,
                                                              editor.view.scene(), editor.view.oscillator()),
                         bounds_of(place));
        oscDisplay->setSkin(editor.skin(), editor.bitmaps(), place);
        // Displays take their own presses. This adds just the middle button, as for the other
        // controls.
        oscDisplay->onModifierClick = unlessMiddle({});
    }
    if (const auto place = place_of(Connector::patch_browser)) {
        auto* browser = add(std::make_unique<CPatchBrowser>(editor, editor.synth.storage), bounds_of(place));
        browser->setSkin(editor.skin(), editor.bitmaps(), place);
        browser->onModifierClick = unlessMiddle({});
        const OvrinPatch& patch = editor.synth.storage.get_patch();
        browser->setPatchName(patch.name);
        browser->setCategory(patch.category);
        browser->setAuthor(patch.author);
    }
    if (const auto place = place_of(Connector::effect_settings)) {
        effectSettings = add(
            std::make_unique<CEffectSettings>(editor, editor.synth.storage.get_patch(), editor.view.effect()),
            bounds_of(place));
        effectSettings->setSkin(editor.skin(), editor.bitmaps(), place);
        effectSettings->onModifierClick = unlessMiddle({});
    }
    if (const auto place = place_of(Connector::vu_meter)) {
        level = add(std::make_unique<COvrinVuMeter>(), bounds_of(place));
        level->setSkin(editor.skin(), editor.bitmaps());
    }

    const auto& skin = *editor.skin();
    if (const auto place = place_of(Connector::lfo_title)) {
        // Created without a text. showModulatorNames writes it when the LFO's shape is shown,
        // which happens first in showAll.
        lfoTitle = add(std::make_unique<CVerticalLabel>(getLatoAtSize(10, juce::Font::bold),
                                                        skin.getColor("lfo.title.text")),
                       bounds_of(place));
    }
    if (const auto place = place_of(Connector::fx_preset_name))
        add(std::make_unique<TextLabel>(TextLabel::Look{.font = mainLabelFont(),
                                                        .text = skin.getColor("effect.label.presetname"),
                                                        .where = juce::Justification::centredRight},
                                        editor.chosenEffect().name),
            bounds_of(place));
}

// ---- Parameters

bool ControlPanel::isOnShow(const Parameter& parameter) const
{
    // A parameter's scene counts from 1, with 0 for those outside the scenes, while the view
    // counts from 0: with the view at scene 1, those with 0 or 2 pass.
    if (parameter.control_type == ct_none ||
        (parameter.scene != 0 && parameter.scene != editor.view.scene() + 1))
        return false;
    switch (parameter.control_group) {
    case ControlGroup::oscillator:
        return parameter.control_group_entry == editor.view.oscillator();
    case ControlGroup::lfo:
        return parameter.control_group_entry == editor.view.modulator();
    case ControlGroup::effect:
        return parameter.control_group_entry == editor.view.effect();
    // The two kinds of curve shapes are hidden while the mode of their own envelope isn't 0. Other
    // parameters of envelopes are on show in any mode.
    case ControlGroup::envelope: // an analog one has no shapes
        return (parameter.control_type != ct_envelope_curve_shape &&
                parameter.control_type != ct_attack_curve_shape) ||
               !editor.view.scene_storage().adsr[parameter.control_group_entry].mode.value.i;
    default:
        return true;
    }
}

void ControlPanel::addParameters()
{
    for (Parameter* parameter : editor.synth.storage.get_patch().param_ptr) {
        // Parameters of other scenes, oscillators, modulators and effects get no control, so
        // another choice of these needs the panel built anew.
        if (!isOnShow(*parameter)) continue;
        const auto connector = Connector::connectorByID(parameter->ui_identifier);
        if (!connector) continue;
        const auto place = placeOf(connector);
        if (!place) continue;
        // The label is kept just for parameters that really got a control. The style joins the
        // flags of the place with those of the parameter.
        if (createSkinControl({place, parameter, connector.payload->styleFlags | parameter->control_style}))
            labels[parameter->ui_identifier] = parameter->get_label();
    }
}

void ControlPanel::followParameter(ValueControl& control, Parameter& parameter)
{
    const int id = parameter.id;
    control.parameter = id;
    // These leave here, before they are entered in ofParameter and before the edit callbacks are
    // set. Those callbacks would report a plain value.
    if (dynamic_cast<CSnapshotMenu*>(&control)) { // chooses more than a value
        if (parameter.control_type == ct_fx_type) fxMenu = dynamic_cast<CFxMenu*>(&control);
        control.onModifierClick = unlessMiddle({});
        return;
    }
    ofParameter[std::size_t(id)] = &control;
    auto* slider = dynamic_cast<COvrinSlider*>(&control);
    if (slider) sliders.push_back(slider);
    control.onBeginEdit = [&editor = editor, id, slider] {
        // Sliders say so themselves: their wheel's edits go on when the mouse doesn't hold them.
        if (!slider) editor.holdControl(true);
        // While a slider edits a modulation depth, the parameter itself doesn't change and no edit
        // of it may begin.
        if (!editor.editsDepthOf(id)) editor.beginEdit(id);
    };
    control.onEndEdit = [&editor = editor, &control] { editor.controlReleased(control); };
    // Fixed when the control is set up. The callbacks below hold a copy, so they keep speaking of
    // the same subject.
    const Subject subject = editor.subjectAt(id);
    control.onChange = [this, &control, &parameter, slider, subject] {
        // Just sliders can set depths. Other controls move the parameter even while depths are
        // edited.
        if (slider && editor.editsDepthOf(subject.id))
            editor.moveDepth(*slider, subject);
        else
            editor.moveParameter(subject, valueOf(parameter, control), slider && slider->isSnapping());
    };
    // The parameter's menu and other special clicks are decided in the editor, which also answers
    // whether the press was taken.
    control.onModifierClick = unlessMiddle([&editor = editor, &control, subject](const auto& event) {
        return editor.parameterClicked(control, subject, event);
    });
    if (parameter.control_type == ct_polyphony_limit) polyphony = dynamic_cast<CNumberField*>(&control);
    if (parameter.control_type == ct_lfo_shape) lfoDisplay = dynamic_cast<CLFOGui*>(&control);
}

// The switch for the scenes' mode lists both splits before "Dual".
static int place_of_scene_mode(int mode)
{
    // Swaps two modes and leaves the others alone. It is therefore its own inverse: shownValue
    // uses it from mode to place and valueOf from place to mode.
    return mode == sm_dual ? sm_channel_split : mode == sm_channel_split ? sm_dual : mode;
}

float ControlPanel::shownValue(const Parameter& parameter)
{
    if (parameter.control_type == ct_scene_mode)
        return value_of_cell(place_of_scene_mode(parameter.value.i), 4);
    return parameter.get_value_normalized();
}

float ControlPanel::valueOf(const Parameter& parameter, const ValueControl& control) const
{
    // Held while the parameter is read for the conversion, against others that take the same lock
    // to change the patch.
    const std::lock_guard looking(editor.synth.storage.patch_mutex);
    // The way back from shownValue: 0.667 is cell 2 of 4, which is then swapped and made a value
    // of the parameter.
    if (parameter.control_type == ct_scene_mode)
        return parameter.value_to_normalized(
            float(place_of_scene_mode(cell_of_value(control.getValue(), 4))));
    // This switch goes through choices and reports an unchanged value, so the choice itself has to
    // be asked for.
    if (const auto* button = dynamic_cast<const CSwitchControl*>(&control);
        button && parameter.control_type == ct_filter_subtype)
        return parameter.value_to_normalized(float(button->getChoice()));
    return control.getValue();
}

// Carries a parameter's state into its control without starting an edit. Parameters without a
// control are passed over.
void ControlPanel::show(const Parameter& parameter)
{
    auto* control = controlOf(parameter.id);
    if (!control) return;
    control->setValue(shownValue(parameter));
    if (auto* slider = dynamic_cast<COvrinSlider*>(control)) slider->setTempoSync(parameter.temposync);
    if (auto* button = dynamic_cast<CSwitchControl*>(control);
        button && parameter.control_type == ct_filter_subtype)
    {
        // The number of subtypes depends on the type of the same filter, so this must be shown
        // again when the type changes. With no subtypes the switch shows its empty frame.
        const auto& unit = editor.view.scene_storage().filterunit[parameter.control_group_entry];
        button->setChoices(filter_type_info(unit.type.value.i).subtype_count, parameter.value.i);
    }
    if (auto* field = dynamic_cast<CNumberField*>(control); field && parameter.control_type == ct_split_point)
    {
        constexpr int modes[] = {NumberFieldMode::inert, NumberFieldMode::note, NumberFieldMode::inert,
                                 NumberFieldMode::midi_channel};
        // What the field means follows from the scene mode: a note for mode 1, a MIDI channel for
        // mode 3 and nothing for the others. The mask keeps the index within the four entries.
        field->setControlMode(modes[editor.synth.storage.get_patch().scenemode.value.i & 3]);
    }
}

void ControlPanel::showAll()
{
    for (const Parameter* parameter : editor.synth.storage.get_patch().param_ptr)
        if (isOnShow(*parameter)) {
            show(*parameter);
            // Also needed on a fresh panel, since the greyed sliders, the modulators' names and
            // the like are set nowhere else in the constructor.
            showWhatDependsOn(*parameter);
        }
    for (juce::Component* display : std::initializer_list<juce::Component*>{oscDisplay, lfoDisplay})
        if (display) display->repaint();
}

// Updates what else a parameter's value affects. It reads the values from the patch, so the new
// one must have been stored there before.
void ControlPanel::showWhatDependsOn(const Parameter& parameter)
{
    if (oscDisplay) oscDisplay->refreshIfShowsParameter(parameter.id);
    if (lfoDisplay) lfoDisplay->refreshIfShowsParameter(parameter.id);
    const SceneStorage& scene = editor.view.scene_storage();
    // Works on sliders alone. If the other parameter has no control here, or one of another class,
    // nothing happens.
    const auto enable = [&](const Parameter& other, bool has_effect) {
        if (auto* slider = dynamic_cast<COvrinSlider*>(controlOf(other.id))) slider->setDisabled(!has_effect);
    };
    // The display of the effects shows bypass, types and switched-off slots of all effects, so it
    // is repainted for any of these.
    const bool is_on_map = parameter.id == editor.synth.storage.get_patch().fx_disable.id ||
                           parameter.control_type == ct_fx_bypass || parameter.control_type == ct_fx_type;
    if (is_on_map && effectSettings) effectSettings->repaint();
    if (parameter.change_redraws_frame()) repaint(); // it renames those beside it
    switch (parameter.control_type) {
    case ct_fm_routing:
        enable(scene.fm_depth, scene.fm_switch.value.i != 0);
        break;
    case ct_filter_configuration: {
        const int configuration = scene.fb_config.value.i;
        // The first serial configuration has no use for feedback, and the second pan matters for
        // the stereo and wide ones alone.
        enable(scene.feedback, configuration != fc_serial1);
        enable(scene.pan2, configuration == fc_stereo || configuration == fc_wide);
        break;
    }
    case ct_toggle_link_resonance:
        // While the second filter's resonance is linked, its own slider is greyed out.
        enable(scene.filterunit[1].resonance, !scene.f2_link_resonance.value.b);
        break;
    case ct_lfo_shape:
        showModulatorNames();
        break;
    case ct_character:
        if (oscDisplay) oscDisplay->repaint();
        break;
    case ct_scene_select:
        // Asks for a rebuild just when the scene differs from the one on view. Without the
        // comparison, showAll in the constructor would ask for the next rebuild each time.
        if (editor.view.scene() != (parameter.value.i != 0)) editor.requestRebuild();
        break;
    case ct_scene_mode:
        // The field for the split changes its meaning with the mode, which show works out.
        show(editor.synth.storage.get_patch().splitkey);
        break;
    default:
        break;
    }
}

// They change with the LFOs' shapes, and so do texts of their controls.
void ControlPanel::showModulatorNames()
{
    const int modulator = editor.view.modulator();
    if (lfoTitle) lfoTitle->setText(editor.view.modulator_name(modulator, true));
    // The button for the MSEG editor is there just while the modulator has that shape.
    if (msegButton) msegButton->setVisible(editor.view.lfo_storage(modulator).shape.value.i == ls_mseg);
    // Counts through the sources from the first LFO to the last scene LFO, which must follow one
    // another in the enumeration. Sources without a button are skipped.
    for (int source = ms_lfo1; source <= ms_slfo6; ++source)
        if (auto* button = sources[std::size_t(source)])
            button->setLabels(editor.view.modulator_name(source, true));
    for (auto* slider : sliders) slider->repaint();
}

void ControlPanel::showMidiLearn(const juce::Component* control)
{
    midiLearn.setVisible(control != nullptr);
    // Bounds are relative to the parent, so the control has to be a direct child of this panel for
    // the overlay to cover it.
    if (control) midiLearn.setBounds(control->getBounds());
}

// ---- Texts and pictures of the skin

void ControlPanel::addLabels()
{
    const auto& skin = *editor.skin();
    for (const auto& place : skin.controls) {
        if (place->type != Ovrin::UI::Skin::Control::LABEL) continue;
        const auto number = [&](Property::Properties property, const char* otherwise) {
            return Ovrin::UI::parseSkinNumber(skin.propertyValue(place, property, otherwise));
        };
        // The skin's own text comes first. If the label names a parameter's control and that one
        // was collected in addParameters, the parameter's text replaces it; otherwise the skin's
        // text stays.
        auto text = skin.propertyValue(place, Property::TEXT);
        if (const auto named = skin.propertyValue(place, Property::CONTROL_TEXT))
            if (const auto label = labels.find(*named); label != labels.end()) text = label->second;
        if (text) {
            // White with an alpha of 0, so a label without colours of its own for ground and frame
            // lets the panel show through.
            const auto clear = juce::Colour(0x00FFFFFF);
            const TextLabel::Look look = {
                .font = getLatoAtSize(
                    float(number(Property::FONT_SIZE, "12")),
                    Ovrin::UI::parseSkinFontStyle(skin.propertyValue(place, Property::FONT_STYLE, "normal"))),
                .text = skin.getColor(skin.propertyValue(place, Property::TEXT_COLOR, "#FF0000"),
                                      juce::Colours::red),
                .ground =
                    skin.getColor(skin.propertyValue(place, Property::BACKGROUND_COLOR, "#FFFFFF00"), clear),
                .frame = skin.getColor(skin.propertyValue(place, Property::FRAME_COLOR, "#FFFFFF00"), clear),
                .where =
                    Ovrin::UI::parseSkinTextAlign(skin.propertyValue(place, Property::TEXT_ALIGN, "left")),
            };
            add(std::make_unique<TextLabel>(look, *text), bounds_of(place));
        }
        else if (const auto image = skin.propertyValue(place, Property::IMAGE))
            if (auto* picture = editor.bitmaps()->getBitmapByStringID(*image))
                add(std::make_unique<TextLabel>(*picture), bounds_of(place));
    }
}
