// Patches on their way in and out while the instrument plays, and what projects keep.
#include "player.h"

#include "common/storage/clipboard.h"
#include "common/storage/file_list.h"
#include "common/storage/installed_files.h"

#include "../support/wavetable_text.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <future>
#include <optional>
#include <thread>

namespace
{
// A patch in the user's folder that plays in another octave.
void save_octave(Player& player, const char* name, int octave)
{
    // The player keeps the octave and the name it saved, so the patch of the last call is the one
    // that is loaded when the test goes on.
    player.set(player.patch.scene[0].octave, octave);
    player.save(name, "Test\\Octaves");
}

// Gives the first entry with this name, or -1. Positions shift when files join the list, so each
// request looks its patch up anew.
int index_of(const Player& player, const std::string& name)
{
    const auto list = player.synth.storage.patch_list();
    for (std::size_t i = 0; i < list->entries.size(); ++i)
        if (list->entries[i].name == name) return int(i);
    return -1;
}

// Plays until the loader has done its work.
void await_patch(Player& player, const std::string& name)
{
    // Looked up once, before the wait, so the list has to be up to date before this is called.
    const int wanted = index_of(player, name);
    const auto arrived = [&] {
        return player.synth.patches.current_patch() == wanted && !player.synth.is_halted();
    };
    // Blocks have to go on, as the old sound fades out in them, and the sleep leaves time to the
    // loader's thread. With 5000 rounds of at least 1 ms, it gives up after 5 seconds at the
    // earliest.
    for (int tries = 0; tries < 5000 && !arrived(); ++tries) {
        player.play(0.005f);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // A fatal failure only leaves this helper; the test that called it goes on. The name also
    // tells when the patch wasn't in the list and the wait was for -1.
    ASSERT_EQ(player.patch.name, name);
}

// act: what the host says while the engine stands still for the project.
template <class Act>
void load_meanwhile(Player& player, const std::vector<std::byte>& project, const Act& act)
{
    std::unique_lock lock(player.synth.storage.engine_mutex); // which the load needs, too
    // The load gets its own thread because it stops at the mutex held here. Once the engine
    // reports that it is halted, act() runs on the caller's thread, in the middle of the load.
    std::thread window([&] { player.synth.load_state(project); });
    while (!player.synth.is_halted()) std::this_thread::yield();
    act();
    // The load can only finish with this mutex, so joining before the unlock would wait forever.
    lock.unlock();
    window.join();
}
}

TEST(PatchThreads, LoadWhileNotesSound)
{
    Player player;
    save_octave(player, "Low", -1);
    save_octave(player, "High", 1);
    EXPECT_TRUE(player.folder.messages.empty());

    player.synth.play_note(0, 60, 100, 0.f);
    // Key 60 an octave up is 72. The octaves -1, 0 and 1 give 48, 60 and 72, so the key that is
    // heard tells which patch plays it.
    EXPECT_NEAR(player.key_now(), 72.f, 0.01f);
    player.synth.patches.request(index_of(player, "Low"));

    // The old sound fades out within 20 blocks, without a step.
    player.play(0.02f);
    // Starting from the first sample makes the first difference 0. After that, step keeps the
    // largest jump between neighbours: 0.30, 0.28, 0.21 would give 0.07, which passes, while a cut
    // from 0.30 to 0 would not.
    float last = player.heard.front(), step = 0.f;
    for (const float x : player.heard) {
        step = std::max(step, std::abs(x - last));
        last = x;
    }
    EXPECT_LT(step, 0.1f);

    await_patch(player, "Low");
    EXPECT_EQ(player.key_now(), -1.f) << "notes of the old patch are over";
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 48.f, 0.01f);
    EXPECT_EQ(player.synth.patches.current_patch(), index_of(player, "Low"));

    // Keys that go down meanwhile play the new patch, if they are still down.
    player.synth.patches.request(index_of(player, "Low")); // no, ...
    // The later request wins, though the earlier one has not been carried out yet.
    player.synth.patches.request(index_of(player, "High"));
    player.play(0.005f);
    player.synth.play_note(0, 62, 100, 0.f);
    player.synth.play_note(0, 65, 100, 0.f);
    player.play(0.005f);
    // Key 65 is up again before the patch arrives, so only 62 may sound in it: 62 + 12 = 74.
    player.synth.release_note(0, 65, 0);
    await_patch(player, "High");
    EXPECT_NEAR(player.key_now(), 74.f, 0.01f);
    player.synth.release_note(0, 62, 0);
    EXPECT_EQ(player.key_now(), -1.f);

