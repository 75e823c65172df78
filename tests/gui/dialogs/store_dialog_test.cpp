#include "gui/editor/dialogs/dialogs.h"
#include "open_editor.h"
#include "platform/dialogs.h"

using namespace testing;

namespace
{
struct StoreDialog : OpenEditor
{
    juce::Component& dialog() { return *editor.overlays().contentOf(storePatchOverlay); }
    DialogTextField& field(int row) // name, category, author, comment
    {
        return dynamic_cast<DialogTextField&>(*dialog().getChildComponent(row));
    }
    void press_store() { click(place_of(editor, "controls.patch.store")); }
    void press(const char* button) { click(place_of(editor, button_called(button, dialog()))); }
};
}

TEST_F(StoreDialog, StoresThePatchForLater)
{
    patch.name = "Harbour Lights", patch.category = "Pads", patch.author = "Ovrin";
    patch.comment = "Modwheel opens the filter";
    synth.storage.apply_scale(Tunings::parse_scl_text("! bells.scl\nBells\n2\n500.0\n2/1\n"));
    patch.volume.value.f = -3.f;
    press_store();
    press("Save With Tuning");
    keep_picture(editor, "store");
    field(0).setText(juce::String::fromUTF8("Größe & Licht"));
    field(1).setText("Film\\Nacht");
    press("OK");
    EXPECT_FALSE(editor.overlays().isAnyOverlayPresent(storePatchOverlay));
    EXPECT_FALSE(answer());

    const auto file = folder / "Film/Nacht/Größe & Licht.fxp";
    ASSERT_TRUE(std::filesystem::exists(file));
    OvrinSynthesizer other({.data = FACTORY_DATA, .user = folder.path().string()});
    other.patches.request_file(platform::path_to_utf8(file));
    const OvrinPatch& loaded = other.storage.get_patch();
    EXPECT_EQ(loaded.name, "Größe & Licht");
    EXPECT_EQ(loaded.category, "Film\\Nacht");
    EXPECT_EQ(loaded.author, "Ovrin");
    EXPECT_EQ(loaded.comment, "Modwheel opens the filter");
    EXPECT_EQ(other.storage.current_tuning()->scale.description, "Bells");
    EXPECT_TRUE(other.storage.is_standard_mapping);

    // The same name again takes the user's yes.
    press_store();
    type(field(3), "second");
    EXPECT_TRUE(answer());
    other.patches.request_file(platform::path_to_utf8(file));
    EXPECT_EQ(loaded.comment, "second");
    EXPECT_FALSE(loaded.patch_tuning.tuning_stored);
}

// And leaves the patch its own name.
TEST_F(StoreDialog, ReplacesNoOtherPatchWithoutAYes)
{
    for (const char* name : {"First", "Second"}) {
        press_store();
        type(field(0), name);
        EXPECT_FALSE(answer());
    }
    press_store();
    type(field(0), "First");
    editor.runIdleCycle();
    ASSERT_TRUE(editor.overlays().isQuestionOpen());
    editor.getComponentAt(0, 0)->keyPressed(juce::KeyPress(juce::KeyPress::escapeKey));
    EXPECT_EQ(patch.name, "Second");
    press_store();
    EXPECT_EQ(field(0).text(), "First") << "for another one, nobody types all again";
}

// Its name is another one then. A later window may get the answer.
TEST_F(StoreDialog, TellsTheHostThatTheProjectHasChanged)
{
    press_store();
    type(field(0), "First");
    editor.runIdleCycle();
    EXPECT_TRUE(std::exchange(hasUnsavedProject, false));
    {
        OvrinGUIEditor closing(synth);
        openStoreDialog(closing);
        closing.overlays()
            .contentOf(storePatchOverlay)
            ->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
        EXPECT_FALSE(hasUnsavedProject);
    }
    EXPECT_TRUE(answer());
    editor.runIdleCycle();
    EXPECT_TRUE(hasUnsavedProject);
}

