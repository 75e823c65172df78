#pragma once

#include <string>
#include <string_view>

// Lists of files that were linked into the module, made by resources/CMakeLists.txt.
extern "C" const char editor_images[], effects_bank_images[];

std::string_view linked_image(const char* list, std::string_view name); // empty when there is none

std::string image_file_name(std::string_view kind, int id); // "hover", 102 -> "hover00102.svg"
