/*
 * Tries what the editor does with files chosen in another program. A fake zenity plays the
 * chooser, and its answer arrives later through PlatformDialogs::deliver_choices, so the patch can
 * change in between. The second test points the search path at nothing and expects the editor to
 * open a question in its own window instead.
 */
#include "../../../support/linux/fake_program.h"
#include "../../support/menu_text.h"
#include "../../support/messages.h"
#include "engine/synthesizer.h"
#include "gui/controls/wavetable_menu.h"
#include "gui/editor/editor.h"
#include "platform/dialogs.h"

#include <gtest/gtest.h>

// The user looks for a file while the host may go on to another patch, which the window shows sooner or
// later.
TEST(ChosenWavetable, IsMeantForThePatchOnShow)
{
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = {}}};
    OvrinGUIEditor editor(synth);
    const auto load_patch = [&] {
        synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
    };
    const struct
    {
        const char* meanwhile;
        std::function<void()> happens;
        bool is_taken;
    } cases[] = {
        {"nothing", [] {}, true},
        {"another patch", load_patch, false},
        {"another patch on show", [&] { load_patch(), editor.runIdleCycle(); }, false},
    };
    OscillatorStorage& osc = synth.storage.get_patch().scene[0].osc[0];
    for (const auto& [meanwhile, happens, is_taken] : cases) {
        // The program prints the path first and only then leaves the file "chosen", so the answer
        // is out before the patch changes.
        const FakeProgram chooser("zenity", "echo " FACTORY_DATA "windows.wt; touch $(dirname $0)/chosen");
        Menu menu = wavetable_menu(editor, synth.storage, 0, 0, editor);
        entry_at(menu, "Load wavetable from file...").action();
        chooser.wait_for("chosen");
        happens();
        const auto has_come = [&] {
            synth.storage.finish_wavetable_loads();
            return osc.wavetable_display_name == std::string("windows");
        };
        // An expected file gets up to 1000 tries of at least 5 ms, about five seconds, and ends
        // the wait at once; an unwanted one is watched for 20 tries, about 100 ms.
        for (int tries = 0; is_taken ? tries < 1000 && !has_come() : tries < 20; ++tries) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5)); // the program has yet to end
            PlatformDialogs::deliver_choices();
        }
        EXPECT_EQ(has_come(), is_taken) << meanwhile;
        editor.runIdleCycle();
    }
    handle_messages();
}

// As on small desktops, without zenity, kdialog and xdg-open.
TEST(FileChoosers, AreMissedInTheWindow)
{
    // Copied, as the next setenv may invalidate what getenv returned.
    const std::string programs = std::getenv("PATH");
    ::setenv("PATH", "/nowhere", 1);
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = {}}};
    OvrinGUIEditor editor(synth);
    editor.openPatchFile();
    EXPECT_TRUE(editor.overlays().isQuestionOpen());
    // Closed, so that the next check needs a question of its own.
    editor.overlays().closeQuestion();
    editor.openUrl("/home");
    EXPECT_TRUE(editor.overlays().isQuestionOpen());
    ::setenv("PATH", programs.c_str(), 1);
    handle_messages();
}
