/*
 * Puts two sorts of boxes over a window: panels with foreign content, one for each kind, and a
 * single question that dims the rest and takes the keys. Adding a panel dismisses the one of its
 * kind, and show() closes the question that was there. What is closed goes through the Bin, which
 * hides it at once and deletes it later, because closing mostly starts in a button or key handler
 * of the very component that goes. Callbacks run after their box is out of the way, so they may
 * open the next one.
 */
#include "gui/window/overlays.h"

#include "gui/window/fonts.h"
#include "gui/window/keyboard.h"

#include <algorithm>

static void draw_text(juce::Graphics& graphics, const juce::String& text, juce::Rectangle<int> area,
                      juce::Justification where, const juce::Font& font, juce::Colour colour)
{
    graphics.setColour(colour);
    graphics.setFont(font);
    graphics.drawText(text, area, where, false);
}

// Keeps closed components alive until the message loop runs again, when the handler that closed
// them has returned. Several added before that are deleted together.
class Overlays::Bin final : private juce::AsyncUpdater
{
public:
    // A pending update must not reach an object that is being destroyed.
    ~Bin() override { cancelPendingUpdate(); }
    void add(std::unique_ptr<juce::Component> component)
    {
        component->setVisible(false);
        components.push_back(std::move(component));
        triggerAsyncUpdate();
    }

private:
    void handleAsyncUpdate() override { components.clear(); }
    std::vector<std::unique_ptr<juce::Component>> components;
};

// ---- Panels

class Overlays::Panel final : public juce::Component
{
public:
    static constexpr int bar = 18, border = 2;

    // The content's size decides the panel's, but it then loses the borders: content of 200 x 100
    // makes a panel of 200 x 118, in which it gets 196 x 98. The close button goes through
    // dismissOverlays(), so the panel survives its own click in the bin.
    Panel(Overlays& overlays, std::unique_ptr<juce::Component> shown, const std::string& title,
          OverlayKind kind, bool has_close_button, std::function<void()> on_close)
        : kind(kind), onClose(std::move(on_close)), content(std::move(shown)), overlays(overlays),
          title(drawable_text(title)),
          closeButton(
              "X", overlays.colour, [&overlays, kind] { overlays.dismissOverlays(kind); }, 8.f)
    {
        setSize(content->getWidth(), content->getHeight() + bar);
        // This holds since paint() fills the whole panel with that colour. With a translucent one,
        // JUCE has to draw what lies behind.
        setOpaque(overlays.colour("dialog.border").isOpaque()); // nothing behind it needs to be drawn
        content->setBounds(border, bar, getWidth() - 2 * border, getHeight() - bar - border);
        addAndMakeVisible(*content);
        closeButton.setBounds(getWidth() - 16, 2, 14, 14);
        if (has_close_button) addAndMakeVisible(closeButton);
    }

    void paint(juce::Graphics& graphics) override
    {
        graphics.fillAll(overlays.colour("editor.overlay.background")); // shines through some skins' borders
        graphics.fillAll(overlays.colour("dialog.border"));
        graphics.setColour(overlays.colour("dialog.titlebar.background"));
        graphics.fillRect(getLocalBounds().withHeight(bar));
        draw_text(graphics, title, getLocalBounds().withHeight(bar), juce::Justification::centred,
                  getLatoAtSize(9, juce::Font::bold), overlays.colour("dialog.titlebar.text"));
        overlays.icon(graphics, {3, 2, 15, 15});
    }

    const OverlayKind kind;
    const std::function<void()> onClose;
    const std::unique_ptr<juce::Component> content;

private:
    Overlays& overlays;
    const juce::String title;
    CTextButtonWithHover closeButton;
};

Overlays::Overlays(juce::Component& window, ColourFinder colour, Icon icon)
    : window(window), colour(std::move(colour)), icon(std::move(icon)), bin(std::make_unique<Bin>())
{
}
// Stands here because the unique pointers need the complete types of Bin, Panel and Question to
// delete them.
Overlays::~Overlays() = default;

