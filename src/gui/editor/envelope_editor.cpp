// The editor of multi-segment envelopes over the controls. It shows that of the modulator that is on show,
// and stays open for as long as that has one.
#include "engine/synthesizer.h"
#include "gui/controls/lfo_display.h"
#include "gui/controls/switch_control.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/editor.h"
#include "gui/mseg/mseg_editor.h"

bool OvrinGUIEditor::isMsegEditorOpen() const
{
    return panels->isAnyOverlayPresent(msegEditorOverlay);
}

void OvrinGUIEditor::closeMsegEditor()
{
    panels->dismissOverlays(msegEditorOverlay);
}

// It replaces one that is open.
void OvrinGUIEditor::showMsegEditor()
{
    if (view.lfo_storage(view.modulator()).shape.value.i != ls_mseg) return;
    editedEnvelope = {view.scene(), view.modulator()};
    const int lfo = view.modulator() - ms_lfo1;
    auto content = std::make_unique<MSEGEditor>(*this, synth.storage, view.scene(), lfo,
                                                MovementMode(view.time_edit_mode(view.scene(), lfo)),
                                                currentSkin, bitmapStore);
    content->onEnvelopeChange = [this] {
        if (controls->lfoDisplay) controls->lfoDisplay->repaint();
    };
    content->onMovementMode = [this](MovementMode mode) { // of the next one, too
        view.set_time_edit_modes(mode);
    };

    using Ovrin::Skin::Connector;
    const auto place =
        currentSkin->findOrAddControl(Connector::connectorByNonParameterConnection(Connector::mseg_editor));
    const std::string owner = lfo < n_lfos_voice ? "Voice" : "Scene";
    const std::string title = owner + " MSEG " + std::to_string(lfo % n_lfos_voice + 1) + " Editor";
    const auto show_state = [this](bool is_open) {
        if (controls->msegButton) controls->msegButton->setValue(is_open);
    };
    panels->addEditorOverlay(std::move(content), title, msegEditorOverlay, {place->x, place->y}, true,
                             [this, show_state] {
                                 show_state(false);
                                 endOpenChange();
                             });
    show_state(true);
}

void OvrinGUIEditor::handleLfoShapeChange(int, int)
{
    followModulator();
}

// After every change of what is on show, and of the envelope itself.
void OvrinGUIEditor::followModulator()
{
    auto* content = static_cast<MSEGEditor*>(panels->contentOf(msegEditorOverlay));
    if (!content) return;
    if (view.lfo_storage(view.modulator()).shape.value.i != ls_mseg)
        closeMsegEditor();
    else if (editedEnvelope == std::pair(view.scene(), view.modulator()))
        content->forceRefresh();
    else
        showMsegEditor();
}
