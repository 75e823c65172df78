/*
 * Opens plug-in windows inside a fake X11 host and checks what they show, what input they get and
 * what the host hears. The earlier tests embed Flag, a two-coloured content that records its
 * input; the later ones embed the synthesizer's editor, made by its VST3 processor. RunLoop calls
 * the view's handlers and timers only while a test runs it, so most results are waited for with
 * runUntil. The pointer flag follows the content made last, so a test with two windows has to keep
 * the earlier pointer itself.
 */
#include "../gui/support/place_of.h"
#include "engine/synthesizer.h"
#include "gui/window/cursor_control.h"
#include "gui/window/held_buttons.h"
#include "gui/window/keyboard.h"
#include "gui/window/menu.h"
#include "host_objects.h"
#include "real_window.h"
#include "vst3/editor_view.h"

#include <regex>
#include <string>
#include <thread>

namespace
{
// Half red, half green, with the zoom that fits into the window.
class Flag final : public WindowContent
{
public:
    Flag()
    {
        setSize(200, 100);
        setWantsKeyboardFocus(true);
    }
    float zoom() const override { return zoomNow; }
    void screenScaled(float) override {}
    // The height follows the width and the width stays: an offer of 300 by 220 becomes 300 by 150.
    bool constrainWindow(int& width, int& height) const override
    {
        height = width / 2;
        return true;
    }
    // A width of 300 gives a zoom of 1.5. It passes false because the window already has its size
    // and needn't be asked for another.
    void windowResized(int width, int) override { setZoom(float(width) / 200.f, false); }
    void setZoom(float zoom, bool resize_window)
    {
        zoomNow = zoom;
        zoomChanged(resize_window);
    }
    void paint(juce::Graphics& graphics) override
    {
        graphics.fillAll(juce::Colours::red);
        graphics.setColour(juce::Colours::lime);
        // The colours meet at x = 100 before zooming, so on the screen the border is at 100 times
        // the zoom. The tests look for colours on either side of it.
        graphics.fillRect(100, 0, 100, 100);
    }
    void mouseDown(const juce::MouseEvent& event) override
    {
        cursor.press(event, false);
        pressed = event.mods;
        // Comes last, since onClick may close the window that holds this content.
        if (onClick) onClick();
    }
    void mouseDrag(const juce::MouseEvent& event) override
    {
        moved += cursor.movement(event);
        hasRightButton = is_right_button_held(event);
    }
    void mouseUp(const juce::MouseEvent& event) override
    {
        ++releases;
        // The point is in unzoomed units; BringTheMouseBackAfterADrag finds the pointer there, at
        // twice the numbers.
        cursor.release(event, juce::Point(30.f, 20.f));
    }
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails& wheel) override
    {
        turned += {wheel.deltaX, wheel.deltaY};
    }
    // Only Tab counts as used, so any other key is one that the host should get.
    bool keyPressed(const juce::KeyPress& key) override { return key == juce::KeyPress::tabKey; }

    std::function<void()> onClick;
    Ovrin::UI::CursorControlAdapter cursor;
    juce::Point<float> moved, turned;
    juce::ModifierKeys pressed;
    bool hasRightButton = false;
    int releases = 0;
    float zoomNow = 1.f;
};

class HostWindows : public RealWindows
{
protected:
    // The maker hands the content over and keeps just a plain pointer, so flag is good only as
    // long as the view keeps its content.
    ContentMaker make_flag()
    {
        return [this] {
            auto made = std::make_unique<Flag>();
            flag = made.get();
            return made;
        };
    }
    // Leaves the button down, so that a test can go on to drag, wait or close. The fixture's held
    // keeps the button until a release is sent or held is cleared.
    void click(HostWindow& host)
    {
        move(host, 10, 10);
        button(host, 10, 10, true);
    }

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
        // At 300 pixels the zoom is 1.5 and the border at 150. Row 149 is the last one, so this
        // also shows that the content reaches the bottom.
        ASSERT_TRUE(host.shows(red, 148, 149));
        ASSERT_TRUE(host.shows(green, 152, 149));
        flag->setZoom(2.f, true);
        // The content asks this time: 200 by 100 at a zoom of 2 has to become the size of the
        // host's window.
        ASSERT_TRUE(loop.runUntil([&] { return host.size() == juce::Point(400, 200); }));
        ASSERT_TRUE(host.shows(green, 202, 199));
        if (round % 3 == 0) host.destroy(); // some hosts close their window first
    }
}

