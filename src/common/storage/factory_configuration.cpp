/*
 * Reads the two XML files that come with the instrument. The configuration stays in memory as a
 * document whose sections are handed out by name, while the documentation is parsed into a
 * temporary one and only its help addresses are kept, sorted into four maps. Failures are reported
 * and leave the object usable, with whatever was read so far.
 */
#include "common/storage/factory_configuration.h"

#include "common/base/xml.h"
#include "common/storage/messages.h"
#include "platform/files.h"

#include <cstdio>

void FactoryConfiguration::load(const std::string& data_path, Messages& messages)
{
    // The path is joined without a separator, so data_path must end in one.
    const auto text = platform::read_text(platform::path_from_utf8(data_path + "configuration.xml"));
    if (text && xml::parse(document, *text)) return;
    messages.show_error("Cannot find 'configuration.xml' in path '" + data_path +
                            "'. Please reinstall ovrin.",
                        "Ovrin is not properly installed.");
}

TiXmlElement* FactoryConfiguration::get_snapshot_section(const char* name)
{
    // A missing section is added to the document, so callers get an element in any case and a
    // later call finds the same one.
    TiXmlElement* section = document.FirstChildElement(name);
    return section ? section : &xml::add_child(document, name);
}

void FactoryConfiguration::load_documentation(const std::string& data_path, Messages& messages)
{
    const std::string path = data_path + "paramdocumentation.xml";
    const auto text = platform::read_text(platform::path_from_utf8(path));
    TiXmlDocument documentation;
    // Failure here goes to the standard output alone, unlike the dialog for a wrong root element.
    if (!text || !xml::parse(documentation, *text)) {
        std::printf("Unable to load  '\"%s\"'!\nUnable to parse!\nError is:\n%s at row %i, column %i\n",
                    path.c_str(), text ? documentation.ErrorDesc() : "Failed to open file",
                    documentation.ErrorRow() + 1, documentation.ErrorCol() + 1);
        return;
    }
    const TiXmlElement* root = xml::child(documentation, "param-doc");
    if (!root) {
        messages.show_error(
            "Unknown top element in paramdocumentation.xml - not a parameter documentation XML file!",
            "Error");
        return;
    }
    for (const TiXmlElement& entry : xml::children(*root)) read_documentation_entry(entry);
}

void FactoryConfiguration::read_documentation_entry(const TiXmlElement& entry)
{
    const std::string kind = entry.ValueStr();
    if (kind != "ctrl_group" && kind != "param" && kind != "special") {
        std::printf("UNKNOWN %s\n", kind.c_str());
        return;
    }
    const std::string url = xml::text_attribute(entry, "help_url");
    const char* id = entry.Attribute("id");
    // An entry without an address is left out, so a lookup finds either a help page or no key.
    if (url.empty()) return;
    if (kind == "ctrl_group") {
        if (const auto group = xml::int_attribute(entry, "group")) help_url_for_control_group[*group] = url;
    }
    else if (id && kind == "special") {
        help_url_for_special_key[id] = url;
    }
    else if (id) {
        // An entry with a type gets a key of its own and doesn't replace the general one for the
        // same id. When a key comes twice, the later entry wins.
        if (const auto type = xml::int_attribute(entry, "type"))
            help_url_for_parameter_and_type[{id, *type}] = url;
        else
            help_url_for_parameter[id] = url;
    }
}
