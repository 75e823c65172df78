#include "engine/synthesizer.h"
#include "gui/window/cursor_control.h"
#include "gui/window/view.h"
#include "vst3/editor_view.h"

#include "pluginterfaces/gui/iplugview.h"

#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <poll.h>

#include <algorithm>
#include <chrono>
#include <regex>
#include <string>
#include <vector>

#undef KeyPress
#undef KeyRelease

using namespace Steinberg;

namespace
{
template <class Interface> class HostObject : public Interface
{
public:
    virtual ~HostObject() = default;
    tresult PLUGIN_API queryInterface(const TUID _iid, void** obj) override
    {
        QUERY_INTERFACE(_iid, obj, Interface::iid, Interface)
        *obj = nullptr;
        return kNoInterface;
    }
    uint32 PLUGIN_API addRef() override { return 1; }
    uint32 PLUGIN_API release() override { return 1; }
};

// A host's loop, which only looks at what was registered with it.
class RunLoop final : public HostObject<Linux::IRunLoop>
{
public:
    template <class Condition> bool run_until(Condition reached)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
        while (!reached()) {
            if (std::chrono::steady_clock::now() > end) return false;
            auto now = handlers; // they come and go in what they do
            std::vector<pollfd> descriptors;
            for (const auto& handler : now) descriptors.push_back({handler.second, POLLIN, 0});
            poll(descriptors.data(), descriptors.size(), 2);
            for (std::size_t i = 0; i < now.size(); ++i)
                if (descriptors[i].revents && std::ranges::count(handlers, now[i]))
                    now[i].first->onFDIsSet(now[i].second);
            for (auto* timer : std::vector(timers))
                if (std::ranges::count(timers, timer)) timer->onTimer();
        }
        return true;
    }
    void run_for(int rounds)
    {
        run_until([&] { return rounds-- == 0; });
    }
    bool is_empty() const { return handlers.empty() && timers.empty(); }

    tresult PLUGIN_API registerEventHandler(Linux::IEventHandler* handler, int descriptor) override
    {
        handlers.emplace_back(handler, descriptor);
        return kResultOk;
    }
    tresult PLUGIN_API unregisterEventHandler(Linux::IEventHandler* handler) override
    {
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
    HostWindow(::Display* display, RunLoop& loop, IPlugView* shown)
        : display(display), loop(loop), view(shown)
    {
        view->setFrame(this);
        ViewRect size;
        view->getSize(&size);
        window = XCreateSimpleWindow(display, DefaultRootWindow(display), 100, 100, unsigned(size.getWidth()),
                                     unsigned(size.getHeight()), 0, 0, 0x404040);
        XSelectInput(display, window, KeyPressMask);
        XMapWindow(display, window);
        XSync(display, False);
        EXPECT_EQ(view->attached(reinterpret_cast<void*>(window), kPlatformTypeX11EmbedWindowID), kResultOk);
    }
    ~HostWindow() override
    {
        close();
        if (window) destroy();
    }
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
        window = 0;
        loop.run_for(3);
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
        if (has_fixed_size) return kResultFalse;
        if (tells_sizes)
            resize(size->getWidth(), size->getHeight());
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

    juce::Point<int> size()
    {
        XWindowAttributes attributes;
        XGetWindowAttributes(display, window, &attributes);
        return {attributes.width, attributes.height};
    }
    bool shows(unsigned colour, int x, int y)
    {
        return loop.run_until([&] { return colour_at(x, y) == colour; });
    }
    unsigned colour_at(int x, int y)
    {
        XImage* image = XGetImage(display, window, x, y, 1, 1, AllPlanes, ZPixmap);
        if (!image) return 0; // the window isn't that large yet
        const auto colour = unsigned(XGetPixel(image, 0, 0) & 0xffffff);
        XDestroyImage(image);
        return colour;
    }

    ::Display* const display;
    RunLoop& loop;
    IPlugView* view;
    ::Window window = 0;
    bool has_fixed_size = false, tells_sizes = true;
};

// Half red, half green, with the zoom that fits into the window.
class Flag final : public WindowContent
{
public:
    Flag()
    {
        setSize(200, 100);
        setWantsKeyboardFocus(true);
    }
    float zoom() const override { return zoom_now; }
    bool constrainWindow(int& width, int& height) const override
    {
        height = width / 2;
        return true;
    }
    void windowResized(int width, int) override { set_zoom(float(width) / 200.f, false); }
    void set_zoom(float zoom, bool resize_window)
    {
        zoom_now = zoom;
        zoomChanged(resize_window);
    }
    void paint(juce::Graphics& graphics) override
    {
        graphics.fillAll(juce::Colours::red);
        graphics.setColour(juce::Colours::lime);
        graphics.fillRect(100, 0, 100, 100);
    }
    void mouseDown(const juce::MouseEvent& event) override
    {
        cursor.press(event, false);
        if (on_click) on_click();
    }
    void mouseDrag(const juce::MouseEvent& event) override { moved += cursor.movement(event); }
    void mouseUp(const juce::MouseEvent& event) override { cursor.release(event, juce::Point(30.f, 20.f)); }
    bool keyPressed(const juce::KeyPress& key) override { return key == juce::KeyPress::tabKey; }

