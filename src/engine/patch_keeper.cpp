#include "engine/patch_keeper.h"

#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/file_names.h"
#include "common/storage/installed_files.h"
#include "common/storage/user_defaults.h"
#include "engine/audio_gate.h"
#include "engine/editor_sync.h"
#include "engine/fxp_file.h"
#include "engine/patch_context.h"
#include "platform/files.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace
{
bool is_absolute(const std::string& category)
{
    return category.find_first_of("\\/", 1) == 1 || platform::path_from_utf8(category).has_root_name();
}

std::size_t hash_of(std::span<const std::byte> data)
{
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(data.data()), data.size()});
}
}

PatchKeeper::PatchKeeper(OvrinStorage& storage, EditorSync& editor, AudioGate& gate, PatchPlayer& player)
    : storage(storage), editor(editor), gate(gate), player(player)
{
}

// ---- Requests

// While audio runs, the sound fades out first, and the audio thread wakes the loader.
void PatchKeeper::request(PatchFile file)
{
    change.request(std::move(file));
    if (!gate.is_processing()) load_waiting();
}

void PatchKeeper::request(int index)
{
    request(*storage.patch_list(), index);
}

void PatchKeeper::request(const FileList& list, int index)
{
    if (list.entries.empty()) return;
    const PatchListEntry& entry = list.entries[std::size_t(std::max(index, 0)) % list.entries.size()];
    request(PatchFile{entry.path, entry.name, list.category[entry.category].name});
}

// A file that the list has is loaded as what it is there.
void PatchKeeper::request_file(const std::string& path)
{
    const std::filesystem::path file = platform::path_from_utf8(path);
    const auto list = storage.patch_list();
    if (const int index = list->find(file); index >= 0) return request(*list, index);
    request(PatchFile{file, platform::path_to_utf8(file.stem()), "Drag & Drop"});
}

int PatchKeeper::waiting_patch() const
{
    const auto wish = change.waiting();
    return wish ? storage.patch_list()->find(wish->file.path) : -1;
}

void PatchKeeper::load_when_silent()
{
    if (change.is_silent() || !gate.is_processing()) load_waiting();
}

void PatchKeeper::load_waiting()
{
    while (const auto wish = change.waiting()) load(*wish);
}

// ---- Loading

void PatchKeeper::warn_of_newer_patch() const
{
    std::string warning;
    {
        const std::lock_guard lock(storage.patch_mutex);
        warning = storage.get_patch().warning_of_newer_revision();
    }
    if (!warning.empty()) storage.messages.show_error(warning, "Ovrin Patch Version Mismatch");
}

// Nobody waits for the file: only then it shows whether the patch is still wanted.
void PatchKeeper::load(const PatchChange::Wish& wish)
{
    const auto& [path, name, category] = wish.file;
    const fxp::Contents file = fxp::read(path);
    bool loaded = false, asks_for_tuning = false;
    unsigned patch;
    {
        const AudioGate::Exclusive exclusive(gate);
        if (!change.end(wish)) return;
        loaded = file.state == fxp::Contents::good && load_container(file.container, Reader::patch_file);
        patch = loaded_patches;
        if (loaded) {
            storage.get_patch().name = name;
            storage.get_patch().category = category;
            set_current_file(path);
            asks_for_tuning = !restore_patch_tuning(storage);
            editor.values_replaced = editor.project_changed = true;
        }
        else if (storage.patch_list()->find(path) >= 0) {
            const std::lock_guard lock(file_mutex);
            unloadable_file = path;
        }
    }
    if (loaded) {
        warn_of_newer_patch();
        if (asks_for_tuning) ask_for_patch_tuning(patch);
    }
    else if (file.state == fxp::Contents::foreign)
        storage.messages.show_error(
            "Unable to load " + name +
                ".fxp!This error usually occurs when you attempt to load an .fxp that belongs to "
                "another plugin into Ovrin.",
            "Unknown FXP File");
    else
        storage.messages.show_error("Unable to load " + name +
                                        (file.state == fxp::Contents::unreadable
                                             ? ".fxp! The file can't be read, or it has gone."
                                             : ".fxp! The file is damaged."),
                                    "Error");
}

