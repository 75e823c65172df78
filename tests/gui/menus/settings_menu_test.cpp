/*
 * Checks the settings menus: their whole text, the preferences they write, the answers they ask
 * for, and the zoom, MIDI mapping, skin and console entries. A choice is followed to where it ends
 * up, be it the user defaults, the storage, the editor or a second instrument on the same user
 * folder. Each test starts with an empty user folder and writes the files it needs. New skins are
 * looked for only after a rescan has finished.
 */
#include "common/storage/installed_files.h"
#include "common/storage/user_defaults.h"
#include "menu_fixture.h"

#include <algorithm>

static std::string with_slashes(std::string path) // as on Linux
{
    std::ranges::replace(path, '\\', '/');
    return path;
}

TEST_F(Menus, OfferAllSettings)
{
    // A mapping file in the user's folder appears under MIDI settings by its name attribute,
    // Drums, not by its file name.
    folder.write("MIDIMappings/drums.ovrmid", R"(<ovrin-midi revision="16" name="Drums"/>)");
    // The true asks for developer options; the same menu without them, below, also lacks the
    // folder beside the skin and the F5 entry.
    EXPECT_EQ(with_slashes(text_of(settings_menu(editor, true))), R"(MPE options
  Enable MPE
  -
  Change MPE pitch bend range (current: 48 semitones)
  Change default MPE pitch bend range (current: 48 semitones)
  MPE pitch bend smoothing
    Legacy
    Slow Exponential
    Fast Exponential
    Fast Linear
    * No Smoothing
Tuning
  (Set to standard tuning)
  (Set to standard scale (12-TET))
  (Set to standard mapping (concert C))
  -
  Load .scl scale...
  Load .kbm keyboard mapping...
  Remap A4 (MIDI note 69) directly to...
  -
  * Apply tuning at MIDI input
  Apply tuning after modulation
  -
  Use ODDSound MTS-ESP (if loaded in DAW)
  -
  (Show current tuning information...)
  Factory tuning library...
Zoom
  * Zoom to 100%
  Zoom to 125%
  Zoom to 150%
  Zoom to 175%
  Zoom to 200%
  Zoom to 300%
  Zoom to 400%
  -
  Shrink by 25%
  Shrink by 10%
  Grow by 10%
  Grow by 25%
  -
  Zoom to largest
  Zoom to smallest
  -
  Zoom to default (100%)
  Set current zoom level as default
  Set default zoom level to...
  -
  * Resize by dragging the bottom right corner
Skins
  * Ovrin Classic (factory/default.ovrin-skin/)
  -
  Use F5 to reload current skin
  Show layout grid (16 px)
  Change layout grid resolution...
  -
  Reload current skin
  Rescan skins
  -
  Open current skin folder...
  -
  Show skin inspector...
User settings
  Mouse behavior
    * Legacy
    Slow
    Medium
    Exact
    -
    Show cursor while editing
    -
    Touchscreen mode
  Patch defaults
    Set default patch author...
    Set default patch comment...
  Value displays
    High precision value readouts
    Modulation value readout shows bounds
    * Show ghosted LFO waveform reference
    Middle C
      C3
      * C4
      C5
  Workflow
    * Activate individual scene outputs
    * Load MSEG snap state from patch
    Remember tab positions per scene
    * Previous/next patch constrained to current category
Data folders
  Open factory data folder...
  Open user data folder...
  Set custom user data folder...
  -
  Rescan all data folders
MIDI settings
  Controller smoothing
    * Legacy
    Slow Exponential
    Fast Exponential
    Fast Linear
    No Smoothing
  Sustain pedal in mono mode
    * Sustain pedal holds all notes (no note off retrigger)
    Sustain pedal allows note off retrigger
  -
  Save MIDI mapping as...
  Set current MIDI mapping as default
  Clear current MIDI mapping of parameters
  -
  Show current MIDI mapping...
  -
  Drums
Developer options
  Show debug console...
-
About Ovrin
)");
    const std::string for_everyone = text_of(settings_menu(editor, false));
    EXPECT_THAT(for_everyone, testing::Not(testing::HasSubstr("eveloper")));
    EXPECT_THAT(for_everyone, testing::HasSubstr("Skins\n  * Ovrin Classic\n  -\n  Reload current skin\n"));
}

