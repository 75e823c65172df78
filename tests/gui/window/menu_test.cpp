/*
 * Opens menus inside a plain component, drives them with keys and mouse events, and checks which
 * entries were chosen and where the panels lie. The menu's layer is a child of the window, and its
 * panels are children of the layer, one for each open level. Entries write their text into a list
 * when they are chosen, so an empty list means that a click or key did nothing.
 */
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "gui/window/menu.h"

#include <gmock/gmock.h>

namespace
{
// An editor with a menu in it, as a window would hold it.
class Menus : public testing::Test
{
protected:
    Menus() { window.setSize(904, 569); }

    void open(Menu menu, juce::Rectangle<int> area) { show_menu(std::move(menu), window, area); }
    // The window has no children of its own, so the first one is the menu.
    juce::Component& layer() { return *window.getChildComponent(0); }
    // Level 0 is the menu itself, level 1 the submenu opened from it.
    juce::Component& panel(int level) { return *layer().getChildComponent(level); }
    void press(int key) { layer().keyPressed(juce::KeyPress(key)); }

    // Each entry notes its text when it is chosen.
    Menu& add(Menu& menu, const std::string& text)
    {
        // Returns the entry, so that callers can still tick or disable it.
        return menu.add(text, [this, text] { chosen.push_back(text); });
    }

    // Declared before the mouse, which keeps a reference to it.
    juce::Component window;
    std::vector<std::string> chosen;
    Mouse mouse{window};
};
}

// The picture of it is laid beside the design.
TEST_F(Menus, AreWalkedThroughWithKeys)
{
    Menu menu;
    menu.add("FACTORY PATCHES").enabled = false;
    for (const std::string text :
         {"Basses", "Effects", "Init", "Keys", "Leads", "Pads", "Percussion", "Plucks", "Sequences"})
    {
        auto& category = menu.add_submenu("    " + text);
        for (const char* patch :
             {"Amber Room", "Choir of Glass", "Distant Shore", "Harbour Lights", "Low Tide", "North Wind"})
            add(category, patch).ticked = patch[0] == 'H';
        category.ticked = text == "Pads";
    }
    menu.add_separator();
    add(menu, "Load patch from file...");
    add(menu, "[?] Patch Browser");
    open(std::move(menu), {196, 28, 0, 0});

    for (const int key : {juce::KeyPress::upKey, juce::KeyPress::upKey, juce::KeyPress::downKey,
                          juce::KeyPress::downKey, juce::KeyPress::rightKey, juce::KeyPress::leftKey})
        press(key); // the last entry, back to the first that can be chosen, into its submenu and out
    // From "Basses" five steps lead to "Pads".
    for (int i = 0; i < 5; ++i) press(juce::KeyPress::downKey);
    press(juce::KeyPress::rightKey);
    // Up from the first patch goes round to the last, "North Wind".
    press(juce::KeyPress::upKey);
    keep_picture(window, "patch menu");
    press(juce::KeyPress::returnKey);
    EXPECT_THAT(chosen, testing::ElementsAre("North Wind"));
    EXPECT_FALSE(is_menu_open(window));
}

TEST_F(Menus, FollowTheMouse)
{
    const auto open_one = [&] {
        Menu menu;
        add(menu, "First");
        add(menu, "Can't be chosen").enabled = false;
        add(menu.add_submenu("More"), "Inside");
        // Close to the lower right corner of 904 by 569, so the panel has to move to stay inside.
        open(std::move(menu), {880, 540, 10, 10});
    };
    open_one();
    EXPECT_TRUE(window.getLocalBounds().contains(panel(0).getBounds()));
    // Rows are 17 pixels high: number 2, "More", is hit 10 + 34 = 44 pixels below the panel's top.
    const auto row = [&](int level, int number) {
        return panel(level).getPosition().toFloat() + juce::Point(20.f, 10.f + 17.f * float(number));
    };
    // A click on a disabled entry neither chooses it nor closes the menu.
    mouse.click(row(0, 1).x, row(0, 1).y);
    EXPECT_TRUE(is_menu_open(window));
    mouse.click(row(0, 2).x, row(0, 2).y);
    ASSERT_EQ(layer().getNumChildComponents(), 2);
    EXPECT_LT(panel(1).getX(), panel(0).getX()); // there is no room at the right
    mouse.click(row(1, 0).x, row(1, 0).y);
    EXPECT_THAT(chosen, testing::ElementsAre("Inside"));

    open_one();
    mouse.click(row(0, 2).x, row(0, 2).y);
    press(juce::KeyPress::rightKey); // goes on where the mouse was
    press(juce::KeyPress::returnKey);
    EXPECT_THAT(chosen, testing::ElementsAre("Inside", "Inside"));

    open_one();
    mouse.click(10, 10);
    EXPECT_FALSE(is_menu_open(window));
    open_one();
    press(juce::KeyPress::escapeKey);
    EXPECT_FALSE(is_menu_open(window));
    // Still the two from before: a click beside the menu and Escape close it without choosing.
    EXPECT_EQ(chosen.size(), 2u);
}