void Overlays::addEditorOverlay(std::unique_ptr<juce::Component> content, const std::string& title,
                                OverlayKind kind, juce::Point<int> position, bool has_close_button,
                                std::function<void()> on_close)
{
    // The old panel's on_close has run before the new panel exists. Without content this is all
    // that happens, and the new on_close is dropped without a call.
    dismissOverlays(kind);
    if (!content) return;
    panels.push_back(std::make_unique<Panel>(*this, std::move(content), title, kind, has_close_button,
                                             std::move(on_close)));
    panels.back()->setTopLeftPosition(position);
    window.addAndMakeVisible(*panels.back());
}

void Overlays::dismissOverlays(OverlayKind kind)
{
    const auto found = std::ranges::find(panels, kind, [](const auto& panel) { return panel->kind; });
    if (found == panels.end()) return;
    // Copied, so that the call below doesn't depend on the panel any more.
    const auto on_close = (*found)->onClose;
    bin->add(std::move(*found));
    // Must follow at once: the move left an empty pointer in the list, which the next search would
    // read through. It also comes before the callback, which may add a panel of the same kind.
    panels.erase(found);
    if (on_close) on_close();
}

juce::Component* Overlays::contentOf(OverlayKind kind) const
{
    const auto found = std::ranges::find(panels, kind, [](const auto& panel) { return panel->kind; });
    // The panel keeps the ownership, so the pointer is good only as long as the panel is.
    return found == panels.end() ? nullptr : (*found)->content.get();
}

// ---- Questions: a box in front of a layer that dims the window and keeps the mouse from it

class Overlays::Question : public juce::Component
{
public:
    static constexpr int bar = 18, icon_room = 20;

    Question(Overlays& overlays, const std::string& title, juce::Rectangle<int> box)
        : overlays(overlays), box(box), title(drawable_text(title))
    {
        // At the window's origin and of its size, so the box has the same coordinates in both.
        setBounds(overlays.window.getLocalBounds());
        setWantsKeyboardFocus(true);
    }

    // Apart from the constructor, because the question must be in the window before it can take
    // the focus; show() calls it after adding it.
    virtual void begin() { take_keyboard(*this); }
    virtual void confirm() = 0; // closes the question first

    bool keyPressed(const juce::KeyPress& key) override
    {
        if (key == juce::KeyPress::returnKey)
            confirm();
        else if (key == juce::KeyPress::escapeKey)
            overlays.closeQuestion();
        // Other keys end here too and don't get past the question to the window. Even after
        // closing, this object still exists in the bin.
        return true;
    }

    void paint(juce::Graphics& graphics) override
    {
        graphics.fillAll(overlays.colour("editor.overlay.background"));
        graphics.setColour(overlays.colour("dialog.border"));
        graphics.fillRect(box);
        graphics.setColour(overlays.colour("dialog.titlebar.background"));
        graphics.fillRect(box.withHeight(bar));
        const juce::Font font = getLatoAtSize(9, juce::Font::bold);
        // A centred title may come as near as the icon's room on both sides. In a box 160 wide,
        // one of more than 120 is centred in what is left beside the icon instead.
        const bool reaches_icon = font.getStringWidth(title) > box.getWidth() - 2 * icon_room;
        draw_text(graphics, title, box.withHeight(16).withTrimmedLeft(reaches_icon ? icon_room : 0),
                  juce::Justification::centred, font, overlays.colour("dialog.titlebar.text"));
        overlays.icon(graphics, juce::Rectangle(3, 2, 15, 15) + box.getPosition());
        graphics.setColour(overlays.colour("dialog.background"));
        graphics.fillRect(inside());
    }

protected:
    // Without the title bar and a border of one pixel: a box of 160 x 80 has 158 x 61 inside,
    // starting at 1, 18.
    juce::Rectangle<int> inside() const { return box.withTrimmedTop(bar).reduced(1, 0).withTrimmedBottom(1); }
    void add(juce::Component& part, juce::Rectangle<int> area) // in the box, below its title
    {
        part.setBounds(area + inside().getPosition());
        addAndMakeVisible(part);
    }

    Overlays& overlays;

private:
    const juce::Rectangle<int> box;
    const juce::String title;
};

class Overlays::TextQuestion final : public Question
{
public:
    static constexpr int height = 80;
    // Static, since promptForText() has to place the box before there is a question. The 10 are a
    // margin of 5 on each side of the prompt.
    static int widthFor(const std::string& prompt)
    {
        return std::max(160, promptFont().getStringWidth(drawable_text(prompt)) + 10);
    }

