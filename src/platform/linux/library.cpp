#include "platform/library.h"

#include <dlfcn.h>

namespace platform
{
Library::Library(const std::string& name)
    : handle(dlopen(("lib" + name + ".so").c_str(), RTLD_NOW | RTLD_LOCAL))
{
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
