// Which source moves what: on the sliders and on the buttons of the sources.
#include "common/storage/user_defaults.h"
#include "engine/synthesizer.h"
#include "gui/controls/modulation_source_button.h"
#include "gui/controls/modulation_sources.h"
#include "gui/controls/ovrin_slider.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/editor.h"
#include "gui/editor/info_window.h"
#include "gui/editor/menus/menus.h"

void ControlPanel::addModulationSources()
{
    const auto panel = placeOf(Ovrin::Skin::Connector::connectorByID("controls.modulation.panel"));
    // A skin without the panel gets no source buttons. Their slots in sources then stay null, as
    // do those of sources without a place, so code that looks up a button has to test for null.
    if (!panel) return;
    for (int source = 1; source < n_modsources; ++source) {
        const auto place = modulation_source_place(source);
        if (place.isEmpty()) continue;
        auto* button = add(std::make_unique<CModulationSourceButton>(source, editor, &editor.synth.storage),
                           place.translated(panel->x, panel->y));
        // The pointer is only for finding the button by its source; the button was handed over to
        // add.
        sources[std::size_t(source)] = button;
        button->setSkin(editor.skin(), editor.bitmaps());
        const int alternate = alternate_source(source);
        button->setLabels(editor.view.modulator_name(source, true),
                          alternate ? editor.view.modulator_name(alternate, true) : "");
        button->useAlternate(editor.view.uses_alternate(source));

        // Captures the editor itself by reference, so the callback doesn't depend on this panel's
        // pointer.
        button->onClick = [&editor = editor, source](bool on_right_edge) {
            editor.modulationSourceClicked(source, on_right_edge);
        };
        button->onModifierClick = unlessMiddle([&editor = editor, source](const juce::MouseEvent& event) {
            if (!event.mods.isRightButtonDown()) return false;
            Menu menu = modulation_source_menu(editor, source);
            is_macro(source) ? editor.openMenuAtMouse(std::move(menu), id_of_macro(source))
                             : editor.openMenuAtMouse(std::move(menu));
            return true;
        });
        // What follows is for macros only. Each has a parameter of its own, so dragging its button
        // is an edit with a beginning, moves and an end.
        if (!is_macro(source)) continue;
        const int id = id_of_macro(source);
        button->onBeginEdit = [&editor = editor, id] { editor.beginEdit(id); };
        button->onEndEdit = [&editor = editor, id] { editor.endEdit(id); };
        button->onChange = [&editor = editor, button, subject = editor.subjectAt(id)] {
            editor.moveParameter(subject, button->getValue(), false);
        };
    }
}

// ---- Choosing

void OvrinGUIEditor::useAlternate(int source, bool use)
{
    // The view has to change first, because the refresh below asks it which source is chosen.
    view.use_alternate(source, use);
    if (auto* button = controls->sources[std::size_t(source)]) button->useAlternate(use);
    refreshModulationDisplay();
}

// A click selects the source, the next ones begin and end editing its depths. The right edge of an LFO only
// shows that LFO.
void OvrinGUIEditor::modulationSourceClicked(int source, bool on_right_edge)
{
    closeTypein();
    if (!on_right_edge || !is_lfo(source)) {
        // The test must come before select_source, after which it would hold for each source.
        // Choosing another source leaves editsModulation alone, so if LFO 1 was armed, a click on
        // LFO 2 arms that one at once.
        if (source == view.source_button()) editsModulation = !editsModulation;
        view.select_source(source);
    }
    // Runs for the right edge of an LFO too, so that LFO is shown while the selected source stays
    // as it was.
    selectModulator(source);
    refreshModulationDisplay();
}

void OvrinGUIEditor::toggleModulationEditing()
{
    if (!controls->sources[ms_lfo1]) return; // the skin has none to choose from
    if (isControlHeld) return;               // which has begun to change the other one
    endOpenEdits();                          // the wheel's
    editsModulation = !editsModulation;
    info->hide();
    refreshModulationDisplay();
}

// ---- Showing

void OvrinGUIEditor::refreshModulationDisplay()
{
    {
        // Held for the sliders only and released before showModulationSources, which locks the
        // same mutex itself.
        const std::lock_guard lock(synth.storage.patch_mutex);
        for (COvrinSlider* slider : controls->sliders) slider->setModulation(modulationOf(slider->parameter));
    }
    showModulationSources();
}

// Takes no lock of its own: both callers hold the patch mutex while they read the matrix through
// it.
COvrinSlider::Modulation OvrinGUIEditor::modulationOf(int parameter) const
{
    const int source = view.modsource();
    const ModulationMatrix& matrix = synth.modulation;
    const bool is_present = matrix.is_param_modulated(parameter);
    // If the source can't modulate this parameter, only is_present is filled in. It tells that
    // some source moves the parameter, whereas is_selected further down is about the chosen source
    // alone.
    if (!matrix.is_valid_modulation(parameter, source)) return {.is_present = is_present};
    return {.depth = matrix.get_modulation_depth01(parameter, source),
            .is_present = is_present,
            .is_selected = matrix.is_modulated(parameter, source),
            .is_two_sided = matrix.is_bipolar_modsource(source),
            .is_edited = editsModulation};
}

