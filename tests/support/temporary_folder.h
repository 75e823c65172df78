/*
 * Gives a test a fresh folder below the system's temporary one and deletes it with all its
 * contents when the object goes. Names are taken as UTF-8 and relative to that folder.
 */
#pragma once

#include "platform/files.h"

#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>
#include <string>

// A folder of its own for one test, gone afterwards.
class TemporaryFolder
{
public:
    TemporaryFolder()
    {
        std::random_device random;
        // create_directory says false when the name is taken, and another number is tried. Other
        // failures throw.
        do root = std::filesystem::temp_directory_path() / ("ovrin-test." + std::to_string(random()));
        while (!std::filesystem::create_directory(root));
        // Set afterwards, because the umask may take bits away at creation. Other users can then
        // write here too.
        std::filesystem::permissions(root, std::filesystem::perms(0777));
    }
    ~TemporaryFolder()
    {
        // A destructor must not throw, so what can't be removed is left behind.
        std::error_code ignored;
        std::filesystem::remove_all(root, ignored);
    }
    // A copy would delete the folder while the other still uses it.
    TemporaryFolder(const TemporaryFolder&) = delete;

    std::filesystem::path operator/(std::string_view name) const
    {
        return root / platform::path_from_utf8(name);
    }
    const std::filesystem::path& path() const { return root; }

    // Makes the folders that it needs.
    std::filesystem::path write(std::string_view name, const std::string& text) const
    {
        const auto path = *this / name;
        std::filesystem::create_directories(path.parent_path());
        // The stream closes at the end of this statement, so the text is out before the path is
        // returned.
        std::ofstream(path, std::ios::binary) << text;
        return path;
    }
    std::string read(std::string_view name) const
    {
        std::ostringstream text;
        // A file that can't be opened gives an empty text, not an error.
        text << std::ifstream(*this / name, std::ios::binary).rdbuf();
        return text.str();
    }
    std::size_t files() const
    {
        std::size_t count = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root))
            count += !entry.is_directory();
        return count;
    }

private:
    std::filesystem::path root;
};
