#pragma once

#include "common/storage/file_list.h"
#include "common/storage/folder_tree.h"
#include "platform/worker.h"

#include <condition_variable>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// What lies in the folders of the factory and of the user, for all instances that have the same ones. A
// thread reads them aside: nobody waits for a slow disk more than once.
class InstalledFiles
{
public:
    struct Contents
    {
        FolderTree factory, user;
        FileList patches, wavetables;
    };
    using Texts = std::map<std::filesystem::path, std::string>; // by file

    static constexpr const char* effect_preset = ".ovrfx";
    static constexpr const char* effect_preset_folder = "FXSettings"; // in that of the user

    static std::shared_ptr<InstalledFiles> of(const std::string& data_path, const std::string& user_path);
    InstalledFiles(const std::string& data_path, const std::string& user_path);

    // As they were read last; only the first time somebody may have to wait. What is returned never changes.
    std::shared_ptr<const Contents> contents();
    std::shared_ptr<const Texts> effect_presets();

    // Without a separator at their end.
    const std::filesystem::path data_path, user_path;

    void look_again();                      // aside, for files that have come from elsewhere
    void refresh();                         // the same with every text, which somebody waits for:
    bool is_refreshing();                   // the folders
    void finish_refresh();                  // waits until they have been read
    void add(const std::filesystem::path&); // a file that this program has just written

private:
    void work();
    void publish(FolderTree factory, FolderTree user);
    Texts read_effect_presets(const FolderTree&, const Texts& known) const;

    std::mutex guard; // over all below
    std::condition_variable news;
    std::shared_ptr<const Contents> present;
    std::shared_ptr<const Texts> present_texts = std::make_shared<const Texts>();
    std::vector<std::filesystem::path> added; // since the present reading began, which may have missed them
    unsigned asked = 0, folders_read = 0, texts_read = 0; // numbers of readings
    unsigned needed = 1;     // the first that is new enough since the last refresh
    platform::Worker worker; // ends before what it uses
};
