#include "../../support/empty_installation.h"
#include "../../support/processor_time.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/menu_text.h"
#include "../support/mouse.h"
#include "common/patch/mseg_model.h"
#include "gui/controls/lfo_display.h"
#include "on_background.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
struct LfoDisplay : Test
{
    EmptyInstallation folder;
    OvrinStorage storage{folder.folders()};
    FakeEditor editor;
    LFOStorage& lfo = storage.get_patch().scene[0].lfo[0];
    MSEGStorage& mseg = storage.get_patch().msegs[0][0];

    // Delay, attack, hold and decay of a second each, a release of two, at 2 Hz.
    LfoDisplay()
    {
        for (Parameter* time : {&lfo.delay, &lfo.attack, &lfo.hold, &lfo.decay}) time->value.f = 0.f;
        lfo.release.value.f = 1.f;
        lfo.sustain.value.f = 0.5f;
        lfo.rate.value.f = 1.f;
        lfo.magnitude.value.f = 0.8f;
    }

    LfoCurve curve(LfoReference reference = LfoReference::none)
    {
        return draw_lfo(storage, LfoSettings::now(storage, 0, 0), reference, 286);
    }
    static std::size_t column_at(const LfoCurve& curve, float seconds)
    {
        return std::size_t(seconds / curve.seconds / curve.column_width);
    }
    static int cycles(const std::vector<LfoCurve::Column>& wave)
    {
        int rises = 0;
        for (std::size_t i = 1; i < wave.size(); ++i)
            rises += wave[i - 1].average <= 0.f && wave[i].average > 0.f;
        return rises;
    }
};
}

TEST_F(LfoDisplay, ShowsWhatANoteBrings)
{
    const LfoCurve sine = curve();
    EXPECT_NEAR(sine.seconds, 6.5f, 0.01f);
    EXPECT_NEAR(cycles(sine.wave), 11, 1); // it is silent for the first second
    for (const auto& [seconds, level] :
         {std::pair(0.9f, 0.f), {1.5f, 0.4f}, {2.5f, 0.8f}, {4.2f, 0.4f}, {5.5f, 0.2f}, {6.45f, 0.f}})
        EXPECT_NEAR(sine.envelope[column_at(sine, seconds)], level, 0.02f) << seconds;

    // In time with a slow song, everything takes longer, and is still there.
    for (Parameter* time : {&lfo.delay, &lfo.attack, &lfo.hold, &lfo.decay, &lfo.release})
        time->temposync = true;
    storage.temposyncratio = 0.5f;
    const LfoCurve slow = curve();
    EXPECT_NEAR(slow.seconds, 12.5f, 0.01f);
    EXPECT_NEAR(slow.envelope[column_at(slow, 5.f)], 0.8f, 0.02f);
}

TEST_F(LfoDisplay, ComparesWithAnotherWave)
{
    const auto kind = [&](bool wants_ghost = true) {
        return reference_of(LfoSettings::now(storage, 0, 0), wants_ghost);
    };
    EXPECT_EQ(kind(), LfoReference::full_amplitude);
    EXPECT_EQ(kind(false), LfoReference::none);
    const LfoCurve ghost = curve(kind());
    const auto column = column_at(ghost, 2.6f);
    EXPECT_NEAR(ghost.wave[column].average, 0.8f * ghost.reference[column].average, 1e-3f);
    lfo.magnitude.value.f = 1.f;
    EXPECT_EQ(kind(), LfoReference::none);

    // Standing still, it shows the wave that can be moved through by hand.
    lfo.rate.deactivated = true;
    lfo.rate.temposync = true;
    storage.temposyncratio = 3.f;
    ASSERT_EQ(kind(false), LfoReference::one_cycle);
    lfo.delay.value.f = lfo.attack.value.f = lfo.delay.min_value.f;
    lfo.start_phase.value.f = 0.3f;
    const LfoCurve still = curve(kind());
    for (const auto& [share, sign] : {std::pair(0.25f, 1.f), {0.75f, -1.f}}) {
        const auto at = column_at(still, share * still.seconds);
        EXPECT_GT(sign * still.reference[at].average, 0.1f);
        EXPECT_GT(still.wave[at].average, 0.1f);
    }
}

TEST_F(LfoDisplay, IsDrawnAgainOnlyForWhatItShows)
{
    const auto now = [&] { return LfoSettings::now(storage, 0, 0); };
    const LfoSettings before = now();
    storage.temposyncratio = 2.f;
    EXPECT_TRUE(now() == before);
    lfo.attack.temposync = true;
    EXPECT_FALSE(now() == before);
    lfo.attack.temposync = false;
    mseg.segments[1].v0 += 0.1f;
    EXPECT_FALSE(now() == before);
}

