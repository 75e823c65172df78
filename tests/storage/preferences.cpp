/*
 * Sets preferences through UserDefaults and compares what the process knows with what its XML file
 * holds. A new value counts in memory at once, even if writing it fails, so the tests use
 * read_afresh to see the file itself. Setting a value first takes in what others have written to
 * the file, then writes the result. A file that can't be understood is kept under another name
 * before a new one takes its place.
 */
#include "common/storage/user_defaults.h"

#include "instance.h"

#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
struct Preferences : Instances
{
    std::unique_ptr<OvrinStorage> storage = start();

    // What an instance of another process finds: this one's folder under a name that was never read.
    std::string read_afresh(const std::string& key)
    {
        // Each call adds one more slash, "user/" and then "user//": the same folder to the system,
        // but a string that has not been used before.
        const std::string same_folder = (folder / "user").string() + std::string(std::size_t(++readers), '/');
        const std::string before = std::exchange(storage->user_default_file_path, same_folder);
        const std::string value = UserDefaults::get_string(*storage, key, "-");
        // Put back before returning, so that later calls of the test use the usual path again.
        storage->user_default_file_path = before;
        return value;
    }

private:
    int readers = 0;
};
}

TEST_F(Preferences, SurviveTheirFileExactly)
{
    // "&#x41;" has to come back as typed and not as the letter A. The line break and the tab need
    // escaping, since XML turns them into spaces inside an attribute.
    const std::string odd = "\"Größe\" & <b> 'x'\n\t&#x41; ";
    EXPECT_EQ(UserDefaults::get_string(*storage, "skin", "none"), "none");
    EXPECT_TRUE(UserDefaults::set_string(*storage, "skin", odd));
    EXPECT_TRUE(UserDefaults::set_int(*storage, "middleC", -1));
    EXPECT_EQ(read_afresh("skin"), odd);
    EXPECT_EQ(storage->middle_c_octave(), -1);
    // The key middleC precedes skin although it was set later, so the file doesn't follow the
    // order of the calls.
    EXPECT_THAT(folder.read("user/OvrinUserDefaults.xml"),
                testing::StartsWith("<?xml version = \"1.0\" encoding = \"UTF-8\" ?>\n"
                                    "<!-- User Defaults for Ovrin Synthesizer -->\n"
                                    "<defaults version=\"1\">\n"
                                    "  <default key=\"middleC\" value=\"-1\" type=\"2\"/>\n"));

    // A value asked for as another type counts as not there, and the given default comes back.
    EXPECT_EQ(UserDefaults::get_string(*storage, "middleC", "another type"), "another type");
    EXPECT_EQ(UserDefaults::get_int(*storage, "skin", 5), 5);
    // An override wins over the stored -1 without being written to the file.
    storage->user_default_overrides["middleC"] = {3, "three"};
    EXPECT_EQ(storage->middle_c_octave(), 3);
}

TEST_F(Preferences, AreMergedWithWhatAnotherProgramWrote)
{
    UserDefaults::set_int(*storage, "mine", 1);
    // Replaces the whole file, so "mine" is no longer in it. Of the two entries for "theirs" the
    // last one counts, and an entry without a type is ignored.
    folder.write("user/OvrinUserDefaults.xml",
                 R"(<defaults version="1"><default key="theirs" value="a" type="1"/>
        <default key="theirs" value="b" type="1"/><default key="untyped" value="c"/></defaults>)");
    // This call reads the changed file before writing; the three checks below depend on it.
    UserDefaults::set_int(*storage, "another", 2);
    EXPECT_EQ(UserDefaults::get_string(*storage, "theirs", ""), "b");
    EXPECT_EQ(UserDefaults::get_string(*storage, "untyped", "-"), "-");
    EXPECT_EQ(UserDefaults::get_int(*storage, "mine", 0), 0);
}

TEST_F(Preferences, AFailedChangeIsToldAndLeavesTheFile)
{
    if (!disks_can_fail) GTEST_SKIP() << "this system has no disk that fails on demand";
    ASSERT_TRUE(UserDefaults::set_string(*storage, "skin", "old"));
    // A failed write returns false and gives one message, memory has the new value and the file
    // still the old one. Messages are taken in each run, so the second starts with none.
    const auto fails = [&] {
        EXPECT_FALSE(UserDefaults::set_string(*storage, "skin", "new"));
        EXPECT_THAT(take_messages(), ElementsAre("Defaults Not Saved: Unable to open defaults file '" +
                                                 UserDefaults::file_path(*storage) + "' for writing."));
        EXPECT_EQ(UserDefaults::get_string(*storage, "skin", ""), "new");
        EXPECT_EQ(read_afresh("skin"), "old");
    };
    {
        const FullDisk disk(50);
        fails();
    }
    const ReadOnly protection(folder / "user");
    // Memory holds "new" since the first run, yet setting it again still tries to write and
    // reports the failure.
    fails();
}

TEST_F(Preferences, AFileThatCannotBeReadNowIsLeftAlone)
{
    ASSERT_TRUE(UserDefaults::set_string(*storage, "skin", "old"));
    std::filesystem::remove(folder / "user/OvrinUserDefaults.xml");
    // A folder under the file's name exists but can't be read as a file. That must not pass for an
    // empty file, which would make the known "old" vanish.
    std::filesystem::create_directory(folder / "user/OvrinUserDefaults.xml");
    EXPECT_FALSE(UserDefaults::set_int(*storage, "middleC", 2));
    EXPECT_EQ(storage->middle_c_octave(), 2);
    EXPECT_EQ(UserDefaults::get_string(*storage, "skin", ""), "old");
}

TEST_F(Preferences, FilesThatAreNotUnderstoodAreKept)
{
    for (const std::string text :
         {"<defaults version=\"2\"><default/></defaults>", "<defaults version=\"1\"><default"})
    {
        folder.write("user/OvrinUserDefaults.xml", text);
        EXPECT_TRUE(UserDefaults::set_int(*storage, "middleC", 2));
        EXPECT_EQ(storage->middle_c_octave(), 2);
    }
    // Two files were set aside, but only the wrong version is reported; the cut-off XML goes
    // without a message.
    EXPECT_THAT(
        take_messages(),
        ElementsAre(
            "File Version Error: This version of Ovrin only reads version 1 defaults. You user defaults "
            "version is 2. Defaults ignored"));
    // The second file gets a number, so it doesn't overwrite the first one kept.
    EXPECT_THAT(folder.read("user/OvrinUserDefaults.old.xml"), HasSubstr("version=\"2\""));
    EXPECT_EQ(folder.read("user/OvrinUserDefaults.old2.xml"), "<defaults version=\"1\"><default");
}

using PreferencesThreads = Preferences;

// The alias gives the test a suite name of its own with the same fixture, so a filter can pick the
// tests with threads.
TEST_F(PreferencesThreads, AreSharedByAllInstances)
{
    const auto another = start();
    std::thread writer([&] {
        for (int i = 0; i < 20; ++i) UserDefaults::set_int(*another, "theirs", i);
    });
    // Both instances write the same file at once. A write based on an old reading would bring back
    // an earlier "theirs", and the 19 below would be lost.
    for (int i = 0; i < 20; ++i)
        UserDefaults::set_int(*storage, "mine", UserDefaults::get_int(*storage, "theirs", 0));
    writer.join();
    EXPECT_EQ(UserDefaults::get_int(*storage, "theirs", -1), 19);
    // How far the writer had come at the last reading depends on timing, so any value from 0
    // counts.
    EXPECT_GE(UserDefaults::get_int(*another, "mine", -1), 0);
    EXPECT_THAT(take_messages(), IsEmpty());
}
