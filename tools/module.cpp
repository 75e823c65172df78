#include "module.h"

#include <dlfcn.h>
#include <stdexcept>

namespace host
{
static std::filesystem::path library_of(const std::filesystem::path& module)
{
    if (!std::filesystem::is_directory(module)) return module;
    const std::string name = std::filesystem::canonical(module).stem().string() + ".so";
    for (const auto& folder : std::filesystem::directory_iterator(module / "Contents"))
        if (folder.path().filename().string().ends_with("-linux")) return folder.path() / name;
    throw std::runtime_error(module.string() + " has no library for this system");
}

Module::Module(const std::filesystem::path& path)
{
    // Never unloaded: sanitizers name the functions of a leak or race only while the library is there.
    library = dlopen(library_of(path).c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (!library) throw std::runtime_error(dlerror());
    const auto enter = reinterpret_cast<bool (*)(void*)>(dlsym(library, "ModuleEntry"));
    const auto get_factory =
        reinterpret_cast<Steinberg::IPluginFactory* (*)()>(dlsym(library, "GetPluginFactory"));
    if (!enter || !get_factory || !enter(library) || !(plugin_factory = get_factory()))
        throw std::runtime_error(path.string() + " is no VST 3 module");
}

Module::~Module()
{
    plugin_factory->release();
    if (const auto leave = reinterpret_cast<bool (*)()>(dlsym(library, "ModuleExit"))) leave();
    dlclose(library);
}
} // namespace host
