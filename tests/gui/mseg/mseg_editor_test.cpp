#include "../../support/empty_installation.h"
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "gui/mseg/mseg_editor.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
struct Envelope : Test
{
    using Keys = juce::ModifierKeys;

    EmptyInstallation folder;
    OvrinStorage storage{folder.folders()};
    FakeEditor editor;
    DefaultLook look;
    LFOStorage& lfo = storage.get_patch().scene[0].lfo[0];
    MSEGStorage& envelope = storage.get_patch().msegs[0][0];
    std::unique_ptr<MSEGEditor> window;
    std::unique_ptr<Mouse> mouse;

    void open(MovementMode mode = move_single)
    {
        window = std::make_unique<MSEGEditor>(editor, storage, 0, 0, mode, look.skin, look.bitmaps);
        mouse = std::make_unique<Mouse>(*window);
    }
};
}

// Each segment's duration, value at its start, type and control point.
static void set_segments(MSEGStorage& ms, const std::vector<std::array<float, 5>>& segments, float end)
{
    MSEGModel::reset_segments(ms);
    ms.n_activeSegments = int(segments.size());
    for (std::size_t i = 0; i < segments.size(); ++i) {
        auto& segment = ms.segments[i];
        segment.duration = segments[i][0];
        segment.v0 = segments[i][1];
        segment.type = int(segments[i][2]);
        segment.cpduration = segments[i][3];
        segment.cpv = segments[i][4];
    }
    ms.segments[segments.size() - 1].nv1 = end;
    ms.endpointMode = MSEGModel::endpoint_free;
    MSEGModel::rebuild_cache(ms);
}

TEST_F(Envelope, LooksLikeTheDesign)
{
    set_segments(envelope,
                 {{0.5f, -1.f, MSEGModel::seg_bezier, 0.25f, 0.5f},
                  {0.5f, 1.f, MSEGModel::seg_linear, 0.5f, 0.f},
                  {0.5f, 0.25f, MSEGModel::seg_s_curve, 0.5f, 0.f},
                  {0.25f, 0.6f, MSEGModel::seg_hold, 0.5f, 0.f},
                  {0.25f, -0.4f, MSEGModel::seg_hold, 0.5f, 0.f},
                  {1.f, -0.4f, MSEGModel::seg_bezier, 0.7f, -0.55f},
                  {1.f, 0.8f, MSEGModel::seg_linear, 0.5f, 0.f}},
                 -1.f);
    envelope.loopMode = MSEGModel::loop_gated;
    envelope.loopStart = 2;
    envelope.loopEnd = 4;
    envelope.hSnap = envelope.hSnapDefault = envelope.vSnapDefault = 0.25f;
    open();
    mouse->move(421.f, 244.f);
    keep_picture(*window, "envelope");
}