    // So does a pedal that is down.
    player.synth.channel_controller(0, 64, 127);
    player.synth.patches.request(index_of(player, "Low"));
    await_patch(player, "Low");
    player.synth.play_note(0, 60, 100, 0.f);
    player.synth.release_note(0, 60, 0);
    EXPECT_NEAR(player.key_now(), 48.f, 0.01f);
    player.synth.channel_controller(0, 64, 0);
    EXPECT_EQ(player.key_now(), -1.f);
}

// As in a render that begins with the first note of the song.
TEST(Patches, ANoteRightAfterALoadIsTheNewPatchs)
{
    Player player;
    player.patch.scene[0].adsr[0].attack.value.f = 0.f; // a second
    player.patch.scene[0].octave.value.i = 1;
    // The state has the slow attack and the higher octave. The player then goes back to a quick
    // attack at octave 0, so a note that still took the old patch would show in both level and
    // key.
    const auto slow = player.synth.save_state();
    player.patch.scene[0].adsr[0].attack.value.f = -8.f;
    player.patch.scene[0].octave.value.i = 0;
    player.play(0.01f);

    player.synth.load_state(slow);
    // No block is played between the load and the note, so the load itself must have put the new
    // patch in place.
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.1f);
    const float beginning = player.level();
    player.play(1.f);
    // A tenth of a second into an attack of one second the note has to be quiet still; with the
    // quick attack of the old patch it would be near its full level by then.
    EXPECT_LT(beginning, 0.1f * player.level());
    EXPECT_NEAR(player.key_now(), 72.f, 0.01f);
}

// Controls that change while the engine is halted must count on top of the loaded state, neither
// lost nor overwritten by it.
TEST(PatchThreads, WheelsMoveDuringALoad)
{
    Player player;
    const int pitch = player.patch.scene[0].pitch.id;
    player.synth.modulation.set_modulation_depth01(pitch, ms_polyaftertouch, 0.25f);
    // Read back in the parameter's own units, since the depth was set on a scale from 0 to 1 and
    // the key at the end is compared in semitones.
    const float depth = player.synth.modulation.get_modulation_depth(pitch, ms_polyaftertouch);
    player.synth.pitch_bend(0, 8191);
    const auto state = player.synth.save_state();
    // Makes the project differ from what is loaded, as one that is already there would leave the
    // notes alone.
    player.patch.name = "Another";
    load_meanwhile(player, state, [&] {
        player.synth.pitch_bend(0, 0);
        player.synth.automate_parameter(player.patch.scene[0].octave.id, 1.f);
        player.synth.play_note(0, 60, 100, 0.f);
        player.synth.poly_aftertouch(0, 60, 127);
    });
    player.play(0.1f);
    // The octave at its upper end adds 36 to key 60, which makes 96, and full aftertouch adds the
    // whole depth. A bend left over from before the load would push the key higher.
    EXPECT_NEAR(player.key_now(), 96.f + depth, 0.01f);
}

