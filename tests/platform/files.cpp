#include "platform/files.h"

#include "../support/temporary_folder.h"

#include <gtest/gtest.h>

// Musicians name things in every script.
TEST(Files, NamesAndTextsSurvive)
{
    const TemporaryFolder folder;
    const std::string name = platform::path_to_utf8(folder / "a") + "Größe 音色 𝄞 .xml";
    ASSERT_TRUE(platform::write_text(platform::path_from_utf8(name), "old\n"));
    ASSERT_TRUE(platform::write_text(platform::path_from_utf8(name), "new\r\n\x1A\n"));
    ASSERT_EQ(folder.files(), 1u);
    const auto found = std::filesystem::directory_iterator(folder.path())->path();
    EXPECT_EQ(platform::path_to_utf8(found), name);
    EXPECT_EQ(platform::read_text(found), "new\r\n\x1A\n");
}

TEST(Files, OnlyWholeFilesWithinTheLimitAreRead)
{
    const TemporaryFolder folder;
    folder.write("file", "12345");
    EXPECT_EQ(platform::read_text(folder / "file", 5), "12345");
    EXPECT_EQ(platform::read_text(folder / "file", 4), std::nullopt);
    EXPECT_EQ(platform::read_text(folder / "missing"), std::nullopt);
    EXPECT_EQ(platform::read_text(folder.path()), std::nullopt);
}
