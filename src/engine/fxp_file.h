#pragma once

#include <cstddef>
#include <filesystem>
#include <span>
#include <string>
#include <system_error>
#include <vector>

// Patch files: a 60-byte header, big-endian, then the patch container.
namespace fxp
{
struct Contents
{
    enum State
    {
        unreadable,
        foreign,
        damaged,
        good
    } state;
    std::vector<std::byte> container;
};

Contents read(const std::filesystem::path&);
// Why it failed, if it did.
std::error_code write(const std::filesystem::path&, const std::string& name,
                      std::span<const std::byte> container);
}