// Notes go on under a project that turns out to be damaged.
TEST(PatchThreads, NoLoadKeepsANoteFromItsEnd)
{
    constexpr int pedal = 64;
    Player player;
    // The key is up again at once, so whatever sounds afterwards is held by the pedal alone.
    const auto strike = [&] {
        player.synth.play_note(0, 60, 100, 0.f);
        player.synth.release_note(0, 60, 0);
    };
    player.synth.channel_controller(0, pedal, 127);
    strike();
    // An empty project halts the engine like any other but is then refused, so the old note stays
    // and what was said meanwhile has to reach it.
    load_meanwhile(player, {}, [&] {
        // 16 channels with 20 controllers each make 320 messages ahead of the pedal's, which must
        // not be crowded out by them.
        for (int channel = 0; channel < 16; ++channel)
            for (int controller = 70; controller < 90; ++controller)
                player.synth.channel_controller(channel, controller, 0);
        player.synth.channel_controller(0, pedal, 0);
    });
    EXPECT_EQ(player.key_now(), -1.f) << "the pedal went up, after many others";

    player.synth.channel_controller(0, pedal, 127);
    strike();
    load_meanwhile(player, {}, [&] {
        // A pedal on a second channel, so that all_notes_off() has more than one to lift.
        player.synth.channel_controller(1, pedal, 127);
        player.synth.all_notes_off();
    });
    EXPECT_EQ(player.key_now(), -1.f) << "all notes off";
    // With a pedal still down this note would go on after its release.
    strike();
    EXPECT_EQ(player.key_now(), -1.f) << "and all pedals up";

    for (const char* name : {"Next", "Present"}) save_octave(player, name, 0);
    // The note is struck while the engine is halted and not released, so it sounds on when the
    // damaged project has been refused.
    load_meanwhile(player, {}, [&] { player.synth.play_note(0, 60, 100, 0.f); });
    std::unique_lock window(player.synth.storage.engine_mutex);
    auto release = std::async(std::launch::async, [&] { player.synth.release_note(0, 60, 0); });
    // Only gives the release time to reach the mutex; the result doesn't matter. The request then
    // falls between the start of the release and its end, and the new patch must not strike the
    // key again.
    release.wait_for(std::chrono::milliseconds(20));
    player.synth.patches.request(index_of(player, "Next"));
    window.unlock();
    release.wait();
    await_patch(player, "Next");
    EXPECT_EQ(player.key_now(), -1.f) << "another patch was chosen in the same moment";
}

TEST(PatchThreads, PedalsHoldWhatIsStruckDuringALoad)
{
    // The steps are pedal values, and -1 stands for a whole key stroke, as no controller has that
    // value.
    constexpr int down = 127, up = 0, key = -1; // struck and released
    static const struct
    {
        const char* name;
        std::vector<int> before, meanwhile;
        float heard; // key, or -1
    } cases[] = {{"held by the pedal", {down}, {key}, 60.f},
                 {"the pedal comes first", {}, {down, key}, 60.f},
                 {"the pedal comes too late", {}, {key, down}, -1.f},
                 {"the pedal goes up", {down}, {key, up}, -1.f},
                 {"the pedal is renewed", {down}, {key, up, down}, -1.f}};
    // Each case runs on both ways to a new patch: a project that comes while the engine is halted,
    // and a patch from the list whose predecessor is still fading out.
    for (const bool is_halted : {false, true})
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << c.name << (is_halted ? ", engine halted" : ", fading out"));
            Player player;
            save_octave(player, "Next", 0);
            // Taken while "Next" is loaded at octave 0. "Present" plays an octave higher, so a
            // stroke that sounded in the old patch would give 72 instead of 60.
            const auto state = player.synth.save_state();
            save_octave(player, "Present", 1);
            const auto act = [&](const std::vector<int>& steps) {
                for (const int step : steps) {
                    if (step != key)
                        player.synth.channel_controller(0, 64, step);
                    else {
                        player.synth.play_note(0, 60, 100, 0.f);
                        player.synth.release_note(0, 60, 0);
                    }
                }
            };
            act(c.before);
            if (is_halted)
                load_meanwhile(player, state, [&] { act(c.meanwhile); });
            else {
                player.synth.patches.request(index_of(player, "Next"));
                // No block has been played since the request, so these steps fall before the new
                // patch.
                act(c.meanwhile);
                await_patch(player, "Next");
            }
            EXPECT_NEAR(player.key_now(), c.heard, 0.01f);
            // Whatever the pedal held has to end with it; in the cases without a note this checks
            // that none turns up late.
            player.synth.channel_controller(0, 64, up);
            EXPECT_EQ(player.key_now(), -1.f);
        }
}

