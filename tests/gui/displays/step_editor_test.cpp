/*
 * Checks the LFO's display while it works as a step sequencer. The fixture gives a voice's LFO
 * that shape and clears its sequence before it makes the display; the tests then press, drag and
 * turn the wheel at fixed places and read the stored steps, triggers and loop. A stroke over
 * several steps is reported to FakeEditor once, when the button is let go.
 */
#include "../../support/empty_installation.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "gui/controls/lfo_display.h"
#include "on_background.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// A voice's LFO. Its steps begin at x 70 and are 18 wide; their cells reach from y 9 to 78.
struct Steps : Test
{
    using Keys = juce::ModifierKeys;

    EmptyInstallation folder;
    OvrinStorage storage{folder.folders()};
    FakeEditor editor;
    DefaultLook look;
    // The references lead into `storage`, so it has to be declared before them, and the display
    // after what it uses.
    LFOStorage& lfo = storage.get_patch().scene[0].lfo[0];
    StepSequencerStorage& sequence = storage.get_patch().stepsequences[0][0];
    std::unique_ptr<CLFOGui> display;
    std::unique_ptr<Mouse> mouse;

    Steps()
    {
        lfo.shape.value.i = ls_step_sequencer;
        sequence = {};
        display = std::make_unique<CLFOGui>(editor, storage, 0, 0);
        look.dress(*display, "lfo.shape");
        mouse = std::make_unique<Mouse>(*display);
    }
    static float x_of(int step) { return 70.f + 18.f * float(step) + 8.f; }
    // Without `unipolar`, the top stands for 1, the middle for 0 and the bottom for -1; with it,
    // the middle is 0.5.
    static constexpr float top = 9.f, middle = 43.5f, bottom = 78.f;
};
}

TEST_F(Steps, AreDragged)
{
    mouse->press(x_of(0), top);
    mouse->drag(x_of(1), middle);
    mouse->drag(x_of(2), 200.f); // far below
    EXPECT_EQ(editor.takeCalls(), "");
    mouse->release(x_of(2), 200.f);
    EXPECT_THAT(std::span(sequence.steps).first(4), ElementsAre(1.f, FloatNear(0.f, 0.01f), -1.f, 0.f));
    EXPECT_EQ(editor.takeCalls(), "changed; ");

    // Taken as a double click, this would set the step to 0.
    mouse->press_soon_again(x_of(0), top); // two strokes are no double click
    mouse->release(x_of(0), top);
    EXPECT_EQ(sequence.steps[0], 1.f);

    mouse->press(x_of(7), top);
    // One message takes the mouse from step 7 at 1 to step 3 at -1; steps 6, 5 and 4 get 0.5, 0
    // and -0.5, as if it had passed over them.
    mouse->drag(x_of(3), bottom); // quicker than the mouse's messages
    mouse->release(x_of(3), bottom);
    EXPECT_THAT(std::span(sequence.steps).subspan(2, 7),
                Pointwise(FloatNear(0.01f), {-1.f, -1.f, -0.5f, 0.f, 0.5f, 1.f, 0.f}));

    // 17 below the top is 1 - 17 / 34.5, about 0.507, or 6.09 twelfths: it goes to 6.
    mouse->press(x_of(0), top + 17.f, Keys::leftButtonModifier, Keys::shiftModifier); // to twelfths
    mouse->release(x_of(0), top + 17.f);
    EXPECT_FLOAT_EQ(sequence.steps[0], 6.f / 12.f);
    mouse->click(x_of(2), top, Keys::leftButtonModifier, Keys::ctrlModifier);
    EXPECT_EQ(sequence.steps[2], 0.f);
    sequence.steps[0] = 0.5f;
    mouse->double_click(x_of(0), top);
    EXPECT_EQ(sequence.steps[0], 0.f);

    lfo.unipolar.value.b = true;
    mouse->click(x_of(3), middle);
    EXPECT_NEAR(sequence.steps[3], 0.5f, 0.01f);

    sequence.steps[3] = 0.5f;
    mouse->turn_wheel(x_of(3), 20.f, one_notch);
    EXPECT_NEAR(sequence.steps[3], 0.6f, 0.03f);
    mouse->turn_wheel(x_of(3), 20.f, 100.f * one_notch);
    EXPECT_EQ(sequence.steps[3], 1.f);
}

TEST_F(Steps, FollowALine)
{
    // From right to left, and beyond the edge on the way.
    mouse->press(x_of(12), top + 0.25f * (bottom - top), Keys::rightButtonModifier);
    mouse->drag(x_of(5), 500.f);
    mouse->drag(x_of(3), bottom - 0.01f);
    // The line is written when the button is let go, so nothing has changed yet.
    EXPECT_EQ(sequence.steps[12], 0.f);
    mouse->release(x_of(3), bottom);
    EXPECT_NEAR(sequence.steps[12], 0.5f, 0.001f);
    EXPECT_NEAR(sequence.steps[3], -1.f, 0.05f);
    // From -1 at step 3 to 0.5 at step 12 are 1.5 in nine steps.
    for (int step = 4; step < 12; ++step)
        EXPECT_NEAR(sequence.steps[step] - sequence.steps[step - 1], 1.5f / 9.f, 0.01f);
    EXPECT_EQ(sequence.steps[13], 0.f);

    // To the left of all steps, it ends at the first one, where it leaves them.
    sequence = {};
    mouse->press(x_of(2), middle, Keys::rightButtonModifier);
    mouse->drag(0.f, middle);
    mouse->release(0.f, middle);
    mouse->press(x_of(2), middle, Keys::rightButtonModifier);
    // Step 0 is 36 to the left of step 2. There the line has risen by 36 * 88 / 94, about 33.7 of
    // the 34.5 up to the edge: nearly 1.
    mouse->drag(20.f, middle - 88.f); // 45 degrees upwards, through the upper edge
    mouse->release(20.f, middle - 88.f);
    EXPECT_NEAR(sequence.steps[0], 1.f, 0.05f);
}

