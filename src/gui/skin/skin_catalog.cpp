/*
 * Finds the skins in the factory's and the user's folders, and decides which one a window gets. A
 * scan lists folders only; their names are read when availableSkins is first called after it, and
 * are kept by path and version of the file. defaultSkin avoids the scan if no choice is saved and
 * the factory's skin lies in its usual place. Skin objects come from a cache, so the same folder
 * gives the same object each time.
 */
#include "gui/skin/skin_catalog.h"

#include "common/base/text.h"
#include "common/base/xml.h"
#include "common/storage/installed_files.h"
#include "common/storage/storage.h"
#include "common/storage/user_defaults.h"
#include "platform/files.h"
#include "platform/threads.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <set>
#include <tuple>
#include <utility>

namespace fs = std::filesystem;

std::ostringstream SkinCatalog::errorStream;

namespace
{
std::string text_of(const fs::path& folder)
{
    return platform::path_to_utf8(folder / ""); // ends with a separator
}

// The folders of skins in a tree, the nearest first. Links may lead to some of them again.
std::vector<fs::path> find_skins(const FolderTree& tree, std::set<fs::path>& visited)
{
    if (!tree.failure.empty())
        SkinCatalog::errorStream << "Unable to travese for skins in user directory: " << tree.failure << "\n";
    std::vector<fs::path> found;
    // The root of the tree has no parent and doesn't count as a skin, whatever it is called.
    for (const FolderTree::Folder& folder : tree.folders)
        if (folder.parent >= 0 && folder.path.extension() == ".ovrin-skin") found.push_back(folder.path);
    std::vector<fs::path> places(found.size());
    // Each task writes only its own element, so no lock is needed. The visited set is filled
    // afterwards in one thread, which also keeps the order.
    platform::share_work(found.size(), [&](std::size_t i) {
        std::error_code gone;
        places[i] = fs::canonical(found[i], gone);
    });
    std::vector<fs::path> skins;
    for (std::size_t i = 0; i < found.size(); ++i)
        if (visited.insert(places[i]).second) skins.push_back(found[i]);
    return skins;
}

// The name and category that a skin gives itself.
std::pair<std::string, std::string> read_names(const fs::path& file, const std::string& folder)
{
    const auto text = platform::read_text(file);
    TiXmlDocument document;
    // Skins that can't be read stay in the list, with the reason in their name, such as
    // "x.ovrin-skin/ (parse error)".
    if (!text || !xml::parse(document, *text)) return {folder + " (parse error)", {}};
    const auto* skin = xml::child(document, "ovrin-skin");
    if (!skin) return {folder + " (no skin element)", {}};
    return {xml::text_attribute(*skin, "name", folder + " (no name att)"),
            xml::text_attribute(*skin, "category")};
}
}

SkinCatalog& SkinCatalog::get()
{
    static SkinCatalog catalog;
    return catalog;
}

void SkinCatalog::rescanForSkins(const OvrinStorage& storage)
{
    skins.clear();
    areNamed = false;
    const auto files = storage.installed_files()->contents();
    std::set<fs::path> visited; // one root may lie in the other
    // The factory comes first, so a folder that can be reached from both roots is listed as the
    // factory's.
    for (const auto& [tree, type] : {std::pair(&files->factory, FACTORY), std::pair(&files->user, USER)})
        for (const fs::path& folder : find_skins(*tree, visited))
            skins.push_back({type, text_of(folder.parent_path()), text_of(folder.filename()), {}, {}});

    // Once found, the default stays through later scans, even if its folder is no longer among the
    // skins.
    if (factoryDefault.name.empty()) {
        const auto found = std::ranges::find_if(skins, [](const Entry& skin) {
            return skin.rootType == FACTORY && skin.name.find("default.ovrin-skin") != skin.name.npos;
        });
        if (found != skins.end()) factoryDefault = *found;
    }
    if (factoryDefault.name.empty() && !std::exchange(missingDefaultShown, true))
        storage.messages.show_error("Ovrin Classic skin was not located. This usually means Ovrin is "
                                    "incorrectly installed or uses an "
                                    "incompatible set of resources. Ovrin looked in '" +
                                        storage.data_path + "' and '" + storage.user_data_path +
                                        "'. Please reinstall Ovrin or remove incompatible resources.",
                                    "Skin Loading Error");
}

// Only menus show names, and reading them takes longer than finding the skins.
const std::vector<SkinCatalog::Entry>& SkinCatalog::availableSkins()
{
    // The flag goes up at once, and only a new scan takes it down. Until then the sorted list is
    // returned as it is.
    if (std::exchange(areNamed, true)) return skins;
    std::mutex guard; // over the names
    platform::share_work(skins.size(), [&](std::size_t i) {
        Entry& skin = skins[i];
        const auto path = platform::path_from_utf8(skin.root + skin.name + "skin.xml");
        // The version is part of the key, so a skin.xml that has changed is read again.
        const std::pair key(skin.root + skin.name, platform::version_of(path));
        std::unique_lock lock(guard);
        if (!names.contains(key)) {
            // Files are read without the lock, or the tasks would wait for each other's disk
            // access. It is taken again before the map is touched.
            lock.unlock();
            auto read = read_names(path, skin.name);
            lock.lock();
            names.emplace(key, std::move(read));
        }
        std::tie(skin.displayName, skin.category) = names.at(key);
    });
    // Skins whose names differ only in letter case keep the order in which they were found, the
    // factory's first.
    std::ranges::stable_sort(skins, {}, [](const Entry& skin) { return lower_case(skin.displayName); });
    return skins;
}

// The factory's skin needs no search, which may take its time when the first window opens.
bool SkinCatalog::isWhereExpected(const OvrinStorage& storage)
{
    const Entry usual{
        FACTORY, text_of(storage.installed_files()->data_path), text_of("default.ovrin-skin"), {}, {}};
    if (factoryDefault.name.empty() &&
        platform::version_of(platform::path_from_utf8(usual.root + usual.name + "skin.xml")))
        factoryDefault = usual;
    return !factoryDefault.name.empty();
}

std::shared_ptr<Ovrin::UI::Skin> SkinCatalog::getSkin(const Entry& entry)
{
    auto& skin = cache[{entry.root, entry.name}];
    // A new skin has only what is built in; its folder is not read here.
    if (!skin) skin = std::make_shared<Ovrin::UI::Skin>(entry.root, entry.name);
    return skin;
}

std::shared_ptr<Ovrin::UI::Skin> SkinCatalog::defaultSkin(const OvrinStorage& storage)
{
    storage.installed_files()->look_again();
    const auto name = UserDefaults::get(storage, preferences::skin);
    if (name.empty() && isWhereExpected(storage)) return getSkin(factoryDefault);
    rescanForSkins(storage);
    const int type = UserDefaults::get(storage, preferences::skin_root_type);
    const auto is_chosen = [&](const Entry& skin) {
        return skin.name == name && (type == UNSPECIFIED || skin.rootType == type);
    };
    // Several folders may have the chosen name. Sorting by the names shown makes the choice
    // between them the same as in menus, and the reading it takes is spared when there is just
    // one.
    if (std::ranges::count_if(skins, is_chosen) > 1) availableSkins(); // the first by name counts
    const auto chosen = std::ranges::find_if(skins, is_chosen);
    // A choice that has been removed falls back on the factory's skin.
    return getSkin(chosen == skins.end() ? factoryDefault : *chosen);
}