// While the engine stands still. Data that is no patch changes nothing, and held notes go on.
bool PatchKeeper::load_container(std::span<const std::byte> container, Reader reader)
{
    OvrinPatch& patch = storage.get_patch();
    const OvrinPatch::LoadOptions options{
        .is_preset = reader == Reader::patch_file,
        .restore_mseg_snap = UserDefaults::get(storage, preferences::restores_mseg_snap) != 0};
    {
        const std::lock_guard wavetables(storage.wavetable_mutex);
        if (!patch.load_patch_data(container, options)) return false;
    }
    for (SceneStorage& scene : patch.scene)
        for (OscillatorStorage& osc : scene.osc)
            if (osc.plays_wavetable()) osc.request_first_wavetable();
    ++loaded_patches;
    storage.messages.withdraw(tuning_question); // about the patch before
    player.play_anew();
    editor.refresh_editor = true;
    editor.patch_changed = true;
    return true;
}

// ---- Where the present patch is from

// New instances and projects only name their patch, and the browser steps on from the one that the list has.
std::filesystem::path PatchKeeper::current_file() const
{
    {
        const std::lock_guard lock(file_mutex);
        if (!present_file.empty()) return present_file;
    }
    return file_of_name();
}

void PatchKeeper::set_current_file(std::filesystem::path file)
{
    const std::lock_guard lock(file_mutex);
    present_file = std::move(file);
    unloadable_file.clear();
}

// Whoever steps through the list gets past a file that is no patch.
std::filesystem::path PatchKeeper::browsed_file() const
{
    {
        const std::lock_guard lock(file_mutex);
        if (!unloadable_file.empty()) return unloadable_file;
    }
    return current_file();
}

int PatchKeeper::current_patch() const
{
    return storage.patch_list()->find(current_file());
}

int PatchKeeper::current_category() const
{
    return storage.patch_list()->category_of(current_file());
}

