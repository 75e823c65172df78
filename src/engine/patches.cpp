// Patches come from the list, from files and from the host's project; they go to files and to the project.

#include "common/storage/file_list.h"
#include "common/storage/file_names.h"
#include "common/storage/user_defaults.h"
#include "engine/exclusive.h"
#include "engine/fxp_file.h"
#include "engine/patch_context.h"
#include "engine/synthesizer.h"
#include "platform/files.h"

namespace
{
// Only picks the wording of save_patch's error. The first character is passed over, since
// own_patch_file strips one leading slash: "/Bass" is no absolute path here, while "//server" is,
// with a slash at index 1.
bool is_absolute(const std::string& category)
{
    return category.find_first_of("\\/", 1) == 1 || platform::path_from_utf8(category).has_root_name();
}
}

// ---- Requests

// While audio runs, the sound fades out first, and the audio thread wakes the loader.
void OvrinSynthesizer::request(PatchChange::Wish wish)
{
    patch_change.request(std::move(wish));
    // Without audio no block would end the fade, so the calling thread loads at once.
    if (!audio_processing_active) load_queued_patches();
}

void OvrinSynthesizer::work_in_background()
{
    if (effects.has_work()) {
        // The lock ends with this block, because load_queued_patches takes the patch_mutex itself
        // in warn_of_newer_patch.
        const std::lock_guard lock(storage.patch_mutex);
        effects.work();
    }
    if (patch_change.is_silent() || !audio_processing_active) load_queued_patches();
}

void OvrinSynthesizer::load_queued_patches()
{
    // Set by each load that succeeds, so after several wishes in a row only the last loaded patch
    // can raise the question. A load that fails leaves the answer for the patch before, which is
    // still the present one.
    bool asks_for_tuning = false;
    while (const auto wish = patch_change.take())
        if (const auto file = find_file(*wish); file && load_patch_from_file(*file))
            asks_for_tuning = !restore_patch_tuning(storage);
    if (asks_for_tuning) ask_for_patch_tuning();
}

// A file that the list has is loaded as what it is there.
std::optional<OvrinSynthesizer::PatchFile> OvrinSynthesizer::find_file(const PatchChange::Wish& wish) const
{
    const auto list = storage.patch_list();
    const std::filesystem::path file = platform::path_from_utf8(wish.file);
    int index = wish.index;
    if (index < 0) index = list->find(file);
    if (index < 0) return PatchFile{file, platform::path_to_utf8(file.stem()), "Drag & Drop"};
    if (list->entries.empty()) return {};
    // The index may be from an older, longer list, so it wraps: 305 in a list of 300 gives entry
    // 5. The check for an empty list before it keeps the modulo from dividing by zero.
    const PatchListEntry& entry = list->entries[index % list->entries.size()];
    return PatchFile{entry.path, entry.name, list->category[entry.category].name};
}

// ---- Loading

void OvrinSynthesizer::warn_of_newer_patch() const
{
    std::string warning;
    {
        const std::lock_guard lock(storage.patch_mutex);
        warning = storage.get_patch().warning_of_newer_revision();
    }
    if (!warning.empty()) storage.messages.show_error(warning, "Ovrin Patch Version Mismatch");
}

