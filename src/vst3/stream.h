#pragma once

#include "pluginterfaces/base/ibstream.h"

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

// Hosts keep projects in streams that differ in how they report their end and what was written.
namespace vst3
{
std::optional<std::vector<std::byte>> read_all(Steinberg::IBStream&); // none when the first read fails
bool write_all(Steinberg::IBStream&, std::span<const std::byte>);
}
