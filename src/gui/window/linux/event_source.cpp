#include "gui/window/event_source.h"

#include "pluginterfaces/base/smartpointer.h"
#include "pluginterfaces/gui/iplugview.h"

#include <juce_events/native/juce_linux_EventLoopInternal.h>

#include <algorithm>
#include <vector>

using namespace Steinberg;

namespace
{
// Makes the host's run loop watch what JUCE waits for: its connection to the X server and its own messages.
// There are as many loops as open views; one of them is enough.
class RunLoopBridge final : public Linux::IEventHandler,
                            public Linux::ITimerHandler,
                            private juce::LinuxEventLoopInternal::Listener
{
public:
    RunLoopBridge() { juce::LinuxEventLoopInternal::registerLinuxEventLoopListener(*this); }
    virtual ~RunLoopBridge() { juce::LinuxEventLoopInternal::deregisterLinuxEventLoopListener(*this); }

    void add(Linux::IRunLoop* loop)
    {
        detach();
        loops.push_back(loop);
        attach();
    }
    void remove(Linux::IRunLoop* loop)
    {
        detach();
        loops.erase(std::find(loops.begin(), loops.end(), loop));
        attach();
    }

    tresult PLUGIN_API queryInterface(const TUID _iid, void** obj) override
    {
        QUERY_INTERFACE(_iid, obj, FUnknown::iid, Linux::IEventHandler)
        QUERY_INTERFACE(_iid, obj, Linux::IEventHandler::iid, Linux::IEventHandler)
        QUERY_INTERFACE(_iid, obj, Linux::ITimerHandler::iid, Linux::ITimerHandler)
        *obj = nullptr;
        return kNoInterface;
    }
    uint32 PLUGIN_API addRef() override { return 1; } // lives as long as JUCE
    uint32 PLUGIN_API release() override { return 1; }

    void PLUGIN_API onFDIsSet(Linux::FileDescriptor descriptor) override
    {
        juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd(descriptor);
    }
    void PLUGIN_API onTimer() override
    {
        // Events that the X library has read ahead don't make its descriptor readable.
        for (const int descriptor : std::vector(watched))
            juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd(descriptor);
        end_hidden_drags();
    }

private:
    void fdCallbacksChanged() override
    {
        detach();
        attach();
    }
    void attach()
    {
        if (loops.empty()) return;
        current = loops.front();
        watched = juce::LinuxEventLoopInternal::getRegisteredFds();
        for (const int descriptor : watched) current->registerEventHandler(this, descriptor);
        current->registerTimer(this, 25); // ms: some hosts look at the descriptors no more often than that
    }
    void detach()
    {
        if (!current) return;
        current->unregisterTimer(this);
        current->unregisterEventHandler(this);
        current = nullptr;
    }

    std::vector<Linux::IRunLoop*> loops;
    Linux::IRunLoop* current = nullptr;
    std::vector<int> watched;
};

std::unique_ptr<RunLoopBridge> bridge;

class HostLoop final : public EventSource
{
public:
    explicit HostLoop(IPtr<Linux::IRunLoop> loop) : loop(loop) { bridge->add(loop); }
    ~HostLoop() override { bridge->remove(loop); }

private:
    IPtr<Linux::IRunLoop> loop;
};
}

std::unique_ptr<EventSource> EventSource::open(IPlugFrame* frame)
{
    Linux::IRunLoop* loop = nullptr;
    if (frame) frame->queryInterface(Linux::IRunLoop::iid, reinterpret_cast<void**>(&loop));
    if (!loop) return nullptr;
    return std::make_unique<HostLoop>(owned(loop));
}

// JUCE looks a hundred times a second whether there is something to paint, where it doesn't know the screen's
// rate. Less than half as often is smooth, and an idle editor costs less.
static void paint_less_often()
{
    const juce::Displays& displays = juce::Desktop::getInstance().getDisplays();
    for (auto& display : const_cast<juce::Displays&>(displays).displays) display.verticalFrequencyHz = 40.;
}

void EventSource::begin()
{
    paint_less_often();
    bridge = std::make_unique<RunLoopBridge>();
    outlive_parent_windows();
    find_lost_releases();
}

void EventSource::end()
{
    bridge.reset();
}
