/*
 * Opens panels, text prompts, questions and messages over a plain component and answers them by
 * calling their buttons' and fields' handlers. Parts are found by their place in the window, so
 * the expected layout is checked along the way. Answers and closing panels add to one list, whose
 * order shows what was called and when. No call waits for an answer: it comes back later through
 * the function that was handed over.
 */
#include "../../support/processor_time.h"
#include "../support/kept_picture.h"
#include "../support/messages.h"
#include "../support/mouse.h"
#include "common/layout/colors.h"
#include "gui/window/fonts.h"
#include "gui/window/overlays.h"

#include <gmock/gmock.h>

namespace
{
class OverWindow : public testing::Test
{
protected:
    OverWindow() { window.setSize(904, 569); }

    // The part of a class that lies at a place of the window.
    template <class Part> Part* part_at(int x, int y)
    {
        // Null when nothing lies there or when it is of another class, so a wrong layout fails at
        // the assertion.
        return dynamic_cast<Part*>(window.getComponentAt(x, y));
    }
    static juce::Colour built_in_colour(const std::string& id)
    {
        const auto [name, r, g, b, a] = Ovrin::Skin::Color::colorByName(id);
        return juce::Colour(juce::uint8(r), juce::uint8(g), juce::uint8(b), juce::uint8(a));
    }
    static void draw_icon(juce::Graphics& graphics, juce::Rectangle<int> area)
    {
        // A plain black area will do, as no test looks at the icon itself.
        graphics.setColour(juce::Colours::black);
        graphics.fillRect(area);
    }

    // Comes before the mouse and the overlays, which are built with it and destroyed before it.
    juce::Component window;
    Mouse mouse{window};
    Overlays overlays{window, built_in_colour, draw_icon};
    std::vector<std::string> told;
    Overlays::TextTaker note = [this](const std::string& text) { told.push_back(text); };
};
}

TEST_F(OverWindow, PanelsReplaceThoseOfTheirKind)
{
    const auto open = [&](OverlayKind kind, const std::string& name) {
        auto content = std::make_unique<juce::Component>();
        content->setSize(390, 143);
        // The last argument is called when the panel closes, whether by its button, by a successor
        // or from outside.
        overlays.addEditorOverlay(std::move(content), name, kind, {157, 57}, true, [=, this] { note(name); });
    };
    open(msegEditorOverlay, "first");
    open(msegEditorOverlay, "second");
    open(storePatchOverlay, "dialog");
    // The second panel closed the first, being of the same kind. The dialog is of another kind and
    // leaves it open.
    EXPECT_THAT(told, testing::ElementsAre("first"));
    // The frame takes 2 pixels at the left and right, 157 + 2 = 159 and 390 - 4 = 386, and the
    // content begins 18 below the panel's top, 57 + 18 = 75.
    const auto* content = overlays.contentOf(storePatchOverlay);
    EXPECT_EQ(window.getLocalArea(content, content->getLocalBounds()),
              juce::Rectangle<int>(159, 75, 386, 141));

    // Two opposite corners, so the button has at least this size.
    ASSERT_TRUE(part_at<CTextButtonWithHover>(531, 59) && part_at<CTextButtonWithHover>(544, 72));
    part_at<CTextButtonWithHover>(531, 59)->onClick();
    EXPECT_FALSE(overlays.isAnyOverlayPresent(storePatchOverlay));
    EXPECT_TRUE(overlays.isAnyOverlayPresent(msegEditorOverlay));
    // Without content the call only closes the open panel of that kind, which still tells that it
    // closed.
    overlays.addEditorOverlay(nullptr, "", msegEditorOverlay, {}, false, {});
    EXPECT_FALSE(overlays.isAnyOverlayPresent(msegEditorOverlay));
    EXPECT_THAT(told, testing::ElementsAre("first", "dialog", "second"));
}