// Patches on disk are whole, whatever happens while they are saved.
TEST(PatchThreads, SaveWhileWavetablesAndPatchesArrive)
{
    Player player;
    // The two tables differ in both size and number, 64 samples by 2 and 2048 by 100, so a mixture
    // of them can be told from either.
    const std::string tables[] = {player.folder.write("small.wt", wavetable_text(1000, 64, 2)).string(),
                                  player.folder.write("large.wt", wavetable_text(1000, 2048, 100)).string()};
    const auto choose_table = [&](int n) { player.patch.scene[0].osc[0].wt.request.load(tables[n]); };
    choose_table(0);
    for (const int octave : {-1, 1}) {
        // Both scenes get the same octave in each patch. A state that caught a load halfway would
        // have one scene at -1 and the other at 1.
        for (SceneStorage& scene : player.patch.scene) player.set(scene.octave, octave);
        save_octave(player, octave < 0 ? "Low" : "High", octave);
    }
    const Player::Background audio(player.synth);
    Player reader;
    for (int i = 0; i < 60; ++i) {
        choose_table(i % 2);
        // Every third round asks for a patch, High at 0, Low at 3, High at 6, so patches keep
        // changing while the tables alternate in each round.
        if (i % 3 == 0) player.synth.patches.request(index_of(player, i % 2 ? "Low" : "High"));
        ASSERT_TRUE(reader.patch.load_patch_data(player.synth.save_state(), {}));
        EXPECT_EQ(reader.patch.scene[0].octave.value.i, reader.patch.scene[1].octave.value.i);
        // Two tables must come with 64 samples, and any other number with 2048; a state saved
        // between the two changes would break the pair.
        EXPECT_EQ(reader.patch.scene[0].osc[0].wt.size,
                  reader.patch.scene[0].osc[0].wt.n_tables == 2 ? 64 : 2048);
    }
}

// Hosts that rest, or prepare an export, call themselves processing and send no blocks.
TEST(Patches, WaitForTheNextBlockAsTheFilesThatWereChosen)
{
    Player player;
    for (const char* name : {"Low", "High"}) save_octave(player, name, name[0] == 'L' ? -1 : 1);
    // High was saved last, so this is its state, and it is also what plays while Low is requested
    // below.
    const auto high = player.synth.save_state();
    const auto choose = [&](const char* name) { player.synth.patches.request(index_of(player, name)); };

    choose("Low");
    // Saved while Low is still waiting for a block, so the file must get the sound that is there,
    // High at octave 1, and not the one that is to come.
    player.save("Typed", "Test");
    // A new file in a folder that sorts first moves the others down the list. The request has to
    // mean the file that was chosen, not its old position.
    player.folder.write("Another/0.fxp", "");
    player.synth.storage.refresh_lists();
    player.synth.storage.installed_files()->finish_refresh();
    await_patch(player, "Low");
    player.synth.patches.request(index_of(player, "Typed"));
    await_patch(player, "Typed");
    EXPECT_EQ(player.patch.scene[0].octave.value.i, 1) << "what was heard got the name";

    choose("Low");
    // The project comes after the request and replaces it, so Low must not turn up in the blocks
    // that follow.
    player.synth.load_state(high); // the host undoes something
    player.play(0.1f);
    EXPECT_EQ(player.patch.name, "High");
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 72.f, 0.01f);
    player.synth.all_notes_off();

    choose("Low");
    player.synth.renders_offline = true;
    // Automation that follows the request belongs to the new patch. Half way is octave 0, which
    // gives key 60, where Low as it was saved would give 48.
    player.synth.automate_parameter(player.patch.scene[0].octave.id, 0.5f);
    player.synth.play_note(0, 60, 100, 0.f);
    // There is no waiting for the loader here: an export needs the patch in its first blocks, as
    // what is missing there is missing in the file.
    player.play(0.02f);
    EXPECT_GT(player.level(), 0.01f) << "from the start of the export";
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    EXPECT_EQ(player.patch.name, "Low");
}

// Live blocks are skipped when somebody has the engine to himself, while blocks of an export have
// to wait for their turn.
TEST(PatchThreads, AnExportWaitsWhileTheEngineStandsStill)
{
    Player player;
    AudioGate gate(player.synth.storage);
    // Optional, so that it can be given up in the middle of the test.
    std::optional<AudioGate::Exclusive> exclusive(gate);
    // Without the second argument the gate answers at once, and the answer is no.
    EXPECT_FALSE(AudioGate::Running(gate));
    auto block = std::async(std::launch::async, [&] { return bool(AudioGate::Running(gate, true)); });
    EXPECT_EQ(block.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
    exclusive.reset();
    EXPECT_TRUE(block.get());
}

TEST(PatchThreads, NobodyWaitsForBlocksThatDontCome)
{
    Player player; // which the host has started, and that's it
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 50; ++i) {
        player.set(player.patch.fx[0].type, i % 2 ? fxt_off : fxt_chorus);
        player.synth.finish_type_changes();
        EXPECT_EQ(player.patch.fx[0].type.value.i, i % 2 ? fxt_off : fxt_chorus);
    }
    // If each of the 50 changes waited a tenth of a second for a block, they would take 5 seconds.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(4)) << "a tenth for each change";
}

