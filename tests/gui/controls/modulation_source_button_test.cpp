/*
 * Clicks, drags and turns the wheel over modulation source buttons in a common window, and carries
 * them onto each other and onto a slider. The mouse belongs to the window, so its positions are
 * the window's and each event finds the component beneath it. Clicks gather in one text, edits of
 * the first macro in the recorder, and swaps and requests for a depth in the fake editor.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/mouse.h"
#include "gui/controls/modulation_source_button.h"
#include "gui/controls/modulation_sources.h"
#include "gui/controls/ovrin_slider.h"
#include "recorded.h"

#include <gmock/gmock.h>

using namespace testing;
using Keys = juce::ModifierKeys;

namespace
{
struct SourceButtons : Test
{
    const DefaultLook look;
    FakeEditor editor;
    juce::Component window;
    CModulationSourceButton macro{ms_macro1, editor}, other{ms_macro1 + 2, editor}, lfo{ms_lfo1, editor},
        random{ms_random_bipolar, editor};
    COvrinSlider slider{COvrinSlider::horizontal, editor};
    Recorded recorded{macro};
    std::string clicks;
    Mouse mouse{window};

    SourceButtons()
    {
        window.setSize(760, 200);
        for (auto* button : {&macro, &other, &lfo, &random}) {
            window.addAndMakeVisible(*button);
            button->setSkin(look.skin, look.bitmaps);
            button->onClick = [this](bool on_edge) { clicks += on_edge ? "edge " : "click "; };
        }
        slider.parameter = 9;
        slider.placeAt({300, 120});
        window.addAndMakeVisible(slider);
    }
    // Takes hold 5 pixels inside one component, moves a little and then goes to the same spot in
    // the other. Carrying a button to itself thus ends where it began.
    void carry(juce::Component& from, juce::Component& to, int keys = 0)
    {
        const auto begin = from.getPosition().toFloat(), end = to.getPosition().toFloat();
        mouse.press(begin.x + 5, begin.y + 5, Keys::leftButtonModifier, keys);
        mouse.drag(begin.x + 9, begin.y + 5);
        mouse.drag(end.x + 5, end.y + 5);
        mouse.release(end.x + 5, end.y + 5);
    }
};
}

TEST_F(SourceButtons, TellWhereTheyWereClicked)
{
    const auto area = lfo.getBounds().toFloat();
    mouse.click(area.getX() + 5, area.getY() + 5);
    // The edge is the last 14 pixels: 15 from the right is still a plain click, 14 is not.
    mouse.click(area.getRight() - 15, area.getY() + 5);
    mouse.click(area.getRight() - 14, area.getY() + 5);
    EXPECT_EQ(clicks, "click click edge ");
}

TEST_F(SourceButtons, DragTheValueOfAMacro)
{
    mouse.press(20, 18);
    mouse.drag(20 + 92, 18);
    mouse.drag(20 + 2 * 92, 90);
    mouse.release(20 + 2 * 92, 90);
    // One width of the button, 92 pixels, is a quarter of the range, so two widths give 0.50.
    // Moving down as well changes nothing.
    EXPECT_EQ(recorded.take(), "[ 0.25 0.50 ] ");
    mouse.turn_wheel(20, 18, one_notch);
    EXPECT_NEAR(macro.getValue(), 0.5f + 10.f / 92.f, 1e-6);
    mouse.turn_wheel(20, 18, -one_notch, Keys::shiftModifier);
    // With shift a notch is a twentieth of the usual one: 10 / 92 up and 0.5 / 92 down leave 9.5 /
    // 92.
    EXPECT_NEAR(macro.getValue(), 0.5f + 9.5f / 92.f, 1e-6);
    recorded.take();
    macro.setState({.is_bipolar = true});
    mouse.double_click(20, 18);
    // A bipolar macro goes back to its middle, not to 0.
    EXPECT_EQ(recorded.take(), "[ ] [ 0.50 ] ");
    EXPECT_EQ(clicks, "");
}

TEST_F(SourceButtons, AreCarriedToEachOtherAndToSliders)
{
    carry(macro, other);
    EXPECT_EQ(editor.takeCalls(), "swap 0 2; ");
    EXPECT_EQ(window.getNumChildComponents(), 5); // the label that went with the mouse is gone
    carry(macro, macro);
    carry(lfo, lfo);
    // Carried to itself, a button counts as clicked. A macro and an LFO can't be swapped, and
    // trying it is no click either, as the empty text at the end shows.
    EXPECT_EQ(std::exchange(clicks, {}), "click click ");
    carry(macro, lfo);
    carry(lfo, macro);
    EXPECT_EQ(editor.takeCalls(), "");

    carry(lfo, slider);
    random.setLabels("Random", "Random Uni");
    random.useAlternate(true);
    carry(random, slider, Keys::ctrlModifier);
    // The last number is the parameter of the slider, the one before it the source. For the random
    // button that is the alternate source switched on above.
    EXPECT_EQ(editor.takeCalls(), "type depth 17 9; type depth 32 9; ");
    EXPECT_EQ(clicks, "");
}