TEST_F(HostWindows, AreOpenTwiceAndCloseWhileTheyAreClicked)
{
    HostWindow first(display, loop, make_flag());
    Flag* const first_flag = flag;
    HostWindow second(display, loop, make_flag());
    // Closes from within Flag::mouseDown, so the view is let go while its press is still being
    // handled.
    first_flag->onClick = [&] { first.close(); };
    click(first);
    EXPECT_EQ(first.view, nullptr);

    int clicks = 0;
    flag->onClick = [&] { ++clicks; };
    click(second);
    EXPECT_EQ(clicks, 1);
    flag->setZoom(0.5f, true);
    // At half size the window is 100 by 50 with the border at 50, so x = 60 is green.
    EXPECT_TRUE(second.shows(green, 60, 40));

    // From here resizeView changes the X window without calling onSize, and the view has to find
    // out the size by itself. At a zoom of 1.5 the window is 300 by 150.
    second.tellsSizes = false;
    flag->setZoom(1.5f, true);
    EXPECT_TRUE(second.shows(green, 280, 140));
    second.hasFixedSize = true; // then the content stays at a zoom that fits
    flag->setZoom(3.f, true);
    // The host refuses a zoom of 3, so the zoom returns to 300 / 200 = 1.5.
    EXPECT_TRUE(loop.runUntil([&] { return flag->zoom() == 1.5f; }));
}

TEST_F(HostWindows, LeaveTheHostTheKeysThatTheyDontUse)
{
    HostWindow host(display, loop, make_flag());
    XEvent event;
    // Each key comes with whether the host's window should get it back.
    for (const auto& [name, reaches_host] :
         {std::pair(XK_space, true), {XK_Tab, false}, {XK_F7, true}, {XK_a, true}})
    {
        // Empties the queue first, or a press left from the previous key could pass for this one.
        while (XCheckMaskEvent(display, KeyPressMask, &event)) {
        }
        press_key(host, KeySym(name));
        ASSERT_EQ(XCheckMaskEvent(display, KeyPressMask, &event), reaches_host) << name;
        EXPECT_TRUE(!reaches_host || event.xkey.keycode == XKeysymToKeycode(display, KeySym(name))) << name;
    }
}

TEST_F(HostWindows, KeepTheKeyboardForWhatOpensAtAClick)
{
    HostWindow host(display, loop, make_flag());
    ASSERT_TRUE(host.shows(red, 10, 10));
    // Both are needed: JUCE's focus within the window and the X focus of the window itself.
    const auto has_it = [&](const juce::Component& component) {
        return component.hasKeyboardFocus(false) && component.getPeer()->isFocused();
    };
    const auto host_takes_it = [&] {
        XSetInputFocus(display, host.window, RevertToParent, CurrentTime);
        XSync(display, False);
        EXPECT_FALSE(has_it(*flag));
    };
    take_keyboard(*flag);
    host_takes_it();
    // Here the host takes the focus right after flag asked for it, and flag has to get it back
    // without asking again.
    EXPECT_TRUE(loop.runUntil([&] { return has_it(*flag); }));

    // Lets 400 ms pass, so that the next loss comes long after flag asked for the keyboard, unlike
    // the first.
    const auto later = std::chrono::steady_clock::now() + std::chrono::milliseconds(400);
    loop.runUntil([&] { return std::chrono::steady_clock::now() > later; });
    host_takes_it();
    loop.runFor(20);
    juce::Component field;
    field.setWantsKeyboardFocus(true);
    flag->addAndMakeVisible(field);
    take_keyboard(field);
    loop.runFor(20);
    EXPECT_TRUE(has_it(field)) << "and not what had it before";
}

