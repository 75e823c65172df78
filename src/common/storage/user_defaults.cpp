#include "common/storage/user_defaults.h"

#include "common/base/numbers.h"
#include "common/base/text.h"
#include "common/storage/storage.h"
#include "common/storage/user_defaults_file.h"
#include "platform/files.h"

#include <map>
#include <mutex>
#include <optional>

namespace fs = std::filesystem;

using namespace user_defaults_file;

namespace
{
std::mutex change_mutex; // one change at a time reads, changes and writes the file
std::mutex table_mutex;  // over the tables below; never held while a file or the user is asked
auto& tables = *new std::map<std::string, Entries>; // by the folder of the file. Asked until the very end

// Tells the user about a file from another version. Nothing for one that can't be read now.
std::optional<Contents> read_file(const OvrinStorage& storage)
{
    const fs::path file = platform::path_from_utf8(UserDefaults::file_path(storage));
    std::error_code unknown;
    if (!fs::exists(file, unknown) && !unknown) return Contents{Entries(), {}};
    const auto text = platform::read_text(file);
    if (!text) return {};
    Contents contents = read(*text);
    if (!contents.other_version.empty())
        storage.messages.show_error(
            "This version of Ovrin only reads version 1 defaults. You user defaults version is " +
                contents.other_version + ". Defaults ignored",
            "File Version Error");
    return contents;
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
    const auto contents = read_file(storage); // with what other programs have changed since
    Entries entries;
    {
        const std::lock_guard lock(table_mutex);
        Entries& table = tables[storage.user_default_file_path];
        if (contents) table = contents->entries.value_or(Entries());
        table.insert_or_assign(std::string(key), Entry{std::string(value), type});
        entries = table;
    }
    const fs::path file = platform::path_from_utf8(path);
    const bool can_replace = contents && (contents->entries || keep_copy(file));
    if (can_replace && platform::write_text(file, write(entries))) return true;
    storage.messages.show_error("Unable to open defaults file '" + path + "' for writing.",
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
        auto entries = read_file(storage).value_or(Contents()).entries.value_or(Entries());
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
    look_up(storage, key, string_type, [&](const std::string& value) { result = value; });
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
    return update(storage, key, value, string_type);
}

bool UserDefaults::set_int(const OvrinStorage& storage, std::string_view key, int value)
{
    return update(storage, key, std::to_string(value), integer_type);
}
