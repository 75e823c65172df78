/*
 * Builds a voice in the place from take(), or returns null without one.
 */
#pragma once

#include "engine/voice.h"

template <class... Arguments> OvrinVoice* VoicePool::start(Arguments&&... arguments)
{
    void* place = take();
    return place ? new (place) OvrinVoice(std::forward<Arguments>(arguments)...) : nullptr;
}
