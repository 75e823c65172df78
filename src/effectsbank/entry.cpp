// The classes in the module of the effects bank.
#include "common/base/version.h"
#include "effectsbank/front_end.h"
#include "platform/desktop.h"
#include "vst3/plugin_factory.h"

#include <new>

using namespace vst3;

// Projects find the effects bank by this id: it never changes.
static const TUID bank_id = INLINE_UID(0xABCDEF01, 0x9182FAEB, 0x4D727651, 0x4F465842);

// Nobody waits for an answer here: what the shared code has to say goes to the host's console.
static int showErrorOnConsole(PlatformDialogs::Kind, const std::string& message, const std::string& title)
{
    platform::write_to_error_stream("Ovrin Error\n" + title + "\n" + message + "\n");
    return 1;
}

static FUnknown* create_instance()
{
    PlatformDialogs::set_sink(showErrorOnConsole);
    auto* bank = new (std::nothrow) FxBankFrontEnd([] { return std::make_shared<OvrinfxAudioProcessor>(); });
    return bank ? static_cast<IAudioProcessor*>(bank) : nullptr;
}

static const PluginFactory::Class classes[] = {
    {PClassInfo2(bank_id, PClassInfo::kManyInstances, kVstAudioEffectClass, "OvrinEffectsBank", 0,
                 PlugType::kFx, "", program_version, "VST 3.6.12"),
     create_instance},
};

std::span<const PluginFactory::Class> vst3::classes_of_module()
{
    return classes;
}
