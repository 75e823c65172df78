/*
 * Tries the input as three kinds of settings file in turn; a reader that refuses it just skips its
 * part. What a reader accepts is written, read again and compared, and any difference aborts. The
 * readers are independent, so one input may pass through several of them.
 */
#include "common/base/xml.h"
#include "common/storage/midi_mapping.h"
#include "common/storage/user_defaults_file.h"
#include "fuzz.h"

#include <cstdlib>

// The files of the user's settings: preferences, default MIDI bindings and named MIDI mappings. What was read
// is written and must read back as the same.

namespace
{
void require(bool condition)
{
    if (!condition) std::abort();
}

// Compares the bindings alone; the name of a named mapping is left out.
bool same(const MidiMapping& a, const MidiMapping& b)
{
    return a.parameters == b.parameters && a.macros == b.macros;
}

// A document without the element counts as an empty mapping, so any well-formed XML goes through
// writing and reading.
MidiMapping read_defaults(const TiXmlDocument& document)
{
    const TiXmlElement* root = xml::child(document, "midiconfig");
    return root ? midi_mapping_file::read_defaults(*root) : MidiMapping();
}
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const std::string_view text(reinterpret_cast<const char*>(data), size);

    if (const auto first = user_defaults_file::read(text).entries) {
        // The first round need only keep the number of entries, since writing may change how a
        // value looks. From the second round on nothing may change.
        const auto preferences = user_defaults_file::read(user_defaults_file::write(*first)).entries;
        require(preferences && preferences->size() == first->size());
        require(user_defaults_file::read(user_defaults_file::write(*preferences)).entries == preferences);
    }
    if (const auto named = midi_mapping_file::read_named(text)) {
        const auto again = midi_mapping_file::read_named(midi_mapping_file::write_named(*named));
        require(again && same(again->mapping, named->mapping));
    }
    TiXmlDocument document;
    if (xml::parse(document, text)) {
        // Holds a mapping of its own, because the same document is parsed into again on the next
        // line.
        const MidiMapping defaults = read_defaults(document);
        require(xml::parse(document, midi_mapping_file::write_defaults(defaults)));
        require(same(read_defaults(document), defaults));
    }
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    const MidiMapping mapping{.parameters = {{{0, 1}, {200, 74}}}, .macros = {{{0, 41}, {7, 48}}}};
    // Quotes, &, <, > and a line break are there because XML has to escape them or may alter them.
    return {user_defaults_file::write({{"skin", {"\"A\" & <B>\n", user_defaults_file::string_type}},
                                       {"middleC", {"-1", user_defaults_file::integer_type}}}),
            midi_mapping_file::write_defaults(mapping),
            midi_mapping_file::write_named({"Drums & \"Bass\"", mapping})};
}
