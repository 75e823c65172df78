/*
 * Turns a MidiMapping into XML and back, for two kinds of files that differ in their words. read
 * and write take a table of these words and go through the two sections, midictrl for parameters
 * and customctrl for macros. A section that is absent stays absent in both directions, which is
 * not the same as an empty one: applying an empty parameter section unbinds them all. Numbers are
 * passed on without a check of their range.
 */
#include "common/storage/midi_mapping.h"

#include "common/base/xml.h"

namespace
{
// Both kinds of files say the same in other words.
struct Words
{
    const char* parameter_entry;
    const char* macro_entry;
    // Only the macros need a word of their own for the index; parameters have "p" in both kinds.
    const char* macro_index;
    const char* controller;
};
constexpr Words defaults_words = {"entry", "entry", "p", "ctrl"};
// Here "ctrl" is the element of a macro, while in the defaults it is the attribute with the
// controller.
constexpr Words named_words = {"map", "ctrl", "i", "cc"};

std::optional<std::map<int, int>> read_section(const TiXmlNode& parent, const char* section,
                                               const char* entry_name, const char* index_name,
                                               const char* controller_name)
{
    const TiXmlElement* element = xml::child(parent, section);
    if (!element) return {};
    std::map<int, int> result;
    for (const TiXmlElement& entry : xml::children(*element, entry_name)) {
        const auto index = xml::int_attribute(entry, index_name);
        const auto controller = xml::int_attribute(entry, controller_name);
        // An entry without one of its numbers is left out. For a repeated index the last entry
        // counts: 5 with 20 and then 5 with 30 gives 30.
        if (index && controller) result[*index] = *controller;
    }
    return result;
}

MidiMapping read(const TiXmlNode& parent, const Words& words)
{
    return {read_section(parent, "midictrl", words.parameter_entry, "p", words.controller),
            read_section(parent, "customctrl", words.macro_entry, words.macro_index, words.controller)};
}

void write_section(TiXmlNode& parent, const char* section, const char* entry_name, const char* index_name,
                   const char* controller_name, const std::optional<std::map<int, int>>& entries)
{
    // An empty map still gets its element, so that it reads back as empty and not as absent.
    if (!entries) return;
    TiXmlElement& element = xml::add_child(parent, section);
    for (const auto& [index, controller] : *entries) {
        TiXmlElement& entry = xml::add_child(element, entry_name);
        xml::set_int(entry, index_name, index);
        xml::set_int(entry, controller_name, controller);
    }
}

std::string write(TiXmlDocument& document, TiXmlElement& root, const MidiMapping& mapping, const Words& words)
{
    write_section(root, "midictrl", words.parameter_entry, "p", words.controller, mapping.parameters);
    write_section(root, "customctrl", words.macro_entry, words.macro_index, words.controller, mapping.macros);
    TiXmlPrinter printer; // these files have no declaration
    document.Accept(&printer);
    return printer.Str();
}
}

MidiMapping midi_mapping_file::read_defaults(const TiXmlNode& parent)
{
    return read(parent, defaults_words);
}

std::string midi_mapping_file::write_defaults(const MidiMapping& mapping)
{
    TiXmlDocument document;
    // The root belongs to the document, so filling it fills what is printed.
    return write(document, xml::add_child(document, "midiconfig"), mapping, defaults_words);
}

// Only the root element and its name are required. A text with neither section is still a mapping,
// one that changes nothing.
std::optional<midi_mapping_file::Named> midi_mapping_file::read_named(std::string_view text)
{
    TiXmlDocument document;
    if (!xml::parse(document, text)) return {};
    const TiXmlElement* root = xml::child(document, "ovrin-midi");
    if (!root || !root->Attribute("name")) return {};
    return Named{xml::text_attribute(*root, "name"), read(*root, named_words)};
}

std::string midi_mapping_file::write_named(const Named& named)
{
    TiXmlDocument document;
    TiXmlElement& root = xml::add_child(document, "ovrin-midi");
    xml::set_int(root, "revision", 16);
    xml::set_text(root, "name", named.name);
    return write(document, root, named.mapping, named_words);
}
