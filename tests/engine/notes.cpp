// Which notes are heard: play modes, priorities, pedals, scenes, channels and the limit of voices.
#include "player.h"

#include <gtest/gtest.h>

namespace
{
// Stands for the reading of key_now() when nothing sounds. It lies below every key number, so it
// can share a column with keys and is not taken for one.
constexpr float silence = -1.f;

// "60+ 64+ 64-": keys that go down and up.
void press(Player& player, const char* keys)
{
    // Each turn reads one key with its sign and leaves `at` on the last character it used, which
    // the loop's own step then passes. Every number needs a sign after it: the inner search stops
    // at nothing else, not even at the end of the string.
    for (const char* at = keys; *at; ++at) {
        // atoi stops at the first character that is no digit, so "60+ 64+" gives 60.
        const int key = std::atoi(at);
        while (*at != '+' && *at != '-') ++at;
        if (*at == '+')
            player.synth.play_note(0, key, 100, 0.f);
        else
            player.synth.release_note(0, key, 64);
        // Each event gets 20 ms of its own, so that the keys arrive as a sequence and not as one
        // chord.
        player.play(0.02f);
        // In "60+ 64-" this moves from the sign to the blank, and the loop's step then lands on
        // the 6. After the last sign there is no blank, and the step reaches the terminating zero.
        if (at[1] == ' ') ++at;
    }
}
}

// Each row names the key that must sound after its last event. In "60+ 67+ 64+ 67- 64-" with the
// last key first, letting 67 go changes nothing because 64 sounds; letting 64 go passes over 67,
// which is up by then, and returns to 60.
TEST(Notes, MonophonicScenesReturnToTheKeyThatTheirPriorityNames)
{
    // The order gives the numbers that mono_voice_priority takes: 0 to 3. Other tests here write 1
    // for last and 2 for high.
    enum
    {
        legacy,
        last,
        high,
        low
    };
    // Legacy and last part ways when a key is let go: "67+ 60+ 64+ 64-" returns to 67 under
    // legacy, although 60 was struck later.
    const struct
    {
        PlayMode mode;
        int priority;
        const char* keys;
        float heard;
    } cases[] = {
        {pm_mono, last, "60+ 64+", 64},
        {pm_mono, last, "60+ 64+ 64-", 60},
        {pm_mono, last, "60+ 67+ 64+ 64-", 67},
        {pm_mono, last, "60+ 67+ 64+ 67- 64-", 60},
        {pm_mono, legacy, "67+ 60+ 64+ 64-", 67},
        {pm_mono, high, "67+ 60+", 67},
        {pm_mono, high, "67+ 60+ 67-", 60},
        {pm_mono, low, "60+ 67+", 60},
        {pm_mono, low, "60+ 64+ 67+ 60-", 64},
        {pm_mono, last, "60+ 60-", silence},
        {pm_mono_single_trigger, last, "60+ 64+", 64},
        {pm_mono_single_trigger, last, "60+ 64+ 64-", 60},
        {pm_mono_single_trigger, low, "60+ 64+", 60},
        {pm_mono_single_trigger, last, "60+ 64+ 64- 60-", silence},
        {pm_mono_fingered, last, "60+ 64+ 64-", 60},
        {pm_mono_single_trigger_fingered, last, "60+ 64+ 60-", 64},
        {pm_latch, last, "60+ 60-", 60},
        {pm_latch, last, "60+ 60- 64+ 64-", 64},
    };
    // Many rows end with keys still down. A new player for each row keeps them from counting as
    // held in the next.
    for (const auto& c : cases) {
        Player player;
        player.set(player.patch.scene[0].polymode, c.mode);
        player.patch.scene[0].mono_voice_priority = c.priority;
        press(player, c.keys);
        EXPECT_NEAR(player.key_now(), c.heard, 0.01f)
            << "mode " << c.mode << ", priority " << c.priority << ": " << c.keys;
    }
}

