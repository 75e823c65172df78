// The dialog that names and describes the patch and stores it in the user's folder.
#include "common/base/text.h"
#include "common/base/version.h"
#include "common/storage/user_defaults.h"
#include "engine/synthesizer.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/window/fonts.h"
#include "gui/window/keyboard.h"

#include <iterator>

// What the dialog starts from and gives back. The number ties the entries to one patch, so that
// openStoreDialog can tell whether kept ones still belong to the current patch.
struct StoreEntries
{
    unsigned patch; // that they were opened for: its number
    PatchDescription description;
};

namespace
{
struct Row
{
    const char* label;
    std::string PatchDescription::*text;
};
// The dialog's fields, its labels and entries() all go through this table by index, so its order
// is the order on screen. The layout has room for four rows: the last ends at 101 and the buttons
// begin at 111, while a fifth would reach from 106 to 125.
constexpr Row rows[] = {{"Name", &PatchDescription::name},
                        {"Category", &PatchDescription::category},
                        {"Author", &PatchDescription::author},
                        {"Comment", &PatchDescription::comment}};

// ---- What it begins with, and what follows

std::string preference(const OvrinStorage& storage, const Preference<std::string_view>& which)
{
    // Text that isn't valid UTF-8 counts as no preference.
    const std::string text = UserDefaults::get(storage, which);
    return is_valid_utf8(text) ? text : "";
}

// Who changes somebody else's patch signs the new one, and the comment names the other.
StoreEntries entries_for(OvrinSynthesizer& synth)
{
    OvrinStorage& storage = synth.storage;
    // Number and description are read under one lock; the preferences are looked up after it is
    // released.
    std::unique_lock lock(storage.patch_mutex);
    StoreEntries entries{synth.patches.patch_number(), storage.get_patch()};
    lock.unlock();
    // The tuning that the patch came with isn't taken over: store() fills it in anew if the box is
    // ticked.
    entries.description.patch_tuning = {};
    std::string &author = entries.description.author, &comment = entries.description.comment;
    if (author == program_maker) author.clear(); // what began with a new instance is the user's
    const std::string user = preference(storage, preferences::patch_author);
    // Stays empty when the author was blank or is the user in other capitals, and then no credit
    // is added. Without a user name in the preferences, the author is left as it is.
    std::string original;
    if (!user.empty() && !drawable_text(author).equalsIgnoreCase(drawable_text(user)))
        original = std::exchange(author, user);
    // Comes before the credit, which is thus added to the preferred comment too. With author X,
    // user Y and comment "Warm", the result is author Y and "Warm (Original patch by X)".
    if (comment.empty()) comment = preference(storage, preferences::patch_comment);
    if (original.empty()) return entries;
    comment =
        comment.empty() ? "Original patch by " + original : comment + " (Original patch by " + original + ")";
    return entries;
}

// A standard scale or mapping leaves its text empty, while tuning_stored is set in either case.
// The mapping's name goes along only with a mapping of its own.
PatchTuning stored_tuning(const TuningState& tuning)
{
    const auto chosen = tuning.chosen_tuning();
    PatchTuning stored;
    stored.tuning_stored = true;
    if (!chosen.standard_scale) stored.tuning_contents = chosen.tuning->scale.raw_text;
    if (chosen.standard_mapping) return stored;
    stored.mapping_contents = chosen.tuning->mapping.raw_text;
    stored.mapping_name = chosen.tuning->mapping.name;
    return stored;
}

void store(OvrinGUIEditor& editor, const StoreEntries& entries)
{
    // Kept before saving starts and dropped by the callback given to save(). Until that runs,
    // openStoreDialog can offer the same entries again.
    editor.unstoredEntries = std::make_shared<StoreEntries>(entries);
    PatchDescription description = entries.description;
    // The entries carry only the tick; the tuning itself is read here, as it is at the moment of
    // storing.
    if (description.patch_tuning.tuning_stored)
        description.patch_tuning = stored_tuning(editor.synth.storage);
    editor.synth.patches.save(std::move(description), entries.patch,
                              editor.later([](OvrinGUIEditor& editor) { editor.unstoredEntries.reset(); }));
}

// ---- Its parts

class CheckBox final : public juce::Button
{
public:
    CheckBox(const std::string& title, const ColourFinder& colour)
        : Button(title), text(colour("dialog.label.text")), frame(colour("dialog.checkbox.border")),
          ground(colour("dialog.checkbox.background")), tick(colour("dialog.checkbox.tick"))
    {
        setClickingTogglesState(true);
        // Tab therefore moves through the text fields without stopping here.
        setWantsKeyboardFocus(false);
        // Measured with the font that paintButton uses, so the title fits. The member initialisers
        // have set it by now.
        setSize(text_left + font.getStringWidth(title) + 1, 20);
    }

private:
    static constexpr int text_left = 19;

    void paintButton(juce::Graphics& g, bool, bool) override
    {
        const juce::Rectangle box(0, 3, 14, 14);
        g.setColour(ground);
        g.fillRect(box);
        g.setColour(frame);
        g.drawRect(box);
        g.setColour(text);
        g.setFont(font);
        g.drawText(getName(), getLocalBounds().withTrimmedLeft(text_left), juce::Justification::centredLeft,
                   false);
        if (!getToggleState()) return;
        juce::Path mark;
        mark.startNewSubPath(2.75f, 10.f);
        mark.lineTo(5.75f, 13.5f);
        mark.lineTo(11.25f, 6.5f);
        g.setColour(tick);
        g.strokePath(mark, juce::PathStrokeType(1.5f));
    }

