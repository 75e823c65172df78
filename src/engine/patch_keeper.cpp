#include "engine/patch_keeper.h"

#include "common/storage/file_list.h"
#include "common/storage/file_names.h"
#include "common/storage/user_defaults.h"
#include "engine/audio_gate.h"
#include "engine/editor_sync.h"
#include "engine/fxp_file.h"
#include "engine/patch_context.h"
#include "platform/files.h"

namespace
{
bool is_absolute(const std::string& category)
{
    return category.find_first_of("\\/", 1) == 1 || platform::path_from_utf8(category).has_root_name();
}
}

PatchKeeper::PatchKeeper(OvrinStorage& storage, EditorSync& editor, AudioGate& gate, PatchPlayer& player)
    : storage(storage), editor(editor), gate(gate), player(player)
{
}

// ---- Requests

// While audio runs, the sound fades out first, and the audio thread wakes the loader.
void PatchKeeper::request(PatchChange::Wish wish)
{
    change.request(std::move(wish));
    if (!gate.is_processing()) load_waiting();
}

void PatchKeeper::load_when_silent()
{
    if (change.is_silent() || !gate.is_processing()) load_waiting();
}

void PatchKeeper::load_waiting()
{
    bool asks_for_tuning = false;
    while (const auto wish = change.take())
        if (const auto file = find_file(*wish); file && load_file(*file))
            asks_for_tuning = !restore_patch_tuning(storage);
    if (asks_for_tuning) ask_for_patch_tuning();
}

// A file that the list has is loaded as what it is there.
std::optional<PatchKeeper::PatchFile> PatchKeeper::find_file(const PatchChange::Wish& wish) const
{
    const auto list = storage.patch_list();
    const std::filesystem::path file = platform::path_from_utf8(wish.file);
    int index = wish.index;
    if (index < 0) index = list->find(file);
    if (index < 0) return PatchFile{file, platform::path_to_utf8(file.stem()), "Drag & Drop"};
    if (list->entries.empty()) return {};
    const PatchListEntry& entry = list->entries[index % list->entries.size()];
    return PatchFile{entry.path, entry.name, list->category[entry.category].name};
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

bool PatchKeeper::load_file(const PatchFile& wanted)
{
    const fxp::Contents file = fxp::read(wanted.path);
    if (file.state == fxp::Contents::unreadable) return false;
    if (file.state == fxp::Contents::foreign) {
        storage.messages.show_error(
            "Unable to load " + wanted.name +
                ".fxp!This error usually occurs when you attempt to load an .fxp that belongs to "
                "another plugin into Ovrin.",
            "Unknown FXP File");
        return false;
    }
    bool loaded = false;
    if (file.state == fxp::Contents::good) {
        const AudioGate::Exclusive exclusive(gate);
        loaded = load_container(file.container, Reader::patch_file);
        if (loaded) {
            storage.get_patch().name = wanted.name;
            storage.get_patch().category = wanted.category;
            set_current_file(wanted.path);
            editor.values_replaced = true;
        }
    }
    if (loaded)
        warn_of_newer_patch();
    else
        storage.messages.show_error("Unable to load " + wanted.name + ".fxp! The file is damaged.", "Error");
    return loaded;
}

// While the engine stands still. Data that is no patch changes nothing, and held notes go on.
bool PatchKeeper::load_container(std::span<const std::byte> container, Reader reader)
{
    OvrinPatch& patch = storage.get_patch();
    const OvrinPatch::LoadOptions options{
        .is_preset = reader == Reader::patch_file,
        .restore_mseg_snap = UserDefaults::get_int(storage, "restoreMSEGSnapFromPatch", 1) != 0};
    {
        const std::lock_guard wavetables(storage.wavetable_mutex);
        if (!patch.load_patch_data(container, options)) return false;
    }
    ++loaded_patches;
    storage.messages.drop_postponed_question(); // about the patch before
    player.play_anew();
    editor.refresh_editor = true;
    editor.patch_changed = true;
    return true;
}

// ---- Where the present patch is from

std::filesystem::path PatchKeeper::current_file() const
{
    const std::lock_guard lock(file_mutex);
    return present_file;
}

void PatchKeeper::set_current_file(std::filesystem::path file)
{
    const std::lock_guard lock(file_mutex);
    present_file = std::move(file);
}

int PatchKeeper::current_patch() const
{
    return storage.patch_list()->find(current_file());
}

int PatchKeeper::current_category() const
{
    return storage.patch_list()->category_of(current_file());
}

// Projects name their patch, and the browser steps on from it.
std::filesystem::path PatchKeeper::file_of_name() const
{
    const OvrinPatch& patch = storage.get_patch();
    const auto list = storage.patch_list();
    for (const PatchListEntry& entry : list->entries)
        if (entry.name == patch.name && list->category[entry.category].name == patch.category)
            return entry.path;
    return {};
}

// ---- The tuning that a patch brings

// The answer may come much later. By then it counts only if the patch is still the same.
void PatchKeeper::ask_for_patch_tuning()
{
    storage.messages.ask_when_open(
        "Loaded patch contains a custom tuning, but there is already a user-selected tuning in "
        "place. Do you want to replace the currently loaded tuning with the tuning stored in "
        "the patch? (The rest of the patch will load normally.)",
        "Replace Tuning", [this, asked_by = loaded_patches.load()](bool yes) {
            const std::lock_guard lock(storage.patch_mutex);
            if (yes && asked_by == loaded_patches) apply_patch_tuning(storage, "Error Restoring Tuning");
        });
}

// ---- The host's project

// At once, so that the host finds the new values right after. A block that comes meanwhile is silent.
void PatchKeeper::load_project(std::span<const std::byte> container)
{
    editor.raw_load_applied = false;
    bool loaded;
    {
        const AudioGate::Exclusive exclusive(gate);
        loaded = load_container(container, Reader::project);
        if (loaded) {
            set_current_file(file_of_name());
            apply_project_settings(storage);
            player.centre_channels();
        }
    }
    if (loaded) restore_project_tuning(storage);
    editor.raw_load_applied = loaded;
    if (loaded)
        warn_of_newer_patch();
    else
        storage.messages.show_error("Unable to restore the sound of this project! Its data is damaged.",
                                    "Error");
}

std::vector<std::byte> PatchKeeper::save_project()
{
    gate.wait_for_blocks([this] { return change.is_under_way(); });
    if (change.is_waiting()) load_waiting();
    return save_for(Reader::project);
}

// The patch as it stands, or will stand with the next block: with everything that was chosen.
std::vector<std::byte> PatchKeeper::save_for(Reader reader)
{
    player.finish_all_changes();
    const std::lock_guard lock(storage.patch_mutex);
    OvrinPatch& patch = storage.get_patch();
    store_performance_state(storage);
    if (reader == Reader::project) store_project_settings(storage);
    const bool populated = std::exchange(patch.daw_extra_state.populated, reader == Reader::project);
    auto contents = patch.save_patch_data();
    patch.daw_extra_state.populated = populated;
    return contents;
}

// ---- The user's library

// Nothing: the name or the category can't be a file's.
std::optional<std::filesystem::path> PatchKeeper::own_file() const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    std::string category = patch.category.empty() ? "Default" : patch.category;
    if (category.front() == '\\' || category.front() == '/') category.erase(0, 1);
    const auto folder = category_folder(platform::path_from_utf8(storage.user_data_path), category);
    return folder ? file_in_folder(*folder, patch.name, ".fxp") : std::nullopt;
}