void OvrinGUIEditor::showModulationSources()
{
    using Button = CModulationSourceButton;
    // The states are gathered under the lock and handed to the buttons after its release, so the
    // patch isn't held up while they take them in.
    std::array<Button::State, n_modsources> states;
    {
        const std::lock_guard lock(synth.storage.patch_mutex);
        for (int source = 1; source < n_modsources; ++source) {
            auto* button = controls->sources[std::size_t(source)];
            if (!button) continue;
            if (is_macro(source)) button->setLabels(view.macro_name(source));
            // A button with an alternate stands for two sources. Selection goes by the button's
            // own number, but use and highlighting go by the source it shows now.
            const int shown = button->shownSource();
            // Being selected and being on show are separate: after a click on the right edge of
            // LFO 3, that LFO is on show while another button may stay selected or armed.
            states[std::size_t(source)] = {
                .selection = source != view.source_button() ? Button::not_selected
                             : editsModulation              ? Button::armed
                                                            : Button::selected,
                .is_used = synth.modulation.is_modsource_used(shown),
                .is_on_show = source == view.modulator(),
                .is_pointed_at =
                    pointedParameter >= 0 && synth.modulation.is_modulated(pointedParameter, shown),
                .is_bipolar = is_macro(source) && synth.modulation.is_bipolar_modsource(source)};
        }
    }
    for (int source = 1; source < n_modsources; ++source)
        if (auto* button = controls->sources[std::size_t(source)]) {
            button->setState(states[std::size_t(source)]);
            // A macro that is being dragged keeps its own value, since writing the parameter's
            // back would interfere with the drag.
            if (is_macro(source) && !button->isBeingEdited())
                button->setValue(synth.parameters.get_parameter01(id_of_macro(source)));
        }
}

void OvrinGUIEditor::highlightModSourcesOfParameter(int parameter)
{
    pointedParameter = parameter;
    showModulationSources();
}

void OvrinGUIEditor::clearModSourceHighlights()
{
    // -1 means that no parameter is pointed at, which showModulationSources tests before it asks
    // the matrix.
    highlightModSourcesOfParameter(-1);
}

// ---- Editing depths

bool OvrinGUIEditor::editsDepthOf(int parameter) const
{
    // Even in editing mode, a parameter that the current source can't modulate is left out, so
    // callers have to ask for each parameter.
    return editsModulation && synth.modulation.is_valid_modulation(parameter, view.modsource());
}

// A macro that has no name yet is called after the first parameter that it moves.
void OvrinGUIEditor::setDepth(const Parameter& parameter, int source, float depth01)
{
    synth.modulation.set_modulation_depth01(parameter.id, source, depth01);
    const bool is_moved = synth.modulation.is_modulated(parameter.id, source); // a click alone routes nothing
    // The name "-" marks a macro without one. A macro that has a name keeps it when it is routed
    // to more parameters.
    if (is_moved && is_macro(source) && view.macro_name(source) == "-")
        view.name_macro(source, parameter.get_label());
}

void OvrinGUIEditor::moveDepth(COvrinSlider& slider, const Subject& subject)
{
    // Taken before the presence test, so the patch can't be exchanged between the test and the
    // writing of the depth.
    const std::lock_guard lock(synth.storage.patch_mutex);
    if (!isPresent(subject)) return;
    const int id = subject.id, source = view.modsource();
    const Parameter& parameter = parameterAt(id);
    const float wanted = slider.getModValue();
    // Only a snapping slider has its depth rounded to the parameter's steps.
    setDepth(parameter, source, slider.isSnapping() ? parameter.quantize_modulation_depth(wanted) : wanted);
    // Reads the depth back from the matrix, so the slider shows what was stored and not what was
    // asked for.
    slider.setModulation(modulationOf(id));

    ModulationDisplayInfo reach;
    CParameterTooltip::Texts texts{.label = view.modulator_name(source, true) + " -> " +
                                            view.parameter_name(parameter)};
    // Uses the depth in the parameter's own units, unlike the 0 to 1 depth that the slider works
    // with. The call also fills reach, and if its value stays empty the tooltip gets no modulation
    // part.
    texts.value = parameter.get_modulation_display_text(synth.modulation.get_modulation_depth(id, source),
                                                        synth.modulation.is_bipolar_modsource(source),
                                                        Parameter::ModulationText::range, &reach);
    if (!reach.value.empty()) texts.modulation = reach;
    texts.shows_modulated_values = UserDefaults::get(synth.storage, preferences::shows_modulated_values);
    info->show(std::move(texts), slider);
}
