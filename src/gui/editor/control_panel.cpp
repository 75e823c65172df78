#include "gui/editor/control_panel.h"

#include "common/layout/image_ids.h"
#include "common/parameters/filter_types.h"
#include "common/storage/user_defaults.h"
#include "engine/synthesizer.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/number_field.h"
#include "gui/controls/switch_control.h"
#include "gui/controls/vertical_label.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/editor/menus/menus.h"
#include "gui/editor/text_label.h"
#include "gui/window/fonts.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>

using Ovrin::Skin::Connector;
using Property = Ovrin::Skin::Component;

ControlPanel::ControlPanel(OvrinGUIEditor& editor) : editor(editor)
{
    setOpaque(true);
    setSize(editor.skin()->szx, editor.skin()->szy);
    addWidgets();
    addParameters();
    addLabels();
    showAll();
}

ControlPanel::~ControlPanel() = default;

void ControlPanel::paint(juce::Graphics& g)
{
    auto* picture = editor.bitmaps()->getBitmapByStringID(editor.skin()->bgimg);
    if (!picture) picture = editor.bitmaps()->getBitmap(Ovrin::Skin::MAIN_BG);
    g.fillAll(juce::Colours::black);
    if (picture) picture->draw(g, getLocalBounds().toFloat());
}

void ControlPanel::mouseDown(const juce::MouseEvent& event)
{
    if (event.mods.isMiddleButtonDown())
        editor.toggleModulationEditing();
    else if (event.mods.isRightButtonDown())
        editor.openMenuAtMouse(settingsMenu(editor, false));
}

template <class T> T* ControlPanel::add(std::unique_ptr<T> component, juce::Rectangle<int> bounds)
{
    T* added = component.get();
    added->setBounds(bounds);
    addAndMakeVisible(*added);
    components.push_back(std::move(component));
    return added;
}
template ValueControl* ControlPanel::add(std::unique_ptr<ValueControl>, juce::Rectangle<int>);

ControlPanel::Place ControlPanel::placeOf(const Connector& connector) const
{
    const auto place = editor.skin()->findOrAddControl(connector);
    editor.skin()->resolveBaseParentOffsets(place);
    return place->classname == Ovrin::UI::NoneClassName ? nullptr : place;
}

static juce::Rectangle<int> bounds_of(const ControlPanel::Place& place)
{
    return {place->x, place->y, place->w, place->h};
}

// ---- What stands for no parameter

// The control that a skin has for it, if that is of the class.
template <class T> T* ControlPanel::widget(Connector::NonParameterConnection connection)
{
    const auto place = placeOf(Connector::connectorByNonParameterConnection(connection));
    return place ? dynamic_cast<T*>(createSkinControl({place, nullptr, 0})) : nullptr;
}

