/*
 * Opens the patch browser's menu with a click and compares its text, or chooses an entry and reads
 * what the fake editor was asked to do. Patches are empty files in temporary folders, as the list
 * needs just their paths. Files must be written before the storage starts, because it reads the
 * folders then. The last test draws the browser itself and looks for text in the picture.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "common/storage/file_list.h"
#include "gui/controls/patch_browser.h"
#include "installation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
struct PatchBrowser : Test, Installation
{
    std::unique_ptr<OvrinStorage> storage;
    FakeEditor editor;

    // Declared after the editor and the storage it refers to, so it is destroyed before them.
    std::unique_ptr<CPatchBrowser> browser;

    // Starts the storage if the test hasn't, and makes a new browser each time, so a changed patch
    // or category is taken up.
    void open(int button = juce::ModifierKeys::leftButtonModifier)
    {
        if (!storage) storage = start();
        browser = std::make_unique<CPatchBrowser>(editor, *storage);
        browser->setSize(390, 28);
        Mouse(*browser).click(50, 10, button);
    }

    std::string patches() const // without the commands below them
    {
        const std::string text = text_of(menu);
        // Cuts at the first separator. Without one, find gives npos and the whole text is kept.
        return text.substr(0, text.find("-\n"));
    }
    int index_of(const char* file) const { return storage->patch_list()->find(folder / file); }
};
}

TEST_F(PatchBrowser, ListsTheLibraryAndLoadsWhatIsChosen)
{
    folder.write("data/patches_factory/Pads/North & South.fxp", "");
    folder.write("data/patches_factory/Pads/Evolving/Tide.fxp", "");
    // A folder without patches must not become a category.
    folder.write("data/patches_factory/Empty/readme.txt", "");
    folder.write("user/Sketches/One.fxp", "");
    // Started here rather than by open, because the index of a patch is needed first.
    storage = start();
    editor.patch = index_of("data/patches_factory/Pads/Evolving/Tide.fxp");
    open();
    // A star marks the current patch and the categories that lead to it.
    EXPECT_EQ(patches(), "(FACTORY PATCHES)\n"
                         "*     Pads\n  North & South\n  * Evolving\n    * Tide\n"
                         "(USER PATCHES)\n"
                         "    Sketches\n  One\n");
    choose("    Pads > North & South");
    EXPECT_EQ(editor.takeCalls(),
              "patch " + (folder / "data/patches_factory/Pads/North & South.fxp").string() + "; ");

    // No file x exists; the path just has to lie in the category. A click with the right button
    // then lists this category alone, without headings.
    editor.category = storage->patch_list()->category_of(folder / "data/patches_factory/Pads/x");
    open(juce::ModifierKeys::rightButtonModifier);
    EXPECT_EQ(patches(), "North & South\n* Evolving\n  * Tide\n");
    choose("Load patch from file...");
    EXPECT_EQ(editor.takeCalls(), "open patch file; ");
    for (const auto& [entry, path] : {std::pair{"Open user patches folder...", "user"},
                                      {"Open factory patches folder...", "patches_factory"},
                                      {"Open third party patches folder...", "patches_3rdparty"}})
    {
        choose(entry);
        EXPECT_THAT(editor.takeCalls(), HasSubstr(path)) << entry;
    }
}

TEST_F(PatchBrowser, NamesNoGroupWithoutPatches)
{
    folder.write("data/patches_factory/Pads/Tide.fxp", "");
    // A modulator preset is no patch, so the user's group stays empty and its heading is left out.
    folder.write("user/Modulator Presets/LFO/Slow.modpreset", "");
    open();
    EXPECT_EQ(patches(), "(FACTORY PATCHES)\n    Pads\n  Tide\n");
}

TEST_F(PatchBrowser, SplitsCategoriesThatAreTooLong)
{
    // 300 patches make one part of 256 and one of 44.
    for (int i = 0; i < 300; ++i) folder.write("user/Many/" + std::to_string(i) + ".fxp", "");
    open();
    const auto& entries = menu.entries;
    ASSERT_GT(entries.size(), 2u);
    // The first entry is the heading, so the parts start at the second.
    EXPECT_EQ(std::next(entries.begin())->text, "    Many 1");
    EXPECT_EQ(std::next(entries.begin())->entries.size(), 256u);
    EXPECT_EQ(std::next(entries.begin(), 2)->entries.size(), 44u);
}

TEST_F(PatchBrowser, LongNamesStandAboveTheTextsBesideThem)
{
    storage = start();
    CPatchBrowser shown(editor, *storage);
    const DefaultLook look;
    look.dress(shown, "controls.patch_browser");
    shown.setCategory("Sequences");
    shown.setAuthor("Somebody with a long name");
    // Tells whether the name has pixels at height 18 in the middle of the 390 wide browser. The
    // alpha limit passes over faint edges.
    const auto reaches_their_line = [&](const char* name) {
        shown.setPatchName(name);
        const auto picture = picture_of(shown);
        for (int x = 180; x < 210; ++x)
            if (picture.getPixelAt(x, 18).getAlpha() > 100) return true;
        return false;
    };
    // A short name fits between category and author and shares their line; a long one has to move
    // above it.
    EXPECT_TRUE(reaches_their_line("Mill"));
    EXPECT_FALSE(reaches_their_line("The Mill at the Hill, Still in the Mist"));
}
