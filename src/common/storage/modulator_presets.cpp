/*
 * Lists, loads and saves modulator presets: XML files with a shape, the parameters in rows and,
 * for two of the shapes, a step sequence or an MSEG. scanPresetFolders makes its list from the
 * folder trees of InstalledFiles and keeps it while their snapshot stays the same. loadPresetFile
 * checks the whole frame of a file before it locks the patch and changes it. savePresetFile makes
 * the text under the patch mutex, writes it later and announces the file, which leads to a new
 * snapshot and so to a new list.
 */
#include "common/storage/modulator_presets.h"

#include "common/base/natural_order.h"
#include "common/base/text.h"
#include "common/base/xml.h"
#include "common/storage/file_names.h"
#include "common/storage/installed_files.h"
#include "common/storage/storage.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace fs = std::filesystem;

namespace
{
constexpr const char* extension = ".modpreset";
constexpr const char* message_title = "Modulator Presets";

struct Row
{
    const char* name;
    // A pointer to a member, so that one table serves the modulators of all scenes, for reading as
    // for writing.
    Parameter LFOStorage::*parameter;
};
// The names are those of the elements in the files. Under a changed name, the value in an existing
// file would no longer be found and the parameter would keep what it has.
constexpr Row rows[] = {
    {"rate", &LFOStorage::rate},           {"phase", &LFOStorage::start_phase},
    {"magnitude", &LFOStorage::magnitude}, {"deform", &LFOStorage::deform},
    {"trigmode", &LFOStorage::trigmode},   {"unipolar", &LFOStorage::unipolar},
    {"delay", &LFOStorage::delay},         {"hold", &LFOStorage::hold},
    {"attack", &LFOStorage::attack},       {"decay", &LFOStorage::decay},
    {"sustain", &LFOStorage::sustain},     {"release", &LFOStorage::release},
};

// ---- Reading

void read_value(Parameter& parameter, const TiXmlElement& element)
{
    // The kind of the parameter decides which attribute is read, "v" or "i". If it is missing, the
    // value stays as it was.
    if (parameter.value_kind == ValueKind::floating) {
        const auto number = xml::float_attribute(element, "v");
        // Clamping doesn't remove a NaN, so numbers that aren't finite are refused first.
        if (!number || !std::isfinite(*number)) return;
        // Out of range becomes the nearest end: 5 in a range from 0 to 1 gives 1.
        parameter.value.f = std::clamp(float(*number), parameter.min_value.f, parameter.max_value.f);
    }
    else if (const auto number = xml::int_attribute(element, "i")) {
        if (parameter.value_kind == ValueKind::boolean)
            parameter.value.b = *number != 0;
        else
            parameter.value.i = std::clamp(*number, parameter.min_value.i, parameter.max_value.i);
    }
}

void read_parameter(Parameter& parameter, const TiXmlElement& element)
{
    // A missing flag is 0, so a preset without "temposync" switches it off, unlike a missing
    // value, which changes nothing.
    const auto flag = [&](const char* name) { return xml::int_attribute(element, name).value_or(0); };
    read_value(parameter, element);
    parameter.temposync = parameter.can_temposync() && flag("temposync");
    parameter.extend_range = parameter.can_extend_range() && flag("extend_range");
    parameter.deform_type = flag("deform_type");
    // The exception among the flags: without the attribute, the parameter stays as active as it
    // was.
    if (parameter.can_deactivate() && xml::int_attribute(element, "deactivated"))
        parameter.deactivated = flag("deactivated") != 0;
}

// ---- Writing

void write_parameter(const Parameter& parameter, TiXmlElement& element)
{
    if (parameter.value_kind == ValueKind::floating)
        xml::set_float(element, "v", parameter.value.f);
    else
        xml::set_int(element, "i",
                     parameter.value_kind == ValueKind::boolean ? int(parameter.value.b)
                                                                : int(parameter.value.i));
    // Flags are written even for a parameter that can't have them; for three of the four,
    // read_parameter asks again whether it can.
    xml::set_int(element, "temposync", parameter.temposync);
    xml::set_int(element, "deform_type", parameter.deform_type);
    xml::set_int(element, "extend_range", parameter.extend_range);
    xml::set_int(element, "deactivated", parameter.deactivated);
}

// The listing changes only through add, so a file that couldn't be written doesn't appear in it.
void write_preset(const fs::path& file, const std::string& text, const OvrinStorage& storage)
{
    std::error_code why;
    if (!platform::write_text(file, text, &why))
        storage.messages.show_error("Could not save " + platform::path_to_utf8(file) + ": " + why.message(),
                                    message_title);
    else
        storage.installed_files()->add(file);
}

// ---- Folders

fs::path user_folder(const OvrinStorage& storage)
{
    return platform::path_from_utf8(combine_path(storage.user_data_path, "Modulator Presets"));
}

// Joins the levels with a backslash on all platforms: "Envelope/Slow" becomes "Envelope\Slow". The
// relative path of the root itself is ".", which gives an empty name.
std::string category_of(const fs::path& folder)
{
    std::string name;
    for (const auto& level : folder)
        if (level != ".") name += (name.empty() ? "" : "\\") + platform::path_to_utf8(level);
    return name;
}

void add_folder(const FolderTree& tree, const fs::path& root,
                std::map<std::string, ModulatorPresetCategory>& categories)
{
    for (const fs::path& file : tree.files_below(root, extension)) {
        std::string name = category_of(file.parent_path().lexically_relative(root));
        categories[name].presets.push_back({platform::path_to_utf8(file.stem()), file});
        // Makes categories of all the levels above too, even if no preset lies directly in them:
        // from "A\B" the loop goes on to "A" and ends at the empty name. A preset in the root goes
        // to the category without a name and skips the loop.
        for (; !name.empty(); name = categories[name].parent()) categories[name].path = name;
    }
}

// For as long as there are the same files.
struct Listing
{
    // Held so that its address can't be used again while it is compared.
    std::shared_ptr<const InstalledFiles::Contents> files;
    std::vector<ModulatorPresetCategory> categories;
} last_listing;
}

