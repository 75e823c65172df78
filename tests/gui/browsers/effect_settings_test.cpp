/*
 * Drives the grid of effect slots with a simulated mouse and reads what it asks of a fake editor,
 * or looks at single pixels of its picture. The grid reads the patch directly, so tests set the
 * patch's fields and then click or draw. Coordinates are pixels within the grid, so they depend on
 * its layout.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/mouse.h"
#include "../support/picture.h"
#include "common/patch/patch.h"
#include "gui/controls/effect_settings.h"

#include <gtest/gtest.h>

namespace
{
using Keys = juce::ModifierKeys;

struct EffectGrid : testing::Test
{
    const DefaultLook look;
    const std::unique_ptr<OvrinPatch> patch = std::make_unique<OvrinPatch>(nullptr);
    FakeEditor editor;
    CEffectSettings grid{editor, *patch, 4};
    Mouse mouse{grid};

    EffectGrid() { look.dress(grid, "fx.selector"); }

    // A whole gesture, with the modifier keys given at the press. Returns the calls it caused and
    // leaves none for the next.
    std::string drag(float from_x, float from_y, float to_x, float to_y, int keys = 0)
    {
        mouse.press(from_x, from_y, Keys::leftButtonModifier, keys);
        mouse.drag(to_x, to_y);
        mouse.release(to_x, to_y);
        return editor.takeCalls();
    }
};
}

TEST_F(EffectGrid, ClicksChooseASlotOrSwitchItOff)
{
    mouse.click(25, 3);
    EXPECT_EQ(editor.takeCalls(), "select fx 0; ");
    mouse.click(90, 33);
    EXPECT_EQ(editor.takeCalls(), "select fx 7; ");
    mouse.click(80, 5); // between them
    EXPECT_EQ(editor.takeCalls(), "");

    // Slots 0 and 7 are off. The click switches slot 0 on again by clearing bit 0, which leaves
    // 0x80, and 128 / 255 is sent as 0.50.
    patch->fx_disable.value.i = 0x81;
    mouse.click(25, 3, Keys::rightButtonModifier);
    const std::string id = std::to_string(patch->fx_disable.id);
    EXPECT_EQ(editor.takeCalls(), "begin " + id + "; set " + id + " 0.50; end " + id + "; "); // 0x80 of 0xFF
    // x = 3 is the letter in front of a row, not a slot.
    mouse.click(3, 43, Keys::rightButtonModifier);
    EXPECT_EQ(editor.takeCalls(), "fx settings 1; ");
}

TEST_F(EffectGrid, DraggingSwapsCopiesOrMoves)
{
    // The numbers are the slot dragged, the slot it is dropped on and the manner: 1 without a key,
    // 2 with Ctrl, 3 with Shift.
    EXPECT_EQ(drag(20, 3, 46, 43), "fx 0 3 1; select fx 3; ");
    EXPECT_EQ(drag(20, 3, 46, 43, Keys::ctrlModifier), "fx 0 3 2; select fx 3; ");
    EXPECT_EQ(drag(20, 3, 46, 43, Keys::shiftModifier), "fx 0 3 3; select fx 3; ");
    // Both points lie in slot 0, so this counts as a click.
    EXPECT_EQ(drag(20, 3, 34, 9), "select fx 0; ") << "dropped where it was";
    EXPECT_EQ(drag(20, 3, 200, 3), "");
    EXPECT_EQ(drag(3, 3, 46, 43), "select fx 3; ") << "a scene's letter can't be dragged";
}

TEST_F(EffectGrid, DarkensWhatIsSilent)
{
    // Bit 0 switches off slot 0 by itself; the bypass silences slots 4 to 7. That leaves 1, 2 and
    // 3 sounding.
    patch->fx_disable.value.i = 0x01;
    patch->fx_bypass.value.i = 2; // neither sends nor globals
    const auto picture = picture_of(grid);
    const auto dark = look.skin->getColor("effect.grid.bypassed.background");
    std::string silent;
    // One point of each slot's background, away from its text.
    for (const auto& [slot, x, y] : {std::tuple(0, 20, 3),
                                     {1, 46, 3},
                                     {2, 20, 43},
                                     {3, 46, 43},
                                     {4, 20, 23},
                                     {5, 46, 23},
                                     {6, 91, 13},
                                     {7, 91, 33}})
        if (picture.getPixelAt(x, y) == dark) silent += std::to_string(slot);
    EXPECT_EQ(silent, "04567");
}

TEST_F(EffectGrid, OldSkinsWithoutPicturesForItLookLikeNewOnes)
{
    const auto now = picture_of(grid);
    // The same grid is drawn again, so the version is all that differs between the pictures.
    look.skin->version = 1;
    const auto old = picture_of(grid);
    for (const auto place : {juce::Point(3, 3), juce::Point(19, 2)})
        EXPECT_EQ(old.getPixelAt(place.x, place.y), now.getPixelAt(place.x, place.y));
}
