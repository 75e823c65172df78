// What an editor asks of the engine, and what it is told.
#include "player.h"

#include "common/storage/file_list.h"

#include <gtest/gtest.h>

namespace
{
constexpr const char* seven_steps = "seven\n 7\n 171.4\n 342.9\n 514.3\n 685.7\n 857.1\n 1028.6\n 2/1\n";

// A player who reads messages when they like, and answers later, or never.
struct PlayerWithPatches : Player
{
    PlayerWithPatches()
    {
        synth.set_processing(false); // patches load at once
        while (next_message()) {
        }
    }
    std::optional<Messages::Message> next_message() { return synth.storage.messages.take(); }
    void save(const char* name, const char* scale = "")
    {
        Player::save(name, "Mine", {*scale != 0, scale, "", ""});
    }
    void load(const char* name)
    {
        synth.patches.request_file((folder.path() / "Mine" / (std::string(name) + ".fxp")).string());
    }
};
}

TEST(Editor, IsAskedAndNobodyWaits)
{
    PlayerWithPatches player;
    const OvrinStorage& storage = player.synth.storage;

    // Another patch of the same name
    player.save("Lead");
    const std::string first = player.folder.read("Mine/Lead.fxp");
    player.set(player.patch.scene[0].octave, 2);
    player.save("Lead");
    EXPECT_EQ(player.folder.read("Mine/Lead.fxp"), first);
    player.set(player.patch.scene[0].octave, -3);
    player.next_message().value().answer(true);
    player.load("Lead");
    EXPECT_EQ(player.patch.scene[0].octave.value.i, 2) << "as it was when the user saved it";

    // Patches that would change the user's tuning
    player.save("Tuned", seven_steps);
    player.save("Plain");
    player.patch.name = "Other";
    player.synth.storage.apply_scale(Tunings::parse_scl_text("two\n 2\n 3/2\n 2/1\n"));
    player.load("Tuned");
    const auto question = player.next_message();
    player.load("Plain");
    EXPECT_EQ(player.patch.name, "Plain");
    question.value().answer(true);
    EXPECT_EQ(storage.notes_in_scale(), 2) << "that patch is gone";
    player.load("Tuned");
    player.load("Plain");
    EXPECT_FALSE(player.next_message()) << "nobody has seen it in time";
    player.load("Tuned");
    player.next_message().value().answer(true);
    EXPECT_EQ(storage.notes_in_scale(), 7);
    player.load("Tuned");
    EXPECT_FALSE(player.next_message()) << "that tuning is there already";

    // What is wrong with a project waits for a window, too, and is told once.
    for (int i = 0; i < 2; ++i) player.synth.load_state(std::vector<std::byte>(100, std::byte('x')));
    EXPECT_NE(player.next_message().value().text.find("damaged"), std::string::npos);
    EXPECT_FALSE(player.next_message());
}

// All that moves by a learned controller comes on show.
TEST(Editor, FollowsLearnedControllers)
{
    Player player;
    Parameter &cutoff = player.patch.scene[0].filterunit[0].cutoff,
              &solo = player.patch.scene[0].mixer[0].solo;
    cutoff.midictrl = solo.midictrl = 21;
    player.synth.editor.refresh_editor = false;
    player.synth.channel_controller(0, 21, 127);
    EXPECT_TRUE(player.synth.editor.refresh_editor) << "other buttons follow a solo";

    float shown = 0.f;
    player.synth.editor.changed_parameters.drain([&](int id) {
        if (id == cutoff.id) shown = cutoff.value.f;
    });
    EXPECT_EQ(shown, cutoff.max_value.f);
}

// A held chord goes on while the user looks at the other scene of a layered sound.
TEST(Editor, LeavesASceneThatOnlyPlayedAlone)
{
    for (const auto& [mode, voices_left] : {std::pair(sm_single, 0), {sm_dual, 2}}) {
        Player player;
        player.set(player.patch.scenemode, mode);
        player.synth.play_note(0, 60, 100, 0.f);
        player.play(0.05f);
        player.synth.parameters.edit_parameter(player.patch.scene_active.id, 1.f);
        player.play(0.06f); // it fades out
        EXPECT_EQ(player.synth.editor.voice_count, voices_left);
    }
}

TEST(Editor, HasTheHostReadAgainWhatComesAsAWhole)
{
    Player player;
    const auto is_told_after = [&](auto change) {
        player.synth.parameters.take_patch_change();
        change();
        do player.synth.process();
        while (player.synth.effects.has_requests()); // which are built aside
        return player.synth.parameters.take_patch_change();
    };
    EXPECT_FALSE(is_told_after([] {}));
    EXPECT_TRUE(is_told_after([&] { player.synth.effects[0].request({.type = fxt_delay, .controls = {}}); }));
    EXPECT_TRUE(is_told_after([&] { player.patch.scene[0].osc[0].pending_type = ot_string; }));

    // The second filter's cutoff becomes an offset, and the other way.
    const int id = player.patch.scene[0].f2_cf_is_offset.id;
    EXPECT_TRUE(is_told_after([&] { player.synth.parameters.edit_parameter(id, 1.f); }));
    EXPECT_FALSE(is_told_after([&] { player.synth.parameters.edit_parameter(id, 1.f); }));

    // Another engine's controls have no middle.
    OscillatorStorage& twist = player.patch.scene[0].osc[0];
    twist.pending_type = ot_twist;
    player.synth.process();
    EXPECT_TRUE(is_told_after([&] { player.synth.parameters.edit_parameter(twist.p[0].id, 0.2f); }));
}
