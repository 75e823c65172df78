#include "../support/fake_editor.h"
#include "../support/messages.h"
#include "../support/mouse.h"
#include "common/parameters/integer_range.h"
#include "gui/controls/ovrin_slider.h"
#include "recorded.h"

#include <gmock/gmock.h>

using namespace testing;
using Keys = juce::ModifierKeys;

namespace
{
struct Slider : Test
{
    FakeEditor editor;
    COvrinSlider slider{COvrinSlider::horizontal, editor};
    Recorded recorded{slider};
    Mouse mouse{slider};
    const int left = Keys::leftButtonModifier;

    Slider()
    {
        slider.parameter = 7;
        COvrinSlider::sliderMoveRateState = COvrinSlider::exact_rate;
    }
    ~Slider() override { COvrinSlider::sliderMoveRateState = 0; }

    float dragged_by(COvrinSlider& control, float right, float down, int keys = 0)
    {
        Mouse hand(control);
        control.setValue(0.5f);
        hand.press(10, 10, left, keys);
        hand.drag(10 + right, 10 + down);
        hand.release(10 + right, 10 + down);
        return control.getValue() - 0.5f;
    }
};
}

TEST_F(Slider, GoesWithTheMouseAtTheChosenRate)
{
    COvrinSlider upright(0, editor), small(COvrinSlider::short_travel, editor);
    EXPECT_NEAR(dragged_by(slider, 28, 99), 0.25f, 1e-6);
    EXPECT_NEAR(dragged_by(slider, 28, 0, Keys::shiftModifier), 0.025f, 1e-6);
    EXPECT_NEAR(dragged_by(upright, 99, -14), 0.25f, 1e-6);
    EXPECT_NEAR(dragged_by(small, 0, 39), -0.5f, 1e-6);
    slider.moveRate = 2.f;
    for (auto [rate, speed] : {std::pair(COvrinSlider::slow_rate, 0.3f),
                               {COvrinSlider::medium_rate, 0.7f},
                               {COvrinSlider::legacy_rate, 0.6f}})
    {
        COvrinSlider::sliderMoveRateState = rate;
        EXPECT_NEAR(dragged_by(slider, 28, 0), 0.25f * speed, 1e-6);
    }
}

TEST_F(Slider, StaysWhileTheMouseIsNowhere)
{
    mouse.press(60, 10);
    mouse.drag(70, 10);
    const float reached = slider.getValue();
    mouse.drag(std::nanf(""), std::nanf(""));
    EXPECT_EQ(slider.getValue(), reached);
    mouse.drag(80, 10);
    EXPECT_GT(slider.getValue(), reached);
}

TEST_F(Slider, TellsOneGestureForEachDrag)
{
    slider.setValue(0.5f);
    mouse.press(10, 10);
    slider.setValue(0.1f); // the host has its own idea; not now
    mouse.drag(38, 10);
    mouse.drag(66, 10);
    mouse.release(66, 10);
    EXPECT_EQ(recorded.take(), "[ 0.50 0.75 1.00 ] ");
    EXPECT_TRUE(slider.wasDragged());
    EXPECT_EQ(editor.takeCalls(), "");
    mouse.click(10, 10);
    EXPECT_FALSE(slider.wasDragged());
}

TEST_F(Slider, ComesBackFromBeyondItsEndAtTheExactRateOnly)
{
    for (const auto& [rate, value] : {std::pair(int(COvrinSlider::exact_rate), 1.f), {0, 0.7f}}) {
        COvrinSlider::sliderMoveRateState = rate;
        slider.setValue(0.5f);
        mouse.press(10, 10);
        mouse.drag(310, 10);
        mouse.drag(198, 10);
        mouse.release(198, 10);
        EXPECT_NEAR(slider.getValue(), value, 1e-5);
    }
}

TEST_F(Slider, TakesADragBackWithAlt)
{
    slider.setValue(0.5f);
    mouse.press(10, 10, left, Keys::altModifier);
    mouse.drag(38, 10);
    mouse.release(38, 10);
    EXPECT_EQ(recorded.take(), "menu [ 0.50 0.75 0.50 ] ");
    EXPECT_FALSE(slider.wasDragged());
}

