#include "common/storage/user_defaults.h"

#include "common/base/numbers.h"
#include "common/base/text.h"
#include "common/base/xml.h"
#include "common/storage/storage.h"
#include "platform/dialogs.h"
#include "platform/files.h"

#include <map>
#include <mutex>
#include <optional>

namespace fs = std::filesystem;

namespace
{
enum Type
{
    text_type = 1,
    integer_type = 2
};

struct Entry
{
    std::string value;
    int type;
};
using Entries = std::map<std::string, Entry, std::less<>>;

std::mutex change_mutex;               // one change at a time reads, changes and writes the file
std::mutex table_mutex;                // over the tables below; never held while a file or the user is asked
std::map<std::string, Entries> tables; // by the folder of the file

// What a file says. One that isn't ours to rewrite, from a later version or damaged, says nothing.
struct Contents
{
    Entries entries;
    bool foreign = false;
};

Contents read(const std::string& path)
{
    const fs::path file = platform::path_from_utf8(path);
    std::error_code ignored;
    if (!fs::exists(file, ignored)) return {};
    TiXmlDocument document;
    const auto text = platform::read_text(file);
    if (!text || !xml::parse(document, *text)) return {{}, true};
    const TiXmlElement* root = xml::child(document, "defaults");
    if (!root) return {{}, true};

    const std::string version = xml::text_attribute(*root, "version");
    if (version != "1") {
        PlatformDialogs::showError(
            "This version of Ovrin only reads version 1 defaults. You user defaults version is " + version +
                ". Defaults ignored",
            "File Version Error");
        return {{}, true};
    }
    Contents contents;
    for (const TiXmlElement& entry : xml::children(*root, "default")) {
        contents.entries[xml::text_attribute(entry, "key")] = {xml::text_attribute(entry, "value"),
                                                               xml::int_attribute(entry, "type").value_or(0)};
    }
    return contents;
}

std::string attribute_text(std::string_view text)
{
    std::string result;
    for (const char c : text) {
        if (c == '&')
            result += "&amp;";
        else if (c == '<')
            result += "&lt;";
        else if (c == '"')
            result += "&quot;";
        else if (static_cast<unsigned char>(c) < ' ')
            result += "&#" + std::to_string(int(c)) + ";";
        else
            result += c;
    }
    return result;
}

std::string file_text(const Entries& entries)
{
    std::string text = "<?xml version = \"1.0\" encoding = \"UTF-8\" ?>\n"
                       "<!-- User Defaults for Ovrin Synthesizer -->\n"
                       "<defaults version=\"1\">\n";
    for (const auto& [key, entry] : entries) {
        text += "  <default key=\"" + attribute_text(key) + "\" value=\"" + attribute_text(entry.value) +
                "\" type=\"" + std::to_string(entry.type) + "\"/>\n";
    }
    return text + "</defaults>\n";
}

// Keeps what another version wrote, or what can perhaps be repaired, under a name that is free.
bool keep_copy(const fs::path& file)
{
    std::error_code ignored;
    fs::path copy;
    for (int n = 1; n == 1 || fs::exists(copy, ignored); ++n) {
        copy = file;
        copy.replace_extension(n == 1 ? ".old.xml" : ".old" + std::to_string(n) + ".xml");
    }
    const auto contents = platform::read_file(file);
    return contents && platform::write_file(copy, *contents);
}

bool update(const OvrinStorage& storage, std::string_view key, std::string_view value, Type type)
{
    const std::lock_guard change(change_mutex);
    const std::string path = UserDefaults::file_path(storage);
    Contents contents = read(path); // with what other programs have changed since
    contents.entries.insert_or_assign(std::string(key), Entry{std::string(value), type});
    {
        const std::lock_guard lock(table_mutex);
        tables[storage.user_default_file_path] = contents.entries;
    }
    const fs::path file = platform::path_from_utf8(path);
    std::error_code ignored; // writing fails then, too
    fs::create_directories(file.parent_path(), ignored);
    if ((!contents.foreign || keep_copy(file)) && platform::write_text(file, file_text(contents.entries)))
        return true;
    PlatformDialogs::showError("Unable to open defaults file '" + path + "' for writing.",
                               "Defaults Not Saved");
    return false;
}

// Looks at an entry of this type, if there is one.
template <typename Look> void look_up(const OvrinStorage& storage, std::string_view key, Type type, Look look)
{
    std::unique_lock lock(table_mutex);
    auto table = tables.find(storage.user_default_file_path);
    if (table == tables.end()) {
        lock.unlock();
        auto entries = read(UserDefaults::file_path(storage)).entries;
        lock.lock();
        table = tables.emplace(storage.user_default_file_path, std::move(entries)).first;
    }
    const auto entry = table->second.find(key);
    if (entry != table->second.end() && entry->second.type == type) look(entry->second.value);
}
}

std::string UserDefaults::file_path(const OvrinStorage& storage)
{
    return combine_path(storage.user_default_file_path, "OvrinUserDefaults.xml");
}

std::string UserDefaults::get_string(const OvrinStorage& storage, std::string_view key,
                                     std::string_view fallback)
{
    if (const auto preset = storage.user_default_overrides.find(key);
        preset != storage.user_default_overrides.end())
        return preset->second.second;
    std::string result(fallback);
    look_up(storage, key, text_type, [&](const std::string& value) { result = value; });
    return result;
}

int UserDefaults::get_int(const OvrinStorage& storage, std::string_view key, int fallback)
{
    if (const auto preset = storage.user_default_overrides.find(key);
        preset != storage.user_default_overrides.end())
        return preset->second.first;
    int result = fallback;
    look_up(storage, key, integer_type,
            [&](const std::string& value) { result = read_int(value).value_or(fallback); });
    return result;
}

bool UserDefaults::set_string(const OvrinStorage& storage, std::string_view key, std::string_view value)
{
    return update(storage, key, value, text_type);
}

bool UserDefaults::set_int(const OvrinStorage& storage, std::string_view key, int value)
{
    return update(storage, key, std::to_string(value), integer_type);
}