std::filesystem::path PatchKeeper::file_of_name() const
{
    const auto list = storage.patch_list();
    const std::lock_guard looking(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    for (const PatchListEntry& entry : list->entries)
        if (entry.name == patch.name && list->category[entry.category].name == patch.category)
            return entry.path;
    return {};
}

// ---- The tuning that a patch brings

// The answer may come much later. By then it counts only if the patch is still the same.
void PatchKeeper::ask_for_patch_tuning(unsigned patch)
{
    storage.messages.ask(
        "Loaded patch contains a custom tuning, but there is already a user-selected tuning in "
        "place. Do you want to replace the currently loaded tuning with the tuning stored in "
        "the patch? (The rest of the patch will load normally.)",
        tuning_question, [this, patch](bool yes) {
            const std::lock_guard lock(storage.patch_mutex);
            if (!yes || patch != loaded_patches) return;
            apply_patch_tuning(storage, "Error Restoring Tuning");
            editor.refresh_editor = editor.project_changed = true;
        });
}

// ---- The host's project

// Some hosts answer each change that they hear of by asking for the project and handing it back. Notes go on
// then. Only for the one that was asked for last it is worth comparing, and not while a patch is on its way:
// the host may want to be rid of that.
bool PatchKeeper::is_present_project(std::span<const std::byte> container)
{
    return hash_of(container) == saved_project && !change.is_under_way() &&
           std::ranges::equal(container, save_project());
}

// At once, so that the host finds the new values right after. A block that comes meanwhile is silent.
void PatchKeeper::load_project(std::span<const std::byte> container)
{
    if (is_present_project(container)) return;
    bool loaded;
    {
        const AudioGate::Exclusive exclusive(gate);
        loaded = load_container(container, Reader::project);
        if (loaded) {
            change.end_all(); // what was chosen before
            set_current_file({});
            apply_project_settings(storage);
            restore_project_tuning(storage);
            player.centre_channels();
            editor.raw_load_applied = true;
        }
    }
    if (loaded)
        warn_of_newer_patch();
    else
        storage.messages.show_error("Unable to restore the sound of this project! Its data is damaged.",
                                    "Error");
}

// With everything that was chosen: as it stands, or will stand with the next block.
std::vector<std::byte> PatchKeeper::save_project()
{
    gate.wait_for_blocks([this] { return change.is_under_way(); });
    load_waiting();
    player.finish_all_changes();
    const std::lock_guard lock(storage.patch_mutex);
    auto project = contents_for(Reader::project, storage.get_patch());
    saved_project = hash_of(project);
    return project;
}

std::vector<std::byte> PatchKeeper::contents_for(Reader reader, const PatchDescription& description)
{
    OvrinPatch& patch = storage.get_patch();
    store_performance_state(storage);
    if (reader == Reader::project) store_project_settings(storage);
    const bool populated = std::exchange(patch.daw_extra_state.populated, reader == Reader::project);
    auto contents = patch.save_patch_data(description);
    patch.daw_extra_state.populated = populated;
    return contents;
}

// ---- The user's library

// The sound is that of now; its file and its new name may have to wait for the user's answer.
void PatchKeeper::save(PatchDescription description, unsigned patch, const std::function<void()>& saved)
{
    std::string &name = description.name, &category = description.category;
    category = category_name(category);
    if (category.empty()) category = "Default";
    const auto user_folder = platform::path_from_utf8(storage.user_data_path);
    const auto folder = category_folder(user_folder, category);
    const auto file = file_in_folder(folder.value_or(user_folder), name, ".fxp");

    const auto refuse = [this](const std::string& why) { storage.messages.show_error(why, "Error"); };
    if (user_folder.empty())
        return refuse("Your documents have no folder that Ovrin could find. Please choose a place "
                      "for your patches with 'Set custom user data folder...' in the menu.");
    if (name.empty()) return refuse("Please give the patch a name!");
    if (!file) return refuse("This can't be the name of a file: " + name);
    if (!folder && is_absolute(category))
        return refuse("Please use relative paths when saving patches. Referring to drive names directly and "
                      "using absolute paths is not allowed!");
    if (!folder) return refuse("This can't be the name of a category: " + category);
    // As the folder is written, should there be one
    category = category_name(platform::path_to_utf8(folder->lexically_relative(user_folder)));

    player.finish_all_changes();
    std::vector<std::byte> contents;
    {
        const std::lock_guard lock(storage.patch_mutex);
        if (patch != loaded_patches) return;
        contents = contents_for(Reader::patch_file, description);
    }
    const std::string question = "The patch '" + name + "' already exists in '" + category +
                                 "'. Are you sure you want to overwrite it?";
    const auto write = [this, patch, description, saved, file = *file,
                        contents = std::move(contents)](bool yes) {
        if (yes && write_file(file, description.name, contents) && describe(patch, description, file) &&
            saved)
            saved();
    };
    std::error_code unknown;
    if (std::filesystem::exists(*file, unknown))
        storage.messages.ask(question, "Overwrite patch", write);
    else
        write(true);
}

bool PatchKeeper::write_file(const std::filesystem::path& path, const std::string& name,
                             std::span<const std::byte> contents)
{
    if (const std::error_code why = fxp::write(path, name, contents)) {
        storage.messages.show_error(
            "Unable to save the patch as '" + platform::path_to_utf8(path) + "': " + why.message(), "Error");
        return false;
    }
    storage.installed_files()->add(path);
    return true;
}

// False: another patch has come.
bool PatchKeeper::describe(unsigned patch, const PatchDescription& description,
                           const std::filesystem::path& file)
{
    const std::lock_guard lock(storage.patch_mutex);
    if (patch != loaded_patches) return false;
    static_cast<PatchDescription&>(storage.get_patch()) = description;
    set_current_file(file);
    editor.refresh_editor = editor.project_changed = true;
    return true;
}