    TextQuestion(Overlays& overlays, const std::string& initial, const std::string& prompt,
                 const std::string& title, juce::Rectangle<int> box, TextTaker taker, std::size_t most_bytes)
        : Question(overlays, title, box), prompt(drawable_text(prompt)), taker(std::move(taker)),
          field(initial, overlays.colour),
          cancel("Cancel", overlays.colour, [&overlays] { overlays.closeQuestion(); }),
          ok("OK", overlays.colour, [this] { confirm(); })
    {
        field.takeAtMost(most_bytes);
        field.onReturnKey = [this] { confirm(); };
        field.onEscapeKey = [&overlays] { overlays.closeQuestion(); };
        // Everything is placed from the right: for a box 160 wide this is 154, so the field spans
        // 4 to 154, Cancel 63 to 107 and OK 110 to 154.
        const int right = inside().getWidth() - 4;
        add(field, {4, 20, right - 4, 18});
        add(cancel, {right - 91, 43, 44, 13});
        add(ok, {right - 44, 43, 44, 13});
    }

    // The field gets the keys instead of the question, which is why it has its own handlers for
    // return and escape.
    void begin() override { take_keyboard(field); }
    void confirm() override
    {
        const auto text = field.text();
        const auto take = taker;
        // Closes before the taker runs: if that opens another question, a later close would remove
        // the new one. Text and taker are copied first, so nothing of this object is needed
        // afterwards.
        overlays.closeQuestion();
        take(text);
    }

    void paint(juce::Graphics& graphics) override
    {
        Question::paint(graphics);
        draw_text(graphics, prompt, inside().withHeight(14).translated(0, 2).withTrimmedLeft(5),
                  juce::Justification::centredLeft, promptFont(), overlays.colour("dialog.label.text"));
    }

private:
    static juce::Font promptFont() { return getLatoAtSize(9); }

    const juce::String prompt;
    const TextTaker taker;
    DialogTextField field;
    CTextButtonWithHover cancel, ok;
};

// A text in as many lines as it needs, and one or two buttons.
class Overlays::MessageBox final : public Question
{
public:
    MessageBox(Overlays& overlays, const std::string& message, const std::string& title,
               std::function<void()> on_yes)
        : Question(overlays, title, boxOf(overlays, message)), message(breakable(message)),
          onYes(std::move(on_yes)), no("No", overlays.colour, [&overlays] { overlays.closeQuestion(); }),
          yes(onYes ? "Yes" : "OK", overlays.colour, [this] { confirm(); })
    {
        const int right = inside().getWidth() - 4, top = inside().getHeight() - 18;
        add(yes, {right - 44, top, 44, 13});
        if (onYes) add(no, {right - 91, top, 44, 13});
    }

    // The lines that a window has room for, with "..." where others are missing.
    static std::string cutToFit(const std::string& message, int window_height)
    {
        constexpr std::size_t longest = 10000; // to be laid out: some errors quote a line of a huge file
        const juce::String text = breakable(message.substr(0, longest));
        const juce::TextLayout lines = layout(text, {});
        // Less the title bar, the space around the text and 20 pixels to spare: a window of 400
        // has room for 328.
        const float room = float(window_height - bar - around_text - 20);
        if (lines.getHeight() <= room) return text.toStdString();
        int shown = 0; // one more is for the dots
        // Looks one line ahead and stops at the last one that fits; the text is cut where that
        // line starts, and the dots take its place. If five lines fit, shown ends at 4: four lines
        // stay and the dots are the fifth.
        while (shown + 1 < lines.getNumLines() && lines.getLine(shown + 1).getLineBoundsY().getEnd() <= room)
            ++shown;
        return (text.substring(0, lines.getLine(shown).stringRange.getStart()).trimEnd() + "\n...")
            .toStdString();
    }

    void confirm() override
    {
        // Copied and called after closing, for the same reason as in a text question. It is empty
        // for a mere message.
        const auto follow = onYes;
        overlays.closeQuestion();
        if (follow) follow();
    }