// Also the name of the folder in which savePresetFile puts a preset, so another word here would
// part new presets from those already saved.
const char* ModulatorPresetLibrary::kind_of(int shape)
{
    switch (shape) {
    case ls_mseg:
        return "MSEG";
    case ls_step_sequencer:
        return "Step Seq";
    case ls_envelope:
    case ls_function:
        return "Envelope";
    default:
        return "LFO";
    }
}

// The reference holds until a call finds another snapshot, which replaces the list.
const std::vector<ModulatorPresetCategory>&
ModulatorPresetLibrary::scanPresetFolders(const OvrinStorage& storage)
{
    const auto files = storage.installed_files()->contents();
    if (last_listing.files == files) return last_listing.categories;

    // By path, which puts the categories in order and joins those that the factory and the user
    // both have.
    std::map<std::string, ModulatorPresetCategory> categories;
    add_folder(files->factory, platform::path_from_utf8(combine_path(storage.data_path, "modulator_presets")),
               categories);
    add_folder(files->user, user_folder(storage), categories);
    last_listing = {files, {}};
    for (auto& [path, category] : categories) {
        // The sort is stable, and the factory was added first: of two presets with equal names in
        // a category, the factory's stays ahead.
        std::ranges::stable_sort(category.presets, [](const ModulatorPreset& a, const ModulatorPreset& b) {
            return natural_order_compare_nocase(a.name.c_str(), b.name.c_str()) < 0;
        });
        last_listing.categories.push_back(std::move(category));
    }
    return last_listing.categories;
}

