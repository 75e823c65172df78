// Patches come from the list, from files and from the host's project; they go to files and to the project.

#include "common/storage/file_list.h"
#include "common/storage/file_names.h"
#include "common/storage/user_defaults.h"
#include "engine/exclusive.h"
#include "engine/fxp_file.h"
#include "engine/synthesizer.h"
#include "platform/files.h"

#include <algorithm>

namespace
{
// Runs a change of the tuning. False, after telling the user why, when a text can't be used.
template <class Change> bool try_tuning(const Messages& messages, const char* error_title, Change&& change)
{
    try {
        change();
        return true;
    } catch (const Tunings::TuningError& error) {
        messages.show_error(error.what(), error_title);
        return false;
    }
}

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
    if (!audio_processing_active) load_queued_patches();
}

void OvrinSynthesizer::work_in_background()
{
    if (effects.has_work()) {
        const std::lock_guard lock(storage.patch_mutex);
        effects.work();
    }
    if (patch_change.is_silent() || !audio_processing_active) load_queued_patches();
}

void OvrinSynthesizer::load_queued_patches()
{
    bool asks_for_tuning = false;
    while (const auto wish = patch_change.take())
        if (const auto file = find_file(*wish); file && load_patch_from_file(*file))
            asks_for_tuning = !restore_patch_tuning();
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
        const std::lock_guard wavetables(storage.wavetable_mutex);
        if (!patch.load_patch_data(container, options)) return false;
    }
    stop_all_sound();
    reserve_oscillators();
    for (ScenePlayer& player : players) player.reserve_voices(most_voices());
    patch.routings_changed = true;
    ++loaded_patches;
    storage.messages.drop_postponed_question(); // about the patch before
    apply_performance_state();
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
    for (const PatchListEntry& entry : list->entries)
        if (entry.name == patch.name && list->category[entry.category].name == patch.category)
            return entry.path;
    return {};
}

// ---- What comes with a patch

void OvrinSynthesizer::apply_performance_state()
{
    OvrinPatch& patch = storage.get_patch();
    const PerformanceState& state = patch.performance;
    for (int n = 0; n < n_macros; ++n) {
        macro(n).reset();
        macro(n).set_bipolar(state.macros[n].bipolar);
        macro(n).set_at_once(state.macros[n].value);
    }
    for (int scene = 0; scene < n_scenes; ++scene)
        if (state.modwheel[scene])
            static_cast<ControllerModulationSource*>(patch.scene[scene].modsources[ms_modwheel])
                ->set_at_once(*state.modwheel[scene]);
    storage.set_tuning_application_mode(state.tuning_application_mode);
}

// The tuning that a patch brings. False when the user has to be asked, whose own it would replace.
bool OvrinSynthesizer::restore_patch_tuning()
{
    const std::lock_guard lock(storage.patch_mutex);
    const PatchTuning& tuning = storage.get_patch().patch_tuning;
    if (!tuning.tuning_stored) return true;
    const auto own = storage.chosen_tuning();
    if (!own.standard_scale || !own.standard_mapping) return false;
    apply_patch_tuning(tuning, "Error restoring tuning!");
    return true;
}

// The answer may come much later. By then it counts only if the patch is still the same.
void OvrinSynthesizer::ask_for_patch_tuning()
{
    storage.messages.ask_when_open(
        "Loaded patch contains a custom tuning, but there is already a user-selected tuning in "
        "place. Do you want to replace the currently loaded tuning with the tuning stored in "
        "the patch? (The rest of the patch will load normally.)",
        "Replace Tuning", [this, asked_by = loaded_patches.load()](bool yes) {
            const std::lock_guard lock(storage.patch_mutex);
            if (yes && asked_by == loaded_patches)
                apply_patch_tuning(storage.get_patch().patch_tuning, "Error Restoring Tuning");
        });
}

void OvrinSynthesizer::apply_patch_tuning(const PatchTuning& tuning, const char* error_title)
{
    storage.init_standard_tuning(); // neither the scale nor the mapping before has to fit
    const bool restored = try_tuning(storage.messages, error_title, [&] {
        if (!tuning.tuning_contents.empty())
            storage.apply_scale(Tunings::parse_scl_text(tuning.tuning_contents));
        if (!tuning.mapping_contents.empty())
            storage.apply_keyboard_mapping(Tunings::parse_kbm_text(tuning.mapping_contents));
    });
    if (!restored) storage.init_standard_tuning();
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
            load_from_daw_extra_state();
            centre_channels();
        }
    }
    if (loaded) restore_project_tuning();
    editor.raw_load_applied = loaded;
    if (loaded)
        warn_of_newer_patch();
    else
        storage.messages.show_error("Unable to restore the sound of this project! Its data is damaged.",
                                    "Error");
}

