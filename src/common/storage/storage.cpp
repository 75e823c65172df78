/*
 * Builds an instance's shared state in a fixed order and then serves it to the editor, the control
 * step and the loader's thread. Folders are settled first, because the configuration, the
 * preferences and the wavetables are read from paths kept here. The index of files on disk sits
 * behind a shared pointer: a new user folder swaps in a new index, while whoever holds the old one
 * can go on reading it. Wishes for wavetables are passed on to the loader, which is made last.
 */
#include "common/storage/storage.h"

#include "common/base/text.h"
#include "common/storage/clipboard.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/file_names.h"
#include "common/storage/installed_files.h"
#include "common/storage/user_defaults.h"
#include "common/storage/wavetable_loader.h"
#include "common/wavetable/wavetable_file.h"
#include "platform/files.h"

#include <algorithm>
#include <chrono>

namespace fs = std::filesystem;

namespace
{
std::uint32_t seed_from_clock()
{
    // The remainder fits the count into 32 bits: it stays below 2147483647.
    return std::uint32_t(std::chrono::system_clock::now().time_since_epoch().count() % 2147483647);
}

bool is_folder(const fs::path& path)
{
    std::error_code ignored;
    // With an error code the call doesn't throw, and a folder that can't be examined counts as
    // absent.
    return fs::is_directory(path, ignored);
}

// Portable folders beside the module come first, so that a copied bundle is complete.
fs::path find_data_folder(const fs::path& module_folder)
{
    // An empty module folder is skipped, as the relative path "OvrinData" would be looked for in
    // the current directory.
    if (!module_folder.empty() && is_folder(module_folder / "OvrinData")) return module_folder / "OvrinData";
    const fs::path common = platform::common_data_folder(), local = platform::local_data_folder();
    if (!common.empty() && is_folder(common / "Ovrin")) return common / "Ovrin";
    // The last resort is returned without a look at whether it exists. An empty path stays empty
    // instead of becoming the relative path "Ovrin".
    return local.empty() ? local : local / "Ovrin";
}

fs::path find_user_folder(const fs::path& module_folder)
{
    if (!module_folder.empty() && is_folder(module_folder / "OvrinUserData"))
        return module_folder / "OvrinUserData";
    const fs::path documents = platform::documents_folder();
    return documents.empty() ? documents : documents / "Ovrin";
}
}

OvrinStorage::OvrinStorage(const Folders& folders)
    : configuration(std::make_unique<FactoryConfiguration>()), clipboard(std::make_unique<Clipboard>(*this))
{
    rand_engine.set_seed(seed_from_clock());
    // Must come before all that follows: data_path and the place of the preferences file are
    // unknown until then.
    find_folders(folders);
    configuration->load(data_path, messages);
    load_midi_defaults();
    tell_of_missing_wavetables();
    load_window_wavetable();
    configuration->load_documentation(data_path, messages);

    mono_pedal_mode = UserDefaults::get(*this, preferences::mono_pedal_mode);
    if (UserDefaults::get(*this, preferences::uses_mts)) connect_to_mts();
    // Until here the pointer is empty, so nothing above may call refresh_lists() or the methods
    // that pass wishes on.
    wavetable_loader = std::make_unique<WavetableLoader>(*this);
}

// Defined here because the header only declares the classes that the unique pointers own, and
// deleting them needs the full types.
OvrinStorage::~OvrinStorage() = default;

void OvrinStorage::find_folders(const Folders& folders)
{
    const fs::path module = platform::module_file();
    installed_path = platform::path_to_utf8(module);
    data_path =
        folders.data.empty() ? platform::path_to_utf8(find_data_folder(module.parent_path())) : folders.data;
    // File names are appended directly, as in data_path + "windows.wt", so the separator at the
    // end is needed.
    data_path = combine_path(data_path, "");
    user_data_path =
        folders.user.empty() ? platform::path_to_utf8(find_user_folder(module.parent_path())) : folders.user;
    // Fixed before the preference is read and never moved with the user folder: the file that
    // names the chosen folder has to be found again at the next start.
    user_default_file_path = user_data_path;
    const std::string chosen = UserDefaults::get(*this, preferences::user_folder);
    // A stored choice wins even over a folder given by the caller; "UNSPEC" means that none was
    // stored.
    use_user_folder(chosen == preferences::user_folder.otherwise ? user_data_path : chosen);
}

void OvrinStorage::use_user_folder(const std::string& folder)
{
    user_data_path = folder;
    user_fx_path = combine_path(folder, InstalledFiles::effect_preset_folder);
    user_midi_mappings_path = combine_path(folder, "MIDIMappings");
    // Declared before the lock, so the new index is built without holding it, and the old one,
    // swapped into this variable, is released only after the lock is gone.
    auto next = InstalledFiles::of(data_path, folder);
    const std::lock_guard lock(files_mutex);
    files.swap(next);
}

void OvrinStorage::set_user_folder(const std::string& folder)
{
    use_user_folder(folder);
    // The new folder is in use already and remains so if the preference can't be written.
    UserDefaults::set(*this, preferences::user_folder, folder);
    refresh_midi_mapping_list();
}