TEST_F(Steps, StartEnvelopes)
{
    const auto triggers = [&] {
        std::string text;
        for (int step = 0; step < 4; ++step) text += std::to_string(StepEdits::triggers(sequence, step));
        return text;
    };
    // Above the cells, which begin at 9: here clicks set triggers instead of values.
    constexpr float y = 5.f;
    mouse->press(x_of(0), y);
    mouse->drag(x_of(2), y);
    mouse->release(x_of(3), y);
    EXPECT_EQ(triggers(), "1110");
    mouse->click(x_of(2), y);
    // The right button goes from 1 to 2, and then back and forth between 4 and 2.
    for (const char* next : {"2100", "4100", "2100"}) {
        mouse->click(x_of(0), y, Keys::rightButtonModifier);
        EXPECT_EQ(triggers(), next);
    }
    mouse->click(x_of(3), y, Keys::leftButtonModifier, Keys::shiftModifier);
    EXPECT_EQ(triggers(), "2102");
    mouse->click(x_of(0), y);
    EXPECT_EQ(triggers(), "0102");

    // The scene's LFOs have none: there the step begins higher.
    CLFOGui of_scene(editor, storage, 0, 6);
    storage.get_patch().scene[0].lfo[6].shape.value.i = ls_step_sequencer;
    // The display was made before its LFO became a sequencer, so it has to be told.
    of_scene.refreshIfShowsParameter(storage.get_patch().scene[0].lfo[6].shape.id);
    look.dress(of_scene, "lfo.shape");
    Mouse(of_scene).click(x_of(0), 2.f);
    EXPECT_EQ(storage.get_patch().stepsequences[0][6].steps[0], 1.f);
}

TEST_F(Steps, RotateAndLoop)
{
    for (int step = 0; step < 16; ++step) sequence.steps[step] = float(step) / 16.f;
    // Three groups of sixteen bits, in each the lowest bit for step 0. Turned left by one step,
    // 0x0003 becomes 0x8001, 0x0001 becomes 0x8000 and 0x8000 becomes 0x4000: bit 0 goes round to
    // bit 15.
    sequence.trigmask = 0x0000'8000'0001'0003;
    const StepSequencerStorage before = sequence;
    mouse->click(60.f, 34.f);
    EXPECT_EQ(sequence.steps[15], 0.f);
    EXPECT_EQ(sequence.steps[0], 1.f / 16.f);
    EXPECT_EQ(sequence.trigmask, 0x0000'4000'8000'8001u);
    mouse->click(60.f, 50.f);
    EXPECT_EQ(sequence, before);

    mouse->press(72.f, 82.f);
    mouse->drag(70.f + 18.f * 4.f, 82.f);
    mouse->release(70.f + 18.f * 4.f, 82.f);
    EXPECT_EQ(sequence.loop_start, 4);
    mouse->press(70.f + 18.f * 16.f - 2.f, 82.f);
    // The handle comes to the left edge of step 8. `loop_end` is the last step inside the loop, so
    // this gives 7.
    mouse->drag(70.f + 18.f * 8.f, 82.f);
    EXPECT_EQ(sequence.loop_end, 7);
    mouse->drag(-1000.f, 82.f);
    EXPECT_EQ(sequence.loop_end, 0);
    mouse->drag(2000.f, 82.f);
    EXPECT_EQ(sequence.loop_end, 15);
}

TEST_F(Steps, LookLikeTheDesign)
{
    OnBackground window(look, {235, 480, 359, 84});
    std::vector<std::unique_ptr<CLFOGui>> all;
    // LFOs 0, 2 and 4 belong to voices, the second of them unipolar and the third with its rate
    // deactivated; 6 is the scene's and has no triggers.
    for (int i = 0; i < 4; ++i) {
        auto& shown = storage.get_patch().scene[0].lfo[2 * i];
        auto& steps = storage.get_patch().stepsequences[0][2 * i];
        shown.shape.value.i = ls_step_sequencer;
        shown.unipolar.value.b = i == 1;
        shown.rate.deactivated = i == 2;
        shown.start_phase.value.f = 0.3f;
        for (int step = 0; step < 16; ++step) steps.steps[step] = float(step * 5 % 11) / 5.f - 1.f;
        steps.trigmask = 0x0020'0008'0101;
        steps.loop_start = 2;
        steps.loop_end = 13;
        all.push_back(std::make_unique<CLFOGui>(editor, storage, 0, 2 * i));
        look.dress(*all.back(), "lfo.shape");
        window.add(*all.back());
    }
    // While a step is dragged, and while a line is drawn.
    Mouse first(*all[0]), last(*all[3]);
    first.press(x_of(3), 30.f, Keys::leftButtonModifier, Keys::shiftModifier);
    last.press(x_of(3), 20.f, Keys::rightButtonModifier);
    last.drag(x_of(11), 60.f);
    keep_picture(window, "step sequencer");
    first.release(x_of(3), 30.f);
    last.release(x_of(11), 60.f);
}