TEST_F(HostWindows, LetThePressThatOpensAMenuEndOnAChoice)
{
    HostWindow host(display, loop, make_flag());
    ASSERT_TRUE(host.shows(red, 10, 10));
    std::string chosen;
    flag->onClick = [&] {
        Menu menu;
        for (const char* text : {"first", "second"}) menu.add(text, [&chosen, text] { chosen = text; });
        show_menu(std::move(menu), *flag, {5, 5, 0, 0}); // with the first one under the mouse
    };
    // One long press: down at 10, 10, held for 350 ms, then let go at x, y.
    const auto press_until = [&](int x, int y) {
        click(host);
        const auto later = std::chrono::steady_clock::now() + std::chrono::milliseconds(350);
        loop.runUntil([&] { return std::chrono::steady_clock::now() > later; });
        move(host, x, y);
        button(host, x, y, false);
    };
    // Let go where it was pressed, over the first entry, the press must choose nothing and leave
    // the menu open.
    press_until(10, 10);
    EXPECT_TRUE(is_menu_open(*flag)) << "after a click, however long";
    close_menus();
    // Let go over the second entry, the same press makes the choice without another click.
    press_until(30, 33);
    EXPECT_EQ(chosen, "second");
}

TEST_F(HostWindows, GetTheKeyboardBackFromTheirOwnMenusOnly)
{
    HostWindow other_host(display, loop, make_flag());
    auto* const other = flag;
    HostWindow host(display, loop, make_flag());
    ASSERT_TRUE(host.shows(red, 10, 10));
    // The other window has the keyboard when the menu opens. After Escape it must go to flag,
    // whose menu it was, and not to whoever had it before.
    take_keyboard(*other);
    ASSERT_TRUE(loop.runUntil([&] { return other->hasKeyboardFocus(false); }));

    Menu menu;
    menu.add("A choice", [] {});
    show_menu(std::move(menu), *flag, {});
    press_key(host, XK_Escape);
    EXPECT_TRUE(flag->hasKeyboardFocus(false));
}

TEST_F(HostWindows, LeaveNoEmptyStripWhereTheHostAllowsIt)
{
    HostWindow host(display, loop, make_flag());
    host.resize(300, 220);
    EXPECT_TRUE(loop.runUntil([&] { return host.size() == juce::Point(300, 150); }));

    // Now the host sets a height of 220 whatever it is asked for. At a width of 320 the content
    // wants 160, asks, and is told 320 by 220 again; it must not ask a second time, or the two
    // would go on forever.
    host.keepsHeight = 220;
    host.timesAsked = 0;
    host.resize(320, 220);
    EXPECT_TRUE(loop.runUntil([&] { return host.timesAsked == 1; }));
    // Gives the view 300 more rounds in which it could ask again.
    loop.runFor(300);
    EXPECT_EQ(host.timesAsked, 1);
}

TEST_F(HostWindows, BringTheMouseBackAfterADrag)
{
    HostWindow host(display, loop, make_flag());
    flag->setZoom(2.f, true);
    click(host);
    for (const int y : {0, -20, -70}) move(host, 10, y); // in pixels, at a zoom of 200 %
    // From 10 up to -70 is 80 pixels, which is 40 units at a zoom of 2. The movement goes on above
    // the window's edge.
    EXPECT_EQ(flag->moved, juce::Point(0.f, -40.f));
    button(host, 10, -70, false);

    ::Window root, child;
    int x, y, x_inside, y_inside;
    unsigned buttons;
    // The events sent by the tests never move the server's pointer, so its place can only come
    // from the release, which asked for 30, 20: 60, 40 in pixels.
    XQueryPointer(display, host.window, &root, &child, &x, &y, &x_inside, &y_inside, &buttons);
    EXPECT_EQ(juce::Point(x_inside, y_inside), juce::Point(60, 40));
}

