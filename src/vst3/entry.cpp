// What the module exports: the plug-in factory and the calls with which hosts open and close a module.
#include "common/base/version.h"
#include "gui/window/view.h"
#include "vst3/editor_view.h"
#include "vst3/plugin_factory.h"
#include "vst3/processor.h"

#include <new>

using namespace vst3;

static const PFactoryInfo maker(program_maker, program_website, "", PFactoryInfo::kUnicode);

// Projects find the synthesizer by this id: it never changes.
static const TUID synthesizer_id = INLINE_UID(0x8F1C5A3E, 0x27B94D60, 0xA4E3071D, 0xC95B62F8);

static FUnknown* createInstance()
{
    auto* processor = new (std::nothrow) OvrinVst3Processor(create_instrument, create_editor_view);
    return processor ? static_cast<IAudioProcessor*>(processor) : nullptr;
}

static const PluginFactory::Class classes[] = {
    {PClassInfo2(synthesizer_id, PClassInfo::kManyInstances, kVstAudioEffectClass, "Ovrin", 0,
                 PlugType::kInstrumentSynth, "", program_version, "VST 3.6.12"),
     createInstance},
};

extern "C" {
IPluginFactory* PLUGIN_API GetPluginFactory()
{
    static PluginFactory factory(maker, classes);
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