// The rows share one window and storage. Exact comes before Legacy, which is ticked at the start,
// so that choosing Legacy is a real change.
TEST_F(Menus, KeepPreferences)
{
    const struct
    {
        const char *choice, *key;
        int value;
    } preferences[] = {
        {"User settings > Mouse behavior > Exact", "sliderMoveRateState", 4},
        {"User settings > Mouse behavior > Legacy", "sliderMoveRateState", 1},
        {"User settings > Mouse behavior > Show cursor while editing", "showCursorWhileEditing", 1},
        {"User settings > Mouse behavior > Touchscreen mode", "touchMouseMode", 1},
        {"User settings > Value displays > High precision value readouts", "highPrecisionReadouts", 1},
        {"User settings > Value displays > Modulation value readout shows bounds", "modWindowShowsValues", 1},
        {"User settings > Value displays > Show ghosted LFO waveform reference",
         "showGhostedLFOWaveReference", 0},
        {"User settings > Value displays > Middle C > C3", "middleC", 2},
        {"User settings > Workflow > Activate individual scene outputs", "activateExtraOutputs", 0},
        {"User settings > Workflow > Load MSEG snap state from patch", "restoreMSEGSnapFromPatch", 0},
        {"User settings > Workflow > Remember tab positions per scene", "rememberTabPositionsPerScene", 1},
        {"User settings > Workflow > Previous/next patch constrained to current category",
         "patchJogWraparound", 0},
        {"Zoom > Resize by dragging the bottom right corner", "dragResizeVST3", 0},
        {"Zoom > Set current zoom level as default", "defaultZoom", 100},
        {"Skins > Use F5 to reload current skin", "skinReloadViaF5", 1},
        {"MIDI settings > Controller smoothing > Fast Linear", "smoothingMode", 2},
        {"MIDI settings > Sustain pedal in mono mode > Sustain pedal allows note off retrigger",
         "monoPedalMode", 1},
        {"MPE options > MPE pitch bend smoothing > Legacy", "pitchSmoothingMode", -1},
    };
    for (const auto& [choice, key, value] : preferences) {
        choose(settings_menu(editor, true), choice);
        // 99 comes back if nothing was stored, and no row expects it, so a choice that failed to
        // write can't pass for one that did.
        EXPECT_EQ(UserDefaults::get_int(storage, key, 99), value) << choice;
    }
    // Being stored isn't enough: these must also reach the running instrument. Legacy smoothing is
    // -1 in both places.
    EXPECT_EQ(storage.pitch_smoothing_mode, -1);
    EXPECT_EQ(storage.controller_smoothing_mode, 2);
    EXPECT_EQ(storage.mono_pedal_mode, 1);
    EXPECT_FALSE(synth.extra_outputs_active());
    // Touchscreen mode was switched on above, which puts the mouse choices in brackets; their
    // ticks stay.
    EXPECT_THAT(text_of(user_settings_menu(editor)), // a finger has no cursor to hide
                testing::HasSubstr(
                    "  (* Legacy)\n  (Slow)\n  (Medium)\n  (Exact)\n  -\n  (* Show cursor while editing)"));
}

// Each number is asked for twice: first a word is typed, which must open a message and store
// nothing, then a number, which must be stored.
TEST_F(Menus, TakeTypedAnswers)
{
    const auto settings = [&] { return settings_menu(editor, true); };
    const struct
    {
        const char *choice, *answer, *key;
        int value;
    } numbers[] = {
        {"Zoom > Set default zoom level to...", "150", "defaultZoom", 150},
        {"Skins > Change layout grid resolution...", "8", "layoutGridResolution", 8},
        {"MPE options > Change default MPE pitch bend range (current: 48 semitones)", "24",
         "mpePitchBendRange", 24},
    };
    for (const auto& [choice, answer, key, value] : numbers) {
        choose(settings(), choice, "wide");
        EXPECT_TRUE(editor.overlays().isQuestionOpen()) << "says what it wants";
        editor.overlays().closeQuestion();
        // -1 is the fallback here, so it means that no value was stored.
        EXPECT_EQ(UserDefaults::get_int(storage, key, -1), -1) << choice;
        choose(settings(), choice, answer);
        EXPECT_EQ(UserDefaults::get_int(storage, key, -1), value) << choice;
    }
    // A new default zoom also applies to the open window.
    EXPECT_EQ(editor.zoomPercent(), 150.f);
    EXPECT_EQ(storage.mpe_pitch_bend_range, 24.f);
    // The entry's text holds the current range, 24 since the last row above.
    choose(settings(), "MPE options > Change MPE pitch bend range (current: 24 semitones)", "12");
    EXPECT_EQ(storage.mpe_pitch_bend_range, 12.f);
    // Changing the range leaves its default alone: 12 is in use, 24 still stored.
    EXPECT_EQ(UserDefaults::get_int(storage, "mpePitchBendRange", 0), 24);

    choose(settings(), "User settings > Patch defaults > Set default patch author...", "Zoë");
    EXPECT_EQ(UserDefaults::get_string(storage, "defaultPatchAuthor", ""), "Zoë");
}

// Each step starts where the one before ended. Shrink and grow take off or add points, not a share
// of the zoom: 175 - 25 is 150, where a quarter less would be 131.25, and 150 + 10 is 160, not
// 165.
TEST_F(Menus, Zoom)
{
    const struct
    {
        const char* choice;
        float percent;
    } steps[] = {{"Zoom to 175%", 175.f},
                 {"Shrink by 25%", 150.f},
                 {"Grow by 10%", 160.f},
                 {"Zoom to smallest", 50.f},
                 {"Zoom to default (50%)", 50.f}};
    for (const auto& [choice, percent] : steps) {
        choose(zoom_menu(editor, true), choice);
        EXPECT_EQ(editor.zoomPercent(), percent) << choice;
    }
}

