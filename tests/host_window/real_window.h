/*
 * Plays the host of a VST3 plug-in for tests with real X11 windows. HostWindow embeds a view in a
 * plain window and answers its wishes for a size in ways that a test can switch, while RunLoop
 * calls the handlers and timers that were registered with it, and EditListener lets a test act
 * within the plug-in's calls. RealWindows sends invented mouse and key events to the embedded
 * window, then runs the loop for some rounds so that the view can react before the test goes on.
 */
#pragma once

#include "../support/host_handler.h"
#include "gui/window/view.h"

#include "pluginterfaces/gui/iplugview.h"

#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <poll.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <string>
#include <vector>

#undef KeyPress
#undef KeyRelease

using namespace Steinberg;
using host::HostObject;

// Looks at the component itself, then through its children depth first, and returns null if none
// fits.
template <class Wanted> Wanted* find(juce::Component& inside)
{
    if (auto* found = dynamic_cast<Wanted*>(&inside)) return found;
    for (auto* child : inside.getChildren())
        if (auto* found = find<Wanted>(*child)) return found;
    return nullptr;
}

// Writes down what the host hears of edits: "begin 7; set 7; end 7; ".
class EditListener final : public HostHandler
{
public:
    std::string heard;
    std::function<void(const std::string& call)> answer; // before the call returns

private:
    tresult hear(const char* call, ParamID id) override
    {
        // A call without a parameter isn't written down, but answer still gets its name.
        if (id != Vst::kNoParamId) heard += call + (" " + std::to_string(id)) + "; ";
        if (answer) answer(call);
        return kResultOk;
    }
};

// A host's loop, which only looks at what was registered with it.
class RunLoop final : public HostObject<Linux::IRunLoop>
{
public:
    template <class Condition> bool runUntil(Condition reached)
    {
        // After five seconds the condition counts as failed, so a test can't hang on it.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
        while (!reached()) {
            if (std::chrono::steady_clock::now() > end) return false;
            auto now = handlers; // they come and go in what they do
            std::vector<pollfd> descriptors;
            for (const auto& handler : now) descriptors.push_back({handler.second, POLLIN, 0});
            // Waits at most 2 ms, so timers get their turn even when no descriptor is ready.
            poll(descriptors.data(), descriptors.size(), 2);
            for (std::size_t i = 0; i < now.size(); ++i)
                if (descriptors[i].revents && std::ranges::count(handlers, now[i]))
                    now[i].first->onFDIsSet(now[i].second);
            // Timers fire once in every round, whatever interval they asked for.
            for (auto* timer : std::vector(timers))
                if (std::ranges::count(timers, timer)) timer->onTimer();
        }
        return true;
    }
    void runFor(int rounds)
    {
        // The count is compared before it is lowered: 3 gives three rounds, and 0 gives none.
        runUntil([&] { return rounds-- == 0; });
    }
    bool isEmpty() const { return handlers.empty() && timers.empty(); }

    tresult PLUGIN_API registerEventHandler(Linux::IEventHandler* handler, int descriptor) override
    {
        handlers.emplace_back(handler, descriptor);
        return kResultOk;
    }
    tresult PLUGIN_API unregisterEventHandler(Linux::IEventHandler* handler) override
    {
        // The call names no descriptor, so all entries of the handler go.
        std::erase_if(handlers, [&](const auto& known) { return known.first == handler; });
        return kResultOk;
    }
    tresult PLUGIN_API registerTimer(Linux::ITimerHandler* timer, uint64) override
    {
        timers.push_back(timer);
        return kResultOk;
    }
    tresult PLUGIN_API unregisterTimer(Linux::ITimerHandler* timer) override
    {
        std::erase(timers, timer);
        return kResultOk;
    }

private:
    std::vector<std::pair<Linux::IEventHandler*, int>> handlers;
    std::vector<Linux::ITimerHandler*> timers;
};

// The host's window with a view in it.
class HostWindow final : public HostObject<IPlugFrame>
{
public:
    HostWindow(::Display* display, RunLoop& loop, ContentMaker content)
        : HostWindow(display, loop, create_view(std::move(content)))
    {
    }
    // Takes over the caller's reference to the view, which close() gives back.
    HostWindow(::Display* display, RunLoop& loop, IPlugView* shown)
        : display(display), loop(loop), view(shown)
    {
        // Has to come before attached(), as the frame is where a view finds the run loop, through
        // queryInterface.
        view->setFrame(this);
        ViewRect size;
        view->getSize(&size);
        window = XCreateSimpleWindow(display, DefaultRootWindow(display), 100, 100, unsigned(size.getWidth()),
                                     unsigned(size.getHeight()), 0, 0, 0x404040);
        // Keys that the view passes on to its host arrive in this window's queue, where tests look
        // for them.
        XSelectInput(display, window, KeyPressMask);
        XMapWindow(display, window);
        // Makes sure that the server knows the window before a view uses it over another
        // connection.
        XSync(display, False);
        EXPECT_EQ(view->attached(reinterpret_cast<void*>(window), kPlatformTypeX11EmbedWindowID), kResultOk);
    }
    ~HostWindow()
    {
        close();
        if (window) destroy();
    }
    // A second call does nothing, so tests may close the view before the destructor does.
    void close()
    {
        if (view) {
            view->removed();
            view->setFrame(nullptr);
            view->release();
        }
        view = nullptr;
    }
    void destroy()
    {
        XDestroyWindow(display, window);
        XSync(display, False);
        // Tells the destructor that there is nothing left to destroy.
        window = 0;
        loop.runFor(3);
    }

