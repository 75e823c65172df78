#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The names of everything below a folder, read in one go. The lists of patches, wavetables, presets and skins
// are made of it without asking the disk again.
struct FolderTree
{
    struct Folder
    {
        std::filesystem::path path;
        int parent = -1; // its place among the folders
        std::vector<std::filesystem::path> files;

        bool operator==(const Folder&) const = default;
    };

    // Parents come before their children; the root first, also when it is missing.
    std::vector<Folder> folders;
    std::string failure; // about the first folder that couldn't be read

    bool operator==(const FolderTree&) const = default;

    void add_file(const std::filesystem::path&); // that has come since; one from elsewhere is left out

    // Files of a type (".fxp") in a folder and below it.
    std::vector<std::filesystem::path> files_below(const std::filesystem::path& folder,
                                                   std::string_view type) const;

private:
    int add_folder(const std::filesystem::path&);
};

// Links are followed unless they lead back. Below a skin there are only its images, which are left out. No
// library has so many folders as a whole disk, of which only the nearest are read.
FolderTree read_folder_tree(const std::filesystem::path& root, const std::function<bool()>& is_cancelled = {},
                            std::size_t most_folders = 10'000);