// Whatever a damaged patch holds.
TEST_F(LfoDisplay, IsDrawnInAMoment)
{
    const DefaultLook look;
    CLFOGui display(editor, storage, 0, 0);
    look.dress(display, "lfo.shape");
    storage.set_samplerate(384000.f); // the most blocks
    for (const int shape : {ls_sine, ls_step_sequencer, ls_mseg})
        for (Parameter* parameter : {&lfo.rate, &lfo.start_phase, &lfo.magnitude, &lfo.deform, &lfo.delay,
                                     &lfo.attack, &lfo.sustain, &lfo.release})
            for (const float value : {1e30f, -1e30f, 1e6f, 19.f}) {
                lfo.shape.value.i = shape;
                const float before = parameter->value.f;
                parameter->value.f = value;
                display.refreshIfShowsParameter(lfo.shape.id);
                const double start = processor_time();
                picture_of(display);
                EXPECT_LT(processor_time() - start, 3.) << shape << ": " << parameter->name << " " << value;
                parameter->value.f = before;
            }
}

TEST_F(LfoDisplay, ChoosesShapes)
{
    const DefaultLook look;
    CLFOGui display(editor, storage, 0, 0);
    look.dress(display, "lfo.shape");
    display.onBeginEdit = [&] { editor.beginEdit(display.parameter); };
    display.onChange = [&] { lfo.shape.set_value_normalized(display.getValue()); };
    display.onEndEdit = [&] { editor.endEdit(display.parameter); };
    Mouse mouse(display);
    const std::string id = std::to_string(lfo.shape.id);

    mouse.press(40, 10); // triangle
    mouse.drag(40, 25);
    mouse.drag(100, 25);
    mouse.release(100, 25);
    EXPECT_EQ(lfo.shape.value.i, ls_saw);
    EXPECT_EQ(editor.takeCalls(),
              "begin " + id + "; refresh; shape 0 1; refresh; shape 1 3; end " + id + "; ");

    mouse.turn_wheel(10, 10, 1.f); // beyond the first one
    EXPECT_EQ(lfo.shape.value.i, ls_sine);
    mouse.turn_wheel(10, 10, 1.f);
    editor.takeCalls();
    mouse.turn_wheel(200, 10, -1.f);
    EXPECT_EQ(editor.calls, "");
    EXPECT_EQ(lfo.shape.value.i, ls_sine);

    // The steps come and go with their shape, whoever chose it.
    lfo.shape.value.i = ls_step_sequencer;
    display.refreshIfShowsParameter(lfo.shape.id);
    EXPECT_NE(display.getComponentAt(200, 40), &display);
    mouse.click(10, 10);
    EXPECT_EQ(display.getComponentAt(200, 40), &display);
}

TEST_F(LfoDisplay, OpensTheEnvelopeEditor)
{
    const DefaultLook look;
    CLFOGui display(editor, storage, 0, 0);
    look.dress(display, "lfo.shape");
    Mouse mouse(display);
    mouse.click(200, 40);
    mouse.click(200, 40, juce::ModifierKeys::rightButtonModifier);
    EXPECT_EQ(editor.takeCalls(), "");

    lfo.shape.value.i = ls_mseg;
    mouse.click(200, 40);
    EXPECT_EQ(editor.takeCalls(), "open envelope editor; ");
    editor.msegEditorOpen = true;
    mouse.click(200, 40);
    EXPECT_EQ(editor.takeCalls(), "close envelope editor; ");

    mseg.loopMode = MSEGModel::loop_gated;
    OpenedMenu menu;
    mouse.click(200, 40, juce::ModifierKeys::rightButtonModifier);
    EXPECT_EQ(text_of(menu.menu), "[?] MSEG Segment\n-\nClose MSEG editor\n-\n"
                                  "No looping\nLoop always\n* Loop until release\n");
    menu.choose("No looping");
    EXPECT_EQ(mseg.loopMode, 1);
    EXPECT_EQ(editor.takeCalls(), "changed; close envelope editor; open envelope editor; ");
}

TEST_F(LfoDisplay, LooksLikeTheDesign)
{
    const DefaultLook look;
    OnBackground window(look, {235, 480, 359, 84});
    std::vector<std::unique_ptr<CLFOGui>> all;
    for (int shape = 0; shape <= ls_function; ++shape) {
        auto& shown = storage.get_patch().scene[0].lfo[shape];
        shown.shape.value.i = shape;
        shown.magnitude.value.f = 0.8f;
        shown.attack.value.f = shown.hold.value.f = shown.release.value.f = 0.f;
        shown.rate.value.f = 0.7f;
        shown.rate.deactivated = shape == ls_triangle;
        shown.rate.temposync = shape == ls_square;
        shown.unipolar.value.b = shape == ls_saw;
        all.push_back(std::make_unique<CLFOGui>(editor, storage, 0, shape));
        look.dress(*all.back(), "lfo.shape");
        window.add(*all.back());
    }
    Mouse over_chosen(*all[ls_sine]), over_other(*all[ls_triangle]);
    over_chosen.move(10, 10);
    over_other.move(10, 70);
    keep_picture(window, "LFO display");
    keep_picture(window, "LFO display at 100 %", 1.f);

    // The wave is there: ink in the middle of the chart.
    const auto image = picture_of(*all[ls_sine]);
    int ink = 0;
    for (int x = 100; x < 340; ++x)
        for (int y = 20; y < 64; ++y)
            ink += image.getPixelAt(x, y).getBrightness() < 0.3f && image.getPixelAt(x, y).getAlpha() > 150;
    EXPECT_GT(ink, 20);
}
