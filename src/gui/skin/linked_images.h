#pragma once

#include <string>
#include <string_view>

// A file that was linked into the module, by its name; empty when there is none.
std::string_view linked_image(std::string_view name);

std::string image_file_name(std::string_view kind, int id); // "hover", 102 -> "hover00102.svg"
