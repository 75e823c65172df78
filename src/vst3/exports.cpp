// What every module exports: the plug-in factory and the calls with which hosts open and close a module.
#include "common/base/version.h"
#include "gui/window/view.h"
#include "vst3/plugin_factory.h"

using namespace vst3;

extern "C" {
IPluginFactory* PLUGIN_API GetPluginFactory()
{
    static const PFactoryInfo maker("Ovrin Synth Team", program_website, "", PFactoryInfo::kUnicode);
    static PluginFactory factory(maker, classes_of_module());
    factory.addRef();
    return &factory;
}

bool InitDll()
{
    return true;
}
bool ExitDll()
{
    end_windows();
    return true;
}
bool ModuleEntry(void*)
{
    return true;
}
bool ModuleExit()
{
    end_windows();
    return true;
}
}
