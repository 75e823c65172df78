/*
 * Turns folder trees into a flat list of files with categories, and puts both into display order.
 * Each add_folder() call appends its categories and entries, so the roots have to be added group
 * by group, with the two group boundaries set before sorting. Sorting then orders the categories
 * first, as the entries are compared by their category's place. It also moves the entries, after
 * which indices obtained earlier no longer hold, whereas category indices stay valid.
 */
#include "common/storage/file_list.h"

#include "common/base/natural_order.h"
#include "common/base/text.h"
#include "platform/files.h"

#include <algorithm>
#include <numeric>

namespace fs = std::filesystem;

namespace
{
// The extension is that of the file's name as it stands: ".fxp" alone is a file without a name, not a patch.
bool has_type(const std::string& extension, std::initializer_list<std::string_view> types)
{
    return std::find(types.begin(), types.end(), lower_case(extension)) != types.end();
}
}

void FileList::add_folder(const FolderTree& tree, const fs::path& root,
                          std::initializer_list<std::string_view> types)
{
    constexpr int outside = -2, no_category = -1; // files beside the categories aren't listed
    const int first = int(category.size());
    // Maps each folder of the tree to its category. For the folders data, data/patches (the root),
    // Leads and Leads/Mono below it, an empty list gives -2, -1, 0, 1, and parents becomes {-1,
    // 0}.
    std::vector<int> parents, categories(tree.folders.size(), outside);
    for (std::size_t i = 0; i < tree.folders.size(); ++i) {
        const FolderTree::Folder& folder = tree.folders[i];
        if (folder.path == root) {
            categories[i] = no_category;
            continue;
        }
        // The parent's value is already known, because parents come first in the tree. What lies
        // outside the root passes that on to its subfolders.
        const int parent = folder.parent < 0 ? outside : categories[std::size_t(folder.parent)];
        if (parent == outside) continue;

        const int id = categories[i] = int(category.size());
        parents.push_back(parent);
        const std::string prefix = parent == no_category ? "" : category[std::size_t(parent)].name + "\\";
        category.push_back({.name = prefix + platform::path_to_utf8(folder.path.filename()),
                            .children = {},
                            .is_root = parent == no_category,
                            .internal_id = id});
        for (const fs::path& file : folder.files) {
            if (!has_type(platform::path_to_utf8(file.extension()), types)) continue;
            entries.push_back({platform::path_to_utf8(file.stem()), file, id});
            ++category.back().number_of_patches_in_category;
        }
    }
    link_categories(first, parents);
}

// Builds the tree of the categories from this one on. Parents come before their children.
void FileList::link_categories(int first, const std::vector<int>& parents)
{
    for (int i = first; i < int(category.size()); ++i)
        category[i].number_of_patches_in_category_and_children = category[i].number_of_patches_in_category;
    // Runs backwards so that a category's total is complete before it is added to its parent's. If
    // Leads has 2 files and Leads\Mono has 3, Mono is handled first and Leads ends with 5.
    for (int i = int(category.size()) - 1; i >= first; --i) {
        const int parent = parents[i - first];
        if (parent < 0) continue;
        // The copy's internal_id still leads to the full entry, where the deeper levels are found.
        PatchCategory copy = category[i]; // complete but for the tree below it
        copy.children.clear();
        category[parent].number_of_patches_in_category_and_children +=
            copy.number_of_patches_in_category_and_children;
        category[parent].children.push_back(std::move(copy));
    }
    for (int i = first; i < int(category.size()); ++i) {
        std::sort(category[i].children.begin(), category[i].children.end(), [](const auto& a, const auto& b) {
            return natural_order_compare_nocase(a.name.c_str(), b.name.c_str()) < 0;
        });
    }
}

void FileList::sort_categories(bool slash_between_levels)
{
    std::vector<std::string> names;
    for (const auto& c : category) {
        // Only these names for comparison are changed. '/' comes before digits and letters in
        // ASCII, '\' after digits and capitals, so the choice can change where subfolders stand.
        names.push_back(c.name);
        if (slash_between_levels) std::replace(names.back().begin(), names.back().end(), '\\', '/');
    }
    category_ordering.resize(category.size());
    std::iota(category_ordering.begin(), category_ordering.end(), 0);
    // Sorts each group within its own bounds, which must not decrease; an empty group has two
    // equal ones.
    const int ends[] = {0, first_thirdparty_category, first_user_category, int(category.size())};
    for (int group = 0; group < 3; ++group) {
        std::sort(category_ordering.begin() + ends[group], category_ordering.begin() + ends[group + 1],
                  [&](int a, int b) {
                      return natural_order_compare_nocase(names[a].c_str(), names[b].c_str()) < 0;
                  });
    }
    // Inverts the list: an ordering of {2, 0, 1} gives category 2 the order 0, category 0 the
    // order 1 and category 1 the order 2.
    for (int place = 0; place < int(category.size()); ++place)
        category[category_ordering[place]].order = place;
}

// Puts the entries themselves into the order shown: an index then means the same on every system, whatever
// order its folders list their files in.
void FileList::sort_entries(bool by_category)
{
    std::sort(entries.begin(), entries.end(), [&](const PatchListEntry& a, const PatchListEntry& b) {
        const int category_a = category[a.category].order, category_b = category[b.category].order;
        if (by_category && category_a != category_b) return category_a < category_b;
        if (const int order = natural_order_compare_nocase(a.name.c_str(), b.name.c_str())) return order < 0;
        // Settles equal names, in the end by path, so that the result doesn't depend on the order
        // in which they were added.
        return category_a != category_b ? category_a < category_b : a.path < b.path;
    });
    ordering.resize(entries.size());
    std::iota(ordering.begin(), ordering.end(), 0);
    for (const int place : ordering) entries[place].order = place;
}

void FileList::sort_as_patches()
{
    sort_categories(false);
    sort_entries(false);
}

void FileList::sort_as_wavetables()
{
    sort_categories(true);
    sort_entries(true);
}

int FileList::adjacent(int id, bool next) const
{
    const int count = int(ordering.size());
    if (count == 0) return -1;
    if (id < 0 || id >= count) return ordering[0];
    // Going back is count - 1 steps forward, which avoids a negative remainder: from place 0 of 5,
    // (0 + 4) % 5 is 4.
    return ordering[(entries[id].order + (next ? 1 : count - 1)) % count];
}

int FileList::find(const fs::path& file) const
{
    for (int i = int(entries.size()) - 1; i >= 0; --i) // the user's come last, and count first
        if (entries[i].path.native() == file.native()) return i;
    return -1;
}

int FileList::category_of(const fs::path& file) const
{
    if (const int i = find(file); i >= 0) return entries[i].category;
    // A file that has gone is placed by any listed file of the same folder; if none is left there,
    // the result is -1.
    const fs::path folder = file.parent_path();
    for (const PatchListEntry& entry : entries)
        if (entry.path.parent_path() == folder) return entry.category;
    return -1;
}
