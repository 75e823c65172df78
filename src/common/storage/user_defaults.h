#pragma once

#include <string>

class OvrinStorage;

// The user's preferences: one file shared by all instances, read on first use and rewritten on every change.
namespace UserDefaults
{
std::string get_string(const OvrinStorage&, const std::string& key, const std::string& fallback);
int get_int(const OvrinStorage&, const std::string& key, int fallback);
bool set_string(const OvrinStorage&, const std::string& key, const std::string& value);
bool set_int(const OvrinStorage&, const std::string& key, int value);
std::string file_path(const OvrinStorage&);
} // namespace UserDefaults
