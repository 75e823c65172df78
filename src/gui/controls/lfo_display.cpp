/*
 * Shows one modulator: its choice of shapes on the left, and on the right its curve or, for the
 * step sequencer, the step editor as a child. The shape is the value of this control, so choosing
 * one goes through the usual edit calls and then tells the editor. Changes from outside arrive
 * through setValue and the refresh methods, which repaint where the picture depends on them. The
 * curve is kept between paints and computed again once its settings, reference or width differ.
 */
#include "gui/controls/lfo_display.h"

#include "common/layout/image_ids.h"
#include "common/parameters/integer_range.h"
#include "common/parameters/value_names.h"
#include "common/patch/mseg_model.h"
#include "common/storage/storage.h"
#include "common/storage/user_defaults.h"
#include "gui/controls/editor_services.h"
#include "gui/controls/lfo_display_chart.h"
#include "gui/window/fonts.h"
#include "gui/window/menu.h"

namespace
{
// Counts on ls_function being the last shape.
constexpr int n_shapes = ls_function + 1;
constexpr int chart_left = 69;                          // with its ground
const juce::Rectangle<float> sheet_place(2, 4, 51, 76); // of the picture of all shapes
}

CLFOGui::CLFOGui(EditorServices& editor, OvrinStorage& storage, int scene, int index)
    : editor(editor), storage(storage), scene(scene), index(index),
      lfo(storage.get_patch().scene[scene].lfo[index]), steps(editor, storage, scene, index)
{
    // Edits made by the base class thereby go to the shape.
    parameter = lfo.shape.id;
    addChildComponent(steps);
    followShape();
}

void CLFOGui::onSkinChanged()
{
    steps.setSkin(skin, bitmaps, skinControl);
    shapes = bitmaps ? bitmaps->getBitmap(Ovrin::Skin::LFO_TYPE) : nullptr;
    using Ovrin::UI::Skin;
    const auto overlay = [&](Skin::HoverType type) {
        return skin ? skin->hoverBitmapOverlayForBackgroundBitmap(shapes, bitmaps, type) : nullptr;
    };
    hoverShapes = overlay(Skin::HOVER);
    hoverChosen = overlay(Skin::HOVER_OVER_ON);
    repaint();
}

void CLFOGui::resized()
{
    // The step editor has a margin of its own left of the steps. Taking it off here puts the first
    // step at chart_left + 1, and the margin reaches to the left of that.
    steps.setBounds(getLocalBounds().withTrimmedLeft(chart_left + 1 - StepEditor::left_of_steps));
}

// ---- What changes outside

void CLFOGui::setValue(float new_value)
{
    ValueControl::setValue(new_value);
    followShape();
}

void CLFOGui::followShape()
{
    steps.setVisible(shape() == ls_step_sequencer);
    // mouseMove sets the hand over an envelope. Another shape may come without the mouse moving,
    // and the hand would stay.
    if (shape() != ls_mseg) setMouseCursor(juce::MouseCursor::NormalCursor);
    repaint();
}

void CLFOGui::setTimeSignature(int numerator, int denominator)
{
    // Neither part can be below 1, whatever the host reports.
    const Bar now{std::max(numerator, 1), std::max(denominator, 1)};
    // The new bar is kept in either case, but it shows only while the modulator follows the tempo.
    if (std::exchange(bar, now) != now && has_temposync(lfo)) repaint();
}

void CLFOGui::refreshIfTempoSynced()
{
    const float now = storage.temposyncratio;
    if (std::exchange(tempo, now) != now && has_temposync(lfo)) repaint();
}

void CLFOGui::refreshIfShowsParameter(int id)
{
    // Relies on the ids from shape to release being consecutive, with no other parameter between
    // them.
    if (id >= lfo.shape.id && id <= lfo.release.id) followShape();
}

// ---- Drawing

const LfoCurve& CLFOGui::currentCurve()
{
    LfoSettings now = LfoSettings::now(storage, scene, index);
    const bool wants_ghost =
        skin->version >= 2 && UserDefaults::get(storage, preferences::ghosted_lfo_wave) != 0;
    const LfoReference reference = reference_of(now, wants_ghost);
    const int width = getWidth() - 73;
    // Computing the curve costs far more than comparing what it was made from. A first call finds
    // nothing drawn and computes it too.
    if (!drawn || !(drawn->settings == now) || drawn->reference != reference || drawn->width != width) {
        LfoCurve curve = draw_lfo(storage, now, reference, width);
        // The settings are moved only here, after draw_lfo has used them.
        drawn = std::make_unique<Drawn>(std::move(now), reference, width, std::move(curve));
    }
    return drawn->curve;
}

