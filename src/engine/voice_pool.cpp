/*
 * Gives out voices from one block of raw memory cut into equal slots, where used tells which of
 * them hold a living voice. start() builds a voice in the first free slot; free() finds that slot
 * again from the voice's address, so it must be given only what start() returned. The destructor
 * ends the voices that are left before the block itself goes.
 */
#include "engine/voice_pool.h"

#include <algorithm>
#include <new>

namespace
{
constexpr std::align_val_t alignment{alignof(OvrinVoice)};
}

VoicePool::VoicePool() : memory(static_cast<std::byte*>(::operator new(sizeof(OvrinVoice) * size, alignment)))
{
}

VoicePool::~VoicePool()
{
    for (int i = 0; i < size; ++i)
        if (used[i]) free(reinterpret_cast<OvrinVoice*>(memory.get() + i * sizeof(OvrinVoice)));
}

void VoicePool::Release::operator()(std::byte* block) const
{
    ::operator delete(block, alignment);
}

OvrinVoice* VoicePool::start(OvrinStorage& storage, const PlayedValues& played, int scene,
                             const OvrinVoice::Setup& setup, const OvrinVoice::Note& note)
{
    const auto slot = std::find(used.begin(), used.end(), false);
    if (slot == used.end()) return nullptr;
    *slot = true;
    return new (memory.get() + (slot - used.begin()) * sizeof(OvrinVoice))
        OvrinVoice(storage, played, scene, setup, note);
}

void VoicePool::free(OvrinVoice* voice)
{
    used[(reinterpret_cast<std::byte*>(voice) - memory.get()) / sizeof(OvrinVoice)] = false;
    voice->~OvrinVoice();
}

void VoicePool::prepare(int count)
{
    constexpr std::size_t page = 4096, used_by_all = sizeof(OvrinVoice) - OvrinVoice::comb_memory;
    for (int i = 0; i < count; ++i)
        for (std::size_t at = 0; at < used_by_all; at += page) {
            // volatile keeps the compiler from dropping a write that nobody reads; one byte is
            // enough to touch a page.
            volatile std::byte* const place = memory.get() + i * sizeof(OvrinVoice) + at;
            *place = std::byte(0);
        }
}