// Key 60 of channel 3 stays down to the end, and still silence is expected. Without an MPE zone,
// letting go of a key on channel 11 does not lead back to a key of another channel.
TEST(Notes, EndWithTheirOwnKeyOnEveryChannel)
{
    Player player;
    player.set(player.patch.scene[0].polymode, pm_mono_single_trigger);
    player.synth.play_note(3, 60, 100, 0.f);
    player.play(0.01f);
    player.synth.play_note(11, 64, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 64.f, 0.01f);
    player.synth.release_note(11, 64, 0);
    EXPECT_EQ(player.key_now(), silence);
}

// The fingered modes glide only from a key that is still down: "48+ 48- 72+" starts at 72, "48+
// 72+" starts at 48. The other two modes in the table glide from the last key even after its
// release.
TEST(Notes, GlidesStartWhereTheModeSays)
{
    const struct
    {
        PlayMode mode;
        const char* keys;
        bool glides;
    } cases[] = {
        {pm_poly, "48+ 48- 72+", true},
        {pm_mono, "48+ 48- 72+", true},
        {pm_mono_fingered, "48+ 48- 72+", false},
        {pm_mono_fingered, "48+ 72+", true},
        {pm_mono_single_trigger_fingered, "48+ 48- 72+", false},
        {pm_mono_single_trigger_fingered, "48+ 72+", true},
    };
    for (const auto& c : cases) {
        Player player;
        player.set(player.patch.scene[0].polymode, c.mode);
        player.patch.scene[0].portamento.value.f = 0.f; // one second
        press(player, c.keys);
        player.play(0.15f);
        // This short stretch is the one that is measured, about 0.17 to 0.22 s after the key was
        // struck, as press() has played 20 ms already. An even glide of one second from 48 to 72
        // would be near key 53 there, well below the bound of 66; without a glide it is 72.
        player.play(0.05f);
        const float key = Player::key(player.heard);
        EXPECT_EQ(key < 66.f, c.glides) << "mode " << c.mode << ", " << c.keys << ": " << key;
        // By now the second of the glide is over, so rows with and without one must both have
        // reached the key.
        player.play(1.f);
        EXPECT_NEAR(player.key_now(), 72.f, 0.01f);
    }
}

// Controller 64 is the sustain pedal, down at 127 and up at 0. It goes down after the note began
// and before the key is let go, so the release has to be kept back by the pedal alone.
TEST(Notes, ThePedalHoldsWhatWasReleased)
{
    Player player;
    player.synth.play_note(0, 60, 100, 0.f);
    player.synth.channel_controller(0, 64, 127);
    player.synth.release_note(0, 60, 0);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);

    // Played again, the key itself holds the note.
    player.synth.play_note(0, 60, 100, 0.f);
    player.synth.channel_controller(0, 64, 0);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    player.synth.release_note(0, 60, 0);
    // Two notes were struck on this key. Silence means that the first, which the pedal had kept,
    // is gone as well as the second.
    EXPECT_EQ(player.key_now(), silence);
}

// The note belongs to scene 0, and scene 1 is active when the pedal comes up. If the pedal spoke
// to the active scene only, the note would sound forever, since its key is up already.
TEST(Notes, ThePedalReachesNotesOfTheSceneThatWasLeft)
{
    Player player;
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.01f);
    player.synth.channel_controller(0, 64, 127);
    player.synth.release_note(0, 60, 0);
    player.set(player.patch.scene_active, 1);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    player.synth.channel_controller(0, 64, 0);
    EXPECT_EQ(player.key_now(), silence);
}

// No key is pressed in this test: a scene in latch mode plays key 60 by itself. It must do so on a
// channel that belongs to its own scene, or the note would be heard in the other.
TEST(Notes, LatchedNotesStayInTheirScene)
{
    Player player;
    player.set(player.patch.scenemode, sm_channel_split); // which gives the first channels to scene A
    player.set(player.patch.splitkey, 60);
    player.set(player.patch.scene[1].polymode, pm_latch);
    player.play(0.1f);
    EXPECT_LT(Player::level(player.scene_heard[0]), 1e-6f);
    EXPECT_GT(Player::level(player.scene_heard[1]), 1e-3f);

    // Nobody could end it once another scene plays.
    player.set(player.patch.scenemode, sm_single);
    player.set(player.patch.scene_active, 1);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    player.set(player.patch.scene_active, 0);
    // Leaving the scene ends its latched note, unlike a note that the pedal holds, which outlives
    // the change of scene.
    EXPECT_EQ(player.key_now(), silence);

    // Hosts may change both in one moment.
    player.set(player.patch.scene_active, 1);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    // The two changes follow each other with nothing played between them. Scene 1 is part of dual
    // mode, so the note can't count on its scene being left; it has to end because latch was.
    player.set(player.patch.scene[1].polymode, pm_poly);
    player.set(player.patch.scenemode, sm_dual);
    EXPECT_EQ(player.key_now(), silence);
}