void CLFOGui::paint(juce::Graphics& g)
{
    if (!skin) return;
    drawShapes(g);
    // The step editor paints the right side itself.
    if (steps.isVisible()) return;

    const auto ground = getLocalBounds().withTrimmedLeft(chart_left).toFloat();
    if (skin->hasColor("lfo.waveform.background")) {
        g.setColour(skin->getColor("lfo.waveform.background"));
        g.fillRect(ground);
    }
    if (auto* picture = bitmaps ? bitmaps->getBitmapByStringID("LFO_WAVE_BACKGROUND") : nullptr)
        picture->draw(g, ground);

    // Must come before drawn is used below: this call makes sure that it is there and up to date.
    const LfoCurve& curve = currentCurve();
    std::optional<LfoChart::Beats> beats;
    // Without a tempo there are no beats to mark. At a tempo of 1 and a beat unit of 8, the first
    // number is 2 * 1 * 8 / 4 = 4.
    if (has_temposync(lfo) && drawn->settings.tempo > 0.f)
        beats = {2.f * drawn->settings.tempo * float(bar.beat_unit) / 4.f, bar.beats};
    // The chart is drawn in units from 0 to 100 and scaled to fit. This leaves 72 pixels on the
    // left, 1 on the right, and 6 each above and below.
    const auto place =
        juce::AffineTransform::scale(float(getWidth() - 73) / 100.f, float(getHeight() - 12) / 100.f)
            .translated(72.f, 6.f);
    // Envelopes and functions are drawn from zero up even when the unipolar switch is off.
    const bool is_two_sided = !lfo.unipolar.value.b && shape() != ls_envelope && shape() != ls_function;
    LfoChart{*skin, place, curve, is_two_sided, drawn->reference, beats}.draw(g);
}

void CLFOGui::drawShapes(juce::Graphics& g) const
{
    const auto draw_frame = [&](CScalableBitmap* sheet, int frame) {
        // Each frame shows the whole set of shapes with one of them marked, so it fills the same
        // place; frame 3 starts at 3 * 76 = 228.
        if (sheet) sheet->draw(g, sheet_place, {0.f, sheet_place.getHeight() * float(frame)});
    };
    if (shapes) {
        draw_frame(shapes, shape());
        if (hoveredShape >= 0) draw_frame(hoveredShape == shape() ? hoverChosen : hoverShapes, hoveredShape);
        return;
    }

    // Without the sheet, names are written instead, in the places that shapePlace gives for that
    // case.
    g.setFont(smallLabelFont());
    for (int i = 0; i < n_shapes; ++i) {
        const auto place = shapePlace(i);
        if (i == shape()) {
            g.setColour(skin->getColor("lfo.type.selected.background"));
            g.fillRect(place.withTrimmedLeft(3.f).withTrimmedRight(2.f).withTrimmedTop(2.5f));
        }
        g.setColour(skin->getColor(i == shape() ? "lfo.type.selected.text" : "lfo.type.unselected.text"));
        g.drawText(drawable_text(value_name(ct_lfo_shape, i).value_or("")), place.withTrimmedTop(1.6f),
                   juce::Justification::centred, false);
    }
}

// ---- Choosing a shape

// Two columns in the picture, one without it.
juce::Rectangle<float> CLFOGui::shapePlace(int i) const
{
    // Shape 5 lies at 2, 52 in the list. In the picture it is in column 1 of row 2, at 27, 32.
    if (!shapes) return {2.f, 2.f + 10.f * float(i), 50.f, 10.f};
    return {2.f + 25.f * float(i % 2), 2.f + 15.f * float(i / 2), 25.f, 15.f};
}

int CLFOGui::shapeAt(juce::Point<float> at) const
{
    for (int i = 0; i < n_shapes; ++i)
        if (shapePlace(i).contains(at)) return i;
    return -1;
}

void CLFOGui::hover(int i)
{
    if (std::exchange(hoveredShape, i) != i) repaint();
}

void CLFOGui::choose(int chosen)
{
    const int before = shape();
    // A drag may be between or outside the shapes, which gives -1, and it repeats the same shape
    // many times. Neither is a change.
    if (chosen < 0 || chosen == before) return;
    // Callers must have begun an edit. The editor is told last, when the value and the display
    // have the new shape.
    change(IntegerRange{0, n_shapes - 1}.normalized(chosen));
    followShape();
    editor.refreshModulationDisplay();
    editor.handleLfoShapeChange(before, chosen);
}

