/*
 * Checks that an error reaches standard error as a heading, the title and the message, each on a
 * line.
 */
#include "platform/dialogs.h"

#include <gtest/gtest.h>

TEST(Dialogs, ErrorsAreWrittenWhereHostsKeepThem)
{
    testing::internal::CaptureStderr();
    PlatformDialogs::log_error("No disk.", "Trouble");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Ovrin Error\nTrouble\nNo disk.\n");
}
