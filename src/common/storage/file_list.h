#pragma once

#include "common/storage/folder_tree.h"

#include <filesystem>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

struct PatchListEntry
{
    std::string name; // the file's, without its extension
    std::filesystem::path path;
    int category;
    int order = 0; // place in the display order
};

struct PatchCategory
{
    std::string name; // "Leads\Mono": the folder below its root, "\" between levels on every system
    int order = 0;
    std::vector<PatchCategory> children; // copies, without children of their own
    bool is_root = true;
    int internal_id = 0; // its index in the list
    int number_of_patches_in_category = 0;
    int number_of_patches_in_category_and_children = 0;
};

// A browsable list of files: patches or wavetables. Every folder below a root is a category.
struct FileList
{
    std::vector<PatchListEntry> entries; // as shown, once they are sorted
    std::vector<PatchCategory> category; // factory, third party, user
    int first_thirdparty_category = 0;
    int first_user_category = 0;
    std::vector<int> ordering;          // indices of the entries as shown
    std::vector<int> category_ordering; // the same of the categories, each of the three groups for itself

    // Adds the folders below this one, with their files of these types (".fxp", in lower case).
    void add_folder(const FolderTree&, const std::filesystem::path&,
                    std::initializer_list<std::string_view> types);

    // Fill in the orders: patches by name over all categories, wavetables category by category.
    void sort_as_patches();
    void sort_as_wavetables();

    int adjacent(int id, bool next) const; // in the order shown, around its ends; -1: the list is empty
    int find(const std::filesystem::path&) const;        // the entry of a file; -1: none
    int category_of(const std::filesystem::path&) const; // that it lies in, also when it has gone; -1: none

private:
    void link_categories(int first, const std::vector<int>& parents);
    void sort_categories(bool slash_between_levels);
    void sort_entries(bool by_category);
};