void CLFOGui::mouseDown(const juce::MouseEvent& event)
{
    if (event.mods.isMiddleButtonDown()) {
        isTakenByMenu(event);
        return;
    }
    // Comes before the shapes, and opens no edit: mouseDrag and mouseUp then ignore the rest of
    // the press.
    if (isOverEnvelope(event.position)) {
        if (event.mods.isRightButtonDown()) return openEnvelopeMenu(event.getPosition());
        return toggleEnvelopeEditor();
    }
    const int pressed = shapeAt(event.position);
    if (pressed < 0) return;
    if (event.mods.isRightButtonDown()) {
        isTakenByMenu(event);
        return;
    }
    // The first click has chosen the shape already, so a double click on the envelope's shape
    // finds it here and opens or closes its editor.
    if (event.getNumberOfClicks() == 2 && shape() == ls_mseg) toggleEnvelopeEditor();
    beginEdit();
    choose(pressed);
}

void CLFOGui::mouseDrag(const juce::MouseEvent& event)
{
    if (!isBeingEdited()) return;
    // No mouseMove comes while a button is down, so the highlight has to follow from here.
    hover(shapeAt(event.position));
    choose(hoveredShape);
}

void CLFOGui::mouseUp(const juce::MouseEvent&)
{
    if (!isBeingEdited()) return;
    endEdit();
}

void CLFOGui::mouseMove(const juce::MouseEvent& event)
{
    hover(shapeAt(event.position));
    setMouseCursor(isOverEnvelope(event.position) ? juce::MouseCursor::PointingHandCursor
                                                  : juce::MouseCursor::NormalCursor);
}

void CLFOGui::mouseExit(const juce::MouseEvent&)
{
    hover(-1);
}

void CLFOGui::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // The chart's side is left alone, and so is an edit that the mouse has open.
    if (isBeingEdited() || event.position.x >= chart_left) return;
    // Turning upwards goes to the shape before, as in a list, and stops at both ends.
    const int next = std::clamp(shape() - notches.collect(wheel), 0, n_shapes - 1);
    // Avoids an empty gesture in the host when nothing would change.
    if (next == shape()) return;
    beginEdit();
    choose(next);
    endEdit();
}

// ---- Multi-segment envelopes

bool CLFOGui::isOverEnvelope(juce::Point<float> at) const
{
    return shape() == ls_mseg && at.x >= chart_left;
}

void CLFOGui::toggleEnvelopeEditor()
{
    editor.isMsegEditorOpen() ? editor.closeMsegEditor() : editor.showMsegEditor();
}

void CLFOGui::openEnvelopeMenu(juce::Point<int> at)
{
    // The menu may outlive this control. The pointer is then null, and its entries do nothing.
    const juce::Component::SafePointer<CLFOGui> here(this);
    Menu menu;
    menu.add_title("MSEG Segment", editor.helpUrl("mseg-editor"));
    menu.add_separator();
    menu.add(toSentenceCaseForMenu(editor.isMsegEditorOpen() ? "Close MSEG Editor" : "Open MSEG Editor"),
             [here] {
                 if (here) here->toggleEnvelopeEditor();
             });
    menu.add_separator();

    struct Loop
    {
        const char* name;
        int mode;
    };
    for (const auto& [name, mode] : {Loop{"No Looping", MSEGModel::loop_off},
                                     {"Loop Always", MSEGModel::loop_on},
                                     {"Loop Until Release", MSEGModel::loop_gated}})
        menu.add(toSentenceCaseForMenu(name),
                 [here, mode = mode] {
                     // The mode is copied into the action, since the list of loops is gone when it
                     // runs.
                     if (here) here->setLoopMode(mode);
                 })
            .ticked = storage.get_patch().msegs[scene][index].loopMode == mode;
    show_menu(std::move(menu), *this, {at, at});
}

void CLFOGui::setLoopMode(int mode)
{
    {
        // The question about the patch and the write need the same lock, or another patch could
        // come in between and get a mode meant for the one before. The lock ends with this block,
        // before the editor is called.
        const std::lock_guard lock(storage.engine_mutex);
        if (!editor.showsPresentPatch()) return;
        storage.get_patch().msegs[scene][index].loopMode = mode;
    }
    repaint();
    editor.projectChanged();
    if (!editor.isMsegEditorOpen()) return;
    editor.closeMsegEditor(); // it shows the mode
    editor.showMsegEditor();
}
