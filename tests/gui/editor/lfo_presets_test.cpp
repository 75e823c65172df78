/*
 * Saves an LFO's envelope as a preset in a temporary user folder, finds it in the presets menu and
 * chooses it there. The menu is built once, after the lists have been refreshed, while the first
 * LFO is on show. Its action runs only after the second has been selected, yet must change the
 * first.
 */
#include "../../support/temporary_folder.h"
#include "../support/messages.h"
#include "common/storage/installed_files.h"
#include "common/storage/modulator_presets.h"
#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "gui/editor/menus/menus.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
std::string texts(const Menu& menu, const std::string& indent = "")
{
    std::string text;
    for (const Menu& entry : menu.entries)
        text += indent + (entry.separator ? "-" : entry.text) + "\n" + texts(entry, indent + "  ");
    return text;
}
}

TEST(LfoPresets, AreSavedAndChosenFromTheirMenu)
{
    const TemporaryFolder folder;
    OvrinSynthesizer synth({.data = FACTORY_DATA, .user = folder.path().string()});
    OvrinGUIEditor editor(synth);
    auto& lfos = synth.storage.get_patch().scene[0].lfo;
    lfos[0].shape.value.i = ls_envelope;
    lfos[0].attack.value.f = 1.5f;
    ModulatorPresetLibrary::savePresetFile("Bow & Arrow", synth.storage, 0, 0);
    folder.write("Modulator Presets/Envelope/Long/Tide.modpreset", "");
    synth.storage.refresh_lists();
    synth.storage.installed_files()->finish_refresh();

    Menu menu = lfo_presets_menu(editor);
    EXPECT_THAT(
        texts(menu),
        AllOf(StartsWith("[?] LFO Presets\n-\nSave envelope as...\n-\nEnvelope\n  Long\n    Tide\n  -\n"),
              HasSubstr("\n  Bow & Arrow\n"), EndsWith("\n-\nRescan presets\n")));

    // It goes to the LFO that was on show, and the host hears of it.
    lfos[0].shape.value.i = ls_sine;
    lfos[0].attack.value.f = 0.f;
    editor.selectModulator(ms_lfo1 + 1);
    // Takes what was noted so far, so the check at the end speaks of the preset alone.
    synth.parameters.take_patch_change();
    // Entries 0 to 3 are the title, a separator, the save entry and another separator, so 4 is
    // Envelope.
    const auto& envelopes = std::next(menu.entries.begin(), 4)->entries;
    std::ranges::find(envelopes, "Bow & Arrow", &Menu::text)->action();
    EXPECT_EQ(lfos[0].shape.value.i, ls_envelope);
    EXPECT_EQ(lfos[0].attack.value.f, 1.5f);
    EXPECT_TRUE(synth.parameters.take_patch_change());
    handle_messages();
}
