/*
 * Turns, drags and clicks a CMenuAsSlider and checks the number it holds and the edits it reports.
 * Numbers pass through the menu's range on the way in and out, so set() gives it the range before
 * the value.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/mouse.h"
#include "gui/controls/menu_as_slider.h"
#include "recorded.h"

#include <gmock/gmock.h>

using namespace testing;
using Keys = juce::ModifierKeys;

namespace
{
struct MenuAsSlider : Test
{
    const DefaultLook look;
    FakeEditor editor;
    CMenuAsSlider menu{CMenuAsSlider::filter, editor};
    Recorded recorded{menu};
    Mouse mouse{menu};

    MenuAsSlider()
    {
        look.dress(menu, "filter.type_1");
        set({0, 3}, 0);
    }
    void set(IntegerRange range, int number)
    {
        menu.range = range;
        menu.setValue(range.normalized(number));
    }
    int after(float notches)
    {
        mouse.turn_wheel(60, 10, notches * one_notch);
        return menu.range.at(menu.getValue());
    }
};
}

TEST_F(MenuAsSlider, GoesRoundInTheMenusOrder)
{
    // A notch down goes to the next number and one up to the previous, round both ends. Two halves
    // make one step, here from 3 to 0.
    EXPECT_EQ(after(-1), 1);
    EXPECT_EQ(after(1), 0);
    EXPECT_EQ(after(1), 3);
    EXPECT_EQ(after(-0.5f), 3);
    EXPECT_EQ(after(-0.5f), 0);

    // Negative entries are passed over: from 0 a step back goes by the -1 to 2, and from 3 the
    // next step comes round to 2.
    menu.order = {2, -1, 0, 3};
    EXPECT_EQ(after(1), 2);
    EXPECT_EQ(after(-1), 0);
    EXPECT_EQ(after(-1), 3);
    EXPECT_EQ(after(-1), 2);

    menu.order = {-1, -1, -1, -1}; // nothing to choose from
    // The step leads from 2 to 3, as it would without an order.
    EXPECT_EQ(after(-1), 3);
    menu.order = {};
    set({1, 2}, 2);
    EXPECT_EQ(after(-1), 1);
}

TEST_F(MenuAsSlider, IsDraggedByItsIconOnly)
{
    mouse.press(9, 10);
    mouse.drag(15, 10); // a third of its width isn't passed yet
    mouse.drag(16, 10);
    mouse.drag(16, 40); // sideways it began
    mouse.drag(9, 10);
    mouse.release(9, 10);
    EXPECT_EQ(recorded.take(), "[ 0.34 0.00 ] ");
    menu.setValue(0.6f);
    mouse.double_click(9, 10);
    // The first click is an edit without a change, the second sets the first entry. setValue()
    // itself reports nothing.
    EXPECT_EQ(recorded.take(), "[ ] [ 0.00 ] ");
}

TEST_F(MenuAsSlider, OpensTheParametersMenuWithAnyClick)
{
    int opened = 0;
    // The left click at x = 60 must count as well, so its event has to arrive as a request for a
    // popup menu. The returned sum is true once one was counted.
    menu.onModifierClick = [&](const juce::MouseEvent& event) { return opened += event.mods.isPopupMenu(); };
    mouse.click(60, 10);
    mouse.click(60, 10, Keys::rightButtonModifier);
    mouse.click(9, 10, Keys::rightButtonModifier);
    EXPECT_EQ(opened, 3);
    menu.setDeactivated(true);
    mouse.click(60, 10);
    EXPECT_EQ(opened, 3);
    EXPECT_EQ(recorded.take(), "");
}
