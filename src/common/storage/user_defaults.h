#pragma once

#include <string>
#include <string_view>

class OvrinStorage;

// The user's preferences: one file shared by all instances, read on first use and rewritten on every change.
// Getters never wait for a file that another instance writes.
namespace UserDefaults
{
std::string get_string(const OvrinStorage&, std::string_view key, std::string_view fallback);
int get_int(const OvrinStorage&, std::string_view key, int fallback);

// False when the file can't be written; the value then holds until the next change, and the user is told.
bool set_string(const OvrinStorage&, std::string_view key, std::string_view value);
bool set_int(const OvrinStorage&, std::string_view key, int value);

std::string file_path(const OvrinStorage&);
}
