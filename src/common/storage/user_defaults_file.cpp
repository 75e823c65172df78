/*
 * Turns the text of the preferences file into a map of entries and back, without touching the
 * disk. The result of reading keeps three cases apart: entries, perhaps none; another version,
 * which is named; and text that can't be understood, with neither.
 */
#include "common/storage/user_defaults_file.h"

#include "common/base/text.h"
#include "common/base/xml.h"

namespace
{
std::string attribute_text(std::string_view text)
{
    std::string result;
    // Works byte by byte: "a<b" becomes "a&lt;b", while bytes of longer UTF-8 characters, being
    // 128 or more, pass unchanged.
    for (const char c : repaired_utf8(text)) {
        if (c == '&')
            result += "&amp;";
        else if (c == '<')
            result += "&lt;";
        else if (c == '"')
            result += "&quot;";
        else if (static_cast<unsigned char>(c) < ' ') // a reader takes a bare line end for a blank
            result += "&#" + std::to_string(int(c)) + ";";
        else
            result += c;
    }
    return result;
}
}

user_defaults_file::Contents user_defaults_file::read(std::string_view text)
{
    TiXmlDocument document;
    if (!xml::parse(document, text)) return {};
    const TiXmlElement* root = xml::child(document, "defaults");
    if (!root) return {};
    const std::string version = xml::text_attribute(*root, "version");
    if (version != "1") return {{}, version.empty() ? "unknown" : version};

    Entries entries;
    for (const TiXmlElement& entry : xml::children(*root, "default")) {
        // Of two entries with the same key the later one holds. A missing type becomes 0, which no
        // getter asks for.
        entries[xml::text_attribute(entry, "key")] = {xml::text_attribute(entry, "value"),
                                                      xml::int_attribute(entry, "type").value_or(0)};
    }
    return {std::move(entries), {}};
}

std::string user_defaults_file::write(const Entries& entries)
{
    std::string text = "<?xml version = \"1.0\" encoding = \"UTF-8\" ?>\n"
                       "<!-- User Defaults for Ovrin Synthesizer -->\n"
                       "<defaults version=\"1\">\n";
    for (const auto& [key, entry] : entries) {
        // The type is written as it was read, so unknown ones survive a rewrite.
        text += "  <default key=\"" + attribute_text(key) + "\" value=\"" + attribute_text(entry.value) +
                "\" type=\"" + std::to_string(entry.type) + "\"/>\n";
    }
    return text + "</defaults>\n";
}