// Some do it on their audio thread, and all tracks drop out when one waits.
TEST(PatchThreads, HostsStopItWhileAPatchIsHeld)
{
    Player player;
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.05f);
    {
        const std::lock_guard held(player.synth.storage.patch_mutex);
        // On a thread of its own, so that a stop which waits for the mutex shows up as a timeout
        // while the mutex is still held here.
        auto stop = std::async(std::launch::async, [&] { player.synth.set_processing(false); });
        EXPECT_EQ(stop.wait_for(std::chrono::seconds(2)), std::future_status::ready);
    }
    player.synth.set_processing(true);
    player.synth.play_note(0, 72, 100, 0.f);
    float key = player.key_now();
    // Up to 100 rounds of 5 ms, about half a second, for the old note to go.
    for (int i = 0; i < 100 && std::fabs(key - 72.f) > 0.01f; ++i)
    { // the loader may still silence the old one
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        key = player.key_now();
    }
    EXPECT_NEAR(key, 72.f, 0.01f) << "only the new note sounds";
}

// The stop is still to be carried out when the project comes, and ends nothing of that.
TEST(PatchThreads, AProjectThatFollowsAStopHasItsEffects)
{
    Player player;
    player.synth.set_processing(false);
    player.synth.effects[0].request_type(fxt_strandel);
    player.synth.apply_requests();
    player.set(player.patch.fx[0].p[0], 49); // a large reverb
    const auto project = player.synth.save_state();
    player.patch.name = "Another";
    // The test needs an effect of this kind; with one that is reset quickly it would prove little.
    ASSERT_TRUE(player.synth.effects[0].running_effect()->resets_slowly());
    player.synth.set_processing(true);
    {
        // Keeps the loader from carrying out the stop before the project is in. The order of stop,
        // load and start is what matters here.
        const std::lock_guard loader_waits(player.synth.storage.patch_mutex);
        player.synth.set_processing(false);
        player.synth.load_state(project);
        player.synth.set_processing(true);
    }
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_TRUE(player.synth.effects[0]);
}

TEST(Patches, StepThroughTheList)
{
    Player player;
    player.synth.set_processing(false); // loads at once
    // B is saved last and therefore loaded, but the list is sorted: A, B, C. The next one from B
    // is C, and from there the steps go round to A.
    for (const char* name : {"A", "C", "B"}) save_octave(player, name, 0);
    player.synth.patches.jog_patch(true, true);
    EXPECT_EQ(player.patch.name, "C") << "on from the one that was saved last";
    player.synth.patches.request(index_of(player, "C"));
    EXPECT_EQ(player.patch.name, "C");
    player.synth.patches.jog_patch(true, true);
    EXPECT_EQ(player.patch.name, "A");
    player.synth.patches.jog_patch(false, true);
    EXPECT_EQ(player.patch.name, "C");
    // With no other category to go to, it starts again at the first patch of this one.
    player.synth.patches.jog_category(true);
    EXPECT_EQ(player.patch.name, "A");
    EXPECT_EQ(player.patch.category, "Test\\Octaves");

    player.save("Alone", "One");
    player.synth.patches.jog_patch(true, true);
    EXPECT_EQ(player.patch.name, "A") << "and not the same again";

    // A file that is no patch is told of once.
    player.folder.write("Test/Octaves/Aa.fxp", "");
    player.synth.storage.refresh_lists();
    player.synth.storage.installed_files()->finish_refresh();
    // The first step meets the damaged Aa and leaves A loaded; the second goes on from Aa to B
    // instead of trying it again.
    for (const char* next : {"A", "B"}) {
        player.synth.patches.jog_patch(true, true);
        EXPECT_EQ(player.patch.name, next);
    }

    // Other patches come to the front of the list.
    player.folder.write("Another/0.fxp", "");
    player.folder.write("Test/Octaves/0.fxp", "");
    player.synth.storage.refresh_lists();
    player.synth.storage.installed_files()->finish_refresh();
    // Both new files sort before B, so its position grows by two and the current one has to
    // follow.
    EXPECT_EQ(player.synth.patches.current_patch(), index_of(player, "B"));
    player.synth.patches.jog_patch(true, true);
    EXPECT_EQ(player.patch.name, "C");
}

