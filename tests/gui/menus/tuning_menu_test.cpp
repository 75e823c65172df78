/*
 * Picks entries of the tuning menu by their text and checks what they change in the storage, the
 * overlays and the tuning service, then checks the HTML reports by fragments of their markup. The
 * menu is built anew from the current state whenever it is read or used, so its texts show what
 * the choice before did. The steps within a test build on one another and can't be reordered.
 */
#include "../../tuning/service/service.h"
#include "../support/mouse.h"
#include "../support/place_of.h"
#include "gui/editor/menus/reports.h"
#include "gui/editor/menus/tuning_files.h"
#include "menu_fixture.h"

using testing::HasSubstr;
using testing::Not;

namespace
{
// In Scala format: a comment, the description, the number of tones, then the tones. A dot makes a
// value cents, so the steps are 240 apart, up to the octave 2/1 at 1200. The markup in the
// description shows whether a report escapes it.
constexpr const char* five_tones = "! five.scl\nFive <b>equal</b> tones\n5\n240.\n480.\n720.\n960.\n2/1\n";
}

TEST_F(Menus, Tune)
{
    const auto menu = [&] { return tuning_menu(editor, false); };
    loadScaleFile(editor, folder.write("five.scl", five_tones).string());
    choose(menu(), "Remap A4 (MIDI note 69) directly to...", "432,5");
    EXPECT_THAT(text_of(menu()), testing::StartsWith(R"((Current tuning: Five <b>equal</b> tones)
(Current keyboard mapping: Note 69 Retuned 440 to 432.500000)
-
Set to standard tuning
Set to standard scale (12-TET)
Set to standard mapping (concert C)
)"));
    // The table starts 256 entries below MIDI note 0 and holds multiples of that note's 8.1758 Hz.
    // With the comma read as a decimal point, the entry for note 69 is 432.5 / 8.1758, about 52.9.
    EXPECT_NEAR(storage.current_tuning()->pitch_table[69 + 256] * 8.175798915, 432.5, 1e-3);

    // None of these is a frequency, so the question is still open afterwards and the tuning keeps
    // its 432.5 Hz. Closing it lets the next round start without one.
    for (const char* silent : {"0", "-3", "A4"}) {
        choose(menu(), "Remap A4 (MIDI note 69) directly to...", silent);
        EXPECT_TRUE(editor.overlays().isQuestionOpen()) << "says what it wants";
        editor.overlays().closeQuestion();
    }
    EXPECT_NEAR(storage.current_tuning()->pitch_table[69 + 256] * 8.175798915, 432.5, 1e-3);

    choose(menu(), "Apply tuning after modulation");
    EXPECT_EQ(storage.tuning_application_mode, TuningState::after_modulation);
    // Mapping and scale go back separately: after the first choice the five tones remain, and only
    // both together make the standard tuning.
    choose(menu(), "Set to standard mapping (concert C)");
    EXPECT_TRUE(storage.is_standard_mapping && !storage.is_standard_scale);
    choose(menu(), "Set to standard scale (12-TET)");
    EXPECT_TRUE(storage.is_standard_tuning);
}

// Another plug-in may tune all instruments of the project.
TEST_F(Menus, FollowAMaster)
{
    const auto menu = [&] { return tuning_menu(editor, false); };
    tuning_service.master = true;
    choose(menu(), "Use ODDSound MTS-ESP (if loaded in DAW)");
    EXPECT_THAT(text_of(menu()), testing::EndsWith(R"(* Use ODDSound MTS-ESP (if loaded in DAW)
Disconnect from MTS-ESP
Query tuning at note on only
(MTS-ESP is active)
(Slendro)
)"));
    {
        OpenedMenu opened; // by a click on its light: no scale of ours could be switched
        editor.runIdleCycle();
        Mouse(editor).click(place_of(editor, "controls.status.tune"));
        EXPECT_THAT(text_of(opened.menu), HasSubstr("Disconnect from MTS-ESP"));
        EXPECT_FALSE(storage.tuning_bypassed);
    }
    choose(menu(), "Query tuning at note on only");
    EXPECT_EQ(storage.oddsound_retune_mode, 1);
    choose(menu(), "Disconnect from MTS-ESP");
    // The number of clients tells whether the connection was really given back. Disconnecting and
    // switching the option off must both bring it to 0.
    EXPECT_EQ(tuning_service.clients, 0);
    choose(menu(), "Reconnect to MTS-ESP");
    EXPECT_EQ(tuning_service.clients, 1);
    choose(menu(), "Use ODDSound MTS-ESP (if loaded in DAW)");
    EXPECT_EQ(tuning_service.clients, 0);
}

// Their texts may be anybody's.
TEST_F(Menus, ReportTheTuning)
{
    const std::string standard = tuningToHtml(storage);
    EXPECT_THAT(standard, HasSubstr("Tuning uses standard keyboard mapping."));
    EXPECT_THAT(standard,
                HasSubstr(">69 (A4)</td><td class=\"center\">10</td><td class=\"center\">440 Hz</td>"));
    EXPECT_THAT(standard, HasSubstr(">60 (C4)<"));
    EXPECT_THAT(standard, HasSubstr("12 tones"));
    EXPECT_THAT(standard, Not(HasSubstr("rawkbm")));

    loadScaleFile(editor, folder.write("five.scl", five_tones).string());
    // Puts scale position 0 on note 62 and 432 Hz on note 69. With a mapping that isn't the
    // standard one, the report also gets its "rawkbm" part, which was absent above.
    storage.apply_keyboard_mapping(Tunings::mapping_for_note_frequency(62, 69, 432.));
    const std::string five = tuningToHtml(storage);
    EXPECT_THAT(five, HasSubstr("Five &lt;b&gt;equal&lt;/b&gt; tones"));
    EXPECT_THAT(five, Not(HasSubstr("<b>equal")));
    EXPECT_THAT(
        five,
        HasSubstr("Scale position 0 maps to MIDI note 62<br>MIDI note 69 is set to a frequency of 432 Hz."));
    EXPECT_THAT(
        five,
        HasSubstr("<td class=\"center\">5</td><td class=\"center\">2 / 1</td><td class=\"center\">2</td>"
                  "<td class=\"center\">1200</td><td class=\"center\">240</td>"));
    EXPECT_THAT(five, HasSubstr("<tr><th>4</th><td class=\"center\">240</td><td class=\"center\">480</td>"));
    EXPECT_THAT(five, HasSubstr("id=\"rawkbm\""));

    std::string many = "! 49\nMany\n49\n";
    // The dot matters here: a bare 24 would be the ratio 24/1. A scale of 49 tones gets a notice
    // in place of the matrices.
    for (int tone = 1; tone <= 49; ++tone) many += std::to_string(tone * 24) + ".\n";
    loadScaleFile(editor, folder.write("49.scl", many).string());
    EXPECT_THAT(tuningToHtml(storage), HasSubstr("only displays inverval matrices for scales lower than 48"));
}

TEST_F(Menus, ReportControllersAndSkins)
{
    EXPECT_THAT(midiMappingToHtml(storage), HasSubstr("No parameter MIDI mappings present!"));
    scene.pan.midictrl = 10;
    // A controller of -1 is printed as N/A, and index 1 is shown as number 2. The label has markup
    // in it that must come out escaped.
    storage.controllers[1] = -1;
    std::snprintf(patch.custom_controller_label[1], 16, "<i>Air");
    const std::string controllers = midiMappingToHtml(storage);
    EXPECT_THAT(controllers, HasSubstr("<tr><td class=\"center\">10</td><td>Pan</td></tr>"));
    EXPECT_THAT(controllers,
                HasSubstr("<td class=\"center\">N/A</td><td class=\"center\">2</td><td>&lt;i&gt;Air</td>"));

    const std::string skin = skinInspectorHtml(*editor.skin(), *editor.bitmaps());
    EXPECT_THAT(skin, HasSubstr("<td>dialog.button.hover.background</td><td>#"));
    EXPECT_THAT(skin, HasSubstr("<b>COvrinSlider / "));
    EXPECT_THAT(skin, HasSubstr("<td>osc.display</td><td>"));
}
