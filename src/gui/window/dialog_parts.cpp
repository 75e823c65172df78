/*
 * A button and a text field for dialogs, coloured through a ColourFinder that is asked while they
 * are constructed. The button picks one of three stored colour sets at each paint. The field
 * limits its text in bytes through an input filter, and replaces JUCE's context menu with its own,
 * whose actions run later and so must allow for the field being gone.
 */
#include "gui/window/dialog_parts.h"

#include "common/base/text.h"
#include "gui/window/fonts.h"
#include "gui/window/keyboard.h"
#include "gui/window/menu.h"

#include <algorithm>

CTextButtonWithHover::CTextButtonWithHover(const std::string& title, const ColourFinder& colour,
                                           std::function<void()> on_click, float text_size)
    : Button(drawable_text(title)), normal{colour("dialog.button.background"), colour("dialog.button.border"),
                                           colour("dialog.button.text")},
      hover{colour("dialog.button.hover.background"), colour("dialog.button.hover.border"),
            colour("dialog.button.hover.text")},
      pressed{colour("dialog.button.pressed.background"), colour("dialog.button.pressed.border"),
              colour("dialog.button.pressed.text")},
      font(getLatoAtSize(text_size))
{
    onClick = std::move(on_click);
    setWantsKeyboardFocus(false);
}

void CTextButtonWithHover::paintButton(juce::Graphics& graphics, bool is_over, bool is_down)
{
    // A button held down is usually under the mouse too, so pressed is asked first.
    const State& state = is_down ? pressed : is_over ? hover : normal;
    // The outline is stroked half to each side of its path; half a pixel inwards keeps its width
    // of 1 within the bounds.
    const auto area = getLocalBounds().toFloat().reduced(0.5f);
    graphics.setColour(state.ground);
    graphics.fillRoundedRectangle(area, 3.f);
    graphics.setColour(state.frame);
    graphics.drawRoundedRectangle(area, 3.f, 1.f);
    graphics.setColour(state.text);
    graphics.setFont(font);
    graphics.drawText(getName(), getLocalBounds(), juce::Justification::centred, false);
}

DialogTextField::DialogTextField(const std::string& text, const ColourFinder& colour, float text_size)
{
    setColour(backgroundColourId, colour("dialog.textfield.background"));
    setColour(outlineColourId, colour("dialog.textfield.border"));
    setColour(focusedOutlineColourId, colour("dialog.textfield.focus"));
    setColour(highlightColourId, colour("dialog.textfield.focus"));
    setColour(textColourId, colour("dialog.textfield.text"));
    setColour(highlightedTextColourId, colour("dialog.textfield.text"));
    setColour(juce::CaretComponent::caretColourId, colour("dialog.textfield.text"));
    setFont(getLatoAtSize(text_size));
    setJustification(juce::Justification::centredLeft);
    setIndents(3, 0);
    setSelectAllWhenFocused(true);
    takeAtMost(longest_text);
    // Comes after font and colours, which JUCE applies to text added from then on. The false keeps
    // listeners from hearing of this first text.
    setText(drawable_text(text), false);
    setCaretPosition(0); // a long text is read from its beginning
}

void DialogTextField::takeAtMost(std::size_t bytes)
{
    struct Limit final : InputFilter
    {
        const std::size_t bytes;
        explicit Limit(std::size_t bytes) : bytes(bytes) {}

        juce::String filterNewText(TextEditor& field, const juce::String& typed) override
        {
            // Typing replaces the selection, so selected bytes don't count as kept. With a limit
            // of 10, 8 bytes in the field and 3 of them selected, 5 stay and 5 more may come.
            const auto kept =
                field.getText().getNumBytesAsUTF8() - field.getHighlightedText().getNumBytesAsUTF8();
            // The inner min keeps the unsigned subtraction from wrapping when the field already
            // holds more than the limit. The extra byte is for the terminator.
            std::string taken(std::min(bytes - std::min(kept, bytes), typed.getNumBytesAsUTF8()) + 1, '\0');
            copy_text(taken.data(), taken.size(), typed.toRawUTF8());
            return juce::String::fromUTF8(taken.data());
        }
    };
    // The true hands the filter to the field, which deletes it.
    setInputFilter(new Limit(bytes), true);
}

void DialogTextField::mouseDown(const juce::MouseEvent& event)
{
    // Returns before TextEditor sees the click, so the selection that Cut and Copy need stays.
    if (event.mods.isPopupMenu()) return showClipboardMenu(event.getPosition()); // in place of JUCE's
    TextEditor::mouseDown(event);
    take_keyboard(*this);
}

// Only one field shows what is selected; its own menu still needs it.
void DialogTextField::focusLost(FocusChangeType cause)
{
    TextEditor::focusLost(cause);
    if (!is_menu_open(*this)) setHighlightedRegion({});
}

void DialogTextField::showClipboardMenu(juce::Point<int> at)
{
    Menu menu;
    const bool selected = !getHighlightedRegion().isEmpty();
    const auto add = [&](const char* text, auto action, bool enabled) {
        // The action runs when an item is chosen, by which time the field may be deleted;
        // SafePointer is then null and nothing happens. Whether an item is enabled is settled when
        // the menu opens.
        menu.add(text,
                 [field = SafePointer(this), action] {
                     if (field) action(*field);
                 })
            .enabled = enabled;
    };
    add(
        "Cut", [](TextEditor& field) { field.cutToClipboard(); }, selected);
    add(
        "Copy", [](TextEditor& field) { field.copy(); }, selected);
    add(
        "Paste", [](TextEditor& field) { field.paste(); }, true);
    add(
        "Select all", [](TextEditor& field) { field.selectAll(); }, !isEmpty());
    show_menu(std::move(menu), *this, {at, at});
}
