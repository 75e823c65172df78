#pragma once

#include <cstddef>
#include <filesystem>
#include <span>
#include <system_error>

// The system's side of platform::write_file, for a folder that is there.
namespace platform
{
std::error_code replace_file(const std::filesystem::path&, std::span<const std::byte>);
}