TEST_F(StoreDialog, SignsWithTheUsersName)
{
    const std::string untouched = patch.author; // of a new instance
    const struct
    {
        const char *author, *comment, *user, *users_comment;
        const char *shown_author, *shown_comment;
    } cases[] = {
        {"", "", "Bea", "", "Bea", ""},
        {"bea", "Soft", "Bea", "Mine", "bea", "Soft"},
        {"Abe", "", "Bea", "Mine", "Bea", "Mine (Original patch by Abe)"},
        {"Abe", "", "Bea", "", "Bea", "Original patch by Abe"},
        {"Abe", "", "\xff", "", "Abe", ""}, // no text
        {untouched.c_str(), "", "", "", "", ""},
        {untouched.c_str(), "", "Bea", "", "Bea", ""},
    };
    for (const auto& c : cases) {
        patch.author = c.author, patch.comment = c.comment;
        synth.storage.user_default_overrides["defaultPatchAuthor"] = {0, c.user};
        synth.storage.user_default_overrides["defaultPatchComment"] = {0, c.users_comment};
        press_store();
        EXPECT_EQ(field(2).text(), c.shown_author);
        EXPECT_EQ(field(3).text(), c.shown_comment);
        press("Cancel");
        EXPECT_EQ(patch.author, c.author);
    }
}

TEST_F(StoreDialog, LeavesThePatchWithEscape)
{
    press_store();
    field(0).setText("Not this");
    field(0).keyPressed(juce::KeyPress(juce::KeyPress::escapeKey));
    handle_messages();
    EXPECT_FALSE(editor.overlays().isAnyOverlayPresent(storePatchOverlay));
    EXPECT_NE(patch.name, "Not this");
}

TEST_F(StoreDialog, KeepsWhatWasTypedInAnotherSkin)
{
    synth.storage.apply_keyboard_mapping(Tunings::mapping_for_note_frequency(60, 69, 432.));
    press_store();
    press("Save With Tuning");
    field(0).setText("Half a na");
    editor.reloadSkin();
    EXPECT_EQ(field(0).text(), "Half a na");
    press("OK");
    EXPECT_TRUE(patch.patch_tuning.tuning_stored);
    EXPECT_EQ(patch.patch_tuning.tuning_contents, "");
    EXPECT_NE(patch.patch_tuning.mapping_contents, "");

    // Opened anew, it shows the patch; and where there is no tuning, there is nothing to check.
    synth.storage.init_standard_tuning();
    press_store();
    field(0).setText("Other");
    press_store();
    EXPECT_EQ(field(0).text(), "Half a na");
    press("Save With Tuning");
    press("OK");
    EXPECT_TRUE(answer());
    EXPECT_FALSE(patch.patch_tuning.tuning_stored);
}

TEST_F(StoreDialog, SaysWhatIsWrong)
{
    folder.write("Taken", "a file, where a category would be");
    patch.name = "Before";
    std::string told;
    PlatformDialogs::set_log([&](auto& message, auto&) { told = message; });
    for (const auto& [name, category, wrong] : {std::tuple("", "Pads", "Please give the patch a name!"),
                                                {"This/That", "Pads", "name of a file: This/That"},
                                                {"Fine", "../Pads", "name of a category: "},
                                                {"Fine", "Taken", "Unable to save the patch as"}})
    {
        press_store();
        field(0).setText(name);
        field(1).setText(category);
        press("OK");
        EXPECT_THAT(told, HasSubstr(wrong));
        EXPECT_TRUE(answer()); // or it would lie over the next dialog
        EXPECT_EQ(patch.name, "Before");

        press_store();
        EXPECT_EQ(field(0).text(), name) << "the next dialog goes on with it";
        EXPECT_EQ(field(1).text(), category);
        press("Cancel");
        press_store();
        EXPECT_EQ(field(0).text(), "Before");
    }
    PlatformDialogs::set_log({});
}

// It would replace the patch that it was opened for.
TEST_F(StoreDialog, ClosesWhenAnotherPatchComes)
{
    const auto load = [&] {
        synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
    };
    press_store();
    load();
    editor.runIdleCycle();
    EXPECT_FALSE(editor.overlays().isAnyOverlayPresent(storePatchOverlay));

    press_store();
    field(0).setText("Harbour Lights");
    load(); // which nobody has seen yet
    press("OK");
    EXPECT_EQ(patch.name, "Glass Choir");
    EXPECT_FALSE(std::filesystem::exists(folder / "Pads/Harbour Lights.fxp"));
}
