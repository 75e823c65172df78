#pragma once

#include <juce_events/juce_events.h>

#include <deque>
#include <functional>
#include <memory>
#include <utility>

// What a window has to say to its host. A host may answer any call by closing the window, loading a project
// or asking for all values. So the calls wait, in their order, until the event at hand has been dealt with,
// and nothing of the window is touched after them.
class HostCalls final : private juce::AsyncUpdater
{
public:
    ~HostCalls() override // with its window: these are the last ones
    {
        cancelPendingUpdate();
        makeAll();
    }

    // Each brings along what it needs, except for the window.
    void add(std::function<void()> call)
    {
        waiting->push_back(std::move(call));
        triggerAsyncUpdate();
    }

private:
    void handleAsyncUpdate() override { makeAll(); }
    void makeAll() const
    {
        for (const auto calls = waiting; !calls->empty();) { // this object may go with the window
            const auto call = std::move(calls->front());
            calls->pop_front();
            call();
        }
    }

    const std::shared_ptr<std::deque<std::function<void()>>> waiting =
        std::make_shared<std::deque<std::function<void()>>>();
};

// The first base of a window, so that the last calls are made when nothing else is left of it: hosts may
// handle events within them.
template <class Host> struct HostOfWindow
{
    Host host;
};
