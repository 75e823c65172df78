/*
 * Finds files by name in a list linked into memory, and makes the names to look for.
 */
#include "gui/skin/linked_images.h"

#include <cstdint>
#include <cstdio>

std::string_view linked_image(const char* list, std::string_view name)
{
    struct Head // followed by the text, and by the next one
    {
        char name[24]; // none: the end
        std::uint32_t size, space;
    };
    const auto* head = reinterpret_cast<const Head*>(list);
    while (head->name[0]) {
        const char* text = reinterpret_cast<const char*>(head + 1);
        if (name == head->name) return {text, head->size};
        // The step is space, not size, so the text may be followed by padding before the next
        // head.
        head = reinterpret_cast<const Head*>(text + head->space);
    }
    return {};
}

std::string image_file_name(std::string_view kind, int id)
{
    char number[16];
    std::snprintf(number, sizeof number, "%05d.svg", id);
    return std::string(kind) + number;
}