TEST_F(OverWindow, ATextIsAskedFor)
{
    const auto ask = [&](int x, int y) {
        overlays.promptForText("Brightness", "Enter a new name for the macro:", "Rename Macro", {x, y}, note);
    };
    ask(84, 416);
    keep_picture(window, "text prompt");
    ASSERT_TRUE(part_at<DialogTextField>(25, 415));
    part_at<DialogTextField>(25, 415)->setText(juce::String::fromUTF8("Größe"));
    part_at<DialogTextField>(25, 415)->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
    // JUCE passes on Return in a text field by a message, so the answer comes only now.
    handle_messages();
    EXPECT_THAT(told, testing::ElementsAre("Größe"));
    EXPECT_FALSE(overlays.isQuestionOpen());

    // At the edges it keeps 10 pixels away, and its buttons answer.
    ask(0, 0);
    ASSERT_TRUE(part_at<CTextButtonWithHover>(10 + 1 + 63, 10 + 18 + 43));
    part_at<CTextButtonWithHover>(10 + 1 + 63, 10 + 18 + 43)->onClick();
    EXPECT_FALSE(overlays.isQuestionOpen());
    // The box's corner is then at (734, 479): with 10 pixels kept free it is 160 wide and 80 high.
    ask(904, 569);
    ASSERT_TRUE(part_at<CTextButtonWithHover>(734 + 1 + 110, 479 + 18 + 43));
    part_at<CTextButtonWithHover>(734 + 1 + 110, 479 + 18 + 43)->onClick();
    // One of the two buttons hands over the unchanged text, the other closes the prompt without a
    // word.
    EXPECT_THAT(told, testing::ElementsAre("Größe", "Brightness"));

    // A text may have a limit, in bytes as patches count.
    overlays.promptForText("", "Enter a new name for the macro:", "Rename Macro", {84, 416}, note, 6);
    // "ö" and "ß" take two bytes each, so "Größ" fills the limit of 6 exactly. The whole text has
    // 90000 bytes.
    const auto book = juce::String::repeatedString(juce::String::fromUTF8("Größe 2"), 10000);
    part_at<DialogTextField>(25, 415)->insertTextAtCaret(book);
    EXPECT_EQ(part_at<DialogTextField>(25, 415)->text(), "Größ");
    ask(84, 416);
    part_at<DialogTextField>(25, 415)->insertTextAtCaret(book);
    EXPECT_LT(part_at<DialogTextField>(25, 415)->text().size(), 20000u) << "it would hold up the window";

    // There is room for what it asks.
    const std::string prompt = "Enter a custom wavetable display name:";
    overlays.promptForText("Vowels", prompt, "Wavetable Display Name", {400, 300}, note);
    keep_picture(window, "long prompt");
    EXPECT_GE(part_at<DialogTextField>(350, 300)->getWidth(), getLatoAtSize(9).getStringWidthFloat(prompt));
}

TEST_F(OverWindow, QuestionsAndMessagesDontWait)
{
    const std::string text = "This replaces the patch Harbour Lights, which lies in the folder of your own "
                             "patches, by what you hear now. Go on?";
    overlays.ask(text, "Store Patch", [&] { note("yes"); });
    keep_picture(window, "question");
    // The child added last lies in front, and that is the question.
    auto& question = *window.getChildComponent(window.getNumChildComponents() - 1);
    question.keyPressed(juce::KeyPress(juce::KeyPress::escapeKey));
    EXPECT_FALSE(overlays.isQuestionOpen());
    EXPECT_TRUE(told.empty());

    // The action opens a box itself. Closing the question must not take this new one away.
    overlays.ask(text, "Store Patch", [&] { overlays.tell("Stored", "Store Patch"); });
    window.getChildComponent(window.getNumChildComponents() - 1)
        ->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
    EXPECT_TRUE(overlays.isQuestionOpen()); // the message, now

    std::string long_text;
    for (int line = 0; line < 200; ++line) long_text += "A skin has many faults, and this is one of them.\n";
    overlays.tell(long_text, "Skin Loading Error");
    keep_picture(window, "long message");
    // 200 lines are far more than fit, yet the box and its button must not grow out of the window.
    for (const auto* part : window.getChildComponent(window.getNumChildComponents() - 1)->getChildren())
        EXPECT_TRUE(window.getLocalBounds().contains(part->getBounds()));

    // The long folder name has no space to break at, so it has to be broken inside the word.
    overlays.tell("Unable to load /home/somebody/" + std::string(150, 'w') + "/Lead.fxp!", "Error");
    keep_picture(window, "long path");
    const auto shown = picture_of(window);
    // The whole column at 600 must look like a spot far from the box; text running out of it would
    // change a pixel.
    for (int y = 0; y < window.getHeight(); ++y) // beside the box
        EXPECT_EQ(shown.getPixelAt(600, y), shown.getPixelAt(800, 10)) << y;

    const double start = processor_time();
    // A million characters without a space: the time to lay them out must not grow with the square
    // of their number.
    overlays.tell("Invalid line 1. line='" + std::string(1000000, 'x') + "'", "Loading Error");
    EXPECT_LT(processor_time() - start, 5.);

    // Smaller than the box of a prompt, so hardly any room is left for text. It is enough here
    // that the call returns.
    window.setSize(80, 60); // of a skin that says so
    overlays.tell(long_text, "Skin Loading Error");
}