TEST_F(HostWindows, HearOfEveryButtonAndWheel)
{
    HostWindow host(display, loop, make_flag());
    ASSERT_TRUE(host.shows(red, 10, 10));
    click(host);
    for (const bool is_held : {true, false}) {
        button(host, 10, 10, is_held, Button3);
        move(host, 10, is_held ? 20 : 30);
        // The right button goes down and up while the left one is held, and each move has to tell
        // which is the case.
        EXPECT_EQ(flag->hasRightButton, is_held);
    }
    button(host, 10, 30, false);
    // Button3 was let go too, but only the end of the whole press counts as a release.
    EXPECT_EQ(flag->releases, 1);

    constexpr unsigned wheel_left = 6, wheel_right = 7, back = 8, forward = 9;
    for (const unsigned thumb : {back, forward}) {
        flag->pressed = {};
        button(host, 10, 10, true, thumb);
        button(host, 10, 10, false, thumb);
        // Both thumb buttons have to arrive as the middle button.
        EXPECT_TRUE(flag->pressed.isMiddleButtonDown()) << thumb;
    }
    for (const auto& [wheel, direction] : {std::pair(wheel_left, 1.f), {wheel_right, -1.f}}) {
        flag->turned = {};
        button(host, 10, 10, true, wheel);
        button(host, 10, 10, false, wheel);
        // X reports a wheel step as a press and a release. The pair must count as one step of 50 /
        // 256, not as two.
        EXPECT_EQ(flag->turned, juce::Point(direction * 50.f / 256.f, 0.f));
    }
}

// By a key of the host's, for instance.
TEST_F(HostWindows, LetGoWhenTheyAreHiddenWhileTheMouseDrags)
{
    HostWindow host(display, loop, make_flag());
    ASSERT_TRUE(host.shows(red, 10, 10));
    click(host);
    move(host, 10, 20);
    XUnmapWindow(display, host.window);
    XSync(display, False);
    // No release is sent here: hiding the window has to end the drag.
    EXPECT_TRUE(loop.runUntil([&] { return flag->releases == 1; }));

    // It may have been back before anybody looked.
    XMapWindow(display, host.window);
    click(host);
    // Forgets the button without sending a release, so the next moves say that none is held. The
    // content must then get its second release and no more movement.
    held = 0;
    const auto moved = flag->moved;
    for (const int y : {30, 40}) move(host, 10, y);
    EXPECT_EQ(flag->releases, 2);
    EXPECT_EQ(flag->moved, moved);
}

// The tests declare the handler before the processor, so that it is destroyed after it.
static IPtr<vst3::OvrinVst3Processor> synthesizer_for(EditListener& handler)
{
    const auto make = []() -> std::unique_ptr<Instrument> {
        return std::make_unique<OvrinSynthesizer>(OvrinStorage::Folders{FACTORY_DATA, ""});
    };
    const auto processor = owned(new vst3::OvrinVst3Processor(make, vst3::create_editor_view));
    EXPECT_EQ(processor->initialize(nullptr), kResultOk);
    processor->setComponentHandler(&handler);
    return processor;
}

// Takes the first component on the desktop, which must contain an editor, as the result of find
// isn't checked. With two windows, call it before the second one opens.
static OvrinGUIEditor& open_editor()
{
    return *find<OvrinGUIEditor>(*juce::Desktop::getInstance().getComponent(0));
}

// The host hears of a click as one gesture, and saves what is on show, on whatever thread. It may end the
// instance too early.
TEST_F(HostWindows, ShowTheSynthesizer)
{
    EditListener handler;
    const auto processor = synthesizer_for(handler);
    HostWindow host(display, loop, processor->createView(Vst::ViewType::kEditor));
    EXPECT_EQ(host.size(), juce::Point(904, 569));
    ASSERT_TRUE(host.shows(0x0a1c38, 451, 401)); // behind the modulation sources

    auto& editor = open_editor();
    const Parameter& solo = editor.synth.storage.get_patch().scene[0].mixer[0].solo;
    const auto [x, y] = place_of(editor, solo).roundToInt();
    move(host, x, y);
    button(host, x, y, true);
    button(host, x, y, false);
    // The \1 demands the same parameter in all three calls, and the match allows nothing before or
    // after them.
    EXPECT_TRUE(std::regex_match(handler.heard, std::regex("begin (\\d+); set \\1; end \\1; ")))
        << handler.heard;

    editor.selectFxSlot(5);
    const auto is_saved = [&] {
        host::MemoryStream project;
        // join() blocks this thread and its loop, so a getState that waited for either would hang
        // here.
        std::thread([&] { processor->getState(&project); }).join();
        return editor.synth.daw_extra_state().editor.current_fx == 5;
    };
    EXPECT_TRUE(loop.runUntil(is_saved));

    // The view is still open here and has to outlive its instance until close().
    processor->terminate();
    loop.runFor(10);
    host.close();
}