    std::function<void()> on_click;
    Ovrin::UI::CursorControlAdapter cursor;
    juce::Point<float> moved;
    float zoom_now = 1.f;
};

class HostWindows : public testing::Test
{
protected:
    HostWindows()
    {
        XSetErrorHandler([](::Display*, XErrorEvent*) { return 0; });
    }
    ~HostWindows() override
    {
        end_windows();
        EXPECT_TRUE(loop.is_empty());
    }
    ContentMaker make_flag()
    {
        return [this] {
            auto made = std::make_unique<Flag>();
            flag = made.get();
            return made;
        };
    }
    // As the X server would, wherever the mouse is.
    template <class Event>
    void send(HostWindow& host, long mask, int type, Event XEvent::*member, Event event)
    {
        ::Window root, parent, *children = nullptr;
        unsigned count;
        XQueryTree(display, host.window, &root, &parent, &children, &count);
        ASSERT_EQ(count, 1u);
        event.window = children[0];
        event.root = root;
        event.same_screen = True;
        XEvent sent{};
        sent.*member = event;
        sent.type = type;
        XSendEvent(display, children[0], False, mask, &sent);
        XFree(children);
        XSync(display, False);
        loop.run_for(20);
    }

    void move(HostWindow& host, int x, int y)
    {
        XMotionEvent motion{};
        motion.x = x;
        motion.y = y;
        send(host, PointerMotionMask, MotionNotify, &XEvent::xmotion, motion);
    }
    void button(HostWindow& host, int x, int y, bool down)
    {
        XButtonEvent event{};
        event.button = Button1;
        event.x = x;
        event.y = y;
        send(host, down ? ButtonPressMask : ButtonReleaseMask, down ? ButtonPress : ButtonRelease,
             &XEvent::xbutton, event);
    }
    void click(HostWindow& host)
    {
        move(host, 10, 10);
        button(host, 10, 10, true);
    }

    // One for all tests: the server starts anew when nobody is connected.
    static inline ::Display* const display = XOpenDisplay(nullptr);
    RunLoop loop;
    Flag* flag = nullptr;
};
constexpr unsigned red = 0xff0000, green = 0x00ff00;
}

TEST_F(HostWindows, OpenResizeZoomAndCloseAHundredTimes)
{
    for (int round = 0; round < 100; ++round) {
        HostWindow host(display, loop, make_flag());
        ASSERT_TRUE(host.shows(red, 98, 50));
        ASSERT_TRUE(host.shows(green, 102, 50));
        host.resize(300, 150);
        ASSERT_TRUE(host.shows(red, 148, 149));
        ASSERT_TRUE(host.shows(green, 152, 149));
        flag->set_zoom(2.f, true);
        ASSERT_TRUE(loop.run_until([&] { return host.size() == juce::Point(400, 200); }));
        ASSERT_TRUE(host.shows(green, 202, 199));
        if (round % 3 == 0) host.destroy(); // some hosts close their window first
    }
}