TEST_F(Menus, KeepMidiMappings)
{
    const auto menu = [&] { return midi_settings_menu(editor); };
    patch.volume.midictrl = 7;
    patch.character.midictrl = 8;
    choose(menu(), "Save MIDI mapping as...", "Faders");
    choose(menu(), "Set current MIDI mapping as default");
    // Both go back to -1, which means none, so that the 7 found after choosing Faders must come
    // from what was saved.
    choose(menu(), "Clear current MIDI mapping of parameters");
    EXPECT_EQ(patch.volume.midictrl, -1);
    EXPECT_EQ(patch.character.midictrl, -1);
    choose(menu(), "Faders");
    EXPECT_EQ(patch.volume.midictrl, 7);
    // A second instrument on the same user folder starts with the mapping that was made the
    // default.
    OvrinSynthesizer next({.data = FACTORY_DATA, .user = folder.path().string()});
    EXPECT_EQ(next.storage.get_patch().volume.midictrl, 7);

    choose(mpe_menu(editor, false), "Enable MPE");
    EXPECT_TRUE(storage.mpe_enabled);
    // The 1 stands for the second scene, B; mode 3 is the one that disables the clip.
    choose(effect_settings_menu(editor, 1), "Scene B hard clip disabled");
    EXPECT_EQ(patch.hardclip_mode_scene[1], 3);
}

TEST_F(Menus, ChangeSkins)
{
    // Writes as much of a skin as this test needs: a name, a category, the version and three empty
    // sections.
    const auto skin = [&](const char* folder_name, const char* name, const char* category) {
        folder.write(std::string("Skins/") + folder_name + ".ovrin-skin/skin.xml",
                     std::string("<ovrin-skin name=\"") + name + "\" category=\"" + category +
                         "\" version=\"2\"><globals/><component-classes/><controls/></ovrin-skin>");
    };
    skin("night", "Night", "Dark");
    skin("noon", "Noon", "Bright");
    // Its root element is never closed, so it isn't well-formed XML; the list below goes from
    // Night straight to the separator.
    folder.write("Skins/broken.ovrin-skin/skin.xml", "<ovrin-skin name=\"Broken\" version=\"2\">");
    const auto rescan = [&](const Menu& menu, const char* path) {
        choose(menu, path);
        // Waits for the scan that the entry started, then lets the editor take up its result.
        storage.installed_files()->finish_refresh();
        editor.runIdleCycle();
    };
    rescan(settings_menu(editor, false), "Data folders > Rescan all data folders");
    choose(skins_menu(editor, false), "Dark > Night");
    EXPECT_EQ(editor.skin()->displayName, "Night");
    // The default is kept as the folder with a separator at its end, not as the displayed name.
    EXPECT_EQ(with_slashes(UserDefaults::get_string(storage, "defaultSkin", "")), "night.ovrin-skin/");
    EXPECT_THAT(text_of(skins_menu(editor, false)),
                testing::HasSubstr("Bright\n  Noon\nDark\n  * Night\n-\nReload current skin\n"));

    // It is deleted while it is in use.
    std::filesystem::remove_all(folder / "Skins/night.ovrin-skin");
    rescan(skins_menu(editor, false), "Rescan skins");
    EXPECT_EQ(editor.skin()->displayName, "Ovrin Classic");

    // Its owner has damaged the one that new windows are to have.
    folder.write("Skins/noon.ovrin-skin/skin.xml", "<ovrin-skin name=\"Noon\" version=\"3\"/>");
    // Appending an empty path adds the platform's own separator, the form in which the choice
    // above was stored.
    UserDefaults::set_string(storage, "defaultSkin",
                             platform::path_to_utf8(std::filesystem::path("noon.ovrin-skin") / ""));
    EXPECT_EQ(OvrinGUIEditor(synth).skin()->displayName, "Ovrin Classic");
    // There was no rescan since the damage, so Noon is still listed; choosing it must leave the
    // window with the factory skin.
    choose(skins_menu(editor, false), "Noon");
    EXPECT_EQ(editor.skin()->displayName, "Ovrin Classic");
}

TEST_F(Menus, OpenTheConsole)
{
    const char* choice = "Developer options > Show debug console...";
    // Capturing begins before the choice, as the console greets on standard output at once;
    // getting the text ends the capture.
    testing::internal::CaptureStdout();
    choose(settings_menu(editor, true), choice);
    EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::StartsWith("OVRIN DEBUG CONSOLE\n"));
    EXPECT_THAT(text_of(settings_menu(editor, true)), testing::HasSubstr("  * Show debug console...\n"));
    choose(settings_menu(editor, true), choice);
    // Two spaces before Show rule out the ticked entry, which has an asterisk and one space there.
    EXPECT_THAT(text_of(settings_menu(editor, true)), testing::HasSubstr("  Show debug console...\n"));
}
