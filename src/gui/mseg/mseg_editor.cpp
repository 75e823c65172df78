/*
 * Puts the canvas above the strip of controls and keeps both in step with the one envelope they
 * share: its on_change reaches the two of them before the owner.
 */
#include "gui/mseg/mseg_editor.h"

MSEGEditor::MSEGEditor(EditorServices& editor, OvrinStorage& storage, int scene, int lfo, MovementMode mode,
                       std::shared_ptr<Ovrin::UI::Skin> skin, std::shared_ptr<OvrinBitmaps> bitmaps)
    : envelope(editor, storage, scene, lfo), canvas(editor, storage, envelope),
      controls(editor, storage, envelope, mode)
{
    constexpr int controls_height = 35;
    using Ovrin::Skin::Connector;
    const auto place =
        skin->findOrAddControl(Connector::connectorByNonParameterConnection(Connector::mseg_editor));
    setSize(place->w, place->h);

    canvas.movementMode = mode;
    canvas.setSkin(skin, bitmaps);
    controls.setSkin(skin, bitmaps);
    addAndMakeVisible(canvas);
    addAndMakeVisible(controls);

    // They keep this size where a frame covers the edges.
    auto area = getLocalBounds();
    // The strip takes its 35 pixels first and the canvas gets the rest, such as 265 of a height of
    // 300.
    controls.setBounds(area.removeFromBottom(controls_height));
    canvas.setBounds(area);

    envelope.on_change = [this] {
        canvas.envelopeChanged();
        controls.envelopeChanged();
        if (onEnvelopeChange) onEnvelopeChange();
    };
    controls.onMovementMode = [this](MovementMode now) {
        // The canvas has the new mode before the owner hears of it.
        canvas.movementMode = now;
        if (onMovementMode) onMovementMode(now);
    };
}

void MSEGEditor::forceRefresh()
{
    envelope.refresh();
}