// True if the preset has been loaded. Each refusal tells the user why and comes before the first
// change, so the patch stays whole. The scene and the index aren't checked and must be valid.
bool ModulatorPresetLibrary::loadPresetFile(const fs::path& file, OvrinStorage& storage, int scene, int index)
{
    const auto refuse = [&](const char* why) {
        storage.messages.show_error(platform::path_to_utf8(file) + ": " + why, message_title);
        return false;
    };
    TiXmlDocument document;
    const auto text = platform::read_text(file);
    if (!text) return refuse("The file can't be read.");
    const TiXmlElement* root = xml::parse(document, *text) ? xml::child(document, "lfo") : nullptr;
    if (!root) return refuse("Unable to find LFO node in document");
    OvrinPatch& patch = storage.get_patch();
    LFOStorage& lfo = patch.scene[scene].lfo[index];
    // Without a shape this is -1, which goes through the same check of the range as a number from
    // the file.
    const int shape = xml::int_attribute(*root, "shape").value_or(-1);
    if (shape < lfo.shape.min_value.i || shape > lfo.shape.max_value.i) return refuse("Bad shape");
    const TiXmlElement* parameters = xml::child(*root, "params");
    if (!parameters) return refuse("NO PARAMS");

    // Filled outside the locks, which then last only for the copying. What doesn't belong to the
    // shape isn't read, and the patch keeps its own.
    StepSequencerStorage steps;
    const TiXmlElement* sequence = shape == ls_step_sequencer ? xml::child(*root, "sequence") : nullptr;
    if (sequence) OvrinPatch::step_sequence_from_xml(steps, *sequence);
    MSEGStorage mseg;
    const TiXmlElement* envelope = shape == ls_mseg ? xml::child(*root, "mseg") : nullptr;
    if (envelope) OvrinPatch::mseg_from_xml(mseg, *envelope, true);

    // Both locks are held to the end of the function. Other code that takes the two together needs
    // the same order, or two threads could wait for each other.
    const std::lock_guard looking(storage.patch_mutex);
    const std::lock_guard playing(storage.engine_mutex);
    lfo.shape.value.i = shape;
    // A parameter whose element is missing keeps its value and its flags.
    for (const auto& [name, parameter] : rows)
        if (const TiXmlElement* element = xml::child(*parameters, name))
            read_parameter(lfo.*parameter, *element);
    if (sequence) patch.stepsequences[scene][index] = steps;
    if (envelope) patch.msegs[scene][index] = mseg;
    return true;
}

// Reads the patch without a lock, so the caller has to hold the patch mutex, as savePresetFile
// does.
std::string ModulatorPresetLibrary::text_of(const OvrinPatch& patch, int scene, int index)
{
    const LFOStorage& lfo = patch.scene[scene].lfo[index];
    TiXmlDocument document;
    TiXmlElement& root = xml::add_child(document, "lfo");
    xml::set_int(root, "shape", lfo.shape.value.i);
    TiXmlElement& parameters = xml::add_child(root, "params");
    for (const auto& [name, parameter] : rows)
        write_parameter(lfo.*parameter, xml::add_child(parameters, name));
    // The same shapes for which loadPresetFile looks for these elements.
    if (lfo.shape.value.i == ls_mseg)
        OvrinPatch::mseg_to_xml(patch.msegs[scene][index], xml::add_child(root, "mseg"));
    if (lfo.shape.value.i == ls_step_sequencer)
        OvrinPatch::step_sequence_to_xml(patch.stepsequences[scene][index], xml::add_child(root, "sequence"),
                                         true);
    return xml::print(document);
}

// The preset goes to the folder of its kind below the user's, so the same name can be used once
// for each kind.
void ModulatorPresetLibrary::savePresetFile(const std::string& name, OvrinStorage& storage, int scene,
                                            int index)
{
    std::string text;
    fs::path folder = user_folder(storage);
    {
        // The shape that picks the folder and the text are read under one lock, so that they
        // belong together.
        const std::lock_guard looking(storage.patch_mutex);
        folder /= kind_of(storage.get_patch().scene[scene].lfo[index].shape.value.i);
        text = text_of(storage.get_patch(), scene, index);
    }
    const auto file = file_in_folder(folder, name, extension);
    if (!file) return storage.messages.show_error("This can't be the name of a file: " + name, message_title);
    std::error_code ignored;
    if (!fs::exists(*file, ignored)) return write_preset(*file, text, storage);
    // The answer may come much later. It carries its own file and text, so changes to the
    // modulator until then don't get into the preset.
    storage.messages.ask("The preset '" + name + "' already exists. Are you sure you want to overwrite it?",
                         message_title, [file = *file, text, &storage](bool yes) {
                             if (yes) write_preset(file, text, storage);
                         });
}
