/*
 * Lets several random users work the windows of two instruments, an effects bank and a passing
 * guest, while their hosts play, save and load around them. One loop on the window thread gives
 * hosts, bank and users their turns, and between these moves the skins away, switches skins and
 * resizes editors. Calls from the plug-ins may in turn close windows, handle messages or let
 * another user act, so deeds happen inside deeds. After each larger step the loop reports to the
 * watchdog, which tells a hang from mere slowness.
 */
#include "../gui/support/messages.h"
#include "../stress/odd_things.h"
#include "../stress/window_thread.h"
#include "../support/temporary_folder.h"
#include "effectsbank/editor.h"
#include "gui/editor/editor.h"
#include "gui/skin/skin_catalog.h"
#include "played_bank.h"
#include "random_user.h"
#include "vst3/editor_view.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

namespace
{
RandomUser::Opener editor_of(PlayedInstance& instance)
{
    // The instrument is fetched once, when the opener is made, and given to every window it opens.
    // The instance is held by reference and must stay where it is.
    return [&, instrument = instance.controller().instrument()] {
        return vst3::create_editor(instance.controller(), instrument,
                                   std::make_shared<vst3::IPlugView*>(nullptr));
    };
}

std::vector<std::string> files_to_drop(Dice& dice, const TemporaryFolder& user)
{
    const std::string damaged = "Modulator Presets/Damaged/"; // where menus have files of every kind
    // A folder and a file that doesn't exist come first, so the list is never empty, which the
    // chooser's modulo relies on.
    std::vector<std::string> files = {user.path().string(), "/nowhere/a.fxp"};
    for (const char* name : {"1", "2", "3", "4"}) {
        files.push_back(user.write(name + std::string(".scl"), odd_scale(dice)).string());
        files.push_back(user.write(name + std::string(".kbm"), odd_keyboard_mapping(dice)).string());
    }
    for (const auto& entry : std::filesystem::recursive_directory_iterator(FACTORY_DATA)) {
        // About one factory file in ten goes in, twice: as it is, and as a damaged copy in the
        // user's folder. The factory file itself is only read.
        if (!entry.is_regular_file() || !dice.one_in(10)) continue;
        files.push_back(entry.path().string());
        auto bytes = platform::read_file(entry.path()).value();
        damage(bytes, dice);
        const std::string text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        files.push_back(user.write(damaged + entry.path().filename().string(), text).string());
    }
    return files;
}

// A file chooser that answers a moment later. Folders are where nothing can be spoilt.
std::string choose_any(const std::vector<std::string>& files, const TemporaryFolder& user)
{
    // Sleep is called by its full path because PATH will hold nothing but this script; echo and
    // case belong to the shell. The process number varies the answer: with 1234 and 20 files it
    // sleeps 0.04 seconds and prints file 14.
    std::string text = "#!/bin/sh\n/bin/sleep 0.0$(($$ % 10))\ncase \"$*\" in\n*--directory*) ";
    text += "echo '" + (user / "Modulator Presets").string() + "'; exit;;\nesac\n";
    text += "case $(($$ % " + std::to_string(files.size()) + ")) in\n";
    // Within double quotes the shell still expands dollar signs and backquotes, so the paths must
    // have none.
    for (std::size_t i = 0; i < files.size(); ++i)
        text += std::to_string(i) + ") echo \"" + files[i] + "\";;\n";
    const auto chooser = user.write("Programs/zenity", text + "esac\n");
    std::filesystem::permissions(chooser, std::filesystem::perms::owner_all);
    return chooser.parent_path().string();
}

// An instance that comes and goes while others play, and may end before its window.
struct Guest
{
    // Must come before the user: it is built first, as the opener refers to it, and destroyed
    // last, after the window has closed.
    PlayedInstance instance;
    RandomUser user;

    Guest(unsigned seed, const OvrinStorage::Folders& folders, Watchdog& watchdog)
        : instance(seed, folders, watchdog), user(seed + 1, editor_of(instance))
    {
    }
};
}

