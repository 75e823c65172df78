#include "../gui/support/kept_picture.h"
#include "../gui/support/mouse.h"
#include "bank.h"
#include "effectsbank/editor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace
{
struct EffectsBankWindow : testing::Test, juce::AudioProcessorListener
{
    Bank bank;
    std::unique_ptr<juce::AudioProcessorEditor> window{bank.bank.createEditor()};
    Mouse mouse{*window};
    std::string seen; // by the host

    EffectsBankWindow() { bank.bank.addListener(this); }
    ~EffectsBankWindow() override { bank.bank.removeListener(this); }
    void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}
    void audioProcessorParameterChanged(juce::AudioProcessor*, int parameter, float) override
    {
        if (const std::string now = std::to_string(parameter) + " "; !seen.ends_with(now)) seen += now;
    }
    void audioProcessorParameterChangeGestureBegin(juce::AudioProcessor*, int) override { seen += "( "; }
    void audioProcessorParameterChangeGestureEnd(juce::AudioProcessor*, int) override { seen += ") "; }

    juce::String title() const
    {
        for (auto* child : window->getChildren())
            if (const auto* label = dynamic_cast<juce::Label*>(child)) return label->getText();
        return {};
    }
};
}

TEST_F(EffectsBankWindow, ChoosesEffects)
{
    EXPECT_EQ(title(), "Ovrin FX: Delay");
    for (const auto& [x, y, type, name] : {std::tuple{430.f, 100.f, fxt_vocoder, "Vocoder"},
                                           {48.f, 29.f, fxt_eq, "EQ"},
                                           {605.f, 105.f, fxt_conditioner, "Conditioner"},
                                           {350.f, 67.f, fxt_rotary, "Rotary"}})
    {
        seen.clear();
        mouse.click(x, y);
        EXPECT_EQ(std::count(seen.begin(), seen.end(), '('), 1) << "the effect before is left alone";
        EXPECT_EQ(bank.bank.controls.type(), type);
        EXPECT_EQ(title(), juce::String("Ovrin FX: ") + name);
        keep_picture(*window, "effects-bank " + std::string(name));
    }
}

// Components that keep their pictures show what a real window would: only what asked for it is drawn anew.
TEST_F(EffectsBankWindow, DrawsWhatHasChanged)
{
    const auto bytes = [this] {
        const juce::Image picture = picture_of(*window);
        const juce::Image::BitmapData data(picture, juce::Image::BitmapData::readOnly);
        return std::string(reinterpret_cast<const char*>(data.data),
                           std::size_t(data.lineStride * data.height));
    };
    for (auto* child : window->getChildren()) child->setBufferedToImage(true);
    bytes();
    for (const float x : {605.f, 545.f, 450.f}) { // few controls, other ones, many
        mouse.click(x, x == 450.f ? 67.f : 105.f);
        const std::string shown = bytes();
        for (auto* child : window->getChildren()) child->repaint();
        EXPECT_TRUE(shown == bytes()) << bank.bank.controls.type();
        keep_picture(*window, "effects-bank " + std::to_string(bank.bank.controls.type()));
    }
}

// A window that comes to the front gives the keys to whoever takes them first; Return would press that
// button.
TEST_F(EffectsBankWindow, LeavesTheKeysToTheHost)
{
    EXPECT_EQ(juce::KeyboardFocusTraverser().getDefaultComponent(window.get()), nullptr);
}

// The host hears of each change, and that it is the user's.
TEST_F(EffectsBankWindow, MovesControlsAndSwitches)
{
    mouse.press(32, 232); // left time
    mouse.drag(32, 200);
    mouse.release(32, 200);
    EXPECT_EQ(seen, "( 1 ) ");
    EXPECT_GT(bank.position(1), 0.5f);

    seen.clear();
    mouse.click(67, 222);
    EXPECT_EQ(seen, "( 14 ) ");
    EXPECT_EQ(bank.features(1), temposync_bit);
    mouse.click(67, 482); // low cut off
    EXPECT_EQ(bank.features(5), deactivated_bit);
    bank.play(BLOCK_SIZE);
    EXPECT_TRUE(bank.sounding.p[0].temposync && bank.sounding.p[4].deactivated);
    mouse.click(67, 482);
    EXPECT_EQ(bank.features(5), 0);
}

// One notch is less than the way to the next choice.
TEST_F(EffectsBankWindow, WheelReachesEachChoice)
{
    mouse.click(430, 100); // vocoder
    constexpr int input = 7, notches = 40;
    std::set<juce::String> texts;
    for (int i = 0; i < notches; ++i) {
        mouse.turn_wheel(357, 232, one_notch);
        dynamic_cast<OvrinfxAudioProcessorEditor&>(*window).refreshAllSlots(); // as time goes by
        texts.insert(bank.bank.controls[input].get_display_text());
        juce::Thread::sleep(2); // JUCE drops what comes at the same time
    }
    const Parameter& control = bank.bank.controls[input];
    EXPECT_EQ(int(texts.size()), control.max_value.i - control.min_value.i + 1);
}