    tresult PLUGIN_API queryInterface(const TUID _iid, void** obj) override
    {
        if (FUnknownPrivate::iidEqual(_iid, Linux::IRunLoop::iid)) {
            *obj = &loop;
            return kResultOk;
        }
        return HostObject::queryInterface(_iid, obj);
    }
    tresult PLUGIN_API resizeView(IPlugView*, ViewRect* size) override
    {
        ++timesAsked;
        // The switches are tried in this order: a fixed size refuses everything, whatever the
        // others say.
        if (hasFixedSize) return kResultFalse;
        // While the view says that it can be resized, a wish for 678 with a smallest width of 904
        // still gets 904, further below. Once it says otherwise, the wish becomes the new limit
        // and the view is told so, but the X window stays as it is.
        if (smallestWidth && view->canResize() != kResultTrue) {
            smallestWidth = size->getWidth();
            return view->onSize(size);
        }
        if (tellsSizes)
            resize(std::max(size->getWidth(), smallestWidth), keepsHeight ? keepsHeight : size->getHeight());
        else
            XResizeWindow(display, window, unsigned(size->getWidth()), unsigned(size->getHeight()));
        return kResultOk;
    }
    void resize(int width, int height)
    {
        XResizeWindow(display, window, unsigned(width), unsigned(height));
        XSync(display, False);
        ViewRect size(0, 0, width, height);
        view->onSize(&size);
    }

    // Asks the server and not the view, so it tells what size the window really has.
    juce::Point<int> size()
    {
        XWindowAttributes attributes;
        XGetWindowAttributes(display, window, &attributes);
        return {attributes.width, attributes.height};
    }
    bool shows(unsigned colour, int x, int y)
    {
        // Painting happens in later rounds, so the pixel is looked at again until it fits or the
        // time is up.
        return loop.runUntil([&] { return colourAt(x, y) == colour; });
    }
    unsigned colourAt(int x, int y)
    {
        XImage* image = XGetImage(display, window, x, y, 1, 1, AllPlanes, ZPixmap);
        if (!image) return 0; // the window isn't that large yet
        // Keeps red, green and blue and drops whatever a 32 bit pixel has above them.
        const auto colour = unsigned(XGetPixel(image, 0, 0) & 0xffffff);
        XDestroyImage(image);
        return colour;
    }

    ::Display* const display;
    RunLoop& loop;
    IPlugView* view;
    ::Window window = 0;
    bool hasFixedSize = false, tellsSizes = true;
    int smallestWidth = 0, keepsHeight = 0, timesAsked = 0;
};

// Real windows, with a mouse and keys that the X server knows nothing of.
class RealWindows : public testing::Test
{
protected:
    RealWindows()
    {
        // Xlib's own handler ends the program at an error, such as a pixel asked for outside a
        // window. This one lets the call fail instead.
        XSetErrorHandler([](::Display*, XErrorEvent*) { return 0; });
    }
    ~RealWindows() override
    {
        // Comes before the check, which demands that nothing is still registered with the loop.
        end_windows();
        EXPECT_TRUE(loop.isEmpty());
    }
    // As the X server would, wherever the mouse is.
    template <class Event>
    void send(HostWindow& host, long mask, int type, Event XEvent::*member, Event event)
    {
        ::Window root, parent, *children = nullptr;
        unsigned count = 0;
        XQueryTree(display, host.window, &root, &parent, &children, &count);
        if (count == 0) return; // the host has closed it
        // The view's window is taken to be the first child of the host's.
        event.window = children[0];
        event.root = root;
        event.same_screen = True;
        XEvent sent{};
        sent.*member = event;
        // Set after the copy, since all members of the union share the place of the type and the
        // copy would overwrite it.
        sent.type = type;
        XSendEvent(display, children[0], False, mask, &sent);
        XFree(children);
        XSync(display, False);
        loop.runFor(20);
    }

    void move(HostWindow& host, int x, int y)
    {
        XMotionEvent motion{};
        motion.x = x;
        motion.y = y;
        motion.state = held;
        send(host, PointerMotionMask, MotionNotify, &XEvent::xmotion, motion);
    }
    void button(HostWindow& host, int x, int y, bool down, unsigned which = Button1)
    {
        XButtonEvent event{};
        event.button = which;
        event.x = x;
        event.y = y;
        // X reports the buttons as they were before the event, so held changes only afterwards.
        event.state = held;
        // Button3 gives Button1Mask shifted by 2, which is Button3Mask.
        const unsigned mask = which > Button5 ? 0 : Button1Mask << (which - Button1); // the others have none
        held = down ? held | mask : held & ~mask;
        send(host, down ? ButtonPressMask : ButtonReleaseMask, down ? ButtonPress : ButtonRelease,
             &XEvent::xbutton, event);
    }
    void press_key(HostWindow& host, KeySym name)
    {
        XKeyEvent key{};
        key.keycode = XKeysymToKeycode(display, name);
        constexpr int key_press = 2; // JUCE has other things of the X library's name
        send(host, KeyPressMask, key_press, &XEvent::xkey, key);
    }

    // One for all tests: the server starts anew when nobody is connected.
    static inline ::Display* const display = XOpenDisplay(nullptr);
    RunLoop loop;
    unsigned held = 0; // buttons, as the X server's masks
};
