#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <utility>

class OvrinVoice;

// Memory for the 64 voices of a scene: a note starts without an allocation, and what no note ever used is
// never touched.
class VoicePool
{
public:
    static constexpr int size = 64;

    VoicePool();
    ~VoicePool();

    // Null when all are taken.
    template <class... Arguments> OvrinVoice* start(Arguments&&... arguments);
    void free(OvrinVoice*); // ends the voice
    bool owns(const OvrinVoice*) const;

private:
    void* take();

    struct Release
    {
        void operator()(std::byte*) const;
    };
    std::unique_ptr<std::byte[], Release> memory;
    std::array<bool, size> used{};
};

#include "engine/voice_pool_inline.h"
