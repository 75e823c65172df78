#pragma once

#include "platform/library.h"

#include "pluginterfaces/base/ipluginbase.h"

#include <filesystem>
#include <optional>

namespace host
{
// A plug-in's shared library, open while this lives.
class Module
{
public:
    explicit Module(const std::filesystem::path&); // a bundle or the library itself
    ~Module();
    Module(const Module&) = delete;

    Steinberg::IPluginFactory& factory() { return *plugin_factory; }

private:
    std::optional<platform::Library> library;
    Steinberg::IPluginFactory* plugin_factory = nullptr;
};
}
