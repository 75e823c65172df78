#pragma once

namespace juce
{
bool dispatchNextMessageOnSystemQueue(bool return_if_none_waits);
}

// What JUCE does a moment later (Return in a text field, asynchronous calls) is done when this returns.
inline void handle_messages()
{
    while (juce::dispatchNextMessageOnSystemQueue(true)) {
    }
}