// A release is judged by the mode that holds when it happens, not by the one in which the note
// began. In the first pass the key's release comes under latch; in the second it is the pedal's,
// with the key let go before it. Both must leave 72 sounding.
TEST(Notes, KnowThePlayModeOfTheMoment)
{
    Player player;
    for (const int pedal : {0, 127}) {
        player.set(player.patch.scene[0].polymode, pm_poly);
        player.synth.play_note(0, 72, 100, 0.f);
        player.synth.channel_controller(0, 64, pedal);
        player.play(0.1f);
        player.set(player.patch.scene[0].polymode, pm_latch);
        player.synth.release_note(0, 72, 0);
        player.synth.channel_controller(0, 64, 0);
        EXPECT_NEAR(player.key_now(), 72.f, 0.01f) << "pedal " << pedal;
    }

    // The next one ends the latched one, and only that.
    player.set(player.patch.scene[0].polymode, pm_poly);
    player.synth.play_note(0, 64, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 64.f, 0.01f);

    // Latch may be left in the moment in which it was chosen.
    player.set(player.patch.scene[0].polymode, pm_latch);
    player.synth.release_note(0, 64, 0);
    player.set(player.patch.scene[0].polymode, pm_poly);
    // The release of 64 came under latch and so did not end the note. Going back to poly has to
    // end it, though no audio ran while latch was set.
    EXPECT_EQ(player.key_now(), silence);
}

// Held keys have no priority in one that was left and comes back.
TEST(Notes, EndWithTheirScene)
{
    Player player;
    player.set(player.patch.scenemode, sm_dual);
    player.set(player.patch.scene[1].polymode, pm_mono);
    player.patch.scene[1].mono_voice_priority = 2; // high
    // In dual mode this key goes down in both scenes, and it is not let go in this test.
    player.synth.play_note(0, 72, 100, 0.f);
    player.play(0.01f);
    player.set(player.patch.scenemode, sm_single);
    player.play(0.1f);
    player.set(player.patch.scene_active, 1);
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.1f);
    // With the highest key first, a 72 that scene 1 still remembered would win over 60. Only the
    // sound of scene 1 is read, because 72 is still held in scene 0.
    EXPECT_NEAR(Player::key(player.scene_heard[1]), 60.f, 0.01f);
}

// The split key itself belongs to the upper side: with 60, key 59 goes to scene 0 and key 60 to
// scene 1. In dual mode channel 0 plays both scenes, while channels 1 and 2 play one each. With
// channel split, 24 puts the border between channels 3 and 4.
TEST(Notes, FindTheirScene)
{
    const struct
    {
        SceneMode mode;
        int active, split, channel, key;
        bool plays[n_scenes];
    } cases[] = {
        {sm_single, 0, 60, 0, 70, {true, false}},        {sm_single, 1, 60, 0, 70, {false, true}},
        {sm_split, 0, 60, 0, 59, {true, false}},         {sm_split, 0, 60, 0, 60, {false, true}},
        {sm_dual, 0, 60, 0, 60, {true, true}},           {sm_dual, 0, 60, 1, 60, {true, false}},
        {sm_dual, 0, 60, 2, 60, {false, true}},          {sm_channel_split, 0, 24, 3, 60, {true, false}},
        {sm_channel_split, 0, 24, 4, 60, {false, true}},
    };
    for (const auto& c : cases) {
        Player player;
        player.set(player.patch.scenemode, c.mode);
        player.set(player.patch.scene_active, c.active);
        player.set(player.patch.splitkey, c.split);
        player.play(0.01f);
        player.synth.play_note(c.channel, c.key, 100, 0.f);
        player.play(0.1f);
        for (int scene = 0; scene < n_scenes; ++scene)
            EXPECT_EQ(Player::level(player.scene_heard[scene]) > 1e-3f, c.plays[scene])
                << "mode " << c.mode << ", channel " << c.channel << ", key " << c.key << ", scene " << scene;
    }
}