// Ardour keeps them at least as large, until it hears of a smaller one that can't be resized.
TEST_F(HostWindows, BecomeSmallerThanTheyWereOpened)
{
    EditListener handler;
    const auto processor = synthesizer_for(handler);
    processor->instrument()->set_host_name("Ardour");
    HostWindow host(display, loop, processor->createView(Vst::ViewType::kEditor));
    // Makes resizeView keep the window at 904 or wider until the view asks while its canResize()
    // denies that it can be resized.
    host.smallestWidth = 904;
    // Only that branch of resizeView lowers smallestWidth. Afterwards the view must be at its full
    // size and resizable again.
    ASSERT_TRUE(loop.runUntil([&] { return host.smallestWidth < 904; }));
    EXPECT_EQ(host.size(), juce::Point(904, 569));
    EXPECT_EQ(host.view->canResize(), kResultTrue);
    open_editor().setZoom(75.f);
    // Three quarters of 904 by 569 are 678 by 426.75, and the height loses its fraction.
    EXPECT_TRUE(loop.runUntil([&] { return host.size() == juce::Point(678, 426); }));
    ViewRect own(0, 0, 678, 426);
    host.view->checkSizeConstraint(&own);
    EXPECT_EQ(own.getWidth(), 678) << "Qtractor asks about the size that it was asked for";
    processor->terminate();
}

TEST_F(HostWindows, HaveTheMessagesOfTheirInstanceWhereTheUserIs)
{
    EditListener handler;
    const auto processor = synthesizer_for(handler);
    HostWindow first(display, loop, processor->createView(Vst::ViewType::kEditor));
    auto& first_editor = open_editor();
    HostWindow second(display, loop, processor->createView(Vst::ViewType::kEditor));
    for (auto* used : {&first, &second, &first}) {
        button(*used, 500, 60, true);
        button(*used, 500, 60, false);
        first_editor.synth.storage.messages.show_info("Exported.", "Wavetable");
        // For the second window there is nothing to wait for, so the wait ends at once. The 50
        // rounds after it give a misplaced message time to appear in the first.
        loop.runUntil([&] { return first_editor.overlays().isQuestionOpen() || used == &second; });
        loop.runFor(50);
        EXPECT_EQ(first_editor.overlays().isQuestionOpen(), used == &first);
        first_editor.overlays().closeQuestion();
    }
    processor->terminate();
}

TEST_F(HostWindows, MayCloseWheneverTheHostHearsOfSomething)
{
    EditListener handler;
    const auto processor = synthesizer_for(handler);
    // Each round closes the window from within one kind of call to the host.
    for (const std::string closing_call : {"begin", "set", "end", "restart", "dirty", "menu"}) {
        handler.heard.clear();
        HostWindow host(display, loop, processor->createView(Vst::ViewType::kEditor));
        handler.answer = [&](const std::string& call) {
            if (call == closing_call) host.close();
        };
        auto& editor = open_editor();
        const Parameter& cutoff = editor.synth.storage.get_patch().scene[0].filterunit[0].cutoff;
        const auto [x, y] = place_of(editor, cutoff).roundToInt();
        // Neither call comes from a drag alone, so the round has to provoke it.
        if (closing_call == "restart") editor.synth.editor.values_replaced = true; // another patch
        if (closing_call == "dirty") editor.projectChanged();
        move(host, x, y);
        for (const int way : {0, 20, 40}) {
            // Any event may have closed the view, and then the hand stops where it is.
            if (!host.view) break;
            way == 0 ? button(host, x, y, true, closing_call == "menu" ? Button3 : Button1)
                     : move(host, x + way, y);
        }
        if (host.view) button(host, x + 40, y, false, closing_call == "menu" ? Button3 : Button1);
        EXPECT_TRUE(loop.runUntil([&] { return !host.view; })) << closing_call;
        // If the view closed early no release was sent, and the button would still count as held
        // in the next round.
        held = 0;
        // Either both are there or neither: a gesture that was begun has to end even if the window
        // closed in between.
        EXPECT_EQ(handler.heard.find("begin") == std::string::npos,
                  handler.heard.find("end") == std::string::npos)
            << "each gesture ends: " << handler.heard;
    }
    // The last answer refers to a host and a string that ended with the loop, so it has to go
    // before terminate() can reach the handler.
    handler.answer = {};
    processor->terminate();
}
