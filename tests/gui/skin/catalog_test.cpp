/*
 * Sets up a factory folder and a user's folder with tiny skins and checks what a scan lists, in
 * which order, and which skin becomes the default. The choice is stored as a name and a root type
 * in the user defaults, which defaultSkin() looks up at each call. The last test has no skins at
 * all and checks the messages instead.
 */
#include "../../support/empty_installation.h"
#include "common/storage/user_defaults.h"
#include "skin_folder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// In the order of the catalog, as "name|category". A skin without a category ends in the bar, as
// in "Alpha|".
std::vector<std::string> names(SkinCatalog& catalog)
{
    std::vector<std::string> names;
    for (const auto& skin : catalog.availableSkins()) names.push_back(skin.displayName + "|" + skin.category);
    return names;
}
}

TEST(SkinCatalog, FindsEverySkinOnceAndTheUsersChoice)
{
    EmptyInstallation installation;
    const auto skin = [&](const std::string& folder, const char* head) {
        installation.write(folder + "/skin.xml", head);
    };
    skin("data/deep/er/default.ovrin-skin", "<ovrin-skin name='beta'/>");
    skin("data/Same.ovrin-skin", "<ovrin-skin name='Zeta' category='Dark'/>");
    skin("user/Skins/Same.ovrin-skin", "<ovrin-skin name='Alpha'/>");
    skin("user/Broken.ovrin-skin", "<ovrin-skin");
    // Where links can't be made, the error lands here instead of being thrown, and the test goes
    // on without them.
    std::error_code no_links_here;
    // One link leads back to a folder above itself, which a scan could follow forever. The next
    // one leads to the factory skins a second time.
    std::filesystem::create_directory_symlink(installation / "user", installation / "user/Skins/loop",
                                              no_links_here);
    std::filesystem::create_directory_symlink(installation / "data", installation / "user/data",
                                              no_links_here);

    OvrinStorage storage(
        {platform::path_to_utf8(installation / "data/"), platform::path_to_utf8(installation / "user")});

    SkinCatalog catalog;
    catalog.rescanForSkins(storage);
    // The separator of this platform: "x/" or "x\" without its first character.
    const std::string slash = platform::path_to_utf8(std::filesystem::path("x") / "").substr(1);
    // Sorted without regard to case, or "beta" would come after "Zeta".
    EXPECT_THAT(names(catalog),
                ElementsAre("Alpha|", "beta|", "Broken.ovrin-skin" + slash + " (parse error)|", "Zeta|Dark"));
    EXPECT_EQ(catalog.defaultEntry().name, "default.ovrin-skin" + slash);

    // The expected text is part of the skin's root. A choice that is empty or matches no skin of
    // that type ends at the default skin in "deep".
    const struct
    {
        std::string name;
        int type;
        std::string expected;
    } cases[] = {
        {"", 0, "deep"},
        {"Same.ovrin-skin" + slash, SkinCatalog::UNSPECIFIED, "user"}, // Alpha comes first
        {"Same.ovrin-skin" + slash, SkinCatalog::FACTORY, "data"},
        {"Broken.ovrin-skin" + slash, SkinCatalog::FACTORY, "deep"}, // there is only a user's
    };
    for (const auto& [name, type, expected] : cases) {
        UserDefaults::set_string(storage, "defaultSkin", name);
        UserDefaults::set_int(storage, "defaultSkinRootType", type);
        EXPECT_THAT(catalog.defaultSkin(storage)->root, HasSubstr(expected));
    }
    // Asking twice gives the same object.
    EXPECT_EQ(catalog.getSkin(catalog.defaultEntry()), catalog.getSkin(catalog.defaultEntry()));
}

TEST(SkinCatalog, SaysOnceThatTheDefaultSkinIsMissing)
{
    EmptyInstallation installation;
    OvrinStorage storage(installation.folders());
    // Drops what setting up the storage may have reported.
    installation.messages.clear();
    SkinCatalog catalog;
    for (int i = 0; i < 3; ++i)
        EXPECT_FALSE(catalog.defaultSkin(storage)->reloadSkin(std::make_shared<OvrinBitmaps>()));
    EXPECT_THAT(installation.messages, ElementsAre(HasSubstr("Ovrin Classic skin was not located")));
}