// Eight notes under a limit of four leave 64 to 67. Once 64, 65 and 66 are let go, 67 must remain;
// it would be missing if a newer note had been stolen in place of the oldest.
TEST(Notes, TheLimitOfVoicesStealsTheOldest)
{
    Player player;
    player.set(player.patch.polylimit, 4);
    for (int key = 60; key < 68; ++key) {
        player.synth.play_note(0, key, 100, 0.f);
        player.play(0.1f);
    }
    EXPECT_EQ(player.synth.editor.voice_count, 4);
    for (int key = 64; key < 67; ++key) player.synth.release_note(0, key, 0);
    EXPECT_NEAR(player.key_now(), 67.f, 0.01f) << "the last one is still held";

    // The highest limit leaves room for those that are just stolen.
    player.set(player.patch.polylimit, 64);
    // Eighty notes, 1 ms apart, outnumber the limit while stolen ones are still fading out, so
    // more voices are in use than the limit counts. The newest must get one all the same.
    for (int key = 20; key < 100; ++key) {
        player.synth.play_note(0, key, 100, 0.f);
        player.play(0.001f);
    }
    for (int key = 20; key < 99; ++key) player.synth.release_note(0, key, 0);
    EXPECT_NEAR(player.key_now(), 99.f, 0.01f);
}

// A sequencer releases the old one in the moment in which it plays the new one.
TEST(Notes, OfAChordMakeRoomForTheNextOne)
{
    Player player;
    player.set(player.patch.polylimit, 4);
    // This is the oldest note throughout, and so the first to be stolen if the limit counted notes
    // that are already released.
    player.synth.play_note(0, 40, 100, 0.f); // held all the time
    for (const int chord : {60, 61, 62}) {
        for (const int key : {chord, chord + 4, chord + 7}) {
            // The key one below belongs to the chord before: for the chord at 61 the pairs are 60
            // to 61, 64 to 65 and 67 to 68. In the first round these keys are not down, and their
            // release has no effect.
            player.synth.release_note(0, key - 1, 0);
            player.synth.play_note(0, key, 100, 0.f);
        }
        player.play(0.1f);
    }
    for (const int key : {62, 66, 69}) player.synth.release_note(0, key, 0);
    EXPECT_NEAR(player.key_now(), 40.f, 0.01f);
}

TEST(Notes, AreTunedByHostsAndChannels)
{
    Player player;
    // The last argument is a detune in cents: 50 of them make 60.5.
    player.synth.play_note(0, 60, 100, 50.f);
    EXPECT_NEAR(player.key_now(), 60.5f, 0.01f);
    player.synth.pitch_bend(0, 8191);
    EXPECT_NEAR(player.key_now(), 62.5f, 0.01f) << "two semitones of bend";

    // With MPE each channel bends its own note, 48 semitones to either side.
    player.synth.all_notes_off();
    // The bend of channel 0 would otherwise stay, and channel 0 is the main channel of the zone
    // that follows, so it would move the note too.
    player.synth.pitch_bend(0, 0);
    player.set_zone(0, 15);
    player.synth.play_note(3, 60, 100, 0.f);
    // A full bend is 8192 steps, so 1024 of them are an eighth of 48 semitones: 6, which makes 66.
    // The full bend on channel 4 must leave this note alone.
    player.synth.pitch_bend(3, 1024);
    player.synth.pitch_bend(4, 8191);
    EXPECT_NEAR(player.key_now(), 66.f, 0.01f);
}

