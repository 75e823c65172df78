/*
 * Answers the host about identity, lifetime and buses for a plug-in whose processor and controller
 * are one object. Buses added with addBus land in a table indexed by media type and direction, and
 * the bus queries look them up through findBus, so they share its range check. terminate empties
 * that table and drops the handler, so buses have to be added again after the next initialize.
 */
#include "vst3/single_component.h"

#include <algorithm>
#include <string>

namespace vst3
{

tresult PLUGIN_API SingleComponentEffect::queryInterface(const TUID iid, void** object)
{
    // FUnknown and IPluginBase are each inherited along more than one path, so a plain conversion
    // would be ambiguous. Going through IComponent picks one path and gives the same pointer for
    // FUnknown at each query.
    IComponent* const component = this;
    if (offer<FUnknown>(component, iid, object) || offer<IPluginBase>(component, iid, object) ||
        offer<IComponent>(component, iid, object) || offer<IAudioProcessor>(this, iid, object) ||
        offer<IEditController>(this, iid, object))
        return kResultOk;
    *object = nullptr;
    return kNoInterface;
}

uint32 PLUGIN_API SingleComponentEffect::release()
{
    // Kept in a local, because the counter is gone with the object after the delete.
    const uint32 left = --references;
    if (left == 0) delete this;
    return left;
}

tresult PLUGIN_API SingleComponentEffect::initialize(FUnknown*)
{
    if (initialized) return kResultFalse;
    initialized = true;
    return kResultOk;
}

tresult PLUGIN_API SingleComponentEffect::terminate()
{
    initialized = false;
    componentHandler = nullptr;
    for (auto& directions : buses)
        for (auto& list : directions) list.clear();
    return kResultOk;
}

void SingleComponentEffect::addBus(MediaType media, BusDirection direction, const Bus& bus)
{
    buses[media][direction].push_back(bus);
}

const SingleComponentEffect::Bus* SingleComponentEffect::findBus(MediaType media, BusDirection direction,
                                                                 int32 index) const
{
    if (media < 0 || media > 1 || direction < 0 || direction > 1) return nullptr;
    const auto& list = buses[media][direction];
    return index >= 0 && std::size_t(index) < list.size() ? &list[std::size_t(index)] : nullptr;
}

int32 PLUGIN_API SingleComponentEffect::getBusCount(MediaType media, BusDirection direction)
{
    // Counts up to the first index that findBus refuses, so an unknown media type or direction
    // gives 0.
    int32 count = 0;
    while (findBus(media, direction, count)) ++count;
    return count;
}

tresult PLUGIN_API SingleComponentEffect::getBusInfo(MediaType media, BusDirection direction, int32 index,
                                                     BusInfo& info)
{
    const Bus* bus = findBus(media, direction, index);
    if (!bus) return kInvalidArgument;
    // The copy below leaves out the terminator; this clearing supplies it, as long as the name is
    // shorter than the field.
    info = {};
    info.mediaType = media;
    info.direction = direction;
    info.channelCount = bus->channels;
    info.busType = bus->type;
    info.flags = BusInfo::kDefaultActive;
    std::copy_n(bus->name, std::char_traits<char16_t>::length(bus->name), info.name);
    return kResultOk;
}

tresult PLUGIN_API SingleComponentEffect::activateBus(MediaType media, BusDirection direction, int32 index,
                                                      TBool)
{
    return findBus(media, direction, index) ? kResultOk : kInvalidArgument;
}

tresult PLUGIN_API SingleComponentEffect::getBusArrangement(BusDirection direction, int32 index,
                                                            SpeakerArrangement& arrangement)
{
    const Bus* bus = findBus(kAudio, direction, index);
    if (!bus) return kInvalidArgument;
    arrangement = bus->arrangement;
    return kResultOk;
}

tresult PLUGIN_API SingleComponentEffect::setComponentHandler(IComponentHandler* handler)
{
    componentHandler = handler;
    return kResultOk;
}
}