TEST(Patches, DamagedFilesLeaveTheSoundAlone)
{
    // Stands before the player so that it is destroyed after it; the log function refers to it
    // from the loader's thread.
    std::atomic<int> messages{0}; // of the thread that loads
    Player player;
    PlatformDialogs::set_log([&](auto&&...) { ++messages; });
    save_octave(player, "Good", 1);
    const std::string good = player.folder.read("Test/Octaves/Good.fxp");
    // The header is the first 60 bytes. The cases break off in it, or after it, or keep it and
    // fill the rest with something else at the same length.
    const struct
    {
        const char* what;
        std::string contents;
    } cases[] = {
        {"foreign", "CcnK" + std::string(56, 'x')},
        {"cut in the header", good.substr(0, 40)},
        {"cut in the patch", good.substr(0, 3000)},
        {"no patch inside", good.substr(0, 60) + std::string(good.size() - 60, 'x')},
        {"gone since it was listed", ""},
    };
    for (const auto& c : cases) {
        player.synth.play_note(0, 60, 100, 0.f);
        messages = 0;
        const auto file = player.folder.write("Damaged.fxp", c.contents);
        if (c.contents.empty()) std::filesystem::remove(file);
        player.synth.patches.request_file(file.string());
        // Waits for the message, as a load that fails changes nothing else one could wait for.
        for (int i = 0; i < 10000 && messages == 0; ++i) {
            player.play(0.005f);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_EQ(messages, 1) << c.what;
        EXPECT_EQ(player.patch.name, "Good") << c.what;
        player.synth.play_note(0, 60, 100, 0.f);
        EXPECT_NEAR(player.key_now(), 72.f, 0.01f) << c.what;
        player.synth.all_notes_off();
    }
}

// The release is far out of range, once as the stored value and once through a routing from
// velocity that pulls it there. Either way a released note has to end.
TEST(Patches, DamagedNumbersLetNotesEnd)
{
    for (const bool in_routing : {false, true}) {
        Player player;
        Parameter& release = player.patch.scene[0].adsr[0].release;
        if (in_routing)
            player.patch.scene[0].modulation_voice = {{ms_velocity, release.scene_index, -1e38f}};
        else
            release.value.f = -1e38f;
        const auto project = player.synth.save_state();
        player.patch.name = "Another";
        player.synth.load_state(project);
        player.synth.play_note(0, 60, 100, 0.f);
        EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
        player.synth.release_note(0, 60, 0);
        EXPECT_EQ(player.key_now(), -1.f) << in_routing;
    }
}

TEST(Patches, StayInTheUsersFolder)
{
    Player player;
    player.folder.write("Taken", "a file, where a category would be");
    // An empty category becomes Default, single slashes at the ends are dropped and a backslash
    // parts folders like a slash. Whatever would lead out of the folder is refused.
    const struct
    {
        const char *name, *category;
        const char* file; // null: refused
    } cases[] = {
        {"Lead", "", "Default/Lead.fxp"},
        {"Lead", "/Slash/", "Slash/Lead.fxp"},
        {"Lead", "A\\B", "A/B/Lead.fxp"},
        {"Lead", "../up", nullptr},
        {"../Lead", "A", nullptr},
        {"Lead", "//etc", nullptr},
        {"..", "A", nullptr},
        {"", "A", nullptr},
        {"Lead", "Taken", nullptr},
    };
    for (const auto& c : cases) {
        player.folder.messages.clear();
        const auto before = player.folder.files();
        // A save that is refused must leave the name as it was, and this name differs from all in
        // the table.
        player.patch.name = "Before";
        player.save(c.name, c.category);
        EXPECT_EQ(player.patch.name, c.file ? c.name : "Before");
        EXPECT_EQ(player.folder.messages.size(), c.file ? 0u : 1u) << c.category << ' ' << c.name;
        // Counts new files anywhere in the folder, so a refused save that left something behind
        // would show.
        EXPECT_EQ(player.folder.files() - before, c.file ? 1u : 0u) << c.category << ' ' << c.name;
        EXPECT_TRUE(!c.file || !player.folder.read(c.file).empty()) << c.category << ' ' << c.name;
    }
}

TEST(Patches, ProjectsKeepEverything)
{
    Player player;
    player.set(player.patch.scene[0].octave, 1);
    player.patch.scene[0].modsources[ms_macro1 + 2]->set_bipolar(true);
    player.synth.parameters.set_parameter01(Instrument::first_macro_id + 2, 0.25f);
    player.synth.storage.mono_pedal_mode = 1;
    // Seven equal steps to the octave, 1200 / 7 = 171.4 cents each.
    player.synth.storage.apply_scale(
        Tunings::parse_scl_text("seven\n 7\n 171.4\n 342.9\n 514.3\n 685.7\n 857.1\n 1028.6\n 2/1\n"));
    player.patch.param_ptr[200]->midictrl = 21;
    player.set_zone(0, 15);
    const auto state = player.synth.save_state();

    Player other;
    other.synth.play_note(0, 60, 100, 0.f);
    other.play(0.05f);
    other.synth.load_state(state);
    EXPECT_FLOAT_EQ(other.synth.parameters.get_parameter01(Instrument::first_macro_id + 2), 0.25f);
    EXPECT_TRUE(other.patch.scene[0].modsources[ms_macro1 + 2]->is_bipolar());
    EXPECT_EQ(other.synth.storage.mono_pedal_mode, 1);
    EXPECT_FALSE(other.synth.storage.is_standard_scale);
    EXPECT_TRUE(other.synth.storage.mpe_enabled);
    EXPECT_EQ(other.patch.param_ptr[200]->midictrl, 21);
    // The binding was set on one scene's parameter only; after the load its twin in the other
    // scene has it, too.
    EXPECT_EQ(other.patch.param_ptr[200 + n_scene_params]->midictrl, 21);
    EXPECT_TRUE(other.synth.editor.raw_load_applied);

    // Without a binding, the next state takes it away again.
    player.patch.param_ptr[200]->midictrl = -1;
    other.synth.load_state(player.synth.save_state());
    EXPECT_EQ(other.patch.param_ptr[200]->midictrl, -1);

    // Something else is no state, and doesn't even end a note.
    other.synth.play_note(0, 60, 100, 0.f);
    const float key = other.key_now();
    other.folder.messages.clear();
    other.synth.load_state(std::vector<std::byte>(100, std::byte('x')));
    EXPECT_EQ(other.folder.messages.size(), 1u);
    // Makes sure that a note did sound, since -1 before and after would pass the comparison below
    // as well.
    EXPECT_GT(key, 0.f);
    EXPECT_FLOAT_EQ(other.key_now(), key);
}

// Hosts save projects whose audio never ran.
TEST(Patches, KeepWhatWasChosenInSilence)
{
    Player player;
    player.synth.set_processing(false);
    player.patch.scene[0].osc[0].wt.request.load(
        player.folder.write("Mine.wt", wavetable_text(1000)).string());
    // With processing off, these choices are still requests that no block has carried out. The
    // state has to hold them as if they were done.
    player.patch.scene[0].osc[1].pending_type = ot_string;
    player.synth.effects[0].request_type(fxt_chorus);
    const auto state = player.synth.save_state();
    Player other;
    other.synth.load_state(state);
    EXPECT_EQ(other.patch.scene[0].osc[0].type.value.i, ot_wavetable);
    EXPECT_STREQ(other.patch.scene[0].osc[0].wavetable_display_name, "Mine");
    EXPECT_EQ(other.patch.scene[0].osc[1].type.value.i, ot_string);
    EXPECT_EQ(other.patch.fx[0].type.value.i, fxt_chorus);

    // Nor does every host send blocks while it rests.
    save_octave(player, "Chosen", 0);
    // Saved second, so Present is loaded and Chosen is only requested when the state is taken.
    save_octave(player, "Present", 0);
    player.synth.set_processing(true);
    player.synth.patches.request(index_of(player, "Chosen"));
    other.synth.load_state(player.synth.save_state());
    EXPECT_EQ(other.patch.name, "Chosen");
}

// Some hosts hand a project back as soon as they have got it.
TEST(Patches, AProjectThatIsThereLeavesNotesAlone)
{
    Player player;
    player.synth.play_note(0, 60, 100, 0.f);
    const auto state = player.synth.save_state();
    player.synth.load_state(state);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    // Now the state differs from what is loaded, so the load goes through and ends the note. Key
    // 60 afterwards, not 72, shows that the octave came back, too.
    player.set(player.patch.scene[0].octave, 1);
    player.synth.load_state(state);
    EXPECT_EQ(player.key_now(), -1.f);
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
}

TEST(Patches, ABypassedTuningIsKeptWithItsBypass)
{
    Player player;
    OvrinStorage& storage = player.synth.storage;
    player.folder.write("secret/place/Mine.kbm", "0\n0\n127\n60\n69\n432.0\n0\n");
    storage.apply_scale(Tunings::parse_scl_text("two\n 2\n 3/2\n 2/1\n"));
    storage.apply_keyboard_mapping(
        Tunings::read_kbm_file((player.folder / "secret/place/Mine.kbm").string()));
    storage.toggle_tuning_bypass();
    const auto state = player.synth.save_state();
    player.save("Tuned", "Bells", {true, "", "text", storage.chosen_tuning().tuning->mapping.name});
    // Built with its size, as a state may contain zero bytes at which a plain string would end.
    for (const std::string& text : {std::string(reinterpret_cast<const char*>(state.data()), state.size()),
                                    player.folder.read("Bells/Tuned.fxp")})
    {
        // The quotes on both sides make sure that the name stands alone, with no folder before it.
        EXPECT_NE(text.find("\"Mine.kbm\""), text.npos);
        EXPECT_EQ(text.find("secret"), text.npos) << "folders are nobody else's business";
    }

    // The scale comes into an instance whose mapping needs a larger one.
    storage.init_standard_tuning();
    // This mapping reaches up to degree 11, which the two notes of the saved scale can't serve.
    // Scale and mapping therefore have to be exchanged together, or the load would complain.
    storage.apply_keyboard_mapping(Tunings::parse_kbm_text("3\n0\n127\n60\n69\n440.0\n12\n0\n5\n11\n"));
    player.folder.messages.clear();
    player.synth.load_state(state);
    EXPECT_TRUE(player.folder.messages.empty());
    EXPECT_TRUE(storage.tuning_bypassed);
    // The bypass gives the 12 notes of the standard scale; taking it off brings back the two notes
    // and the 432 Hz.
    EXPECT_EQ(storage.notes_in_scale(), 12);
    storage.toggle_tuning_bypass();
    EXPECT_EQ(storage.notes_in_scale(), 2);
    EXPECT_EQ(storage.current_tuning()->mapping.reference_frequency, 432.);
}

TEST(Patches, PastedPartsSoundAsWhereTheyWere)
{
    Player player;
    Clipboard& clipboard = *player.synth.storage.clipboard;
    SceneStorage& a = player.patch.scene[0];
    SceneStorage& b = player.patch.scene[1];
    a.filterunit[0].cutoff.value.f = 10.f;
    player.set(a.f2_cf_is_offset, 1);
    // An offset to the first filter's 10. In the other scene it has to stay 5, neither added up to
    // 15 nor made relative once more as -5.
    a.filterunit[1].cutoff.value.f = 5.f;
    clipboard.copy(Clipboard::whole_scene, 0, -1);
    clipboard.paste(Clipboard::whole_scene, 1, -1);
    player.play(0.01f);
    EXPECT_EQ(b.filterunit[1].cutoff.value.f, 5.f);

    // A held note gets the new oscillator.
    player.set(a.osc[1].type, ot_audio_input);
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    clipboard.copy(Clipboard::oscillator, 0, 1);
    clipboard.paste(Clipboard::oscillator, 0, 0);
    EXPECT_EQ(player.key_now(), -1.f) << "nothing comes in";
    player.synth.release_note(0, 60, 0);

    // A latched note ends with the mode of its scene.
    player.set(b.osc[0].type, ot_sine);
    player.set(b.polymode, pm_latch);
    player.set(player.patch.scenemode, sm_dual);
    // No key is down here: the latch mode alone makes the scene sound.
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    clipboard.copy(Clipboard::whole_scene, 0, -1);
    clipboard.paste(Clipboard::whole_scene, 1, -1);
    player.play(0.1f);
    // Counts voices instead of listening, as the pasted scene has the silent audio input for an
    // oscillator and a voice left over would not be heard.
    EXPECT_EQ(player.synth.editor.voice_count, 0);
}