// Channels run from 0 to 15 and keys from 0 to 127; each pair is one step outside on one side. In
// the last two the channel is a real one, so its pedal does go down, with no note to hold.
TEST(Notes, ForeignNumbersAreIgnored)
{
    Player player;
    for (const auto& [channel, key] : {std::pair{-1, 60}, {16, 60}, {0, -1}, {0, 128}}) {
        player.synth.play_note(channel, key, 100, 0.f);
        player.synth.release_note(channel, key, 0);
        player.synth.channel_controller(channel, 64, 127);
    }
    EXPECT_EQ(player.key_now(), silence);
}

// With MPE, each key may have a channel and a pedal of its own.
TEST(Notes, OfAllChannelsShareAMonophonicScene)
{
    Player player;
    player.set(player.patch.scene[0].polymode, pm_mono);
    player.patch.scene[0].mono_voice_priority = 2; // high
    player.set_zone(0, 15);
    const auto play = [&](int channel, int key) { player.synth.play_note(channel, key, 100, 0.f); };

    play(0, 60);
    play(2, 64);
    player.synth.release_note(2, 64, 0);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f) << "of the main channel";
    // Ends the first part with no key down, so that what follows depends on the pedal alone.
    player.synth.release_note(0, 60, 0);

    player.synth.channel_controller(1, 64, 127);
    play(1, 67);
    player.synth.release_note(1, 67, 0);
    play(2, 72); // takes the voice of what the pedal holds
    player.synth.release_note(2, 72, 0);
    play(2, 64);
    // The highest key wins here. 67, which the pedal of channel 1 had kept, lost its voice to 72
    // and must not come back as a key above 64.
    EXPECT_NEAR(player.key_now(), 64.f, 0.01f);
}

// In a zone the main channel's pan and pressure apply to notes of all its channels. A note on the
// main channel itself could get them twice, as its own and as the zone's, so it is compared with a
// note on channel 3.
TEST(Notes, HearTheMainChannelOnce)
{
    const auto balance_on = [](int channel) {
        Player player;
        player.set(player.patch.scene[0].fb_config, fc_serial1);
        player.synth.modulation.set_modulation_depth01(player.patch.scene[0].pitch.id, ms_aftertouch, 0.6f);
        player.set_zone(0, 15);
        player.synth.channel_controller(0, 10, 96); // to the right
        player.synth.channel_aftertouch(0, 127);
        player.synth.play_note(channel, 60, 100, 0.f);
        const float key = player.key_now();
        float sides[2] = {};
        // Reads the block that the synth left in its output, one side at a time. The quotient is
        // left by right, so it falls below 1 when the sound moves to the right.
        for (int side = 0; side < 2; ++side)
            sides[side] =
                Player::level({std::begin(player.synth.output[side]), std::end(player.synth.output[side])});
        return std::pair{key, sides[0] / sides[1]};
    };
    const auto [main_key, main_balance] = balance_on(0);
    const auto [other_key, other_balance] = balance_on(3);
    // Shows that the pressure is heard at all; otherwise two untouched notes would agree as well.
    // The bound on the balance does the same for the pan.
    EXPECT_GT(main_key, 60.5f);
    EXPECT_NEAR(main_key, other_key, 0.01f);
    EXPECT_LT(main_balance, 0.9f);
    EXPECT_NEAR(main_balance, other_balance, 0.01f);
}

// ---- What else a player notices

TEST(Notes, AKeyThatIsStruckAgainDoesNotHoldItsOldNotes)
{
    const auto level_after = [](int strikes) {
        Player player;
        player.patch.scene[0].adsr[0].release.value.f = 0.f; // one second
        for (int i = 0; i < strikes; ++i) {
            player.synth.play_note(0, 69, 100, 0.f);
            player.play(0.2f);
            player.synth.release_note(0, 69, 0);
            player.play(0.2f);
        }
        // The reading starts 0.7 s after the last release and 1.1 s after the one before. With a
        // release of one second the earlier strikes have faded by then, so six strikes are as loud
        // as one unless old notes hang on.
        player.play(0.5f);
        player.play(0.1f);
        return player.level();
    };
    EXPECT_NEAR(level_after(6) / level_after(1), 1.f, 0.1f);
}

