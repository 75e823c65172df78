#include "platform/library.h"

#include <dlfcn.h>

namespace platform
{
Library::Library(const char* name)
    : handle(dlopen((std::string("lib") + name + ".so").c_str(), RTLD_NOW | RTLD_LOCAL))
{
}

// Never unloaded: sanitizers name the functions of a leak or race only while the library is there.
Library::Library(const std::filesystem::path& file, std::string* why_not)
    : handle(dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE))
{
    if (!handle && why_not) *why_not = dlerror();
}

Library::~Library()
{
    if (handle) dlclose(handle);
}

Library::AnyFunction Library::find(const char* name) const
{
    return handle ? reinterpret_cast<AnyFunction>(dlsym(handle, name)) : nullptr;
}
}
