#pragma once

#include "engine/patch_change.h"

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <mutex>
#include <span>
#include <string>
#include <vector>

class AudioGate;
struct FileList;
class OvrinStorage;
struct EditorSync;
struct PatchDescription;

// What the keeper of the patch asks of the engine that plays it.
class PatchPlayer
{
public:
    virtual void finish_all_changes() = 0; // afterwards the patch has everything that was chosen

    // While the engine stands still:
    virtual void play_anew() = 0;       // the patch is another one
    virtual void centre_channels() = 0; // forgets their bends

protected:
    ~PatchPlayer() = default;
};

// The present patch as a whole: where it is from, which one comes next,
// and how it gets into files and projects.
class PatchKeeper
{
public:
    PatchKeeper(OvrinStorage&, EditorSync&, AudioGate&, PatchPlayer&);

    // The title of what it may ask about the present patch. Nobody needs the answer when that has gone.
    static constexpr const char* tuning_question = "Replace Tuning";

    // ---- The next patch. While audio runs, the sound fades out before it comes
    void request(int index);                    // of the storage's list
    void request_file(const std::string& path); // UTF-8
    int waiting_patch() const;                  // in the list, not yet loaded; -1: none
    void jog_category(bool next);
    void jog_patch(bool next, bool stay_in_category);
    void select_random_patch();

    // ---- Where the present one stands in the storage's list as that is now. -1: nowhere
    int current_patch() const;
    int current_category() const;

    // Each patch that comes has another number. It is the present one's while the patch_mutex is held.
    unsigned patch_number() const { return loaded_patches; }

    // ---- Keeping it
    // Under the name and category of the description in the user's folder, unless the patch of that number
    // has gone. Asks before it replaces a file. Once it is written, the patch is what the file says; saved
    // hears of it.
    void save(PatchDescription, unsigned patch, const std::function<void()>& saved = {});
    std::vector<std::byte> save_project();
    void load_project(std::span<const std::byte>); // at once, also while audio runs

    // ---- The change from one to the next, for the engine
    float next_gain() { return change.next_gain(); }           // of a block; the audio thread's
    bool is_waiting() const { return change.is_waiting(); }    // a patch, to be loaded
    bool is_changing() const { return change.is_under_way(); } // from the request on
    bool is_silent() const { return change.is_silent(); }      // while it is replaced
    void load_when_silent();                                   // on a thread with time
    void load_waiting();                                       // at once; on any thread, between two blocks

private:
    enum class Reader
    {
        project, // which also keeps tuning, controllers and the editor's view
        patch_file
    };

    void request(PatchFile);
    void request(const FileList&, int index); // the storage may have a new list at any time
    void load(const PatchChange::Wish&);
    bool load_container(std::span<const std::byte>, Reader);
    bool is_present_project(std::span<const std::byte>);
    void warn_of_newer_patch() const;
    void ask_for_patch_tuning(unsigned patch);

    // Under the patch_mutex
    std::vector<std::byte> contents_for(Reader, const PatchDescription&);

    bool write_file(const std::filesystem::path&, const std::string& name, std::span<const std::byte>);
    bool describe(unsigned patch, const PatchDescription&, const std::filesystem::path& file);

    std::filesystem::path file_of_name() const;
    std::filesystem::path current_file() const;
    void set_current_file(std::filesystem::path);
    std::filesystem::path browsed_file() const; // from which the next one is counted

    OvrinStorage& storage;
    EditorSync& editor;
    AudioGate& gate;
    PatchPlayer& player;

    PatchChange change;
    mutable std::mutex file_mutex;
    std::filesystem::path present_file, unloadable_file; // that was chosen since the present one came
    std::atomic<unsigned> loaded_patches{0};             // up to now
    std::atomic<std::size_t> saved_project{0};           // the hash of the last one
};
