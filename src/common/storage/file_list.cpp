#include "common/storage/file_list.h"

#include "common/base/natural_order.h"
#include "common/base/text.h"
#include "platform/files.h"

#include <algorithm>
#include <numeric>
#include <system_error>

namespace fs = std::filesystem;

namespace
{
// The extension is that of the file's name as it stands: ".fxp" alone is a file without a name, not a patch.
bool has_type(const std::string& extension, std::initializer_list<std::string_view> types)
{
    return std::find(types.begin(), types.end(), lower_case(extension)) != types.end();
}

// A link to one of the folders that it lies in would be followed for ever.
bool leads_back(const fs::path& link, const fs::path& root)
{
    std::error_code ignored;
    for (fs::path folder = link.parent_path();; folder = folder.parent_path()) {
        if (fs::equivalent(folder, link, ignored)) return true;
        if (folder == root || !folder.has_relative_path()) return false;
    }
}
}

std::string FileList::add_folder(const fs::path& root, std::initializer_list<std::string_view> types)
{
    std::error_code error;
    if (!fs::is_directory(root, error)) return {};

    struct Folder
    {
        fs::path path;
        int category; // -1 for the root: files beside the categories aren't listed
    };
    std::string failure;
    const int first = int(category.size());
    std::vector<int> parents;
    std::vector<Folder> folders = {{root, -1}};
    for (std::size_t next = 0; next < folders.size(); ++next) {
        const Folder folder = folders[next]; // a copy: the vector grows
        const std::string prefix = folder.category < 0 ? "" : category[folder.category].name + "\\";
        fs::directory_iterator entry(folder.path, error);
        for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
            const fs::path& path = entry->path();
            if (folder.category >= 0 && has_type(platform::path_to_utf8(path.extension()), types)) {
                entries.push_back({platform::path_to_utf8(path.stem()), path, folder.category});
                ++category[folder.category].number_of_patches_in_category;
            }
            std::error_code dangling;
            if (!entry->is_directory(dangling) || (entry->is_symlink(dangling) && leads_back(path, root)))
                continue;
            folders.push_back({path, int(category.size())});
            parents.push_back(folder.category);
            category.push_back({.name = prefix + platform::path_to_utf8(path.filename()),
                                .children = {},
                                .is_root = folder.category < 0,
                                .internal_id = int(category.size())});
        }
        if (error && failure.empty())
            failure = fs::filesystem_error("Cannot read folder", folder.path, error).what();
        error.clear();
    }
    link_categories(first, parents);
    return failure;
}

// Builds the tree of the categories from this one on. Parents come before their children.
void FileList::link_categories(int first, const std::vector<int>& parents)
{
    for (int i = first; i < int(category.size()); ++i)
        category[i].number_of_patches_in_category_and_children = category[i].number_of_patches_in_category;
    for (int i = int(category.size()) - 1; i >= first; --i) {
        const int parent = parents[i - first];
        if (parent < 0) continue;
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
        names.push_back(c.name);
        if (slash_between_levels) std::replace(names.back().begin(), names.back().end(), '\\', '/');
    }
    category_ordering.resize(category.size());
    std::iota(category_ordering.begin(), category_ordering.end(), 0);
    const int ends[] = {0, first_thirdparty_category, first_user_category, int(category.size())};
    for (int group = 0; group < 3; ++group) {
        std::sort(category_ordering.begin() + ends[group], category_ordering.begin() + ends[group + 1],
                  [&](int a, int b) {
                      return natural_order_compare_nocase(names[a].c_str(), names[b].c_str()) < 0;
                  });
    }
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
    const fs::path folder = file.parent_path();
    for (const PatchListEntry& entry : entries)
        if (entry.path.parent_path() == folder) return entry.category;
    return -1;
}
