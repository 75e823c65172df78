#include "platform/files.h"

#include "../../support/temporary_folder.h"

#include <gtest/gtest.h>

#include <windows.h>

namespace fs = std::filesystem;

TEST(Files, AFailedWriteLeavesTheOldFileAndNothingElse)
{
    const TemporaryFolder folder;
    const auto file = folder / "Pläne.xml";
    ASSERT_TRUE(platform::write_text(file, "old"));
    std::error_code why;

    // Another program reads it and lets nobody write.
    const HANDLE reader =
        ::CreateFileW(file.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    EXPECT_FALSE(platform::write_text(file, "new", &why));
    EXPECT_EQ(why, std::errc::device_or_resource_busy);
    ::CloseHandle(reader);
    EXPECT_EQ(platform::read_text(file), "old");

    EXPECT_FALSE(platform::write_text(folder.path(), "new"));
    EXPECT_EQ(folder.files(), 1u);
}

TEST(Files, FoldersAreThoseOfTheSystem)
{
    for (const auto& folder : {platform::common_data_folder(), platform::local_data_folder(),
                               platform::documents_folder(), platform::temporary_folder()})
        EXPECT_TRUE(folder.is_absolute() && fs::is_directory(folder)) << folder;
    EXPECT_EQ(platform::module_file().filename(), "test_platform.exe");
}