void PatchKeeper::save()
{
    OvrinPatch& patch = storage.get_patch();
    std::string name, category;
    {
        const std::lock_guard lock(storage.patch_mutex);
        if (patch.category.empty()) patch.category = "Default";
        name = patch.name;
        category = patch.category;
    }
    const auto file = own_file();
    std::error_code error;
    if (file) std::filesystem::create_directories(file->parent_path(), error);
    if (!file && is_absolute(category)) {
        storage.messages.show_error(
            "Please use relative paths when saving patches. Referring to drive names directly and "
            "using absolute paths is not allowed!",
            "Error");
        return;
    }
    if (!file || error) {
        storage.messages.show_error(
            "Exception occured while creating category folder! Most likely, invalid characters "
            "were used to name the category. Please remove suspicious characters and try again!",
            "Error");
        return;
    }
    const auto write = [this, file = *file, name, contents = save_for(Reader::patch_file)](bool yes) {
        if (yes) write_file(file, name, contents);
    };
    if (std::filesystem::exists(*file, error))
        storage.messages.ask("The patch '" + name + "' already exists in '" + category +
                                 "'. Are you sure you want to overwrite it?",
                             "Overwrite patch", write);
    else
        write(true);
}

void PatchKeeper::write_file(const std::filesystem::path& path, const std::string& name,
                             std::span<const std::byte> contents)
{
    if (!fxp::write(path, name, contents)) {
        storage.messages.show_error(
            "Unable to save the patch to the specified path! Maybe it contains invalid characters?", "Error");
        return;
    }
    storage.refresh_patch_list();
    set_current_file(path);
    editor.refresh_editor = true;
}
