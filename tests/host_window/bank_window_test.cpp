// The effects bank in a real window.
#include "../support/empty_installation.h"
#include "effectsbank/front_end.h"
#include "pluginterfaces/gui/iplugviewcontentscalesupport.h"
#include "real_window.h"

using BankWindows = RealWindows;

TEST_F(BankWindows, FollowTheScreenAndOutliveTheirInstance)
{
    const EmptyInstallation folder;
    auto bank = std::make_shared<OvrinfxAudioProcessor>(folder.folders());
    const IPtr plugin(new vst3::FxBankFrontEnd([&] { return bank; }), false);
    plugin->initialize(nullptr);

    HostWindow host(display, loop, plugin->createView(Vst::ViewType::kEditor));
    constexpr unsigned amber = 0xff9000; // the strip at the bottom
    EXPECT_EQ(host.size(), juce::Point(650, 560));
    EXPECT_TRUE(host.shows(amber, 500, 555));
    FUnknownPtr<IPlugViewContentScaleSupport>(host.view)->setContentScaleFactor(1.5f);
    EXPECT_TRUE(loop.run_until([&] { return host.size() == juce::Point(975, 840); }));
    EXPECT_TRUE(host.shows(amber, 750, 835));

    const auto click = [&](int x, int y) {
        move(host, x, y);
        button(host, x, y, true);
        button(host, x, y, false);
    };
    click(645, 150);
    EXPECT_EQ(bank->controls.type(), fxt_vocoder);
    plugin->terminate();
    click(72, 44);
    EXPECT_EQ(bank->controls.type(), fxt_eq);
    const std::weak_ptr kept = std::exchange(bank, {});
    EXPECT_FALSE(kept.expired());
    host.close();
    EXPECT_TRUE(kept.expired());
}
