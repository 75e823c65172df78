#include "common/storage/storage.h"

#include "common/base/text.h"
#include "common/storage/clipboard.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/file_list.h"
#include "common/storage/file_names.h"
#include "common/storage/user_defaults.h"
#include "common/storage/wavetable_loader.h"
#include "common/wavetable/wavetable_file.h"
#include "platform/files.h"

#include <chrono>

namespace fs = std::filesystem;

namespace
{
std::uint32_t seed_from_clock()
{
    return std::uint32_t(std::chrono::system_clock::now().time_since_epoch().count() % 2147483647);
}

bool is_folder(const fs::path& path)
{
    std::error_code ignored;
    return fs::is_directory(path, ignored);
}

// Portable folders beside the module come first, so that a copied bundle is complete.
fs::path find_data_folder(const fs::path& module_folder)
{
    if (!module_folder.empty() && is_folder(module_folder / "OvrinData")) return module_folder / "OvrinData";
    const fs::path common = platform::common_data_folder(), local = platform::local_data_folder();
    if (!common.empty() && is_folder(common / "Ovrin")) return common / "Ovrin";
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
    : rand_engine(seed_from_clock()), configuration(std::make_unique<FactoryConfiguration>()),
      clipboard(std::make_unique<Clipboard>(*this)), patch(std::make_unique<OvrinPatch>(this))
{
    find_folders(folders);
    configuration->load(data_path);
    load_midi_defaults();
    refresh_wavetable_list();
    refresh_patch_list();
    load_first_wavetable();
    load_window_wavetable();
    configuration->load_documentation(data_path);

    mono_pedal_mode = UserDefaults::get_int(*this, "monoPedalMode", 0);
    if (UserDefaults::get_int(*this, "useODDMTS", 0)) connect_to_mts();
    wavetable_loader = std::make_unique<WavetableLoader>(*this);
}

OvrinStorage::~OvrinStorage() = default;

void OvrinStorage::find_folders(const Folders& folders)
{
    const fs::path module = platform::module_file();
    installed_path = platform::path_to_utf8(module);
    data_path =
        folders.data.empty() ? platform::path_to_utf8(find_data_folder(module.parent_path())) : folders.data;
    data_path = combine_path(data_path, "");
    user_data_path =
        folders.user.empty() ? platform::path_to_utf8(find_user_folder(module.parent_path())) : folders.user;
    user_default_file_path = user_data_path;
    const std::string chosen = UserDefaults::get_string(*this, "userDataPath", "UNSPEC");
    use_user_folder(chosen == "UNSPEC" ? user_data_path : chosen);
}

void OvrinStorage::use_user_folder(const std::string& folder)
{
    user_data_path = folder;
    user_fx_path = combine_path(folder, "FXSettings");
    user_midi_mappings_path = combine_path(folder, "MIDIMappings");
}

void OvrinStorage::set_user_folder(const std::string& folder)
{
    use_user_folder(folder);
    UserDefaults::set_string(*this, "userDataPath", folder);
    refresh_wavetable_list();
    refresh_patch_list();
    refresh_midi_mapping_list();
}

// ---- Lists

std::shared_ptr<const FileList> OvrinStorage::patch_list() const
{
    const std::lock_guard lock(list_mutex);
    return patches;
}

std::shared_ptr<const FileList> OvrinStorage::wt_list() const
{
    const std::lock_guard lock(list_mutex);
    return wavetables;
}

int OvrinStorage::get_adjacent_wavetable(int id, bool next) const
{
    return wt_list()->adjacent(id, next);
}

void OvrinStorage::replace(std::shared_ptr<const FileList>& list, FileList&& next)
{
    auto replacement = std::make_shared<const FileList>(std::move(next));
    const std::lock_guard lock(list_mutex);
    list.swap(replacement);
}

static FileList list_files(const OvrinStorage& storage, const char* factory, const char* third_party,
                           std::initializer_list<std::string_view> types)
{
    FileList list;
    const fs::path data = platform::path_from_utf8(storage.data_path);
    std::string failure = list.add_folder(data / factory, types);
    list.first_thirdparty_category = int(list.category.size());
    if (auto text = list.add_folder(data / third_party, types); failure.empty()) failure = std::move(text);
    list.first_user_category = int(list.category.size());
    if (auto text = list.add_folder(platform::path_from_utf8(storage.user_data_path), types); failure.empty())
        failure = std::move(text);
    if (!failure.empty())
        storage.messages.show_error("Experienced file system error when building patches. " + failure,
                                    "FileSystem Error");
    return list;
}

void OvrinStorage::refresh_patch_list()
{
    FileList list = list_files(*this, "patches_factory", "patches_3rdparty", {".fxp"});
    list.sort_as_patches();
    replace(patches, std::move(list));
}

void OvrinStorage::refresh_wavetable_list()
{
    FileList list = list_files(*this, "wavetables", "wavetables_3rdparty", {".wt", ".wav"});
    if (list.entries.empty() || list.entries[0].category >= list.first_thirdparty_category)
        messages.show_error("Ovrin was unable to load wavetables from '" + data_path +
                                "'. Please reinstall Ovrin!",
                            "Ovrin Installation Error");
    list.sort_as_wavetables();

    const std::lock_guard looking(patch_mutex);
    const auto before = wt_list();
    replace(wavetables, std::move(list));
    for (SceneStorage& scene : patch->scene)
        for (OscillatorStorage& osc : scene.osc)
            if (const int id = osc.wt.current_id; before && id >= 0 && id < int(before->entries.size()))
                osc.wt.current_id = wavetables->find(before->entries[id].path);
}

// ---- Wavetables

// The first oscillator has something to draw before any sound is asked for.
void OvrinStorage::load_first_wavetable()
{
    OscillatorStorage& osc = patch->scene[0].osc[0];
    if (wavetables->entries.empty() || !load_wavetable_file(wavetables->entries[0].path, osc.wt, messages))
        return;
    osc.wt.request.cancel();
    osc.wt.current_id = 0;
    copy_text(osc.wavetable_display_name, wavetables->entries[0].name);
}

void OvrinStorage::load_window_wavetable()
{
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
    fs::create_directories(folder, error);
    auto file = file_in_folder(folder, name, ".wav");
    for (int n = 1; file && fs::exists(*file, error); ++n)
        file = file_in_folder(folder, name + "_" + std::to_string(n), ".wav");

    std::vector<std::byte> contents;
    {
        const std::lock_guard lock(wavetable_mutex);
        contents = wavetable_to_wav(wavetable);
    }
    if (!file) error = std::make_error_code(std::errc::invalid_argument);
    const std::string path = file ? platform::path_to_utf8(*file) : name + ".wav";
    if (!file || !platform::write_file(*file, contents, &error)) {
        messages.show_error("Unable to open file " + path + "!" + error.message(), "Wavetable Export");
        return;
    }
    refresh_wavetable_list();
    messages.show_info("Exported to " + path, "Export Succeeded!");
}

// ---- What parameters ask

bool OvrinStorage::high_precision_readouts() const
{
    return UserDefaults::get_int(*this, "highPrecisionReadouts", 0) != 0;
}

int OvrinStorage::middle_c_octave() const
{
    return UserDefaults::get_int(*this, "middleC", 1);
}

bool OvrinStorage::semitones_are_keys() const
{
    return !is_standard_tuning && tuning_application_mode == after_modulation;
}

bool OvrinStorage::is_channel_split() const
{
    return patch->scenemode.value.i == sm_channel_split;
}

int OvrinStorage::filter_type_beside(const Parameter& subtype) const
{
    return patch->scene[subtype.scene - 1].filterunit[subtype.control_group_entry].type.value.i;
}
