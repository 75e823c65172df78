/*
 * Checks file handling on Windows: failed writes, the system's folders, and data beside a program
 * whose path is long. For the last, the test program copies itself into a deep folder and starts
 * the copy, which runs only the disabled test and reports through its exit code.
 */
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
    // The reader shares the file for reading only, so it can't be replaced while the handle is
    // open.
    EXPECT_EQ(why, std::errc::device_or_resource_busy);
    ::CloseHandle(reader);
    EXPECT_EQ(platform::read_text(file), "old");

    EXPECT_FALSE(platform::write_text(folder.path(), "new"));
    // Neither failed write left a partial file behind.
    EXPECT_EQ(folder.files(), 1u);
}

TEST(Files, FoldersAreThoseOfTheSystem)
{
    for (const auto& folder : {platform::common_data_folder(), platform::local_data_folder(),
                               platform::documents_folder(), platform::temporary_folder()})
        EXPECT_TRUE(folder.is_absolute() && fs::is_directory(folder)) << folder;
    EXPECT_EQ(platform::module_file().filename(), "test_platform.exe");
}

// As a host's module finds its data. The next test runs it in a program that lies far down.
TEST(Files, DISABLED_BesideTheProgramAreFound)
{
    // Takes the first entry of the folder, which must exist: the test that starts this one puts a
    // single file there.
    const fs::path file = *fs::directory_iterator(platform::module_file().parent_path() /
                                                  "data/with a category/and another one");
    EXPECT_EQ(platform::read_text(file), "sound") << file;
}

TEST(Files, BesideAProgramFarDownAreFound)
{
    const TemporaryFolder folder;
    // Each step adds 21 characters, so the folder ends between 220 and 240. The data file adds 46
    // and passes the classic limit of 260, while the program adds 12 and stays below it, so it can
    // still be started.
    fs::path deep = folder.path();
    while (deep.native().size() < 220) deep /= "a folder with a name";
    ASSERT_TRUE(platform::write_text(deep / "data/with a category/and another one/Sine.fxp", "sound"));
    fs::copy_file(platform::module_file(), deep / "program.exe");
    // The path has spaces and needs the quotes. The string isn't const because CreateProcessW may
    // write into the command line it is given.
    std::wstring command = L'"' + (deep / "program.exe").native() +
                           L"\" --gtest_also_run_disabled_tests --gtest_filter=Files.DISABLED_*";
    STARTUPINFOW start{};
    start.cb = sizeof start;
    PROCESS_INFORMATION process;
    ASSERT_TRUE(::CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr,
                                 &start, &process));
    ::WaitForSingleObject(process.hProcess, 20000);
    // Starts as a failure in case no exit code can be read. A program still running after 20
    // seconds reports 259, which fails as well.
    DWORD failures = 1;
    ::GetExitCodeProcess(process.hProcess, &failures);
    EXPECT_EQ(failures, 0u);
}