TEST_F(Slider, RoundsWithControlButNotWithTheWheel)
{
    std::string rounded;
    slider.onChange = [&] { rounded += slider.isSnapping() ? "yes " : "no "; };
    mouse.press(10, 10, left, Keys::ctrlModifier);
    mouse.drag(38, 10);
    mouse.release(38, 10);
    mouse.turn_wheel(10, 10, one_notch, Keys::ctrlModifier);
    EXPECT_EQ(rounded, "yes yes no ");
}

// As the parameter has it, not as the mouse left it.
TEST_F(Slider, KeepsARoundedValueAtTheNextClick)
{
    slider.onChange = [&] { slider.showSnappedValue(slider.isSnapping() ? 0.2f : slider.getValue()); };
    EXPECT_FLOAT_EQ(dragged_by(slider, 28, 0, Keys::ctrlModifier), 0.2f - 0.5f);
    mouse.click(10, 10);
    EXPECT_EQ(slider.getValue(), 0.2f);
}

TEST_F(Slider, AsksForMenusAndDefaults)
{
    recorded.take_clicks = true;
    mouse.click(10, 10, Keys::rightButtonModifier);
    mouse.click(10, 10, left, Keys::ctrlModifier);
    EXPECT_EQ(recorded.take(), "menu menu ");
    mouse.double_click(10, 10);
    EXPECT_EQ(recorded.take(), "[ 0.00 ] menu ");
    mouse.press(10, 10);
    mouse.drag(38, 10);
    mouse.release(38, 10);
    mouse.press_soon_again(10, 10); // to go on
    mouse.release(10, 10);
    EXPECT_EQ(recorded.take(), "[ 0.00 0.25 ] [ 0.25 ] ");
    recorded.take_clicks = false;
    mouse.press(10, 10, Keys::rightButtonModifier);
    mouse.drag(50, 10);
    mouse.release(50, 10);
    EXPECT_EQ(recorded.take(), "menu ");
}

// JUCE counts to four.
TEST_F(Slider, TakesNoneOfManyQuickStrokesForADoubleClick)
{
    for (const int counted : {1, 2, 3, 4, 4, 4}) {
        mouse.press_soon_again(10, 10, 0, counted);
        mouse.drag(24, 10);
        mouse.release(24, 10);
    }
    EXPECT_THAT(recorded.take(), Not(HasSubstr("menu")));
}

TEST_F(Slider, MakesOneGestureOfTheWheelsTurns)
{
    mouse.move(10, 10);
    mouse.turn_wheel(10, 10, one_notch);
    mouse.turn_wheel(10, 10, one_notch);
    mouse.turn_wheel(10, 10, 4 * one_notch, Keys::shiftModifier);
    mouse.move(500, 500);
    EXPECT_EQ(recorded.take(), "[ 0.10 0.20 0.22 ] ");
    EXPECT_EQ(editor.takeCalls(), "highlight 7; no highlight; ");
    mouse.turn_wheel(10, 10, one_notch);
    mouse.click(10, 10);
    EXPECT_EQ(recorded.take(), "[ 0.32 ] [ 0.32 ] ");

    // The host's automation waits for the end of a gesture, and the mouse may stay where it is.
    mouse.turn_wheel(10, 10, one_notch);
    while (slider.isBeingEdited()) {
        juce::Thread::sleep(10);
        handle_messages();
    }
    EXPECT_EQ(recorded.take(), "[ 0.42 ] ");
}

TEST_F(Slider, GoesThroughIntegersWithTheWheel)
{
    const IntegerRange range{0, 100};
    slider.steps = 100;
    slider.setValue(range.normalized(0));
    for (int i = 0; i < 100; ++i) {
        ASSERT_EQ(range.at(slider.getValue()), i);
        mouse.turn_wheel(10, 10, one_notch);
    }
    slider.steps = 3;
    slider.setValue(0.5f);
    mouse.turn_wheel(10, 10, one_notch, Keys::ctrlModifier);
    EXPECT_NEAR(slider.getValue(), 0.6f, 1e-6);
}

TEST_F(Slider, ChangesTheDepthWhileDepthsAreEdited)
{
    slider.setValue(0.5f);
    slider.setModulation({.depth = 0.25f, .is_edited = true});
    mouse.press(10, 10);
    mouse.drag(10 - 56, 10);
    EXPECT_NEAR(slider.getModValue(), -0.25f, 1e-6);
    mouse.drag(-1000, 10);
    mouse.release(-1000, 10);
    EXPECT_EQ(slider.getModValue(), -1.f);
    EXPECT_EQ(recorded.take(), "[ 0.50 0.50 0.50 ] ");
}
