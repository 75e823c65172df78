#pragma once

#include <tinyxml.h>

#include <map>
#include <string>
#include <unordered_map>
#include <utility>

class Messages;

// What comes with the instrument as XML: the types and snapshots of the menus, default MIDI bindings, and
// where help on each control is found. It lives as long as the storage, so that menus may keep pointers to
// its elements.
class FactoryConfiguration
{
public:
    // These tell the user, or the standard output, what is missing.
    void load(const std::string& data_path, Messages&);
    void load_documentation(const std::string& data_path, Messages&);

    // "osc" or "fx": the types, each with its snapshots. An empty section when there is none.
    TiXmlElement* get_snapshot_section(const char* name);

    TiXmlDocument document;

    // Help addresses by control group; by a parameter's UI identifier, where the type of its oscillator or
    // effect comes first; and by the editor's own keys.
    std::unordered_map<int, std::string> help_url_for_control_group;
    std::map<std::string, std::string> help_url_for_parameter;
    std::map<std::pair<std::string, int>, std::string> help_url_for_parameter_and_type;
    std::map<std::string, std::string> help_url_for_special_key;

private:
    void read_documentation_entry(const TiXmlElement&);
};