TEST(Notes, ReturnToKeysThatSomebodyHolds)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.set(scene.polymode, pm_mono);
    scene.mono_voice_priority = 1; // last
    // Makes the level depend on velocity. The release below carries velocity 0, so a returning
    // note that used it in place of the 100 of its own key would be much quieter.
    scene.vca_velsense.value.f = -48.f;
    scene.adsr[0].release.value.f = 0.f; // one second
    const auto play = [&](int key, int velocity) {
        player.synth.play_note(0, key, velocity, 0.f);
        player.play(0.05f);
    };

    play(60, 100);
    const float level = player.level();
    play(64, 100);
    player.synth.release_note(0, 64, 0);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    EXPECT_NEAR(player.level(), level, 0.1f * level) << "as loud as it was struck";

    play(64, 100);
    player.synth.channel_controller(0, 64, 127);
    // Both keys are up now, and only the pedal holds them. When it rises, 64 fades for a second,
    // and 60 must not be taken for a key to return to.
    player.synth.release_note(0, 60, 0);
    player.synth.release_note(0, 64, 0);
    player.synth.channel_controller(0, 64, 0);
    EXPECT_NEAR(player.key_now(), 64.f, 0.01f) << "fades, and nothing else begins";
    player.play(1.f);

    // Two keys that only the pedal holds end together, and the one below them is still down.
    scene.mono_voice_priority = 2; // high
    play(60, 100);
    player.synth.channel_controller(0, 64, 127);
    for (const int key : {72, 67}) {
        play(key, 100);
        player.synth.release_note(0, key, 0);
    }
    // If the two ended one after the other, the end of 72 could begin 67 anew. The second that
    // follows lets any fading note die away before the key is read.
    player.synth.channel_controller(0, 64, 0);
    player.play(1.f);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
}

// Here 72 was struck in scene 0 alone, before scene 1 became active. It is still down, and with
// the highest key first it would keep 60 from sounding if scene 1 counted it.
TEST(Notes, AScenesPriorityKnowsItsOwnKeysOnly)
{
    Player player;
    player.synth.play_note(0, 72, 100, 0.f);
    player.play(0.01f);
    player.set(player.patch.scene_active, 1);
    player.set(player.patch.scene[1].polymode, pm_mono);
    player.patch.scene[1].mono_voice_priority = 2; // high
    player.play(0.01f);
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.1f);
    EXPECT_NEAR(Player::key(player.scene_heard[1]), 60.f, 0.1f);
}

TEST(Notes, TheFirstOneDoesNotGlide)
{
    Player player;
    player.patch.scene[0].portamento.value.f = 0.f; // one second
    const auto expect_no_glide = [&](const char* when) {
        player.synth.play_note(0, 84, 100, 0.f);
        player.play(0.05f);
        EXPECT_NEAR(Player::key(player.heard), 84.f, 0.1f) << when;
        // Leaves a last key 48 semitones below the next first note. If it were remembered, a glide
        // of one second would still be far from 84 after 50 ms.
        player.synth.play_note(0, 36, 100, 0.f);
        player.play(0.05f);
    };
    expect_no_glide("in a new instance");
    player.synth.all_notes_off();
    expect_no_glide("after a stop");
    const auto project = player.synth.save_state();
    player.patch.name = "Another";
    player.synth.load_state(project);
    expect_no_glide("in another project");
}