bool OvrinSynthesizer::load_patch_from_file(const PatchFile& wanted)
{
    // Read before Exclusive is taken, so a slow disk doesn't hold up the engine. An unreadable
    // file ends with false and no message, a foreign one gets its own, and whatever else isn't
    // good is reported as damaged below.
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
        const Exclusive exclusive(*this);
        loaded = load_raw(file.container, true);
        if (loaded) {
            // Name, category and file change within the same standstill as the sound. They follow
            // load_raw, so the wanted names win over whatever the data brought, and a failed load
            // keeps the old ones.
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
bool OvrinSynthesizer::load_raw(std::span<const std::byte> container, bool is_preset)
{
    OvrinPatch& patch = storage.get_patch();
    const OvrinPatch::LoadOptions options{
        .is_preset = is_preset,
        .restore_mseg_snap = UserDefaults::get_int(storage, "restoreMSEGSnapFromPatch", 1) != 0};
    {
        // Held only while the data is taken in. A false return leaves before stop_all_sound, which
        // is why held notes survive damaged data.
        const std::lock_guard wavetables(storage.wavetable_mutex);
        if (!patch.load_patch_data(container, options)) return false;
    }
    stop_all_sound();
    // Notes start on the audio thread, so memory for the new patch's oscillators and voices is set
    // aside here.
    reserve_oscillators();
    for (ScenePlayer& player : players) player.reserve_voices(most_voices());
    patch.routings_changed = true;
    ++loaded_patches;
    storage.messages.drop_postponed_question(); // about the patch before
    apply_performance_state(storage);
    effects.reload_all();
    for (SceneStorage& scene : patch.scene) OvrinPatch::declare_filter2_cutoff(scene);
    patch.setup_changed = false; // there are no voices
    refresh_values({{true, true}});

    editor.refresh_editor = true;
    editor.patch_changed = true;
    return true;
}

// ---- Where the present patch is from

std::filesystem::path OvrinSynthesizer::current_file() const
{
    const std::lock_guard lock(file_mutex);
    return patch_file;
}

void OvrinSynthesizer::set_current_file(std::filesystem::path file)
{
    const std::lock_guard lock(file_mutex);
    patch_file = std::move(file);
}

// The position is looked up anew on each call, because only the path is kept: in a new list the
// same file may stand elsewhere.
int OvrinSynthesizer::current_patch() const
{
    return storage.patch_list()->find(current_file());
}

int OvrinSynthesizer::current_category() const
{
    return storage.patch_list()->category_of(current_file());
}

// Projects name their patch, and the browser steps on from it.
std::filesystem::path OvrinSynthesizer::file_of_name() const
{
    const OvrinPatch& patch = storage.get_patch();
    const auto list = storage.patch_list();
    // Name and category must both match, since two categories may each have a patch of one name.
    // With duplicates the first entry wins; without a match the path is empty.
    for (const PatchListEntry& entry : list->entries)
        if (entry.name == patch.name && list->category[entry.category].name == patch.category)
            return entry.path;
    return {};
}

// ---- The tuning that a patch brings

// The answer may come much later. By then it counts only if the patch is still the same.
void OvrinSynthesizer::ask_for_patch_tuning()
{
    storage.messages.ask_when_open(
        "Loaded patch contains a custom tuning, but there is already a user-selected tuning in "
        "place. Do you want to replace the currently loaded tuning with the tuning stored in "
        "the patch? (The rest of the patch will load normally.)",
        "Replace Tuning", [this, asked_by = loaded_patches.load()](bool yes) {
            const std::lock_guard lock(storage.patch_mutex);
            // asked_by was copied when the question was put. Asked for patch 7 and answered after
            // patch 8 came, it is still 7 while loaded_patches is 8, so the answer is dropped.
            if (yes && asked_by == loaded_patches) apply_patch_tuning(storage, "Error Restoring Tuning");
        });
}

// ---- The host's project

// At once, so that the host finds the new values right after. A block that comes meanwhile is silent.
void OvrinSynthesizer::load_state(std::vector<std::byte> container)
{
    editor.raw_load_applied = false;
    bool loaded;
    {
        const Exclusive exclusive(*this);
        loaded = load_raw(container, false);
        if (loaded) {
            set_current_file(file_of_name());
            apply_project_settings(storage);
            centre_channels();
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

std::vector<std::byte> OvrinSynthesizer::save_state()
{
    // While blocks come, a requested patch gets in by way of the fade. If one still waits
    // afterwards, it is loaded here, so the project gets the patch that was chosen and not the one
    // before.
    wait_for_blocks([this] { return patch_change.is_under_way(); });
    if (patch_change.is_waiting()) load_queued_patches();
    return save_for(Reader::project);
}

// The patch as it stands, or will stand with the next block: with everything that was chosen.
std::vector<std::byte> OvrinSynthesizer::save_for(Reader reader)
{
    finish_changes(Changes::all);
    const std::lock_guard lock(storage.patch_mutex);
    OvrinPatch& patch = storage.get_patch();
    store_performance_state(storage);
    if (reader == Reader::project) store_project_settings(storage);
    // Changed only while save_patch_data runs. If it was true and a patch file is saved, the data
    // is written with false, and true returns afterwards, all under one lock.
    const bool populated = std::exchange(patch.daw_extra_state.populated, reader == Reader::project);
    auto contents = patch.save_patch_data();
    patch.daw_extra_state.populated = populated;
    return contents;
}

// ---- The user's library

// Nothing: the name or the category can't be a file's.
std::optional<std::filesystem::path> OvrinSynthesizer::own_patch_file() const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    std::string category = patch.category.empty() ? "Default" : patch.category;
    // One leading slash goes, so "/Bass" becomes "Bass". front() needs a category that isn't
    // empty, which the default above ensures.
    if (category.front() == '\\' || category.front() == '/') category.erase(0, 1);
    const auto folder = category_folder(platform::path_from_utf8(storage.user_data_path), category);
    return folder ? file_in_folder(*folder, patch.name, ".fxp") : std::nullopt;
}

void OvrinSynthesizer::save_patch()
{
    OvrinPatch& patch = storage.get_patch();
    std::string name, category;
    {
        // Copied under a lock that ends with this block, because own_patch_file and save_for lock
        // the patch_mutex themselves.
        const std::lock_guard lock(storage.patch_mutex);
        if (patch.category.empty()) patch.category = "Default";
        name = patch.name;
        category = patch.category;
    }
    const auto file = own_patch_file();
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
    // The contents are taken now, before the question: if another patch is loaded before the
    // answer, the file still gets the one that was to be saved.
    const auto write = [this, file = *file, name, contents = save_for(Reader::patch_file)](bool yes) {
        if (yes) write_patch_file(file, name, contents);
    };
    if (std::filesystem::exists(*file, error))
        storage.messages.ask("The patch '" + name + "' already exists in '" + category +
                                 "'. Are you sure you want to overwrite it?",
                             "Overwrite patch", write);
    else
        write(true);
}

void OvrinSynthesizer::write_patch_file(const std::filesystem::path& path, const std::string& name,
                                        std::span<const std::byte> contents)
{
    if (!fxp::write(path, name, contents)) {
        storage.messages.show_error(
            "Unable to save the patch to the specified path! Maybe it contains invalid characters?", "Error");
        return;
    }
    // The list is renewed before the editor is told to refresh, so that the new file can be found
    // in it. A failed write has returned by now and leaves the present file as it was.
    storage.refresh_patch_list();
    set_current_file(path);
    editor.refresh_editor = true;
}