TEST_F(HostWindows, AreOpenTwiceAndCloseWhileTheyAreClicked)
{
    HostWindow first(display, loop, make_flag());
    Flag* const first_flag = flag;
    HostWindow second(display, loop, make_flag());
    first_flag->on_click = [&] { first.close(); };
    click(first);
    EXPECT_EQ(first.view, nullptr);

    int clicks = 0;
    flag->on_click = [&] { ++clicks; };
    click(second);
    EXPECT_EQ(clicks, 1);
    flag->set_zoom(0.5f, true);
    EXPECT_TRUE(second.shows(green, 60, 40));

    second.tells_sizes = false;
    flag->set_zoom(1.5f, true);
    EXPECT_TRUE(second.shows(green, 280, 140));
    second.has_fixed_size = true; // then the content stays at a zoom that fits
    flag->set_zoom(3.f, true);
    EXPECT_TRUE(loop.run_until([&] { return flag->zoom() == 1.5f; }));
}

TEST_F(HostWindows, LeaveTheHostTheKeysThatTheyDontUse)
{
    HostWindow host(display, loop, make_flag());
    XEvent event;
    for (const auto& [name, reaches_host] :
         {std::pair(XK_space, true), {XK_Tab, false}, {XK_F7, true}, {XK_a, true}})
    {
        while (XCheckMaskEvent(display, KeyPressMask, &event)) {
        }
        XKeyEvent key{};
        key.keycode = XKeysymToKeycode(display, KeySym(name));
        send(host, KeyPressMask, 2, &XEvent::xkey, key);
        ASSERT_EQ(XCheckMaskEvent(display, KeyPressMask, &event), reaches_host) << name;
        EXPECT_TRUE(!reaches_host || event.xkey.keycode == key.keycode) << name;
    }
}

TEST_F(HostWindows, BringTheMouseBackAfterADrag)
{
    HostWindow host(display, loop, make_flag());
    flag->set_zoom(2.f, true);
    click(host);
    for (const int y : {0, -20, -70}) move(host, 10, y); // in pixels, at a zoom of 200 %
    EXPECT_EQ(flag->moved, juce::Point(0.f, -40.f));
    button(host, 10, -70, false);

    ::Window root, child;
    int x, y, x_inside, y_inside;
    unsigned buttons;
    XQueryPointer(display, host.window, &root, &child, &x, &y, &x_inside, &y_inside, &buttons);
    EXPECT_EQ(juce::Point(x_inside, y_inside), juce::Point(60, 40));
}

// The host hears of a click as one gesture, and saves what is on show. It may end the instance too early.
TEST_F(HostWindows, ShowTheSynthesizer)
{
    class Handler final : public HostObject<Vst::IComponentHandler>
    {
    public:
        std::string heard;
        tresult PLUGIN_API beginEdit(Vst::ParamID id) override { return note("begin", id); }
        tresult PLUGIN_API performEdit(Vst::ParamID id, Vst::ParamValue) override { return note("set", id); }
        tresult PLUGIN_API endEdit(Vst::ParamID id) override { return note("end", id); }
        tresult PLUGIN_API restartComponent(int32) override { return kResultOk; }

    private:
        tresult note(const char* what, Vst::ParamID id)
        {
            heard += what + (" " + std::to_string(id)) + "; ";
            return kResultOk;
        }
    } handler;
    const auto make = [](InstrumentOwner* owner) -> std::unique_ptr<Instrument> {
        return std::make_unique<OvrinSynthesizer>(owner, OvrinStorage::Folders{FACTORY_DATA, ""});
    };
    const auto processor = owned(new vst3::OvrinVst3Processor(make, vst3::create_editor_view));
    ASSERT_EQ(processor->initialize(nullptr), kResultOk);
    processor->setComponentHandler(&handler);

    HostWindow host(display, loop, processor->createView(Vst::ViewType::kEditor));
    EXPECT_EQ(host.size(), juce::Point(904, 569));
    ASSERT_TRUE(host.shows(0x0a1c38, 451, 401)); // behind the modulation sources

    move(host, 165, 281); // the first oscillator alone
    button(host, 165, 281, true);
    button(host, 165, 281, false);
    EXPECT_TRUE(std::regex_match(handler.heard, std::regex("begin (\\d+); set \\1; end \\1; ")))
        << handler.heard;

    processor->terminate();
    loop.run_for(10);
    host.close();
}
