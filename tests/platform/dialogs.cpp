#include "platform/dialogs.h"

#include <gtest/gtest.h>

#include <vector>

TEST(Dialogs, MessagesGoToTheSinkAndOtherwiseToStandardError)
{
    testing::internal::CaptureStderr();
    PlatformDialogs::showError("No disk.", "Trouble");
    EXPECT_EQ(PlatformDialogs::askYesNo("Overwrite?", "Question"), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Ovrin Error\nTrouble\nNo disk.\nOvrin\nQuestion\nOverwrite?\n");

    std::vector<std::string> seen;
    PlatformDialogs::set_sink(
        [&](PlatformDialogs::Kind, const std::string& message, const std::string& title) {
            seen.push_back(title + ": " + message);
            return 0;
        });
    PlatformDialogs::showInfo("Saved.", "Good");
    EXPECT_EQ(PlatformDialogs::askYesNo("Overwrite?", "Question"), 0);
    PlatformDialogs::set_sink({});
    EXPECT_EQ(seen, (std::vector<std::string>{"Good: Saved.", "Question: Overwrite?"}));
}
