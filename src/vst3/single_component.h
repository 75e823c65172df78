#pragma once

#include "pluginterfaces/base/smartpointer.h"
#include "pluginterfaces/vst/ivstaudioprocessor.h"
#include "pluginterfaces/vst/ivstcomponent.h"
#include "pluginterfaces/vst/ivsteditcontroller.h"

#include <atomic>
#include <cstring>
#include <vector>

namespace vst3
{
using namespace Steinberg;
using namespace Steinberg::Vst;

// A VST 3 plug-in whose audio processor and edit controller are one object: what every such plug-in has,
// apart from its sound, parameters and state.
class SingleComponentEffect : public IComponent, public IAudioProcessor, public IEditController
{
public:
    virtual ~SingleComponentEffect() = default;

    tresult PLUGIN_API queryInterface(const TUID iid, void** object) override;
    uint32 PLUGIN_API addRef() override { return ++references; }
    uint32 PLUGIN_API release() override;

    tresult PLUGIN_API initialize(FUnknown* context) override;
    tresult PLUGIN_API terminate() override;

    // ---- Component
    tresult PLUGIN_API getControllerClassId(TUID) override { return kResultFalse; }
    tresult PLUGIN_API setIoMode(IoMode) override { return kNotImplemented; }
    int32 PLUGIN_API getBusCount(MediaType, BusDirection) override;
    tresult PLUGIN_API getBusInfo(MediaType, BusDirection, int32 index, BusInfo&) override;
    tresult PLUGIN_API getRoutingInfo(RoutingInfo&, RoutingInfo&) override { return kNotImplemented; }
    tresult PLUGIN_API activateBus(MediaType, BusDirection, int32 index, TBool state) override;

    // ---- Audio processor: 32-bit samples, no latency, no tail
    tresult PLUGIN_API getBusArrangement(BusDirection, int32 index, SpeakerArrangement&) override;
    tresult PLUGIN_API canProcessSampleSize(int32 size) override
    {
        return size == kSample32 ? kResultTrue : kResultFalse;
    }
    uint32 PLUGIN_API getLatencySamples() override { return 0; }
    uint32 PLUGIN_API getTailSamples() override { return kNoTail; }

    // ---- Edit controller. The component's state has reached this very object already.
    tresult PLUGIN_API setComponentState(IBStream*) override { return kNotImplemented; }
    tresult PLUGIN_API setComponentHandler(IComponentHandler*) override;

protected:
    struct Bus
    {
        const char16_t* name;
        BusType type;
        int32 channels;
        SpeakerArrangement arrangement; // audio only
    };
    void addBus(MediaType, BusDirection, const Bus&);

    IPtr<IComponentHandler> componentHandler; // none until the host gives it

    // Hands out one face of this object when it is the one asked for.
    template <class Interface> bool offer(Interface* face, const TUID iid, void** object)
    {
        if (std::memcmp(iid, Interface::iid.toTUID(), sizeof(TUID)) != 0) return false;
        addRef();
        *object = face;
        return true;
    }

private:
    const Bus* findBus(MediaType, BusDirection, int32 index) const;

    std::atomic<uint32> references{1};
    bool initialized = false;
    std::vector<Bus> buses[2][2]; // media type, direction
};
}
