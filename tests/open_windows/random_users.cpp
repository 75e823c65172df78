#include "../gui/support/messages.h"
#include "../stress/window_thread.h"
#include "../support/temporary_folder.h"
#include "gui/editor/editor.h"
#include "gui/skin/skin_catalog.h"
#include "played_bank.h"
#include "random_user.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

// No invalid sample, and nothing for a sanitizer to find.
TEST(OpenWindows, OutliveRandomUsersAndHosts)
{
    setenv("PATH", "/nowhere", 1); // no browser opens, and no file manager
    const unsigned seed = chosen_seed();
    const TemporaryFolder user;
    user.write("Skins/Plain.ovrin-skin/skin.xml",
               "<ovrin-skin name='Plain' version='2'><globals/><component-classes/><controls/></ovrin-skin>");
    user.write("Skins/Broken.ovrin-skin/skin.xml", "<ovrin-skin name='Broken'><globals>");
    const OvrinStorage::Folders folders{FACTORY_DATA, user.path().string()};
    {
        PlayedInstance instance(seed, folders);
        PlayedBank bank(seed + 1, folders);
        WindowThread host(seed + 3, instance);
        RandomUser at_synthesizer(seed + 4,
                                  [&] { return std::make_unique<OvrinGUIEditor>(instance.synth()); });
        RandomUser at_bank(seed + 5,
                           [&] { return std::unique_ptr<juce::Component>(bank.bank.createEditor()); });
        SkinCatalog::get().rescanForSkins(instance.synth().storage);

        Dice dice(seed + 6);
        using Clock = std::chrono::steady_clock;
        for (const auto end = Clock::now() + std::chrono::seconds(3); Clock::now() < end;) {
            host.act();
            bank.act();
            at_synthesizer.act();
            at_bank.act();
            if (auto* editor = dynamic_cast<OvrinGUIEditor*>(at_synthesizer.window());
                editor && dice.one_in(50)) {
                const auto& skins = SkinCatalog::get().availableSkins();
                editor->setupSkinFromEntry(skins[std::size_t(dice.below(int(skins.size())))]);
            }
            handle_messages();
        }
        EXPECT_TRUE(instance.is_sane());
        EXPECT_TRUE(bank.is_sane());
    }
    handle_messages();
}