    void paint(juce::Graphics& graphics) override
    {
        Question::paint(graphics);
        // The height of 1000 is no limit for the text: the box was made to fit it, and cutToFit()
        // has shortened what a window can't hold.
        layout(message, overlays.colour("dialog.label.text"))
            .draw(graphics, (juce::Rectangle(8, 6, text_width, 1000) + inside().getPosition()).toFloat());
    }

private:
    static constexpr int text_width = 264, around_text = 34; // above and below, with the buttons

    static juce::Font font() { return getLatoAtSize(10); }

    // JUCE ends lines at blanks only: what has none for longer than a line, like a path, is cut into pieces.
    static juce::String breakable(const std::string& message)
    {
        juce::String text;
        float width = 0.f; // since the last blank
        const juce::String whole = drawable_text(message);
        for (auto letter = whole.getCharPointer(); !letter.isEmpty(); ++letter) {
            const auto next = juce::String::charToString(*letter);
            const float step = font().getStringWidthFloat(next);
            // A blank starts the count again, as JUCE can break there itself. With letters 6 wide,
            // 44 make 264 and still fit; the 45th would make 270, so the line is cut before it and
            // the count goes on with its 6.
            width = letter.isWhitespace() ? 0.f : width + step;
            if (width > text_width) {
                text << '\n';
                width = step;
            }
            text << next;
        }
        return text;
    }
    static juce::TextLayout layout(const juce::String& message, juce::Colour colour)
    {
        juce::AttributedString text;
        text.append(message, font(), colour);
        juce::TextLayout lines;
        lines.createLayout(text, text_width);
        return lines;
    }
    // Static and with its own layout, because it runs for the base class before any member is set.
    // The colour doesn't matter for the height. A text 30 high gives a box of 282 x 82.
    static juce::Rectangle<int> boxOf(const Overlays& overlays, const std::string& message)
    {
        const float text_height = layout(breakable(message), {}).getHeight();
        return juce::Rectangle(text_width + 18, bar + int(text_height) + around_text)
            .withCentre(overlays.window.getLocalBounds().getCentre());
    }

    const juce::String message;
    const std::function<void()> onYes;
    CTextButtonWithHover no, yes;
};

// Moved in only where it would leave the window.
static int moved_inside(int start, int length, int room)
{
    if (start < 0) start = 10;
    // Checked after the first correction, against the end. With a length of 160 in a room of 500,
    // a start of 400 becomes 330, while 340 ends exactly at the border and stays.
    if (start + length > room) start = room - 10 - length;
    return start;
}

void Overlays::promptForText(const std::string& initial, const std::string& prompt, const std::string& title,
                             juce::Point<int> position, TextTaker taker, std::size_t most_bytes)
{
    // A negative coordinate asks for the place of the mouse.
    if (position.x < 0 || position.y < 0) position = window.getMouseXYRelative();
    const int width = TextQuestion::widthFor(prompt), height = TextQuestion::height;
    // Half of the height is above the position, so the box is level with it: 300, 200 puts its
    // corner at 236, 160.
    const juce::Rectangle box(moved_inside(position.x - 64, width, window.getWidth()),
                              moved_inside(position.y - 40, height, window.getHeight()), width, height);
    show(std::make_unique<TextQuestion>(*this, initial, prompt, title, box, std::move(taker), most_bytes));
}

void Overlays::ask(const std::string& text, const std::string& title, std::function<void()> on_yes)
{
    // Cut before the box is built, since its size follows from the text it is given.
    show(std::make_unique<MessageBox>(*this, MessageBox::cutToFit(text, window.getHeight()), title,
                                      std::move(on_yes)));
}

void Overlays::tell(const std::string& message, const std::string& title)
{
    // The empty function makes it a message with an OK button.
    ask(message, title, {});
}

void Overlays::show(std::unique_ptr<Question> next)
{
    // One question at a time: the old one goes unanswered, and its callback isn't called.
    closeQuestion();
    question = std::move(next);
    window.addAndMakeVisible(*question);
    question->begin();
}

void Overlays::closePrompt()
{
    // Leaves a message or a yes-or-no question open; without a question the cast gives null.
    if (dynamic_cast<TextQuestion*>(question.get())) closeQuestion();
}

void Overlays::closeQuestion()
{
    // The move empties question, so closing twice does nothing.
    if (question) bin->add(std::move(question));
}
