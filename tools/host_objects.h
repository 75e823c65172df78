/*
 * Implements the host's side of several VST 3 interfaces on top of vectors and a string view.
 * HostObject answers interface queries and makes reference counting do nothing, so ordinary C++
 * scope decides how long an object lives. The host fills events and parameter points before a
 * process call, and the plug-in reads them by index or appends its own. MemoryStream keeps one
 * position for reading and writing, so after writing one has to seek back before reading the same
 * bytes.
 */
#pragma once

#include "pluginterfaces/base/ibstream.h"
#include "pluginterfaces/vst/ivstevents.h"
#include "pluginterfaces/vst/ivsthostapplication.h"
#include "pluginterfaces/vst/ivstparameterchanges.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

// What a VST 3 host hands to a plug-in, as plain objects that live on the stack or in a container.
namespace host
{
using namespace Steinberg;
using namespace Steinberg::Vst;

// An object that its creator owns: references to it are not counted.
template <class Interface> class HostObject : public Interface
{
public:
    // Knows just the interface itself and FUnknown; for other ids it stores null and fails. With
    // this single inheritance one address serves for both.
    tresult PLUGIN_API queryInterface(const TUID iid, void** object) override
    {
        const bool known = std::memcmp(iid, Interface::iid.toTUID(), sizeof(TUID)) == 0 ||
                           std::memcmp(iid, FUnknown::iid.toTUID(), sizeof(TUID)) == 0;
        *object = known ? this : nullptr;
        return known ? kResultOk : kNoInterface;
    }
    // Neither call changes or deletes anything, so a plug-in has to let go of its pointers before
    // the object's scope ends.
    uint32 PLUGIN_API addRef() override { return 1; }
    uint32 PLUGIN_API release() override { return 1; }
};

class Application final : public HostObject<IHostApplication>
{
public:
    // Keeps a view and no copy, so the characters have to outlive this object.
    explicit Application(std::u16string_view name) : name(name) {}
    tresult PLUGIN_API getName(String128 out) override
    {
        // The buffer holds 128 units and the last is kept for the closing zero: a name of 200
        // units is cut to 127.
        const std::size_t length = std::min<std::size_t>(name.size(), 127);
        std::copy_n(name.data(), length, out);
        out[length] = 0;
        return kResultOk;
    }
    // Offers no objects to plug-ins. The pointer is cleared so that a caller who overlooks the
    // result doesn't use a stale one.
    tresult PLUGIN_API createInstance(TUID, TUID, void** object) override
    {
        *object = nullptr;
        return kNotImplemented;
    }

private:
    std::u16string_view name;
};

// Keeps events in the order they were added and doesn't sort by offset, so whoever fills it has to
// add them in time order.
class EventList final : public HostObject<IEventList>
{
public:
    std::vector<Event> events;

    int32 PLUGIN_API getEventCount() override { return int32(events.size()); }
    tresult PLUGIN_API getEvent(int32 index, Event& event) override
    {
        if (index < 0 || std::size_t(index) >= events.size()) return kInvalidArgument;
        event = events[std::size_t(index)];
        return kResultOk;
    }
    tresult PLUGIN_API addEvent(Event& event) override
    {
        events.push_back(event);
        return kResultOk;
    }
};

// The changes of one parameter within a block. Points are appended as they come, neither sorted
// nor merged when offsets are equal.
class ParameterQueue final : public HostObject<IParamValueQueue>
{
public:
    explicit ParameterQueue(ParamID id) : id(id) {}
    std::vector<std::pair<int32, ParamValue>> points; // offset, value

    ParamID PLUGIN_API getParameterId() override { return id; }
    int32 PLUGIN_API getPointCount() override { return int32(points.size()); }
    tresult PLUGIN_API getPoint(int32 index, int32& offset, ParamValue& value) override
    {
        if (index < 0 || std::size_t(index) >= points.size()) return kInvalidArgument;
        std::tie(offset, value) = points[std::size_t(index)];
        return kResultOk;
    }
    tresult PLUGIN_API addPoint(int32 offset, ParamValue value, int32& index) override
    {
        // Taken before the append, so it is the index the new point will get.
        index = int32(points.size());
        points.emplace_back(offset, value);
        return kResultOk;
    }

private:
    ParamID id;
};

// Holds one queue for each parameter id. The queues lie in a vector, so adding a new parameter may
// move them, and pointers handed out earlier must not be used after that.
class ParameterChanges final : public HostObject<IParameterChanges>
{
public:
    std::vector<ParameterQueue> queues;

    // Two calls for the same id, at offsets 0 and 64, leave one queue with two points. The queue's
    // pointer is used at once, before another queue can move it.
    void add(ParamID id, int32 offset, ParamValue value)
    {
        int32 unused;
        addParameterData(id, unused)->addPoint(offset, value, unused);
    }

    int32 PLUGIN_API getParameterCount() override { return int32(queues.size()); }
    IParamValueQueue* PLUGIN_API getParameterData(int32 index) override
    {
        return index >= 0 && std::size_t(index) < queues.size() ? &queues[std::size_t(index)] : nullptr;
    }
    IParamValueQueue* PLUGIN_API addParameterData(const ParamID& id, int32& index) override
    {
        auto queue =
            std::find_if(queues.begin(), queues.end(), [id](auto& q) { return q.getParameterId() == id; });
        // The iterator is taken from emplace because growing the vector makes the old one invalid.
        if (queue == queues.end()) queue = queues.emplace(queue, id);
        index = int32(queue - queues.begin());
        return &*queue;
    }
};

// The position stays between 0 and the size of `data` through the methods here. Code that shortens
// `data` directly would break this, and read subtracts the one from the other.
class MemoryStream final : public HostObject<IBStream>
{
public:
    std::vector<std::byte> data;

    tresult PLUGIN_API read(void* buffer, int32 size, int32* count) override
    {
        // A negative size reads nothing, and reading past the end gives what is left: with 10
        // bytes and the position at 8, asking for 4 yields 2. This still counts as success, so the
        // caller has to look at `count`.
        const auto available =
            int32(std::min<std::size_t>(std::size_t(std::max(size, 0)), data.size() - position));
        std::copy_n(data.data() + position, available, static_cast<std::byte*>(buffer));
        position += std::size_t(available);
        if (count) *count = available;
        return kResultOk;
    }
    tresult PLUGIN_API write(void* buffer, int32 size, int32* count) override
    {
        if (size < 0) return kInvalidArgument;
        // Overwrites what is there and grows just when the end is passed: 4 bytes written at
        // position 8 of 10 make 12. It never shrinks the data.
        data.resize(std::max(data.size(), position + std::size_t(size)));
        std::copy_n(static_cast<const std::byte*>(buffer), size, data.data() + position);
        position += std::size_t(size);
        if (count) *count = size;
        return kResultOk;
    }
    tresult PLUGIN_API seek(int64 offset, int32 mode, int64* result) override
    {
        // A mode that is neither set nor current counts from the end.
        const int64 origin = mode == kIBSeekSet   ? 0
                             : mode == kIBSeekCur ? int64(position)
                                                  : int64(data.size());
        // A target outside the data lands on the nearer end instead of failing.
        position = std::size_t(std::clamp<int64>(origin + offset, 0, int64(data.size())));
        return tell(result);
    }
    tresult PLUGIN_API tell(int64* result) override
    {
        if (result) *result = int64(position);
        return kResultOk;
    }

private:
    std::size_t position = 0;
};
}
