/*
 * Answers a host's questions about a fixed list of classes and creates their objects. The host
 * walks the list by index through the getClassInfo methods, which give the same entry in three
 * formats, then passes a class id to createInstance.
 */
#include "vst3/plugin_factory.h"

#include <cstring>

namespace vst3
{
static bool same_id(const void* a, const void* b)
{
    // Ids are 16 raw bytes, not text, and may contain zeros, so a string comparison would stop too
    // early.
    return std::memcmp(a, b, sizeof(TUID)) == 0;
}

tresult PLUGIN_API PluginFactory::queryInterface(const TUID iid, void** object)
{
    for (const FUID* known :
         {&FUnknown::iid, &IPluginFactory::iid, &IPluginFactory2::iid, &IPluginFactory3::iid})
        if (same_id(iid, known->toTUID())) {
            // The four interfaces form one line of inheritance, so one pointer serves them all.
            // The reference taken here belongs to the caller.
            addRef();
            *object = static_cast<IPluginFactory3*>(this);
            return kResultOk;
        }
    *object = nullptr;
    return kNoInterface;
}

tresult PLUGIN_API PluginFactory::getFactoryInfo(PFactoryInfo* info)
{
    if (!info) return kInvalidArgument;
    *info = maker;
    return kResultOk;
}

tresult PLUGIN_API PluginFactory::getClassInfo(int32 index, PClassInfo* info)
{
    const Class* entry = find(index);
    if (!entry || !info) return kInvalidArgument;
    *info = PClassInfo(entry->info.cid, entry->info.cardinality, entry->info.category, entry->info.name);
    return kResultOk;
}

tresult PLUGIN_API PluginFactory::getClassInfo2(int32 index, PClassInfo2* info)
{
    const Class* entry = find(index);
    if (!entry || !info) return kInvalidArgument;
    *info = entry->info;
    return kResultOk;
}

tresult PLUGIN_API PluginFactory::getClassInfoUnicode(int32 index, PClassInfoW* info)
{
    const Class* entry = find(index);
    if (!entry || !info) return kInvalidArgument;
    *info = {};
    info->fromAscii(entry->info);
    return kResultOk;
}

tresult PLUGIN_API PluginFactory::createInstance(FIDString class_id, FIDString iid, void** object)
{
    if (!object) return kInvalidArgument;
    *object = nullptr;
    if (!class_id || !iid) return kInvalidArgument;
    for (const Class& entry : classes) {
        if (!same_id(class_id, entry.info.cid)) continue;
        FUnknown* instance = entry.create();
        if (!instance) return kOutOfMemory;
        const tresult result = instance->queryInterface(*reinterpret_cast<const TUID*>(iid), object);
        // create gives one reference and a successful query adds the caller's. Releasing the first
        // leaves the object to the caller, or ends it when the query failed.
        instance->release();
        return result;
    }
    return kNoInterface;
}
}