// Whatever was played before: its key, the scene's LFOs and their routings count from its first sample on.
TEST(Notes, BeginAlike)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    // With the shortest attack, the first few milliseconds are loud enough to compare.
    scene.adsr[0].attack.value.f = scene.adsr[0].attack.min_value.f;
    player.set(scene.lfo[n_lfos_voice].shape, ls_square);
    player.set(scene.lfo[n_lfos_voice].trigmode, 1); // with the key
    scene.lfo[n_lfos_voice].rate.value.f = 1.f;
    for (const int source : {int(ms_latest_key), int(ms_slfo1)})
        player.synth.modulation.set_modulation_depth01(scene.volume.id, source, 0.4f);
    player.play(0.001f); // which sees the routings
    const auto beginning_of = [&](int key) {
        player.synth.play_note(0, key, 100, 0.f);
        player.play(0.005f);
        // A copy, since the next play() replaces what was heard.
        const std::vector<float> beginning = player.heard;
        player.play(0.3f); // the LFO is in its other half
        player.synth.release_note(0, key, 0);
        player.play(0.2f);
        return beginning;
    };

    const std::vector<float> first = beginning_of(72);
    EXPECT_GT(Player::level(first), 0.01f);
    // A low key between the two moves the latest key far away. If its value or the phase of the
    // LFO carried over, the volume at the start of the third note would differ from the first.
    beginning_of(36);
    const std::vector<float> again = beginning_of(72);
    for (std::size_t i = 0; i < first.size(); ++i) ASSERT_NEAR(again[i], first[i], 1e-3f) << i;
}

// Each note of a bass line has its punch.
TEST(Notes, BeginAtOnceWhereTheyEndAnother)
{
    for (const int envelope_mode : {0, 1}) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        player.set(scene.polymode, pm_mono);
        player.set(scene.adsr[0].mode, envelope_mode);
        scene.adsr[0].decay.value.f = -4.f; // 62 ms
        scene.adsr[0].sustain.value.f = 0.2f;
        const auto level_at_the_start = [&] {
            player.synth.play_note(0, 72, 100, 0.f);
            player.play(0.006f);
            return player.level();
        };
        const float alone = level_at_the_start();
        // Steps of 1.1 ms against a period of about 1.9 ms at key 72 make the new note fall on
        // different points of the old wave.
        for (float seconds = 0.2f; seconds < 0.22f; seconds += 0.0011f) {
            player.play(seconds);
            EXPECT_GT(level_at_the_start(), 0.8f * alone) << envelope_mode << " after " << seconds;
        }
    }
}

TEST(Notes, HaveTheSwitchesOfASceneThatWasNotPlaying)
{
    Player player;
    player.play(0.01f);
    // Muted while scene 0 plays. The switch must be known when scene 1 starts, though it did not
    // change after that.
    player.set(player.patch.scene[1].mixer[0].mute, 1);
    player.play(0.01f);
    player.set(player.patch.scene_active, 1);
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_EQ(player.key_now(), silence);
}

// The volume is global, but the routing is made while scene 1 is active. Controller 1 is the
// modulation wheel.
TEST(Notes, TheSceneThatPlaysMovesTheGlobalParameters)
{
    Player player;
    player.set(player.patch.scene_active, 1);
    player.synth.modulation.set_modulation_depth01(player.patch.volume.id, ms_modwheel, -0.5f);
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.5f);
    const float level = player.level();
    player.synth.channel_controller(0, 1, 127);
    player.play(0.5f);
    player.play(0.1f);
    EXPECT_LT(player.level(), 0.1f * level);
}

TEST(Notes, ChannelsAreCentredWhenMpeEndsAndWithAProject)
{
    enum End
    {
        by_controller,
        project_without,
        project_with
    };
    // Three ways to lose the state of channel 3: the zone ends, or a project is loaded that was
    // saved without a zone or with one. In the last case channel 3 can still bend by 48 semitones,
    // so a bend of 4096 that stayed would show as 24.
    for (const End end : {by_controller, project_without, project_with}) {
        Player player;
        if (end == project_with) player.set_zone(0, 15);
        const std::vector<std::byte> project = player.synth.save_state();
        player.patch.name = "Another";
        player.set_zone(0, 15);
        player.synth.pitch_bend(3, 4096);
        player.synth.channel_controller(3, 10, 0);
        if (end == by_controller)
            player.set_zone(0, 0);
        else
            player.synth.load_state(project);
        player.synth.play_note(3, 60, 100, 0.f);
        EXPECT_NEAR(player.key_now(), 60.f, 0.01f) << end;
        EXPECT_NEAR(Player::level({std::begin(player.synth.output[0]), std::end(player.synth.output[0])}),
                    Player::level({std::begin(player.synth.output[1]), std::end(player.synth.output[1])}),
                    1e-4f);
    }
}
