#pragma once

#include "pluginterfaces/base/ipluginbase.h"

#include <atomic>
#include <span>

namespace vst3
{
using namespace Steinberg;

// The module's catalogue: tells the host who made it and which classes it has, and makes their objects.
class PluginFactory final : public IPluginFactory3
{
public:
    struct Class
    {
        PClassInfo2 info;
        FUnknown* (*create)(); // null when there is no memory
    };
    PluginFactory(const PFactoryInfo& maker, std::span<const Class> classes) : maker(maker), classes(classes)
    {
    }

    tresult PLUGIN_API queryInterface(const TUID iid, void** object) override;
    uint32 PLUGIN_API addRef() override { return ++references; }
    uint32 PLUGIN_API release() override { return --references; } // lives as long as the module

    tresult PLUGIN_API getFactoryInfo(PFactoryInfo*) override;
    int32 PLUGIN_API countClasses() override { return int32(classes.size()); }
    tresult PLUGIN_API getClassInfo(int32 index, PClassInfo*) override;
    tresult PLUGIN_API getClassInfo2(int32 index, PClassInfo2*) override;
    tresult PLUGIN_API getClassInfoUnicode(int32 index, PClassInfoW*) override;
    tresult PLUGIN_API createInstance(FIDString class_id, FIDString iid, void** object) override;
    tresult PLUGIN_API setHostContext(FUnknown*) override { return kNotImplemented; }

private:
    const Class* find(int32 index) const
    {
        return index >= 0 && std::size_t(index) < classes.size() ? &classes[std::size_t(index)] : nullptr;
    }

    PFactoryInfo maker;
    std::span<const Class> classes;
    std::atomic<uint32> references{0};
};
}
