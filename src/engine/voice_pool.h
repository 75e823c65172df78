#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <utility>

class OvrinVoice;

// Memory for the voices of a scene: a note starts without an allocation. The system hands its pages out
// when they are first used, so that unused voices cost nothing.
class VoicePool
{
public:
    static constexpr int size = 64 + 4; // the highest limit, and voices that just made room for others

    VoicePool();
    ~VoicePool();

    // Null when all are taken.
    template <class... Arguments> OvrinVoice* start(Arguments&&... arguments);
    void free(OvrinVoice*);  // ends the voice
    void prepare(int count); // while there are no voices: has pages for so many handed out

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
