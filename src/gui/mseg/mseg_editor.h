#pragma once

#include "gui/mseg/mseg_canvas.h"
#include "gui/mseg/mseg_control_region.h"

// Draws and edits the multi-segment envelope of an LFO: its curve above a strip of controls.
class MSEGEditor final : public juce::Component
{
public:
    MSEGEditor(EditorServices&, OvrinStorage&, int scene, int lfo, MovementMode,
               std::shared_ptr<Ovrin::UI::Skin>, std::shared_ptr<OvrinBitmaps>);

    std::function<void()> onEnvelopeChange;           // during drags, too
    std::function<void(MovementMode)> onMovementMode; // the user's choice

    void forceRefresh(); // after changes of the patch or of the LFO's parameters

private:
    EditedEnvelope envelope;
    MSEGCanvas canvas;
    MSEGControlRegion controls;
};
