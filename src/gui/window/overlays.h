#pragma once

#include "gui/window/dialog_parts.h"

#include <memory>
#include <vector>

enum OverlayKind
{
    msegEditorOverlay = 1,
    storePatchOverlay = 2
};

// Everything that opens over the controls of an editor, in its window: panels with a title, questions for a
// text or for a yes, and messages. None of it waits: what follows stands in the functions given.
class Overlays
{
public:
    using Icon = std::function<void(juce::Graphics&, juce::Rectangle<int>)>; // draws the product's, 15 x 15
    Overlays(juce::Component& window, ColourFinder, Icon);
    ~Overlays();

    // ---- Panels, at most one of a kind: a new one replaces it. The position is that of the title bar.
    void addEditorOverlay(std::unique_ptr<juce::Component> content, const std::string& title, OverlayKind,
                          juce::Point<int> position, bool has_close_button, std::function<void()> on_close);
    void dismissOverlays(OverlayKind);
    bool isAnyOverlayPresent(OverlayKind kind) const { return contentOf(kind) != nullptr; }
    juce::Component* contentOf(OverlayKind) const; // null when none is open

    // ---- Questions, one at a time. The next one takes the place of the open one, which counts as cancelled.
    using TextTaker = std::function<void(const std::string&)>;
    void promptForText(const std::string& initial, const std::string& prompt, const std::string& title,
                       juce::Point<int> position, TextTaker, // at the mouse if the position is below 0
                       std::size_t most_bytes = DialogTextField::longest_text);
    void ask(const std::string& question, const std::string& title, std::function<void()> on_yes);
    void tell(const std::string& message, const std::string& title);
    bool isQuestionOpen() const { return question != nullptr; }
    void closeQuestion();
    void closePrompt(); // only one for a text

private:
    class Panel;
    class Question;
    class TextQuestion;
    class MessageBox;
    void show(std::unique_ptr<Question>);

    juce::Component& window;
    const ColourFinder colour;
    const Icon icon;
    std::vector<std::unique_ptr<Panel>> panels; // in the order in which they were opened
    std::unique_ptr<Question> question;

    // What was closed goes a moment later: it may be what is calling.
    class Bin;
    std::unique_ptr<Bin> bin;
};
