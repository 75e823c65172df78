/*
 * Reads a folder and what lies below it into a flat list, level by level, and answers questions
 * from that list. The folders of one level are listed in parallel; their results are then merged
 * one after another, which keeps the order independent of the threads. Folders are appended only
 * after their parents, both here and in add_folder(), and files_below() depends on that.
 */
#include "common/storage/folder_tree.h"

#include "platform/files.h"
#include "platform/threads.h"

#include <algorithm>
#include <set>
#include <system_error>

namespace fs = std::filesystem;

namespace
{
// A link to one of the folders that it lies in would be followed for ever. The root may lie in it, too: some
// programs keep a link to the whole disk.
bool leads_back(const fs::path& link)
{
    std::error_code ignored;
    for (fs::path folder = link.parent_path();; folder = folder.parent_path()) {
        // Compares what the paths lead to, not their spelling. An error counts as no match, and
        // the walk ends at the top of the file system.
        if (fs::equivalent(folder, link, ignored)) return true;
        if (!folder.has_relative_path()) return false;
    }
}

struct Subfolder
{
    fs::path path;
    fs::path target; // of a link
};
struct Listing
{
    std::vector<fs::path> files;
    std::vector<Subfolder> folders;
    std::error_code error;
};
Listing list_folder(const fs::path& path)
{
    Listing found;
    fs::directory_iterator entry(path, found.error);
    for (const fs::directory_iterator end; !found.error && entry != end; entry.increment(found.error)) {
        std::error_code dangling;
        // Asks about the target of a link, so links to files, and those whose target is missing,
        // end up among the files.
        if (!entry->is_directory(dangling))
            found.files.push_back(entry->path());
        else if (!entry->is_symlink(dangling))
            found.folders.push_back({entry->path(), {}});
        else if (!leads_back(entry->path()))
            found.folders.push_back({entry->path(), fs::canonical(entry->path(), dangling)});
    }
    return found;
}

bool is_unpacked_skin(const FolderTree::Folder& folder)
{
    return folder.path.extension() == ".ovrin-skin" &&
           std::ranges::any_of(folder.files,
                               [](const fs::path& file) { return file.filename() == "skin.xml"; });
}
}

FolderTree read_folder_tree(const fs::path& root, const std::function<bool()>& is_cancelled,
                            std::size_t most_folders)
{
    FolderTree tree;
    tree.folders.push_back({.path = root, .files = {}});
    std::error_code error;
    // A missing root isn't a failure: the tree then holds the root alone.
    if (!fs::is_directory(root, error)) return tree;
    // Folders that link to each other lead to each of them in any order. Behind a link, others are followed
    // only to where none has led yet.
    std::vector<bool> is_behind_link = {false};
    std::set<fs::path> targets;
    for (std::size_t level = 0; level < tree.folders.size();) {
        std::vector<Listing> listings(tree.folders.size() - level);
        platform::share_work(listings.size(), [&](std::size_t i) {
            // May be asked from several threads at once. After a cancel the listings stay empty,
            // no folders are added and the loop ends; failure isn't set for it, so the caller has
            // to know that the tree is incomplete.
            if (!(is_cancelled && is_cancelled())) listings[i] = list_folder(tree.folders[level + i].path);
        });
        for (Listing& listing : listings) {
            FolderTree::Folder& folder = tree.folders[level];
            folder.files = std::move(listing.files);
            if (listing.error && tree.failure.empty())
                tree.failure = fs::filesystem_error("Cannot read folder", folder.path, listing.error).what();
            // Needs the files moved in above. Both values are taken before the loop because its
            // push_back can move the folders and leave the reference dangling.
            const bool is_leaf = is_unpacked_skin(folder), is_behind = is_behind_link[level];
            for (auto& [path, target] : listing.folders) {
                // If plain folder a links to b, and b to c, both links are followed. Below a's
                // link the one to c turns up again, and is skipped as c is already a target. The
                // insert stands before is_behind so that links in plain folders are recorded, too.
                if (is_leaf || (!target.empty() && !targets.insert(target).second && is_behind)) continue;
                // The root counts as well. Folders already in the list still get their files read.
                if (tree.folders.size() == most_folders) {
                    tree.failure = "'" + platform::path_to_utf8(root) + "' holds too many folders.";
                    break;
                }
                tree.folders.push_back({std::move(path), int(level), {}});
                is_behind_link.push_back(is_behind || !target.empty());
            }
            ++level;
        }
    }
    return tree;
}

// Its place; -1 outside the root.
int FolderTree::add_folder(const fs::path& path)
{
    const auto known = std::ranges::find(folders, path, &Folder::path);
    if (known != folders.end()) return int(known - folders.begin());
    if (!path.has_relative_path()) return -1;
    // Climbs until it meets a known folder, then appends the missing ones from the top down. If it
    // meets none, nothing has been added.
    const int parent = add_folder(path.parent_path());
    if (parent < 0) return -1;
    folders.push_back({path, parent, {}});
    return int(folders.size()) - 1;
}

void FolderTree::add_file(const fs::path& file)
{
    const int place = add_folder(file.parent_path());
    if (place < 0) return;
    auto& files = folders[std::size_t(place)].files;
    if (std::ranges::find(files, file) == files.end()) files.push_back(file);
}

std::vector<fs::path> FolderTree::files_below(const fs::path& top, std::string_view type) const
{
    std::vector<fs::path> found;
    std::vector<bool> is_below(folders.size());
    for (std::size_t i = 0; i < folders.size(); ++i) {
        const Folder& folder = folders[i];
        // One pass is enough, since the parent's answer is already there. A folder that isn't in
        // the tree gives an empty result.
        is_below[i] = folder.path == top || (folder.parent >= 0 && is_below[std::size_t(folder.parent)]);
        if (!is_below[i]) continue;
        std::ranges::copy_if(folder.files, std::back_inserter(found),
                             [&](const fs::path& file) { return file.extension() == type; });
    }
    return found;
}
