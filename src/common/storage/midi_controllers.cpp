// The storage's MIDI controllers: which ones move which parameters, and the files that keep them.

#include "common/base/text.h"
#include "common/base/xml.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/file_names.h"
#include "common/storage/storage.h"
#include "platform/files.h"
#include "platform/threads.h"

#include <optional>
#include <vector>

namespace fs = std::filesystem;

namespace
{
// No file, for a name that can't be one, and a failed write end in the same message, which is why
// the path to show comes separately.
void save(Messages& messages, const std::optional<fs::path>& file, const std::string& shown_path,
          const std::string& text)
{
    if (file && platform::write_text(*file, text)) return;
    messages.show_error("Unable to save MIDI settings to '" + shown_path + "'!", "Error");
}
}

MidiMapping OvrinStorage::current_midi_mapping() const
{
    MidiMapping mapping{.parameters = std::map<int, int>(), .macros = std::map<int, int>()};
    // A negative number means no controller. Such a parameter gets no entry, and applying the
    // mapping clears it all the same, while the macros below are listed with whatever they have.
    for (int id = 0; id < MidiMapping::bindable_parameters; ++id)
        if (const int controller = get_patch().param_ptr[id]->midictrl; controller >= 0)
            (*mapping.parameters)[id] = controller;
    for (int macro = 0; macro < n_macros; ++macro) (*mapping.macros)[macro] = controllers[macro];
    return mapping;
}

// A parameter part that is there but empty unbinds them all, while a missing one leaves them
// alone. Of the macros, only those listed change.
void OvrinStorage::apply_midi_mapping(const MidiMapping& mapping)
{
    if (mapping.parameters) {
        // Has to come before the loop, which would otherwise lose what it sets.
        get_patch().clear_controllers();
        // The ids come from files as they are, so the range is checked here, before they reach the
        // patch.
        for (const auto& [id, controller] : *mapping.parameters)
            if (id >= 0 && id < MidiMapping::bindable_parameters) get_patch().set_controller(id, controller);
    }
    if (mapping.macros)
        for (const auto& [macro, controller] : *mapping.macros)
            if (macro >= 0 && macro < n_macros) controllers[macro] = controller;
}

// The configuration comes first, and the user's file replaces whole parts of it, not single
// entries: a file with parameters only keeps the macros of the configuration. A file that is
// missing or doesn't parse changes nothing.
void OvrinStorage::load_midi_defaults()
{
    const auto text =
        platform::read_text(platform::path_from_utf8(combine_path(user_data_path, "OvrinMIDIDefaults.xml")));
    MidiMapping mapping = midi_mapping_file::read_defaults(configuration->document);
    TiXmlDocument document;
    if (text && xml::parse(document, *text)) {
        if (const TiXmlElement* root = xml::child(document, "midiconfig")) {
            const MidiMapping own = midi_mapping_file::read_defaults(*root);
            if (own.parameters) mapping.parameters = own.parameters;
            if (own.macros) mapping.macros = own.macros;
        }
    }
    apply_midi_mapping(mapping);
}

// Writes both parts, so from then on the file covers both parts of the configuration.
void OvrinStorage::save_midi_defaults()
{
    const std::string path = combine_path(user_data_path, "OvrinMIDIDefaults.xml");
    save(messages, platform::path_from_utf8(path), path,
         midi_mapping_file::write_defaults(current_midi_mapping()));
}

void OvrinStorage::refresh_midi_mapping_list()
{
    // Emptied before the folder is looked for, so that no old mapping stays in the list when the
    // folder is gone.
    user_midi_mappings.clear();
    const fs::path folder = platform::path_from_utf8(user_midi_mappings_path);
    std::error_code error;
    if (!fs::exists(folder, error)) return;
    std::vector<fs::path> files;
    fs::directory_iterator entry(folder, error);
    // An error ends the loop without throwing. The files found until then are still loaded, and
    // the error is told at the end.
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == ".ovrmid") files.push_back(entry->path());
    std::vector<std::optional<std::string>> texts(files.size());
    platform::share_work(files.size(), [&](std::size_t i) { texts[i] = platform::read_text(files[i]); });
    // The name comes from inside the file, not from the file's own name. If two files have the
    // same one, the first that was listed stays.
    for (const auto& text : texts)
        if (auto named = text ? midi_mapping_file::read_named(*text) : std::nullopt)
            user_midi_mappings.try_emplace(std::move(named->name), std::move(named->mapping));
    if (error)
        messages.show_error("Experienced file system error when loading MIDI settings. " +
                                std::string(fs::filesystem_error("Cannot read folder", folder, error).what()),
                            "FileSystem Error");
}

void OvrinStorage::load_midi_mapping(const std::string& name)
{
    const auto found = user_midi_mappings.find(name);
    if (found != user_midi_mappings.end()) apply_midi_mapping(found->second);
}

void OvrinStorage::save_midi_mapping(const std::string& name)
{
    const auto file = file_in_folder(platform::path_from_utf8(user_midi_mappings_path), name, ".ovrmid");
    // The text is made now, so a later answer writes the mapping as it was when the user asked to
    // save it.
    const auto write = [this, file, path = combine_path(user_midi_mappings_path, name + ".ovrmid"),
                        text = midi_mapping_file::write_named({name, current_midi_mapping()})](bool yes) {
        if (!yes) return;
        save(messages, file, path, text);
        refresh_midi_mapping_list();
    };
    std::error_code ignored;
    // Without a file there is nothing to ask about, and write(true) leads to the error message in
    // save.
    if (!file || !fs::exists(*file, ignored)) return write(true);
    messages.ask("The MIDI mapping '" + name + "' already exists. Are you sure you want to overwrite it?",
                 "Overwrite MIDI mapping", write);
}
