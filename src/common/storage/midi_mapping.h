#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

class TiXmlNode;

// Which MIDI controllers move which parameters and macros. A part that its file doesn't have changes nothing,
// nor do numbers that no parameter or macro has.
struct MidiMapping
{
    std::optional<std::map<int, int>> parameters; // id -> controller, of the global section and of scene A
    std::optional<std::map<int, int>> macros;     // macro -> controller

    static constexpr int bindable_parameters = 384; // scene B follows scene A
};

// The two kinds of files that hold one: the defaults of all new instances,
// and mappings that the user has named.
namespace midi_mapping_file
{
MidiMapping read_defaults(const TiXmlNode& parent); // the element "midiconfig", or the factory configuration
std::string write_defaults(const MidiMapping&);

struct Named
{
    std::string name;
    MidiMapping mapping;
};
std::optional<Named> read_named(std::string_view text); // nothing for a text that is no mapping
std::string write_named(const Named&);
}