    const juce::Font font = getLatoAtSize(11);
    const juce::Colour text, frame, ground, tick;
};

// Shows StoreEntries as editable fields and builds new ones from them on request. Its colours are
// read once, on construction, which is why another skin needs a new dialog.
class StoreDialog final : public juce::Component
{
public:
    StoreDialog(OvrinGUIEditor& editor, const StoreEntries& entries)
        : editor(editor), patch(entries.patch), ground(editor.colours()("dialog.background")),
          labelColour(editor.colours()("dialog.label.text")),
          withTuning("Save With Tuning", editor.colours()),
          cancel(
              "Cancel", editor.colours(), [this] { close(); }, 10.f),
          ok(
              "OK", editor.colours(), [this] { confirm(); }, 10.f)
    {
        setSize(390, 143);
        setWantsKeyboardFocus(true);
        setFocusContainerType(FocusContainerType::keyboardFocusContainer);
        for (int i = 0; i < int(std::size(rows)); ++i) {
            fields[i] =
                std::make_unique<DialogTextField>(entries.description.*rows[i].text, editor.colours());
            fields[i]->onReturnKey = [this] { confirm(); };
            fields[i]->onEscapeKey = [this] { close(); };
            fields[i]->setBounds(67, rowTop(i), 309, row_height);
            addAndMakeVisible(*fields[i]);
        }
        withTuning.setTopLeftPosition(67, 111);
        withTuning.setToggleState(entries.description.patch_tuning.tuning_stored, juce::dontSendNotification);
        addChildComponent(withTuning);
        // With the standard tuning the box stays hidden, and entries() then counts it as unticked,
        // whatever its state.
        withTuning.setVisible(!editor.synth.storage.is_standard_tuning);
        cancel.setBounds(266, 111, 50, 20);
        ok.setBounds(326, 111, 50, 20);
        addAndMakeVisible(cancel);
        addAndMakeVisible(ok);
    }

    StoreEntries entries() const
    {
        // Keeps the number that the dialog was opened with, even if another patch has been loaded
        // since.
        StoreEntries typed{patch, {}};
        for (std::size_t i = 0; i < std::size(rows); ++i) typed.description.*rows[i].text = fields[i]->text();
        typed.description.patch_tuning.tuning_stored = withTuning.isVisible() && withTuning.getToggleState();
        return typed;
    }

    void begin() { take_keyboard(*fields[0]); }

private:
    static constexpr int row_height = 19;
    static constexpr int rowTop(int row) { return 10 + 24 * row; }
    void close() { editor.overlays().dismissOverlays(storePatchOverlay); }
    void confirm()
    {
        // Storing comes first because it reads the fields; the overlay owns this dialog, so
        // nothing here may use it after close().
        store(editor, entries());
        close();
    }

    void paint(juce::Graphics& g) override
    {
        g.fillAll(ground);
        g.setColour(labelColour);
        g.setFont(getLatoAtSize(11));
        for (int i = 0; i < int(std::size(rows)); ++i)
            g.drawText(rows[i].label, 10, rowTop(i), 47, row_height, juce::Justification::centredRight,
                       false);
    }

    // Gets the keys that the focused child leaves unused, and those pressed while the dialog
    // itself has the focus; from there, Tab enters the first field. The key code is compared
    // without modifiers, so Shift+Tab arrives here too and goes backwards.
    bool keyPressed(const juce::KeyPress& key) override
    {
        auto* const field = getCurrentlyFocusedComponent();
        if (key.isKeyCode(juce::KeyPress::tabKey)) { // hosts take it before JUCE would
            if (field == this)
                fields[0]->grabKeyboardFocus();
            else if (field)
                field->moveKeyboardFocusToSibling(!key.getModifiers().isShiftDown());
        }
        else if (key == juce::KeyPress::returnKey)
            confirm();
        else if (key == juce::KeyPress::escapeKey)
            close();
        else
            return false;
        return true;
    }

    OvrinGUIEditor& editor;
    const unsigned patch; // its number
    const juce::Colour ground, labelColour;
    std::unique_ptr<DialogTextField> fields[std::size(rows)];
    CheckBox withTuning;
    CTextButtonWithHover cancel, ok;
};

void show(OvrinGUIEditor& editor, const StoreEntries& entries)
{
    auto dialog = std::make_unique<StoreDialog>(editor, entries);
    // Taken before the pointer is moved away, as begin() is still to be called.
    StoreDialog& shown = *dialog;
    const auto place =
        editor.skin()->findOrAddControl(Ovrin::Skin::Connector::connectorByNonParameterConnection(
            Ovrin::Skin::Connector::store_patch_dialog));
    editor.overlays().addEditorOverlay(std::move(dialog), "Store Patch", storePatchOverlay,
                                       {place->x, place->y}, false, {});
    // Only now, since a component can't take the keyboard before it is on screen.
    shown.begin();
}
}

void openStoreDialog(OvrinGUIEditor& editor)
{
    // Takes the kept entries out, so they are offered once; those of another patch number are
    // discarded. Confirming the dialog keeps them again.
    const auto unstored = std::exchange(editor.unstoredEntries, nullptr);
    const bool is_of_patch = unstored && unstored->patch == editor.synth.patches.patch_number();
    show(editor, is_of_patch ? *unstored : entries_for(editor.synth));
}

void renewStoreDialog(OvrinGUIEditor& editor)
{
    const auto* open = dynamic_cast<StoreDialog*>(editor.overlays().contentOf(storePatchOverlay));
    // entries() returns a copy, so the new dialog doesn't depend on the old one's fields while it
    // takes its place.
    if (open) show(editor, open->entries());
}
