#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "common/layout/image_ids.h"
#include "gui/controls/switch_control.h"
#include "gui/controls/vertical_label.h"
#include "gui/window/fonts.h"
#include "recorded.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
struct Switch : Test
{
    std::shared_ptr<OvrinBitmaps> bitmaps = std::make_shared<OvrinBitmaps>();
    std::vector<std::string> told;
    std::shared_ptr<Ovrin::UI::Skin> skin = std::make_shared<Ovrin::UI::Skin>("", "");
    CSwitchControl control{bitmaps->getBitmap(Ovrin::Skin::FILTER_SUBTYPE)};
    Mouse mouse{control};

    Switch()
    {
        control.setSize(12, 18);
        control.setSkin(skin, bitmaps);
        control.onBeginEdit = [this] { told.push_back("begin"); };
        control.onChange = [this] { told.push_back(control.isOn() ? "on" : "off"); };
        control.onEndEdit = [this] { told.push_back("end"); };
    }
};
}

TEST_F(Switch, ChangesWithPlainClicksOnly)
{
    bool takes = true;
    control.onModifierClick = [&](const juce::MouseEvent&) { return takes; };
    using Keys = juce::ModifierKeys;
    mouse.click(5, 5, Keys::leftButtonModifier, Keys::shiftModifier);
    mouse.click(5, 5, Keys::rightButtonModifier);
    takes = false;
    mouse.click(5, 5, Keys::rightButtonModifier);
    EXPECT_THAT(told, IsEmpty());
    mouse.click(5, 5);
    mouse.click(5, 5, Keys::leftButtonModifier, Keys::shiftModifier); // nobody wants it
    EXPECT_THAT(told, ElementsAre("begin", "on", "end", "begin", "off", "end"));

    told.clear();
    control.opensMenu = true;
    mouse.click(5, 5);
    EXPECT_THAT(told, IsEmpty());
}

TEST_F(Switch, StepsThroughSeveralValues)
{
    mouse.turn_wheel(5, 5, 0.2f);
    EXPECT_THAT(told, IsEmpty()); // there is only one
    control.setChoices(3, 2);
    const auto before = picture_of(control);
    const auto after = [&](float notches) {
        mouse.turn_wheel(5, 5, notches * one_notch);
        return control.getChoice();
    };
    EXPECT_EQ(after(1.f), 0);
    EXPECT_EQ(after(-1.f), 2);
    EXPECT_EQ(after(0.5f), 2); // of a touchpad
    EXPECT_EQ(after(0.5f), 0);
    mouse.click(5, 5);
    EXPECT_EQ(control.getChoice(), 1);
    EXPECT_THAT(told, SizeIs(12));

    // Its picture is that of the choice.
    int different = 0;
    for (int y = 0; y < 18; ++y)
        for (int x = 0; x < 12; ++x)
            different += before.getPixelAt(x, y) != picture_of(control).getPixelAt(x, y);
    EXPECT_GT(different, 5);

    control.setChoices(0, 7);
    told.clear();
    mouse.click(5, 5);
    EXPECT_EQ(after(1.f), 0);
    EXPECT_THAT(told, IsEmpty());
}

TEST(VerticalLabel, WritesItsLettersInTheMiddle)
{
    CVerticalLabel label(getLatoAtSize(10, juce::Font::bold), juce::Colours::black);
    label.setSize(14, 100);
    const auto rows = [&](const char* text) {
        label.setText(text);
        const auto image = picture_of(label);
        juce::Range<int> inked;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 14; ++x)
                if (image.getPixelAt(x, y).getAlpha() > 100)
                    inked = inked.isEmpty() ? juce::Range<int>(y, y + 1) : inked.getUnionWith(y);
        return inked;
    };
    const auto two = rows("H-H"), apart = rows("H H");
    EXPECT_NEAR(two.getStart() + two.getEnd(), 100, 3);
    EXPECT_NEAR(two.getLength(), 17, 1); // a letter of 7 pixels, and another one 10 below it
    EXPECT_NEAR(apart.getLength(), 22, 1);
    label.setText("S-LFO 1");
    keep_picture(label, "vertical label");
}
