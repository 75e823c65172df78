/*
 * Checks how text files are written and read back on every platform: names and contents come
 * through unchanged, missing folders are made, relative paths are refused, and stale partial files
 * are cleared. Each test works in a temporary folder of its own.
 */
#include "platform/files.h"

#include "../support/temporary_folder.h"

#include <gtest/gtest.h>

// Musicians name things in every script.
TEST(Files, NamesAndTextsSurvive)
{
    const TemporaryFolder folder;
    // The last sign lies beyond the 16-bit range and takes two units in UTF-16, so a conversion
    // sign by sign would break it.
    const std::string name = platform::path_to_utf8(folder / "a") + "Größe 音色 𝄞 .xml";
    ASSERT_TRUE(platform::write_text(platform::path_from_utf8(name), "old\n"));
    // A file opened in text mode on Windows would alter the line ends and stop reading at \x1A.
    ASSERT_TRUE(platform::write_text(platform::path_from_utf8(name), "new\r\n\x1A\n"));
    // The second write replaced the first and left no partial file. The next line also needs an
    // entry to look at.
    ASSERT_EQ(folder.files(), 1u);
    const auto found = std::filesystem::directory_iterator(folder.path())->path();
    EXPECT_EQ(platform::path_to_utf8(found), name);
    EXPECT_EQ(platform::read_text(found), "new\r\n\x1A\n");
}

// The current folder belongs to the host, and nobody would find them there.
TEST(Files, AreWrittenOnlyWhereSomebodySaid)
{
    const TemporaryFolder folder;
    EXPECT_TRUE(platform::write_text(folder / "new/deep/file.xml", "x"));
    EXPECT_EQ(folder.read("new/deep/file.xml"), "x");
    const auto before = std::filesystem::current_path();
    // The current folder can be written to here, so the refusal comes from the relative path
    // alone.
    std::filesystem::current_path(folder.path());
    std::error_code why;
    EXPECT_FALSE(platform::write_text("Default/Lead.fxp", "x", &why));
    EXPECT_EQ(why, std::errc::no_such_file_or_directory);
    std::filesystem::current_path(before);
    EXPECT_EQ(folder.files(), 1u);
}

// As hosts leave them that end while they save.
TEST(Files, UnfinishedOnesGoAfterADay)
{
    const TemporaryFolder folder;
    const auto old = folder.write(".ovrin-123-4.part", "ha"), fresh = folder.write(".ovrin-124-0.part", "ha"),
               other = folder.write("other.part", "whole");
    // 25 hours is just past the day. One of the two has the name of a partial file and must go,
    // the other only its extension and must stay.
    for (const auto& file : {old, other})
        std::filesystem::last_write_time(file,
                                         std::filesystem::last_write_time(file) - std::chrono::hours(25));
    // Writing any file is what clears the old partial ones beside it.
    ASSERT_TRUE(platform::write_text(folder / "file.xml", "x"));
    EXPECT_FALSE(std::filesystem::exists(old));
    EXPECT_TRUE(std::filesystem::exists(fresh)); // somebody may be writing it
    EXPECT_TRUE(std::filesystem::exists(other));
}

TEST(Files, OnlyWholeFilesWithinTheLimitAreRead)
{
    const TemporaryFolder folder;
    folder.write("file", "12345");
    // The limit is inclusive: 5 bytes pass a limit of 5, while a limit of 4 gives nothing at all
    // and not the first 4 bytes.
    EXPECT_EQ(platform::read_text(folder / "file", 5), "12345");
    EXPECT_EQ(platform::read_text(folder / "file", 4), std::nullopt);
    EXPECT_EQ(platform::read_text(folder / "missing"), std::nullopt);
    EXPECT_EQ(platform::read_text(folder.path()), std::nullopt);
}
