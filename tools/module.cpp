/*
 * Finds the library within a plug-in bundle that loads on this system, runs its entry function and
 * fetches its factory. The destructor gives the factory back before it runs the exit function.
 */
#include "module.h"

#include "platform/files.h"

#include <stdexcept>
#include <vector>

namespace fs = std::filesystem;

namespace host
{
// The files that bear a bundle's name in its folders, one for each system and kind of processor.
static std::vector<fs::path> libraries_of(const fs::path& module)
{
    if (!fs::is_directory(module)) return {module};
    std::vector<fs::path> files;
    // The canonical path resolves links and dots, so its stem is the bundle's real name: Foo.vst3
    // matches Contents/x86_64-linux/Foo.so. A folder without Contents makes the iterator throw.
    for (const auto& file : fs::recursive_directory_iterator(fs::canonical(module) / "Contents"))
        if (file.is_regular_file() && file.path().stem() == fs::canonical(module).stem())
            files.push_back(file.path());
    return files;
}

Module::Module(const fs::path& path)
{
    std::string why_not = "is no VST 3 module";
    for (const auto& file : libraries_of(path)) // this system loads its own only
        if (library.emplace(file, &why_not); *library) break;
    bool (*enter)(void*) = nullptr;
    bool (*initialise)() = nullptr;
    Steinberg::IPluginFactory* (*get_factory)() = nullptr;
    // Empty when the bundle held no file of its name; then the pointers stay null and the check
    // below throws.
    if (library) {
        library->bind(enter, "ModuleEntry");
        library->bind(initialise, "InitDll");
        library->bind(get_factory, "GetPluginFactory");
    }
    const bool entered = enter ? enter(this) : initialise && initialise();
    // The order counts: the factory is asked for only once the entry function has succeeded.
    if (!entered || !get_factory || !(plugin_factory = get_factory()))
        throw std::runtime_error(platform::path_to_utf8(path) + ": " + why_not);
}

Module::~Module()
{
    plugin_factory->release();
    bool (*leave)() = nullptr;
    library->bind(leave, "ModuleExit");
    if (!leave) library->bind(leave, "ExitDll");
    if (leave) leave();
}
}