TEST_F(Menus, DrawNoLineBesideAnother)
{
    const auto height_of = [&](const char* entries) {
        Menu menu;
        // "-" becomes a separator, any other letter an entry. Separators at the start, at the end
        // or after another must add no height.
        for (; *entries; ++entries) *entries == '-' ? menu.add_separator() : void(menu.add("An entry"));
        open(std::move(menu), {});
        return panel(0).getHeight();
    };
    EXPECT_EQ(height_of("-x--x-"), height_of("x-x"));
}

TEST_F(Menus, ShowEveryEntryOfThousands)
{
    // 33 entries just fill a column and 34 begin a second. 3000 would take 91 columns, more than
    // the window has room for at a readable width, yet the panel must stay inside and its last
    // entry must be within reach of the keys.
    for (const int count : {33, 34, 200, 3000}) {
        Menu menu;
        menu.rows_per_column = 33;
        for (int i = 0; i < count; ++i) add(menu, "Patch " + std::to_string(i));
        open(std::move(menu), {100, 100, 0, 0});
        EXPECT_TRUE(window.getLocalBounds().contains(panel(0).getBounds()));
        press(juce::KeyPress::upKey);
        keep_picture(window, "menu of " + std::to_string(count), 1.f);
        press(juce::KeyPress::returnKey);
        EXPECT_EQ(chosen.back(), "Patch " + std::to_string(count - 1));
    }
}

// Who clicks on a category finds it open already, and his click may fall a pixel further.
TEST_F(Menus, LeaveTheRowFreeThatOpenedThem)
{
    // A submenu that covered its category would get the later clicks and choose a patch. Long
    // lists and places near either edge leave the least room beside the row.
    for (const int count : {10, 100, 400, 3000})
        for (const float x : {0.f, 196.f, 600.f, 880.f}) {
            SCOPED_TRACE(std::to_string(count) + " at " + std::to_string(x));
            Menu menu;
            auto& category = menu.add_submenu("A category with many patches");
            for (int i = 0; i < count; ++i) add(category, "Patch " + std::to_string(i));
            open(std::move(menu), {int(x), 28, 0, 0});
            // The panel has a single row, so its centre is the row's.
            const auto row = panel(0).getBounds().toFloat().getCentre();
            // The first click opens the submenu; the same place again, one pixel and 40 pixels
            // further must all still hit the category.
            for (const float moved : {0.f, 0.f, 1.f, 40.f}) mouse.click(row.x + moved, row.y);
            EXPECT_TRUE(window.getLocalBounds().contains(panel(1).getBounds()));
            if (x == 196.f) keep_picture(window, "submenu of " + std::to_string(count), 1.f);
        }
    EXPECT_THAT(chosen, testing::IsEmpty());
}

TEST_F(Menus, CloseWithTheirWindow)
{
    auto closing = std::make_unique<juce::Component>();
    closing->setSize(300, 200);
    Menu menu;
    add(menu, "Never chosen");
    show_menu(std::move(menu), *closing, {});
    EXPECT_TRUE(is_menu_open(*closing));
    EXPECT_FALSE(is_menu_open(window)); // which needn't wait for it
    // Turns null when the layer is deleted, which shows that it went with its window and wasn't
    // left behind.
    const juce::Component::SafePointer menu_layer(closing->getChildComponent(0));
    closing.reset();
    EXPECT_FALSE(menu_layer);
}

TEST(MenuTexts, KeepAcronymsWhenTheyBecomeSentences)
{
    // The first word stays as it is and later ones lose their capital, except those written all in
    // capitals, even a single letter as in "Bank A".
    for (const auto& [text, sentence] : std::initializer_list<std::pair<const char*, const char*>>{
             {"MPE Pitch Bend Range", "MPE pitch bend range"},
             {"Set Default Patch Author...", "Set default patch author..."},
             {"Save Bank A", "Save bank A"},
             {"MIDI Learn", "MIDI learn"},
             {"AB", "AB"},
             {"", ""}})
        EXPECT_EQ(toSentenceCaseForMenu(text), sentence);
}