// No invalid sample, and nothing for a sanitizer to find.
TEST(OpenWindowsThreads, OutliveRandomUsersAndHosts)
{
    const unsigned seed = chosen_seed();
    // Carries the seed, so that a report of a hang says how to repeat the run.
    Watchdog watchdog("OVRIN_SEED=" + std::to_string(seed));
    Watchdog::Watched window_thread(watchdog, "The window thread");
    Dice dice(seed);

    const TemporaryFolder user;
    user.write("Skins/Plain.ovrin-skin/skin.xml",
               "<ovrin-skin name='Plain' version='2'><globals/><component-classes/><controls/></ovrin-skin>");
    user.write("Skins/Broken.ovrin-skin/skin.xml", "<ovrin-skin name='Broken'><globals>");
    const std::vector<std::string> files = files_to_drop(dice, user);
    const std::string chooser = choose_any(files, user);
    // Set before the instances start their threads, since setenv may not run while another thread
    // reads the environment.
    setenv("PATH", chooser.c_str(), 1); // no browser opens, and no file manager
    const OvrinStorage::Folders folders{FACTORY_DATA, user.path().string()};
    {
        PlayedInstance instances[] = {{seed + 1, folders, watchdog}, {seed + 2, folders, watchdog}};
        PlayedBank bank(seed + 3, folders, watchdog);
        // What is declared later goes first: the users' windows close, then the guest, the hosts,
        // the bank and the instances end.
        WindowThread hosts[] = {{seed + 4, instances[0], window_thread},
                                {seed + 5, instances[1], window_thread}};
        std::optional<Guest> guest;
        // The first instance has two windows.
        RandomUser users[] = {
            {seed + 6, editor_of(instances[0]), files},
            {seed + 7, editor_of(instances[0]), files},
            {seed + 8, editor_of(instances[1]), files},
            {seed + 9, [&] { return std::make_unique<OvrinfxAudioProcessorEditor>(bank.bank); }, files}};
        // Comes after the test's skins were written, so that the scan can find them.
        SkinCatalog::get().rescanForSkins(instances[0].synth().storage);
        // Whatever the hosts hear, they may close the window.
        for (int i = 0; i < 2; ++i)
            instances[i].on_call = [&, i, answer = instances[i].on_call] {
                answer();
                // Picks a window of the instance that calls: users 0 and 1 look at the first one,
                // user 2 at the second.
                if (dice.one_in(100)) users[i == 0 ? dice.below(2) : 2].close();
                if (dice.one_in(50)) handle_messages(); // as under a box of its own
                if (dice.one_in(100)) users[dice.below(4)].act();
            };
        bank.onCall = [&] {
            if (dice.one_in(100)) users[3].close();
        };

        using Clock = std::chrono::steady_clock;
        const auto end = Clock::now() + chosen_time(5.);
        while (Clock::now() < end) {
            hosts[dice.below(2)].act();
            window_thread.begin_step();
            bank.act();
            window_thread.begin_step();
            if (dice.one_in(4)) hosts[dice.below(2)].choose_patch(); // which comes under the click
            // A guest that is there leaves, else one comes. It is built in place, because its
            // opener refers to its own instance.
            if (dice.one_in(200))
                guest ? guest.reset() : void(guest.emplace(unsigned(dice.below(1 << 30)), folders, watchdog));
            if (guest && dice.one_in(500)) guest->instance.end();
            if (dice.one_in(500)) { // their disk comes and goes
                const auto skins = user / "Skins", elsewhere = user / "Elsewhere";
                const bool stays = std::filesystem::exists(skins);
                std::error_code busy;
                // Moves the folder away if it is there and back if it isn't. The error code keeps
                // a failed move from throwing.
                std::filesystem::rename(stays ? skins : elsewhere, stays ? elsewhere : skins, busy);
            }
            RandomUser& someone = guest && dice.one_in(5) ? guest->user : users[dice.below(4)];
            // The same user goes on for up to nine deeds, so that a drag or a menu begun in one is
            // met by the next.
            for (int deeds = dice.from(1, 9); deeds > 0; --deeds) {
                someone.act();
                handle_messages();
                window_thread.begin_step();
            }
            // Asked for after the deeds, which may have closed the window. The cast gives null for
            // no window and for the bank's editor.
            if (auto* editor = dynamic_cast<OvrinGUIEditor*>(someone.window())) {
                window_thread.begin_step();
                if (dice.one_in(5)) editor->runIdleCycle();
                if (dice.one_in(50)) {
                    const auto& skins = SkinCatalog::get().availableSkins();
                    editor->setupSkinFromEntry(skins[std::size_t(dice.below(int(skins.size())))]);
                }
                int width = dice.from(1, 4000), height = dice.from(1, 4000);
                if (dice.one_in(50) && editor->constrainWindow(width, height))
                    editor->windowResized(width, height);
            }
            window_thread.begin_step();
            handle_messages();
        }
        for (PlayedInstance& instance : instances) {
            // These calls refer to the users and the dice, which are destroyed before the
            // instances.
            instance.on_call = {};
            EXPECT_TRUE(instance.is_sane());
        }
        bank.onCall = {};
        EXPECT_TRUE(bank.isSane());
    }
    // Handles what the closing windows and ended instances may still have posted.
    handle_messages();
}
