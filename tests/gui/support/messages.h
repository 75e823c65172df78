#pragma once

#include <juce_events/juce_events.h>

#include <thread>

namespace juce
{
bool dispatchNextMessageOnSystemQueue(bool return_if_none_waits);
}

// What JUCE does a moment later (Return in a text field, asynchronous calls) is done when this returns.
inline void handle_messages()
{
    // On Windows a message may lie behind one whose thread hasn't yet said so: an empty queue says nothing,
    // only an answer does. What messages ask for in turn takes further rounds. JUCE mustn't wait by itself:
    // it misses an answer that came while a message handled others.
    for (int round = 0; round < 3; ++round) {
        bool is_answered = false;
        juce::MessageManager::callAsync([&] { is_answered = true; });
        while (!is_answered)
            if (!juce::dispatchNextMessageOnSystemQueue(true)) std::this_thread::yield();
    }
    while (juce::dispatchNextMessageOnSystemQueue(true)) {
    }
}
