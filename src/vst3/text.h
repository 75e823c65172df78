#pragma once

#include "pluginterfaces/vst/vsttypes.h"

#include <string>
#include <string_view>

// Hosts exchange texts as UTF-16 in fields of 128 units; everything else here is UTF-8.
namespace vst3
{
// Cut where it doesn't fit, never inside a character.
void write_text(std::string_view utf8, Steinberg::Vst::String128);
std::string read_text(const Steinberg::Vst::TChar*);
}
