#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

// The file of the user's preferences, as text.
namespace user_defaults_file
{
enum Type
{
    string_type = 1,
    integer_type = 2
};

struct Entry
{
    std::string value;
    int type = 0; // others than the two are kept and answer nobody
    bool operator==(const Entry&) const = default;
};
using Entries = std::map<std::string, Entry, std::less<>>;

struct Contents
{
    std::optional<Entries> entries; // nothing: it isn't ours to rewrite
    std::string other_version;      // that it is from, when that is why
};
Contents read(std::string_view text);
std::string write(const Entries&);
}
