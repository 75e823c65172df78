#pragma once

#include <filesystem>
#include <string>
#include <vector>

// A browsable list of files: patches or wavetables. Indices stay good until the next refresh.

struct PatchListEntry
{
    std::string name;
    std::filesystem::path path;
    int category;
    int order = 0; // place in the display order
};

struct PatchCategory
{
    std::string name; // "Leads\Mono": the folder below its root, "\" between levels on every system
    int order = 0;
    std::vector<PatchCategory> children;
    bool is_root = true;
    int internal_id = 0;
    int number_of_patches_in_category = 0;
    int number_of_patches_in_category_and_children = 0;
};

struct FileList
{
    std::vector<PatchListEntry> entries;
    std::vector<PatchCategory> category; // factory, third party, user
    int first_thirdparty_category = 0;
    int first_user_category = 0;
    std::vector<int> ordering;          // entries as shown
    std::vector<int> category_ordering; // categories as shown
};