// ---- Lists

std::shared_ptr<InstalledFiles> OvrinStorage::installed_files() const
{
    const std::lock_guard lock(files_mutex);
    return files;
}

std::shared_ptr<const FileList> OvrinStorage::patch_list() const
{
    const auto contents = installed_files()->contents();
    // The result points at one list but shares ownership of the whole contents, which therefore
    // live as long as somebody holds the list.
    return {contents, &contents->patches};
}

std::shared_ptr<const FileList> OvrinStorage::wt_list() const
{
    const auto contents = installed_files()->contents();
    return {contents, &contents->wavetables};
}

void OvrinStorage::refresh_lists()
{
    tell_of_missing_wavetables();
    // Has to precede the call below, since the loader's thread may wake at once to finish this
    // refresh and report unreadable folders.
    installed_files()->refresh();
    wavetable_loader->tell_of_folders();
}

void OvrinStorage::tell_of_unreadable_folders() const
{
    const auto contents = installed_files()->contents();
    for (const FolderTree* tree : {&contents->factory, &contents->user})
        if (!tree->failure.empty())
            messages.show_error("Experienced file system error when building patches. " + tree->failure,
                                "FileSystem Error");
}

void OvrinStorage::tell_of_missing_wavetables() const
{
    if (is_folder(platform::path_from_utf8(data_path) / "wavetables")) return;
    messages.show_error("Ovrin was unable to load wavetables from '" + data_path +
                            "'. Please reinstall Ovrin!",
                        "Ovrin Installation Error");
}

// Tables that a patch has brought are those of the same name, if there are any.
int OvrinStorage::find_wavetable(const FileList& list, const OscillatorStorage& osc) const
{
    // Code that needs both locks has to take them in this order, or two threads could block each
    // other.
    const std::lock_guard looking(patch_mutex);
    const std::lock_guard lock(wavetable_mutex);
    // A table with a file is matched by its path alone, without a second try by name. Otherwise
    // the first entry of that name wins: if entries 2 and 5 share it, the result is 2.
    if (!osc.wt.file.empty()) return list.find(platform::path_from_utf8(osc.wt.file));
    const auto found = std::ranges::find(list.entries, osc.wavetable_display_name, &PatchListEntry::name);
    return found == list.entries.end() ? -1 : int(found - list.entries.begin());
}

// ---- Wavetables

void OvrinStorage::load_window_wavetable()
{
    // Read right here on the calling thread, not through the loader, which doesn't exist yet.
    if (load_wavetable_file(platform::path_from_utf8(data_path + "windows.wt"), window_wavetable, messages))
        return;
    messages.show_error(
        "Unable to load '" + data_path +
            "windows.wt'. This file is required for Ovrin to work "
            "properly. This occurs when Ovrin is incorrectly installed and its resources are "
            "not found at %ProgramData%\\Ovrin directory. Please reinstall Ovrin and try again!",
        "Ovrin Resources Loading Error");
}

void OvrinStorage::perform_queued_wavetable_loads()
{
    wavetable_loader->control_step();
}

bool OvrinStorage::awaits_wavetables() const
{
    return wavetable_loader->has_choices();
}

void OvrinStorage::finish_wavetable_loads()
{
    wavetable_loader->finish();
}

void OvrinStorage::export_wavetable_wav(const std::string& name, const Wavetable& wavetable)
{
    const fs::path folder = platform::path_from_utf8(combine_path(user_data_path, "Exported Wavetables"));
    std::error_code error;
    auto file = file_in_folder(folder, name, ".wav");
    // If "Pad.wav" and "Pad_1.wav" exist, "Pad_2.wav" is taken. The search also ends when no path
    // can be made from the name.
    for (int n = 1; file && fs::exists(*file, error); ++n)
        file = file_in_folder(folder, name + "_" + std::to_string(n), ".wav");

    std::vector<std::byte> contents;
    {
        // Held for the conversion only, not for writing to disk: the control step puts off placing
        // tables while this lock is taken.
        const std::lock_guard lock(wavetable_mutex);
        contents = wavetable_to_wav(wavetable);
    }
    // No system call has failed in this case, so the message below needs an error made for it.
    if (!file) error = std::make_error_code(std::errc::invalid_argument);
    const std::string path = file ? platform::path_to_utf8(*file) : name + ".wav";
    if (!file || !platform::write_file(*file, contents, &error)) {
        messages.show_error("Unable to open file " + path + "!" + error.message(), "Wavetable Export");
        return;
    }
    installed_files()->add(*file);
    messages.show_info("Exported to " + path, "Export Succeeded!");
}

bool OvrinStorage::set_mpe_pitch_bend_range(int semitones)
{
    if (semitones <= 0) return false;
    mpe_pitch_bend_range = float(semitones);
    return true;
}

// ---- What parameters ask

bool OvrinStorage::high_precision_readouts() const
{
    return UserDefaults::get(*this, preferences::high_precision) != 0;
}

int OvrinStorage::middle_c_octave() const
{
    // This is the preference's code and not an octave number: 1, for C4, when nothing is stored.
    return UserDefaults::get(*this, preferences::middle_c);
}