void ControlPanel::addWidgets()
{
    // A button whose every click opens a menu below it.
    const auto menu_button = [&](Connector::NonParameterConnection connection, auto make_menu) {
        auto* button = widget<CSwitchControl>(connection);
        if (!button) return;
        button->opensMenu = true;
        button->onModifierClick = [&editor = editor, button, make_menu](const juce::MouseEvent&) {
            editor.openMenu(make_menu(editor), *button);
            return true;
        };
    };
    menu_button(Connector::zoom_status, [](OvrinGUIEditor& e) { return zoomMenu(e, true); });
    menu_button(Connector::lfo_presets, lfoPresetsMenu);

    if (auto* menu = widget<ValueControl>(Connector::main_menu)) {
        menu->onChange = [&editor = editor, menu] { editor.openMenu(settingsMenu(editor, false), *menu); };
        menu->onModifierClick = [&editor = editor](const juce::MouseEvent& event) {
            if (event.mods.isRightButtonDown()) editor.openMenuAtMouse(settingsMenu(editor, true));
            return event.mods.isRightButtonDown();
        };
    }
    if (auto* tabs = widget<CHSwitch2>(Connector::osc_selector)) {
        tabs->setValue(value_of_cell(editor.oscillator(), n_oscs));
        tabs->onChange = [&editor = editor, tabs] { editor.selectOscillator(tabs->getCellIndex()); };
        tabs->onModifierClick = [&editor = editor, tabs](const juce::MouseEvent& event) {
            if (!event.mods.isRightButtonDown()) return false;
            const int clicked = int(event.position.x * n_oscs / float(tabs->getWidth()));
            editor.openMenuAtMouse(oscillatorMenu(editor, std::clamp(clicked, 0, n_oscs - 1)));
            return true;
        };
    }

    // Steps to the next one or the one before, or to any with Control.
    const auto jog = [&](Connector::NonParameterConnection connection, auto step) {
        auto* arrows = widget<CHSwitch2>(connection);
        if (!arrows) return;
        arrows->onChange = [&editor = editor, arrows, step] {
            editor.overlays().dismissOverlays(storePatchOverlay);
            step(editor, arrows->getCellIndex() > 0);
        };
        arrows->onModifierClick = [&editor = editor](const juce::MouseEvent& event) {
            if (event.mods.isCtrlDown()) editor.synth.select_random_patch();
            return true;
        };
    };
    jog(Connector::category_jog, [](OvrinGUIEditor& e, bool next) { e.synth.jog_category(next); });
    jog(Connector::patch_jog, [](OvrinGUIEditor& e, bool next) {
        e.synth.jog_patch(next, UserDefaults::get_int(e.synth.storage, "patchJogWraparound", 1) != 0);
    });
    if (auto* store = widget<ValueControl>(Connector::store_patch))
        store->onChange = [&editor = editor] { openStoreDialog(editor); };

    mpe = widget<CSwitchControl>(Connector::mpe_status);
    if (mpe) {
        mpe->onChange = [&editor = editor, button = mpe] {
            editor.synth.storage.mpe_enabled = button->isOn();
        };
        mpe->onModifierClick = [&editor = editor](const juce::MouseEvent&) {
            editor.openMenuAtMouse(mpeMenu(editor, true));
            return true;
        };
    }
    tuning = widget<CSwitchControl>(Connector::tuning_status);
    if (tuning) {
        tuning->onChange = [&editor = editor] { editor.synth.storage.toggle_tuning_bypass(); };
        tuning->onModifierClick = [&editor = editor](const juce::MouseEvent&) {
            editor.openMenuAtMouse(tuningMenu(editor, true));
            return true;
        };
    }
    mseg_button = widget<CSwitchControl>(Connector::mseg_editor_button);
    if (mseg_button) {
        mseg_button->setVisible(editor.lfoStorage(editor.modulator()).shape.value.i == ls_mseg);
        mseg_button->setValue(editor.isMsegEditorOpen());
        mseg_button->onChange = [&editor = editor, button = mseg_button] {
            button->isOn() ? editor.showMsegEditor() : editor.closeMsegEditor();
        };
    }

    const auto& skin = *editor.skin();
    if (const auto place = placeOf(Connector::connectorByNonParameterConnection(Connector::lfo_title))) {
        lfo_title = add(std::make_unique<CVerticalLabel>(getLatoAtSize(10, juce::Font::bold),
                                                         skin.getColor("lfo.title.text")),
                        bounds_of(place));
        lfo_title->setText(editor.modulatorName(editor.modulator(), true));
    }
    if (const auto place = placeOf(Connector::connectorByNonParameterConnection(Connector::fx_preset_name)))
        fx_preset_name =
            add(std::make_unique<TextLabel>(TextLabel::Look{.font = mainLabelFont(),
                                                            .text = skin.getColor("effect.label.presetname"),
                                                            .where = juce::Justification::centredRight},
                                            ""),
                bounds_of(place));
}

// ---- Parameters

bool ControlPanel::isOnShow(const Parameter& parameter) const
{
    if (parameter.control_type == ct_none || (parameter.scene != 0 && parameter.scene != editor.scene() + 1))
        return false;
    switch (parameter.control_group) {
    case ControlGroup::oscillator:
        return parameter.control_group_entry == editor.oscillator();
    case ControlGroup::lfo:
        return parameter.control_group_entry == editor.modulator();
    case ControlGroup::effect:
        return parameter.control_group_entry == editor.view.current_fx;
    case ControlGroup::envelope: // an analog one has no shapes
        return (parameter.control_type != ct_envelope_curve_shape &&
                parameter.control_type != ct_attack_curve_shape) ||
               !editor.sceneStorage().adsr[parameter.control_group_entry].mode.value.i;
    default:
        return true;
    }
}

