/*
 * Checks file writing under Linux when the disk or the permissions get in the way, and where the
 * standard folders are looked up. A write either replaces the whole file or leaves the old one
 * untouched, with nothing left beside it. The folder test changes the environment of the whole
 * process.
 */
#include "platform/files.h"

#include "../../support/disk_trouble.h"
#include "../../support/temporary_folder.h"

#include <gtest/gtest.h>

namespace fs = std::filesystem;

TEST(Files, AFailedWriteLeavesTheOldFileAndNothingElse)
{
    const TemporaryFolder folder;
    const auto file = folder / "Pläne.xml";
    ASSERT_TRUE(platform::write_text(file, "old"));
    {
        // Four bytes fit and the new text has eleven, so the write fails after it has begun.
        const FullDisk disk(4);
        std::error_code why;
        EXPECT_FALSE(platform::write_text(file, "much longer", &why));
        EXPECT_EQ(why, std::errc::file_too_large);
        EXPECT_EQ(platform::read_text(file), "old");
    }
    {
        // In a folder that can't be changed, neither replacing a file nor adding one may succeed.
        const ReadOnly protection(folder.path());
        EXPECT_FALSE(platform::write_text(file, "new"));
        EXPECT_FALSE(platform::write_text(folder / "another.xml", "new"));
        EXPECT_EQ(platform::read_text(file), "old");
    }
    // Only the first file is there, so the failed writes took their partial files with them.
    EXPECT_EQ(folder.files(), 1u);
    EXPECT_FALSE(platform::write_text(folder.path(), "new"));
}

TEST(Files, ReplacingKeepsLinksAndPermissions)
{
    const TemporaryFolder folder;
    folder.write("kept/settings.xml", "old");
    fs::permissions(folder / "kept/settings.xml", fs::perms(0640));
    // The new text must go to the file the link points to. Renaming a new file over the link would
    // replace the link itself.
    fs::create_symlink("kept/settings.xml", folder / "settings.xml");
    ASSERT_TRUE(platform::write_text(folder / "settings.xml", "new"));
    EXPECT_TRUE(fs::is_symlink(folder / "settings.xml"));
    EXPECT_EQ(folder.read("kept/settings.xml"), "new");
    EXPECT_EQ(fs::status(folder / "kept/settings.xml").permissions(), fs::perms(0640));

    // A rename needs leave to change the folder only, and this one is open to all. The write must
    // therefore heed the protection of the file itself.
    fs::permissions(folder / "kept", fs::perms(0777));
    const ReadOnly protection(folder / "kept/settings.xml");
    EXPECT_FALSE(platform::write_text(folder / "settings.xml", "protected"));
}

TEST(Files, FoldersFollowTheDesktopsSettings)
{
    const TemporaryFolder home;
    ::setenv("HOME", home.path().c_str(), 1);
    ::setenv("XDG_CONFIG_HOME", "not absolute, so not used", 1);
    ::unsetenv("XDG_DATA_HOME");
    // Without a variable or a settings file, both folders fall back to places under HOME.
    EXPECT_EQ(platform::local_data_folder(), home / ".local/share");
    EXPECT_EQ(platform::documents_folder(), home / "Documents");
    // The three forms are a folder below HOME, an absolute path, and HOME itself, which is
    // returned without the slash at its end.
    for (const auto& [line, folder] : {std::pair(R"("$HOME/Dokumente")", home / "Dokumente"),
                                       {R"("/data/papers")", "/data/papers"},
                                       {R"("$HOME/")", home.path()}})
    {
        // Lies in .config under HOME because the relative XDG_CONFIG_HOME is ignored. The line
        // that is commented out must not count.
        home.write(".config/user-dirs.dirs",
                   std::string("# XDG_DOCUMENTS_DIR=\"/no\"\nXDG_DOCUMENTS_DIR=") + line);
        EXPECT_EQ(platform::documents_folder(), folder) << line;
    }
    ::setenv("XDG_DATA_HOME", "/elsewhere", 1);
    EXPECT_EQ(platform::local_data_folder(), "/elsewhere");
    EXPECT_EQ(platform::module_file().filename(), "test_platform");
    EXPECT_TRUE(platform::module_file().is_absolute());
}
