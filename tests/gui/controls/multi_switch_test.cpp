/*
 * Presses, drags and turns switches made of cells and compares the edits they report. Values run
 * from 0 for the first cell to 1 for the last, so three cells give 0, 0.5 and 1.
 */
#include "../support/default_look.h"
#include "../support/mouse.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/switch_control.h"
#include "recorded.h"

#include <gmock/gmock.h>

using namespace testing;
using Keys = juce::ModifierKeys;

TEST(MultiSwitch, FollowsTheMouseInOneGesture)
{
    CHSwitch2 control(1, 3);
    control.setSize(99, 14);
    Recorded recorded(control);
    Mouse mouse(control);
    mouse.press(70, 5);
    mouse.drag(72, 5);
    mouse.drag(50, 5);
    mouse.drag(-50, 100);
    mouse.release(-50, 100);
    // Cells are 33 wide: 70 and 72 lie in the last, which is told once, 50 in the middle one, and
    // -50 is held to the first.
    EXPECT_EQ(recorded.take(), "[ 1.00 0.50 0.00 ] ");
}

TEST(MultiSwitch, CountsEachClickWhereItCannotBeDragged)
{
    const DefaultLook look;
    CHSwitch2 control;
    look.dress(control, "controls.patch.prevnext");
    Recorded recorded(control);
    Mouse mouse(control);
    for (int i = 0; i < 2; ++i) mouse.click(30, 5);
    mouse.press(2, 5);
    mouse.drag(30, 5);
    mouse.release(30, 5);
    // The second click is reported though the value stays 1, and the drag from 2 to 30 doesn't
    // leave the first cell's value.
    EXPECT_EQ(recorded.take(), "[ 1.00 ] [ 1.00 ] [ 0.00 ] ");
}

TEST(MultiSwitch, WheelGoesFromCellToCell)
{
    CHSwitch2 column(4, 1), row(1, 4), one;
    for (auto* control : {&column, &row, &one}) {
        control->setSize(40, 40);
        // The column starts in its last cell and the row in its first, because a notch up lowers
        // the value of a column but raises that of a row. Three notches back go further than there
        // are cells and stop at the end.
        control->setValue(control == &column ? 1.f : 0.f);
        Recorded recorded(*control);
        Mouse mouse(*control);
        mouse.turn_wheel(5, 5, one_notch);
        mouse.turn_wheel(5, 5, -3 * one_notch);
        EXPECT_EQ(recorded.take(), control == &column ? "[ 0.67 ] [ 1.00 ] "
                                   : control == &row  ? "[ 0.33 ] [ 0.00 ] "
                                                      : "");
    }
}

TEST(MultiSwitch, LeavesOtherClicksToTheMenu)
{
    CHSwitch2 control(1, 2);
    control.setSize(20, 10);
    Recorded recorded(control);
    Mouse mouse(control);
    mouse.click(15, 5, Keys::rightButtonModifier);
    EXPECT_EQ(recorded.take(), "menu ");
    mouse.click(15, 5, Keys::leftButtonModifier, Keys::ctrlModifier); // nobody wanted it
    // The callback returned false, so the click with ctrl works as a plain one. The right click
    // above changes nothing in the same case.
    EXPECT_EQ(recorded.take(), "menu [ 1.00 ] ");
    recorded.take_clicks = true;
    mouse.click(5, 5, Keys::leftButtonModifier, Keys::shiftModifier);
    EXPECT_EQ(recorded.take(), "menu ");
}
