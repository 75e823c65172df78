#include "../gui/support/kept_picture.h"
#include "../gui/support/messages.h"
#include "../gui/support/mouse.h"
#include "bank.h"
#include "common/effects/collection/registry.h"
#include "effectsbank/editor.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
struct EffectsBankWindow : testing::Test, juce::AudioProcessorListener
{
    Bank bank;
    std::unique_ptr<juce::AudioProcessorEditor> window{bank.bank.createEditor()};
    Mouse mouse{*window};
    std::string seen; // by the host
    bool closesAtEdits = false;

    EffectsBankWindow() { bank.bank.addListener(this); }
    ~EffectsBankWindow() override { bank.bank.removeListener(this); }
    void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}
    void audioProcessorParameterChanged(juce::AudioProcessor*, int parameter, float) override
    {
        if (const std::string now = std::to_string(parameter) + " "; !seen.ends_with(now)) seen += now;
    }
    void audioProcessorParameterChangeGestureBegin(juce::AudioProcessor*, int) override
    {
        seen += "( ";
        if (closesAtEdits) window.reset();
    }
    void audioProcessorParameterChangeGestureEnd(juce::AudioProcessor*, int) override { seen += ") "; }

    void click(float x, float y)
    {
        mouse.click(x, y);
        handle_messages(); // the bank and its host hear of it when it is over
    }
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
        click(x, y);
        EXPECT_EQ(std::count(seen.begin(), seen.end(), '('), 1) << "the effect before is left alone";
        EXPECT_EQ(bank.bank.controls.type(), type);
        EXPECT_EQ(title(), juce::String("Ovrin FX: ") + name);
        keep_picture(*window, "effects-bank " + std::string(name));

        bank.bank.moveParameter(1, bank.position(1) > 0.5f ? 0.25f : 0.75f);
        const float moved = bank.position(1);
        click(x, y); // again
        EXPECT_EQ(bank.position(1), moved) << name;
    }
    mouse.click(48, 29); // and back, while the host is busy
    click(350, 67);
    EXPECT_EQ(title(), "Ovrin FX: Rotary");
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
        click(x, x == 450.f ? 67.f : 105.f);
        const std::string shown = bytes();
        for (auto* child : window->getChildren()) child->repaint();
        EXPECT_TRUE(shown == bytes()) << bank.bank.controls.type();
        keep_picture(*window, "effects-bank " + std::to_string(bank.bank.controls.type()));
    }
}

// A window that comes to the front gives the keys to whoever takes them first;
// Return would press that button.
TEST_F(EffectsBankWindow, LeavesTheKeysToTheHost)
{
    EXPECT_EQ(juce::KeyboardFocusTraverser().getDefaultComponent(window.get()), nullptr);
}

// Else the host would believe for ever that somebody holds the knob.
TEST_F(EffectsBankWindow, LetsGoOfItsKnobWhenItCloses)
{
    mouse.press(32, 232);
    mouse.drag(32, 220);
    window.reset();
    EXPECT_EQ(seen, "( 1 ) ");
}

TEST_F(EffectsBankWindow, MayCloseAsSoonAsTheHostHearsOfAChoice)
{
    closesAtEdits = true;
    mouse.click(430, 100);
    mouse.click(48, 29);
    handle_messages();
    EXPECT_EQ(window, nullptr);
    EXPECT_EQ(bank.bank.controls.type(), fxt_eq);
    EXPECT_EQ(std::count(seen.begin(), seen.end(), '('), 2);
    EXPECT_EQ(seen.find("( ("), std::string::npos) << "one gesture ends before the next begins: " << seen;
}

// The host hears of each change, and that it is the user's.
TEST_F(EffectsBankWindow, MovesControlsAndSwitches)
{
    const float first_position = bank.position(1);
    mouse.press(32, 232); // left time
    mouse.drag(32, 200);
    mouse.release(32, 200);
    handle_messages();
    EXPECT_EQ(seen, "( 1 ) ");
    EXPECT_GT(bank.position(1), 0.5f);
    const float usual_distance = bank.position(1) - first_position;

    mouse.press_soon_again(32, 232); // still no double click
    mouse.end_double_click(32, 232);
    handle_messages();
    EXPECT_GT(bank.position(1), 0.5f);
    mouse.double_click(32, 232);
    handle_messages();
    EXPECT_NEAR(bank.position(1), first_position, 1e-4f);
    mouse.press(32, 232, juce::ModifierKeys::leftButtonModifier, juce::ModifierKeys::shiftModifier);
    for (float y = 231; y >= 200; --y) mouse.drag(32, y);
    mouse.release(32, 200);
    handle_messages();
    EXPECT_NEAR(bank.position(1), first_position + 0.1f * usual_distance, 0.03f * usual_distance);

    seen.clear();
    click(67, 222);
    EXPECT_EQ(seen, "( 14 ) ");
    EXPECT_EQ(bank.features(1), temposync_bit);
    click(67, 482); // low cut off
    EXPECT_EQ(bank.features(5), deactivated_bit);
    bank.play(BLOCK_SIZE);
    EXPECT_TRUE(bank.sounding.p[0].temposync && bank.sounding.p[4].deactivated);
    click(67, 482);
    EXPECT_EQ(bank.features(5), 0);
}

TEST_F(EffectsBankWindow, StaysAliveWhenTheMouseIsNowhere)
{
    const float before = bank.position(1);
    mouse.press(32, 232);
    mouse.drag(std::nanf(""), 200);
    mouse.release(32, 232);
    handle_messages(); // which would never end
    EXPECT_NEAR(bank.position(1), before, 1e-4f);
}

// However many there are. The next notch may come before the window has drawn the last one.
TEST_F(EffectsBankWindow, WheelGoesFromChoiceToChoice)
{
    const struct
    {
        float effect_x, knob_x, knob_y;
        int place;
    } cases[] = {{430, 357, 232, 7}, {530, 32, 172, 0}}; // input of the vocoder, members of the collection
    for (const auto& c : cases) {
        click(c.effect_x, 100);
        const Parameter& control = bank.bank.controls[c.place];
        const int first = control.min_value.i, last = control.max_value.i;
        const auto notch = [&](float turn) {
            mouse.turn_wheel(c.knob_x, c.knob_y, turn * one_notch);
            handle_messages();
        };
        for (int choice = first; choice <= last; ++choice, notch(1.f)) {
            if (c.place == 0 && strandel_registry()[choice].display_order == hidden_member) ++choice;
            ASSERT_EQ(control.value.i, choice);
        }
        EXPECT_EQ(control.value.i, last);
        notch(-0.5f); // from a touchpad
        EXPECT_EQ(control.value.i, last);
        notch(-0.5f);
        EXPECT_EQ(control.value.i, last - 1);
    }

    click(200, 100); // freeze of the granular effect
    for (const char* text : {"Off", "On", "On"}) {
        EXPECT_EQ(bank.bank.controls[8].get_display_text(), text);
        mouse.turn_wheel(357, 292, one_notch);
        handle_messages();
    }
}