void OvrinSynthesizer::load_from_daw_extra_state()
{
    OvrinPatch& patch = storage.get_patch();
    const DawExtraState& state = patch.daw_extra_state;
    if (!state.populated) return;

    storage.mpe_enabled = state.mpeEnabled;
    if (state.mpePitchBendRange > 0) storage.mpe_pitch_bend_range = float(state.mpePitchBendRange);
    storage.mono_pedal_mode = state.monoPedalMode;
    storage.oddsound_retune_mode = state.oddsoundRetuneMode;

    // What the project doesn't name has no controller. Scene B follows scene A's.
    for (int id = 0; id < OvrinPatch::scene_start[1]; ++id) {
        const auto bound = state.midictrl_map.find(id);
        const int controller = bound == state.midictrl_map.end() ? -1 : bound->second;
        patch.param_ptr[id]->midictrl = controller;
        if (id >= OvrinPatch::scene_start[0]) patch.param_ptr[id + n_scene_params]->midictrl = controller;
    }
    for (const auto& [n, controller] : state.customcontrol_map)
        if (n >= 0 && n < n_macros) storage.controllers[n] = controller;
}

// What can't be used stays standard.
void OvrinSynthesizer::restore_project_tuning()
{
    std::unique_lock lock(storage.patch_mutex);
    const DawExtraState state = storage.get_patch().daw_extra_state;
    lock.unlock();
    if (storage.tuning_bypassed) storage.toggle_tuning_bypass(); // nobody would know that it is one
    if (!state.populated) return;

    storage.init_standard_tuning();
    if (state.hasTuning)
        try_tuning(storage.messages, "Unable to restore tuning!",
                   [&] { storage.apply_scale(Tunings::parse_scl_text(state.tuningContents)); });
    if (state.hasMapping)
        try_tuning(storage.messages, "Unable to restore mapping!", [&] {
            Tunings::KeyboardMapping mapping = Tunings::parse_kbm_text(state.mappingContents);
            mapping.name =
                state.mappingName.size() > 1 ? state.mappingName : describe_keyboard_mapping(mapping);
            storage.apply_keyboard_mapping(mapping);
        });
}

std::vector<std::byte> OvrinSynthesizer::save_state()
{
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
    store_performance_state();
    if (reader == Reader::project) populate_daw_extra_state();
    const bool populated = std::exchange(patch.daw_extra_state.populated, reader == Reader::project);
    auto contents = patch.save_patch_data();
    patch.daw_extra_state.populated = populated;
    return contents;
}

void OvrinSynthesizer::populate_daw_extra_state()
{
    DawExtraState& state = storage.get_patch().daw_extra_state;
    state.populated = true;
    state.mpeEnabled = storage.mpe_enabled;
    state.mpePitchBendRange = int(storage.mpe_pitch_bend_range);
    const auto chosen = storage.chosen_tuning();
    state.hasTuning = !chosen.standard_scale;
    state.tuningContents = state.hasTuning ? chosen.tuning->scale.raw_text : "";
    state.hasMapping = !chosen.standard_mapping;
    state.mappingContents = state.hasMapping ? chosen.tuning->mapping.raw_text : "";
    state.mappingName = state.hasMapping ? chosen.tuning->mapping.name : "";
    state.monoPedalMode = storage.mono_pedal_mode;
    state.oddsoundRetuneMode = storage.oddsound_retune_mode;

    state.midictrl_map.clear();
    for (int id = 0; id < OvrinPatch::scene_start[1]; ++id)
        if (const int controller = storage.get_patch().param_ptr[id]->midictrl; controller >= 0)
            state.midictrl_map[id] = controller;
    for (int n = 0; n < n_macros; ++n) state.customcontrol_map[n] = storage.controllers[n];
}

void OvrinSynthesizer::store_performance_state()
{
    OvrinPatch& patch = storage.get_patch();
    for (int n = 0; n < n_macros; ++n)
        patch.performance.macros[n] = {macro(n).get_target(), macro(n).is_bipolar()};
    for (int scene = 0; scene < n_scenes; ++scene)
        patch.performance.modwheel[scene] =
            static_cast<ControllerModulationSource*>(patch.scene[scene].modsources[ms_modwheel])
                ->get_target();
    patch.performance.tuning_application_mode = storage.tuning_application_mode;
}

// ---- The user's library

// Nothing: the name or the category can't be a file's.
std::optional<std::filesystem::path> OvrinSynthesizer::own_patch_file() const
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    std::string category = patch.category.empty() ? "Default" : patch.category;
    if (category.front() == '\\' || category.front() == '/') category.erase(0, 1);
    const auto folder = category_folder(platform::path_from_utf8(storage.user_data_path), category);
    return folder ? file_in_folder(*folder, patch.name, ".fxp") : std::nullopt;
}

bool OvrinSynthesizer::patch_file_exists() const
{
    std::error_code ignored;
    const auto file = own_patch_file();
    return file && std::filesystem::exists(*file, ignored);
}

void OvrinSynthesizer::save_patch()
{
    OvrinPatch& patch = storage.get_patch();
    std::string name, category;
    {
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
    storage.refresh_patch_list();
    set_current_file(path);
    editor.refresh_editor = true;
}
