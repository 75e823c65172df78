/*
 * Checks how names are compared, judged and turned into paths, and how folders on disk become
 * ordered lists. The list tests share one path: files are made in a temporary folder,
 * read_folder_tree walks it, add_folder picks the wanted extensions, and a sort fills the
 * orderings that the checks follow. The index of the first third-party and first user category has
 * to be set before sorting, as patch categories are grouped by origin.
 */
#include "common/base/natural_order.h"
#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/file_names.h"

#include "../support/disk_trouble.h"
#include "../support/temporary_folder.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using testing::ElementsAre;

TEST(NaturalOrder, ComparesLikePeopleDo)
{
    // Runs of digits compare as whole numbers, also after a dot: 1.5 comes before 1.45 because 5
    // is less than 45. Where the numbers are equal, the one with more leading zeros goes first, so
    // 007 precedes 7 and 1.05 precedes 1.5. A comparison of bytes would put É behind Z, since its
    // UTF-8 form starts with 0xC3.
    const std::pair<const char*, const char*> ascending[] = {
        {"Pad 9", "Pad 10"}, {"x2y", "x10y"}, {"file 007", "file 7"}, {"123", "124"},
        {"99", "100"},       {"1.5", "1.45"}, {"Éclat", "Zen"},       {"", "a"},
        {"Lead", "Lead 2"},  {"1.05", "1.5"}};
    for (const auto& [a, b] : ascending) {
        EXPECT_LT(natural_order_compare_nocase(a, b), 0) << a << " < " << b;
        // A sort needs both directions to agree, so each pair is also compared the other way
        // round.
        EXPECT_GT(natural_order_compare_nocase(b, a), 0) << b << " > " << a;
    }
    // Neither spaces nor case make a difference here, so distinct names can compare as equal.
    for (const auto& [a, b] : {std::pair("a b", "ab"), {"  Lead", "lead"}, {"abc ", "ABC"}, {"", ""}})
        EXPECT_EQ(natural_order_compare_nocase(a, b), 0) << a << " = " << b;
    EXPECT_LT(natural_order_compare("ABC", "abc", false), 0);
}

TEST(Text, ReplacesWithoutSearchingWhatItPutIn)
{
    std::string text = "a&b&c";
    // The result is the text as it was, while the argument changes in place. The & inside an
    // inserted &amp; must not be found again, or the replacing would not end.
    EXPECT_EQ(string_replace_all(text, "&", "&amp;"), "a&b&c");
    EXPECT_EQ(text, "a&amp;b&amp;c");
    // An empty search text would match at each position, so it has to change nothing.
    string_replace_all(text, "", "x");
    string_replace_all(text, "&amp;", "");
    EXPECT_EQ(text, "abc");
}

TEST(Text, JudgesWhatWasTyped)
{
    EXPECT_TRUE(is_valid_utf8("\xC3\xA9 \xE2\x82\xAC \xF0\x9F\x8E\xB9"));
    // In order: a lead byte alone, a continuation byte alone, a character cut short, a five-byte
    // form, a lead byte before a space, an overlong form, a surrogate and a value above 0x10FFFF.
    for (const char* broken : {"\xC3", "\xA9", "\xE2\x82", "\xF8\x88\x80\x80\x80", "\xC3 ", "\xC0\x80",
                               "\xED\xA0\x80", "\xF4\x90\x80\x80"})
        EXPECT_FALSE(is_valid_utf8(broken));
    // The byte 0xE9 announces a character of three bytes, yet it alone becomes a question mark;
    // the space and the valid character behind it survive.
    EXPECT_EQ(repaired_utf8("Caf\xE9 \xC3\xA9\xC3"), "Caf? \xC3\xA9?");
    for (const char* good : {"Lead 2", "Größe", "!"}) EXPECT_TRUE(is_valid_name_text(good)) << good;
    for (const char* bad : {"", "  ", "a\tb", "a\xC3"}) EXPECT_FALSE(is_valid_name_text(bad)) << bad;
}

