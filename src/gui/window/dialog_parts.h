#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <string>

// Dialogs take their colours by the ids that skins know them by, such as "dialog.border".
using ColourFinder = std::function<juce::Colour(const std::string& id)>;

// A button with a word on it.
class CTextButtonWithHover final : public juce::Button
{
public:
    CTextButtonWithHover(const std::string& title, const ColourFinder&, std::function<void()> on_click,
                         float text_size = 9.f);

private:
    void paintButton(juce::Graphics&, bool is_over, bool is_down) override;

    struct State
    {
        juce::Colour ground, frame, text;
    };
    const State normal, hover, pressed;
    const juce::Font font;
};

// A line of text to be edited. Return confirms it, Escape leaves it.
class DialogTextField final : public juce::TextEditor
{
public:
    DialogTextField(const std::string& text, const ColourFinder&, float text_size = 11.f);

    std::string text() const { return getText().toStdString(); }

    // What is typed beyond that doesn't appear. A book that somebody pastes would hold up the window.
    static constexpr std::size_t longest_text = 10000;
    void takeAtMost(std::size_t bytes);

private:
    void mouseDown(const juce::MouseEvent&) override;
    void focusLost(FocusChangeType) override;
    void showClipboardMenu(juce::Point<int>);
};
