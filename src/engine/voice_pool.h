#pragma once

#include "engine/voice.h"

#include <array>
#include <cstddef>
#include <memory>

// Memory for the voices of a scene: a note starts without an allocation. The system hands its pages out
// when they are first used, so that unused voices cost nothing.
class VoicePool
{
public:
    static constexpr int size = 64 + 4; // the highest limit, and voices that just made room for others

    VoicePool();
    ~VoicePool();

    // Null when all are taken.
    OvrinVoice* start(OvrinStorage&, const PlayedValues&, int scene, const OvrinVoice::Setup&,
                      const OvrinVoice::Note&);
    void free(OvrinVoice*);  // ends the voice
    void prepare(int count); // while there are no voices: has pages for so many handed out

private:
    struct Release
    {
        void operator()(std::byte*) const;
    };
    std::unique_ptr<std::byte[], Release> memory;
    std::array<bool, size> used{};
};