TEST(FileNames, StayInTheirFolder)
{
    // The extension is appended, not exchanged, which would turn "Größe 1.5" into "Größe 1.xml".
    EXPECT_EQ(file_in_folder("/maps", "Größe 1.5", ".xml"), platform::path_from_utf8("/maps/Größe 1.5.xml"));
    // Both kinds of slash are refused on any system. An absolute name matters too, because joining
    // it to a folder with the / operator of paths would discard the folder.
    for (const char* name : {"", ".", "..", "../x", "a/b", "a\\b", "/etc/passwd", "a\nb"})
        EXPECT_EQ(file_in_folder("/maps", name, ".xml"), std::nullopt) << name;

    // Categories separate their levels with a backslash, which becomes a folder separator; the
    // empty category is the folder itself.
    EXPECT_EQ(category_folder("/patches", "Leads\\Mono"), "/patches/Leads/Mono");
    EXPECT_EQ(category_folder("/patches", ""), "/patches");
    // A ".." is refused wherever it stands, even in "Leads/../x", which would end up inside the
    // folder.
    for (const char* category : {"..", "Leads\\..\\..\\x", "/etc", "Leads/../x", "\\x"})
        EXPECT_EQ(category_folder("/patches", category), std::nullopt) << category;
}

namespace
{
struct Lists : testing::Test
{
    TemporaryFolder folder;

    void make(std::initializer_list<const char*> files)
    {
        for (const char* file : files) folder.write(file, "");
    }
    // Categories are appended origin by origin, so the size of the list after one origin is the
    // index at which the next begins. The three calls must keep this order.
    FileList read(std::initializer_list<std::string_view> types)
    {
        const FolderTree tree = read_folder_tree(folder.path());
        EXPECT_EQ(tree.failure, "");
        FileList list;
        list.add_folder(tree, folder / "factory", types);
        list.first_thirdparty_category = int(list.category.size());
        list.add_folder(tree, folder / "3rdparty", types);
        list.first_user_category = int(list.category.size());
        list.add_folder(tree, folder / "user", types);
        return list;
    }
    // The ordering leads from a place to an entry, and the entry's order leads back; both have to
    // agree after a sort.
    static std::vector<std::string> shown(const FileList& list)
    {
        std::vector<std::string> names;
        for (const int id : list.ordering) {
            EXPECT_EQ(list.entries[id].order, int(names.size()));
            names.push_back(list.category[list.entries[id].category].name + ": " + list.entries[id].name);
        }
        return names;
    }
    static std::vector<std::string> shown_categories(const FileList& list)
    {
        std::vector<std::string> names;
        for (const int id : list.category_ordering) {
            EXPECT_EQ(list.category[id].order, int(names.size()));
            names.push_back(list.category[id].name);
        }
        return names;
    }
};
}

TEST_F(Lists, PatchesAreSortedByNameAndCategoriesByTheirOrigin)
{
    // The extension matches in either case, so Patch 2.FXP counts, but old.fxp.bak doesn't. The
    // loose file lies in no category and is left out.
    make({"factory/Pads/Patch 10.fxp", "factory/Pads/notes.txt", "factory/Bass/Patch 2.FXP",
          "factory/loose.fxp", "factory/Bass/old.fxp.bak", "3rdparty/Acid/303.fxp", "user/Zen/.hidden/x.fxp",
          "user/MIDIMappings/x.ovrmid"});
    FileList list = read({".fxp"});
    list.sort_as_patches();
    // Patches follow their names across all categories, with Patch 2 before Patch 10.
    EXPECT_THAT(shown(list), ElementsAre("Acid: 303", "Bass: Patch 2", "Pads: Patch 10", "Zen\\.hidden: x"));
    // Factory categories come first, then third-party, then user ones, each group by name. A
    // folder without patches, such as MIDIMappings, is still a category.
    EXPECT_THAT(shown_categories(list),
                ElementsAre("Bass", "Pads", "Acid", "MIDIMappings", "Zen", "Zen\\.hidden"));
}

TEST_F(Lists, WavetablesAreSortedWithinTheirCategories)
{
    make({"factory/Leads/B.wt", "factory/Leads/A.WAV", "factory/Leads/Mono/C.wt", "factory/Leads 2/A.wt"});
    FileList list = read({".wt", ".wav"});
    list.sort_as_wavetables();
    // Subcategories stay right behind their parent. By plain characters "Leads 2" would slip in
    // between, since a space sorts before a backslash.
    EXPECT_THAT(shown(list), ElementsAre("Leads: A", "Leads: B", "Leads\\Mono: C", "Leads 2: A"));

    const PatchCategory& leads = list.category[list.category_ordering[0]];
    EXPECT_TRUE(leads.is_root);
    // A and B lie in Leads itself, and C in Mono makes the total 3.
    EXPECT_EQ(leads.number_of_patches_in_category, 2);
    EXPECT_EQ(leads.number_of_patches_in_category_and_children, 3);
    ASSERT_EQ(leads.children.size(), 1u);
    EXPECT_EQ(leads.children[0].name, "Leads\\Mono");
    EXPECT_FALSE(leads.children[0].is_root);
    // The internal id of a child is its index in the category vector of the list.
    EXPECT_EQ(leads.children[0].internal_id, list.category_ordering[1]);

    // Takes and returns indices of entries, not places in the ordering, and wraps at both ends.
    // From -1, where nothing is chosen, the next is the first entry; an empty list gives -1.
    const int last = list.ordering.back();
    EXPECT_EQ(list.adjacent(last, true), list.ordering[0]);
    EXPECT_EQ(list.adjacent(list.ordering[0], false), last);
    EXPECT_EQ(list.adjacent(list.ordering[1], true), list.ordering[2]);
    EXPECT_EQ(list.adjacent(-1, true), list.ordering[0]);
    EXPECT_EQ(FileList().adjacent(0, true), -1);
}