void ControlPanel::addParameters()
{
    for (Parameter* parameter : editor.synth.storage.get_patch().param_ptr) {
        if (!isOnShow(*parameter)) continue;
        const auto connector = Connector::connectorByID(parameter->ui_identifier);
        if (!connector) continue;
        const auto place = placeOf(connector);
        if (!place) continue;
        if (createSkinControl({place, parameter, connector.payload->styleFlags | parameter->control_style}))
            labels[parameter->ui_identifier] = parameter->get_label();
    }
}

void ControlPanel::followParameter(ValueControl& control, Parameter& parameter)
{
    const int id = parameter.id;
    of_parameter[std::size_t(id)] = &control;
    control.parameter = id;
    control.onBeginEdit = [&editor = editor, id] { editor.beginEdit(id); };
    control.onEndEdit = [&editor = editor, id] { editor.endEdit(id); };
    control.onChange = [&editor = editor, &control, &parameter, id] {
        editor.setParameter(id, valueOf(parameter, control));
    };
    control.onModifierClick = [&editor = editor, id](const juce::MouseEvent& event) {
        return editor.parameterClicked(id, event);
    };
    if (parameter.control_type == ct_polyphony_limit) polyphony = dynamic_cast<CNumberField*>(&control);
}

// The switch for the scenes' mode lists both splits before "Dual".
static int place_of_scene_mode(int mode)
{
    return mode == sm_dual ? sm_channel_split : mode == sm_channel_split ? sm_dual : mode;
}

float ControlPanel::shownValue(const Parameter& parameter)
{
    if (parameter.control_type == ct_scene_mode)
        return value_of_cell(place_of_scene_mode(parameter.value.i), 4);
    return parameter.get_value_normalized();
}

float ControlPanel::valueOf(const Parameter& parameter, const ValueControl& control)
{
    if (parameter.control_type == ct_scene_mode)
        return parameter.value_to_normalized(
            float(place_of_scene_mode(cell_of_value(control.getValue(), 4))));
    if (const auto* button = dynamic_cast<const CSwitchControl*>(&control);
        button && parameter.control_type == ct_filter_subtype)
        return parameter.value_to_normalized(float(button->getChoice()));
    return control.getValue();
}

void ControlPanel::show(const Parameter& parameter)
{
    auto* control = controlOf(parameter.id);
    if (!control) return;
    control->setValue(shownValue(parameter));
    if (auto* button = dynamic_cast<CSwitchControl*>(control);
        button && parameter.control_type == ct_filter_subtype)
    {
        const auto& unit = editor.sceneStorage().filterunit[parameter.control_group_entry];
        button->setChoices(filter_type_info(unit.type.value.i).subtype_count, parameter.value.i);
    }
    if (auto* field = dynamic_cast<CNumberField*>(control); field && parameter.control_type == ct_split_point)
    {
        constexpr int modes[] = {NumberFieldMode::inert, NumberFieldMode::note, NumberFieldMode::inert,
                                 NumberFieldMode::midi_channel};
        field->setControlMode(modes[editor.synth.storage.get_patch().scenemode.value.i & 3]);
    }
}

void ControlPanel::showAll()
{
    for (const Parameter* parameter : editor.synth.storage.get_patch().param_ptr) show(*parameter);
}

// ---- Texts and pictures of the skin

void ControlPanel::addLabels()
{
    const auto& skin = *editor.skin();
    for (const auto& place : skin.controls) {
        if (place->type != Ovrin::UI::Skin::Control::LABEL) continue;
        const auto number = [&](Property::Properties property, const char* otherwise) {
            return std::atoi(skin.propertyValue(place, property, otherwise).c_str());
        };
        auto text = skin.propertyValue(place, Property::TEXT);
        if (const auto named = skin.propertyValue(place, Property::CONTROL_TEXT))
            if (const auto label = labels.find(*named); label != labels.end()) text = label->second;
        if (text) {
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
