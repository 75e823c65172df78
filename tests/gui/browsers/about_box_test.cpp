/*
 * Checks the about box through its version text and through clicks, which a fake editor records as
 * words instead of acting on them. Taking the calls empties the record, so each expectation sees
 * just the click before it.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "common/base/version.h"
#include "gui/controls/about_box.h"
#include "installation.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(AboutBox, TellsWhatIsRunningAndOpensFolders)
{
    const Installation installation;
    const auto storage = installation.start();
    const DefaultLook look;
    FakeEditor editor;
    CAboutBox box(editor, *storage, "Studio", look.skin, look.bitmaps);
    EXPECT_THAT(box.versionInfo(), StartsWith("Ovrin Synthesizer\nPlugin:\t"));
    EXPECT_THAT(box.versionInfo(), HasSubstr("\nPlugin Host:\tStudio\nSystem:\t"));
    EXPECT_THAT(box.versionInfo(), EndsWith("\nVersion:\t" + std::string(program_version) + "\n"));
    // A host that is not known has its line left out.
    EXPECT_THAT(CAboutBox(editor, *storage, "Unknown", look.skin, look.bitmaps).versionInfo(),
                Not(HasSubstr("Host:")));

    keep_picture(box, "about box");
    Mouse mouse(box);
    // This is y = 527, on the line that shows the data folder.
    mouse.click(100, 569 - 35 - 15 + 8);
    EXPECT_EQ(editor.takeCalls(), "open " + storage->data_path + "; ");
    // The middle of the box, where there is nothing to open.
    mouse.click(452, 284);
    EXPECT_EQ(editor.takeCalls(), "close about box; ");
}