TEST_F(Lists, FilesOfOneNameAreKeptApart)
{
    // Two files share their name, and two of them even name and category, so only the whole path
    // tells them apart.
    const std::initializer_list<const char*> files = {"factory/Pads/Mist.fxp", "factory/Keys/Mist.fxp",
                                                      "user/Pads/Mist.fxp"};
    make(files);
    FileList list = read({".fxp"});
    list.sort_as_patches();
    for (const char* file : files) {
        const int found = list.find(folder / file);
        ASSERT_GE(found, 0) << file;
        EXPECT_EQ(list.entries[found].path, folder / file);
        EXPECT_EQ(list.category_of(folder / file), list.entries[found].category);
    }
}

// There are a million ways through ten of them.
TEST_F(Lists, FoldersThatAllLinkToEachOtherAreReadSoon)
{
    if (!disks_can_fail) GTEST_SKIP() << "this system has no links for everybody";
    constexpr int count = 10;
    const auto path = [&](int i) { return folder / "user" / std::to_string(i); };
    for (int i = 0; i < count; ++i) fs::create_directories(path(i));
    for (int i = 0; i < count; ++i)
        for (int other = 0; other < count; ++other)
            if (other != i) fs::create_directory_symlink(path(other), path(i) / std::to_string(other));
    // The root, 10 folders and 90 links make 101: each link is listed once, but the links below it
    // are not followed.
    EXPECT_EQ(read_folder_tree(folder / "user").folders.size(), 1u + count * count);
}

TEST_F(Lists, AWholeDiskIsntRead)
{
    for (const char* path : {"A/1/deep", "A/2", "B/1", "B/2"}) fs::create_directories(folder / "user" / path);
    // There are eight folders with the root, one more than the limit. Reading goes level by level,
    // so the one left out is A/1/deep and not a branch near the root.
    const FolderTree tree = read_folder_tree(folder / "user", {}, 7);
    EXPECT_EQ(tree.folders.size(), 7u);
    EXPECT_EQ(tree.folders.back().path.parent_path().parent_path(), folder / "user") << "the nearest";
    EXPECT_THAT(tree.failure, testing::HasSubstr("too many folders"));
}

TEST_F(Lists, LinksAndLockedFoldersDontEndTheSearch)
{
    if (!disks_can_fail) GTEST_SKIP() << "this system has no disk that fails on demand";
    make({"user/A/1.fxp", "user/B/2.fxp", "user/C/3.fxp"});
    // The target is relative to the folder of the link, so this one leads from A back to user,
    // above itself. Neither it nor the link to the whole disk may add anything to the list.
    fs::create_directory_symlink("..", folder / "user/A/up");
    fs::create_directory_symlink("../B", folder / "user/A/B");
    fs::create_directory_symlink("../A", folder / "user/B/A");
    fs::create_symlink("gone", folder / "user/A/dangling");
    fs::create_directory_symlink(folder.path().root_path(), folder / "user/A/whole disk");
    fs::permissions(folder / "user/C", fs::perms(0));
    FolderTree tree;
    {
        // Root may read a folder whatever its permissions say, so the tree is read while this
        // guard stands.
        const ReadOnly not_root(folder / "user/B");
        tree = read_folder_tree(folder / "user");
    }
    fs::permissions(folder / "user/C", fs::perms(0755));
    EXPECT_THAT(tree.failure, testing::HasSubstr("user/C"));
    FileList list;
    list.add_folder(tree, folder / "user", {".fxp"});
    // With both at 0, all categories count as the user's.
    list.first_thirdparty_category = list.first_user_category = 0;
    list.sort_as_patches();
    // The names 1 and 2 occur twice each, and the order among equals is left open.
    EXPECT_THAT(shown(list), testing::UnorderedElementsAre("A: 1", "B: 2", "A\\B: 2", "B\\A: 1"));
}
