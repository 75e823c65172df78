// The effects bank's module in a real window.
#include "offline_host.h"
#include "pluginterfaces/gui/iplugviewcontentscalesupport.h"
#include "real_window.h"

#include <utility>

using BankWindows = RealWindows;

TEST_F(BankWindows, FollowTheScreenAndOutliveTheirInstance)
{
    // The window still runs the module's code after its own instance has ended, so a second
    // instance keeps the module loaded.
    const host::OfflineHost keeps_the_module_open(EFFECTS_BANK);
    auto plugin = std::make_unique<host::OfflineHost>(EFFECTS_BANK);
    EditListener listener;
    plugin->controller().setComponentHandler(&listener);

    HostWindow window(display, loop, plugin->controller().createView(Vst::ViewType::kEditor));
    constexpr unsigned amber = 0xff9000; // the strip at the bottom
    EXPECT_EQ(window.size(), juce::Point(650, 560));
    EXPECT_TRUE(window.shows(amber, 500, 555));
    FUnknownPtr<IPlugViewContentScaleSupport>(window.view)->setContentScaleFactor(1.5f);
    // The new size, 650 * 1.5 by 560 * 1.5, arrives through the event loop and not within the
    // call.
    EXPECT_TRUE(loop.runUntil([&] { return window.size() == juce::Point(975, 840); }));
    EXPECT_TRUE(window.shows(amber, 750, 835));

    const auto click = [&](int x, int y) {
        move(window, x, y);
        button(window, x, y, true);
        button(window, x, y, false);
    };
    constexpr Vst::ParamID type = 887087884;
    // The tenth of 24 choices, since normalized values run from 0 to 1 in 23 steps.
    constexpr double vocoder = 9. / 23.;
    click(645, 150);
    EXPECT_NEAR(plugin->controller().getParamNormalized(type), vocoder, 1e-6);
    EXPECT_TRUE(listener.heard.starts_with("begin " + std::to_string(type))) << listener.heard;
    EXPECT_TRUE(listener.heard.ends_with("end " + std::to_string(type) + "; ")) << listener.heard;
    plugin.reset();
    // The window has outlived its instance; a click on it must do no harm.
    click(72, 44);
    loop.runFor(50);
    window.close();
}

TEST_F(BankWindows, MayCloseWheneverTheHostHearsOfAnEdit)
{
    EditListener listener; // which the plug-in lets go as it ends
    host::OfflineHost plugin(EFFECTS_BANK);
    plugin.controller().setComponentHandler(&listener);
    // The window closes from inside the host's own handler, at the start, in the middle or at the
    // end of an edit.
    for (const std::string closing_call : {"begin", "set", "end"}) {
        listener.heard.clear();
        HostWindow window(display, loop, plugin.controller().createView(Vst::ViewType::kEditor));
        bool closes = true;
        listener.answer = [&](const std::string& call) {
            // Only the first such call closes it, as more may arrive while it is closing.
            if (call == closing_call && std::exchange(closes, false)) window.close();
            loop.runFor(3); // the last calls come as the window ends
        };
        constexpr int x = 32, y = 232; // a knob
        move(window, x, y);
        button(window, x, y, true);
        for (const int way : {20, 40})
            if (window.view) move(window, x, y - way);
        if (window.view) button(window, x, y - 40, false);
        EXPECT_TRUE(loop.runUntil([&] { return !window.view; })) << closing_call;
        // When the window went first, the button was never released; the next round has to begin
        // without it.
        held = 0;
        // An edit that has begun must also end, even if its window closed halfway.
        EXPECT_TRUE(listener.heard.find("end") != std::string::npos) << listener.heard;
    }
    // The function refers to variables of the last round, which are gone, and the plug-in still
    // has to end.
    listener.answer = {};
}
