/*
 * Finds the folders for data and documents from the environment, the user's configuration and the
 * home folder, in that order where they apply. An empty path means "not found" throughout, and
 * each step hands on to the next when it gets one. The module's own file comes from the dynamic
 * linker instead.
 */
#include "platform/files.h"

#include <cstdlib>

#include <dlfcn.h>
#include <link.h>
#include <pwd.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
// A relative value counts as unset, since it would depend on the host's current folder.
fs::path absolute_path_in(const char* variable)
{
    const char* value = std::getenv(variable);
    return value && *value == '/' ? fs::path(value) : fs::path();
}

fs::path home_folder()
{
    if (auto home = absolute_path_in("HOME"); !home.empty()) return home;
    // Without a usable HOME, the user database knows the folder.
    const passwd* user = ::getpwuid(::getuid());
    return user && user->pw_dir ? fs::path(user->pw_dir) : fs::path();
}

fs::path below_home(const char* folder)
{
    const auto home = home_folder();
    return home.empty() ? home : home / folder;
}

// The file that xdg-user-dir reads. Its lines are XDG_NAME_DIR="$HOME/folder" or XDG_NAME_DIR="/folder".
fs::path user_folder(std::string_view name)
{
    auto configuration = absolute_path_in("XDG_CONFIG_HOME");
    if (configuration.empty()) configuration = below_home(".config");
    const std::string text = platform::read_text(configuration / "user-dirs.dirs").value_or("");
    const std::string start = "\n" + std::string(name) + "=\"";
    // The line break put in front lets the first line match too, and keeps out lines that start
    // with "#". The last match wins.
    const auto found = ("\n" + text).rfind(start);
    if (found == std::string::npos) return absolute_path_in(std::string(name).c_str());
    // One less, because text lacks that line break. For XDG_DOCUMENTS_DIR="$HOME/Docs" as the
    // first line, found is 0 and start has 20 characters, so the folder begins at 19.
    const auto from = found + start.size() - 1;
    std::string_view folder = std::string_view(text).substr(from, text.find('"', from) - from);
    if (folder.starts_with("$HOME")) {
        // The slashes after it must go as well: home / "/Docs" would be "/Docs", without the home
        // folder.
        folder.remove_prefix(5);
        while (folder.starts_with('/')) folder.remove_prefix(1);
        return folder.empty() ? home_folder() : home_folder() / folder;
    }
    return folder.starts_with('/') ? fs::path(folder) : fs::path();
}
}

fs::path platform::module_file()
{
    Dl_info info;
    link_map* module = nullptr;
    const auto here = reinterpret_cast<const void*>(&platform::module_file);
    // Asks which loaded module holds the address of this very function.
    if (!::dladdr1(here, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) || !module) return {};
    std::error_code error;
    // The linker leaves the name of the main program empty.
    if (!module->l_name || !*module->l_name)
        return fs::read_symlink("/proc/self/exe", error); // the program itself
    return fs::absolute(module->l_name, error);
}

fs::path platform::common_data_folder()
{
    return OVRIN_COMMON_DATA;
}

fs::path platform::local_data_folder()
{
    const auto folder = absolute_path_in("XDG_DATA_HOME");
    return folder.empty() ? below_home(".local/share") : folder;
}

fs::path platform::documents_folder()
{
    const auto folder = user_folder("XDG_DOCUMENTS_DIR");
    return folder.empty() ? below_home("Documents") : folder;
}
