// How the sound of a scene finds its way: through the mixer and the filters, the effects and the limits.
#include "player.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace
{
using Change = std::function<void(Player&, SceneStorage&)>;

// The first tenth of a second of a note.
std::vector<float> beginning(Player& player, int key = 60)
{
    // No time passes before the note, so a caller that wants its settings to have arrived plays a
    // little first.
    player.synth.play_note(0, key, 100, 0.f);
    player.play(0.1f);
    return player.heard;
}

float difference(std::vector<float> a, const std::vector<float>& b)
{
    // b has to be at least as long as a, as two renderings of the same duration are.
    for (std::size_t i = 0; i < a.size(); ++i) a[i] -= b[i];
    return Player::level(a);
}
}

TEST(Connections, SwitchesOfTheMixerReachHeldNotes)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    // With an octave between them, the pitch tells which oscillator is heard: 60 is the first, 72
    // the second.
    player.set(scene.osc[1].octave, 1);
    player.set(scene.mixer[SceneStorage::mix_o2].mute, 1);
    player.synth.play_note(0, 60, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    player.set(scene.mixer[SceneStorage::mix_o2].solo, 1);
    EXPECT_NEAR(player.key_now(), 72.f, 0.01f) << "solo is stronger than mute";
    player.set(scene.mixer[SceneStorage::mix_o2].solo, 0);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    player.set(scene.mixer[SceneStorage::mix_o1].mute, 1);
    // With both muted there is no pitch to find, which key_now() gives as -1.
    EXPECT_EQ(player.key_now(), -1.f);
}

TEST(Connections, AMutedOscillatorStillModulates)
{
    const auto render = [](bool muted, int switch_position) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        for (OscillatorStorage& osc : scene.osc) {
            player.set(osc.type, ot_sine);
            player.set(osc.retrigger, 1);
        }
        player.set(scene.fm_switch, switch_position);
        scene.fm_depth.value.f = 0.f;
        for (auto& channel : scene.mixer) player.set(channel.mute, 1);
        player.set(scene.mixer[SceneStorage::mix_o1].mute, 0);
        player.set(scene.mixer[SceneStorage::mix_o2].mute, muted);
        // At level 0 the second oscillator isn't heard by itself, muted or not. So its mute could
        // change the sound only by ending its modulation of the first.
        scene.mixer[SceneStorage::mix_o2].level.value.f = 0.f;
        player.play(0.01f);
        return beginning(player);
    };
    const std::vector<float> modulated = render(false, 1);
    // Makes sure that there is modulation at all, without which the next check would prove
    // nothing.
    EXPECT_GT(difference(modulated, render(false, 0)), 0.1f * Player::level(modulated));
    EXPECT_LT(difference(modulated, render(true, 1)), 1e-5f);
}

TEST(Connections, RoutesLeadToFiltersAndInWideToSides)
{
    const struct
    {
        int route;
        bool sides[2];
    } cases[] = {{0, {true, false}}, {1, {true, true}}, {2, {false, true}}};
    for (const auto& c : cases) {
        Player player;
        player.set(player.patch.scene[0].fb_config, fc_wide);
        player.set(player.patch.scene[0].mixer[SceneStorage::mix_o1].route, c.route);
        beginning(player);
        for (int side = 0; side < 2; ++side) {
            const float* const out = player.synth.output[side];
            EXPECT_EQ(Player::level({out, out + BLOCK_SIZE}) > 1e-3f, c.sides[side])
                << c.route << ", " << side;
        }
    }
}

TEST(Connections, NoiseIsWideWhereTheFiltersAre)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.set(scene.fb_config, fc_wide);
    player.set(scene.mixer[SceneStorage::mix_o1].mute, 1);
    player.set(scene.mixer[SceneStorage::mix_noise].mute, 0);
    scene.mixer[SceneStorage::mix_noise].level.value.f = 1.f;
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.1f);
    std::vector<float> sides[2];
    // Gathered block by block from the synth's output, since player.heard has just one of the
    // sides.
    for (int block = 0; block < 500; ++block) {
        player.synth.process();
        for (int side = 0; side < 2; ++side)
            sides[side].insert(sides[side].end(), player.synth.output[side],
                               player.synth.output[side] + BLOCK_SIZE);
    }
    const float left = Player::level(sides[0]), right = Player::level(sides[1]);
    EXPECT_GT(left, 1e-3f);
    EXPECT_NEAR(right / left, 1.f, 0.1f);
    // The same noise on both sides would give 0. Two independent ones of equal level give about
    // 1.4 times that level, the root of 2.
    EXPECT_GT(difference(sides[0], sides[1]), left) << "each side has its own";
}

TEST(Connections, LinkedFiltersShareTheirResonance)
{
    const auto render = [](float first, float second, bool linked) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        player.set(scene.filterunit[1].type, 1);
        // 9 semitones below 440 Hz is key 60, which beginning() plays, so the resonance meets the
        // tone itself.
        scene.filterunit[1].cutoff.value.f = -9.f; // the note
        scene.filterunit[0].resonance.value.f = first;
        scene.filterunit[1].resonance.value.f = second;
        scene.f_balance.value.f = 0.f;
        player.set(scene.f2_link_resonance, linked);
        player.play(0.01f);
        return beginning(player);
    };
    const std::vector<float> resonant = render(0.f, 0.9f, false);
    // The 0.9 now stands at the first filter and can reach the second just through the link. The
    // check after it shows that it doesn't get there without.
    EXPECT_LT(difference(resonant, render(0.9f, 0.f, true)), 1e-5f);
    EXPECT_GT(difference(resonant, render(0.9f, 0.f, false)), 0.1f * Player::level(resonant));
}

TEST(Connections, LevelsAreWhatTheControlsSay)
{
    // Of a held note, over that of the plain one
    const auto gain = [](const Change& change, int velocity = 127) {
        const auto level = [&](const Change& change, int velocity) {
            Player player;
            change(player, player.patch.scene[0]);
            // The changes are written before this, so they have 0.3 s to settle. Another 0.2 s
            // take the note past its beginning before the level is measured.
            player.play(0.3f);
            player.synth.play_note(0, 60, velocity, 0.f);
            player.play(0.2f);
            player.play(0.1f);
            return player.level();
        };
        return level(change, velocity) / level([](Player&, SceneStorage&) {}, 127);
    };
    const auto low_pass = [](FilterStorage& filter, float cutoff) {
        filter.type.value.i = 2;
        filter.cutoff.value.f = cutoff;
    };
    const auto sensitive = [](Player&, SceneStorage& scene) { scene.vca_velsense.value.f = -18.f; };
    EXPECT_NEAR(gain(sensitive), 1.f, 0.01f);
    // At the softest velocity nearly the full -18 dB apply, and 10^(-18/20) is 0.126. At 127
    // nothing is taken off.
    EXPECT_NEAR(gain(sensitive, 1), 0.126f, 0.005f);

    // The balance chooses between two filters, of which the second lets nothing through.
    for (const auto& [balance, expected] : {std::pair{-1.f, 1.f}, {1.f, 0.f}})
        EXPECT_NEAR(gain([&, balance = balance](Player& player, SceneStorage& scene) {
                        player.set(scene.fb_config, fc_dual1);
                        // 60 semitones below 440 Hz is 13.75 Hz, far below the note's 262 Hz, so
                        // this filter is as good as closed.
                        low_pass(scene.filterunit[1], -60.f);
                        scene.f_balance.value.f = balance;
                    }),
                    expected, 0.02f)
            << balance;

    // Each filter follows the envelope as far as it says itself.
    for (const float depth : {0.f, 96.f})
        EXPECT_EQ(gain([&](Player&, SceneStorage& scene) {
                      low_pass(scene.filterunit[1], -60.f);
                      scene.filterunit[1].envmod.value.f = depth;
                      // Full sustain keeps the envelope up while the level is taken. A depth of 96
                      // then lifts the cutoff above the note, and 0 leaves it at 13.75 Hz.
                      scene.adsr[1].sustain.value.f = 1.f;
                      scene.f_balance.value.f = 0.f;
                  }) > 0.5f,
                  depth > 0.f);
}

TEST(Connections, TheDriveReachesFurtherWhenExtended)
{
    const auto render = [](float drive, bool is_extended) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        player.set(scene.wsunit.type, 1);
        scene.wsunit.drive.extend_range = is_extended;
        scene.wsunit.drive.value.f = drive;
        player.play(0.3f);
        return beginning(player);
    };
    const std::vector<float> driven = render(12.f, false);
    // Extended, a drive of 6 has to do what 12 does otherwise. The next check shows that the
    // shaper does tell 6 from 12.
    EXPECT_LT(difference(render(6.f, true), driven), 1e-5f);
    EXPECT_GT(difference(render(6.f, false), driven), 0.01f);
}

TEST(Connections, WideFeedbackComesBackOnItsOwnSide)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.set(scene.fb_config, fc_wide);
    scene.feedback.value.f = 0.7f;
    player.play(0.3f);
    beginning(player);
    // Sums the energy of each side. Feedback that came back on one side alone would set them apart
    // by more than the thousandth allowed.
    float sides[2] = {};
    for (int block = 0; block < 100; ++block) {
        player.synth.process();
        for (int side = 0; side < 2; ++side)
            for (const float x : player.synth.output[side]) sides[side] += x * x;
    }
    EXPECT_GT(sides[0], 0.01f);
    EXPECT_NEAR(sides[1] / sides[0], 1.f, 1e-3f);
}

// The memory of a comb is that of a note before.
TEST(Connections, NotesDontRingFromTheOnesBefore)
{
    const auto render = [](bool after_another) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        player.set(scene.filterunit[0].type, 8);
        // 40 semitones below 440 Hz is about 44 Hz, so the comb remembers a long stretch, and the
        // high resonance keeps it ringing.
        scene.filterunit[0].cutoff.value.f = -40.f;
        scene.filterunit[0].resonance.value.f = 0.9f;
        if (after_another) {
            beginning(player, 48);
            player.synth.release_note(0, 48, 0);
            // Time for the first voice to end, so that the next note begins alone and could bring
            // in nothing but what the comb still remembers.
            player.play(0.5f);
        }
        return beginning(player, 67);
    };
    const std::vector<float> first = render(false);
    EXPECT_GT(Player::level(first), 1e-3f);
    EXPECT_LT(difference(first, render(true)), 1e-3f * Player::level(first));
}

TEST(Connections, LoudSoundsMeetTheirLimit)
{
    const struct
    {
        // The lower of the two limits has to win: mode 1 stops at 8 and mode 2 at 1, whether in
        // the scene or globally. With 0 in both there is no limit, and the 100 of that row isn't
        // used.
        int scene, global;
        float highest;
    } cases[] = {{0, 0, 100.f}, {1, 1, 8.f}, {2, 1, 1.f}, {1, 2, 1.f}};
    for (const auto& c : cases) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        player.patch.hardclip_mode_scene[0] = c.scene;
        player.patch.hardclip_mode_global = c.global;
        player.patch.volume.value.f = 0.f;
        scene.volume.value.f = 1.f;
        scene.vca_level.value.f = 36.f;
        player.play(0.5f);
        player.synth.play_note(0, 60, 127, 0.f);
        player.play(0.3f);
        const auto [low, high] = std::minmax_element(player.heard.begin(), player.heard.end());
        const float peak = std::max(-*low, *high);
        // Without a limit the peak has to pass 8.5. That is more than the 8.4 still accepted for a
        // limit of 8, and proves that the sound is loud enough to need one.
        if (c.global)
            EXPECT_NEAR(peak, c.highest, 0.05f * c.highest) << c.scene << ' ' << c.global;
        else
            EXPECT_GT(peak, 8.5f);
    }
}

// An equaliser makes its slot's sound softer, or adds its own where the slot is a send.
TEST(Connections, EffectsSoundWhereTheirSwitchesSay)
{
    constexpr int type = fxt_eq, gain = 9;
    const auto level_with = [](int slot, int bypass, int disabled) {
        Player player;
        player.set(player.patch.scenemode, sm_dual);
        for (SceneStorage& scene : player.patch.scene)
            for (Parameter& send : scene.send_fx) send.value.f = 1.f;
        if (slot >= 0) {
            FxStorage& fx = player.patch.fx[slot];
            // A new type is taken up while blocks are processed, so process() runs until no
            // request waits. The controls are set after that.
            player.synth.effects[slot].request_type(type);
            while (player.synth.effects.has_requests()) player.synth.process();
            // Slots 4 and 5 are the sends, where an equaliser at 0 dB adds a plain copy to the
            // sound. Elsewhere -24 dB leaves about 6 % of what passes through.
            fx.p[gain].value.f = slot == 4 || slot == 5 ? 0.f : -24.f;
            fx.return_level.value.f = 1.f;
        }
        player.patch.fx_bypass.value.i = bypass;
        player.patch.fx_disable.value.i = disabled;
        player.play(0.5f);
        player.synth.play_note(0, 60, 100, 0.f);
        player.play(0.1f);
        player.play(0.1f);
        return player.level();
    };
    const float without = level_with(-1, 0, 0);
    // The highest bypass at which a slot still sounds: slot 4 at 0 alone, slot 6 at 0 and 1, slot
    // 0 up to 2. At 3 no slot does.
    constexpr int last_bypass[] = {2, 2, 2, 2,
                                   0, 0, 1, 1}; // first the sends are switched off, then the globals
    for (int slot = 0; slot < n_fx_slots; ++slot) {
        SCOPED_TRACE("slot " + std::to_string(slot));
        const auto sounds = [&](int bypass, int disabled) {
            return std::abs(level_with(slot, bypass, disabled) / without - 1.f) > 0.1f;
        };
        for (int bypass = 0; bypass < 4; ++bypass)
            EXPECT_EQ(sounds(bypass, 0), bypass <= last_bypass[slot]) << "bypass " << bypass;
        // Each slot has its bit. For slot 2 this mask is 0xfb, which disables the others and
        // leaves it on; the next one, 0x04, disables just this slot.
        EXPECT_TRUE(sounds(0, 0xff & ~(1 << slot)));
        EXPECT_FALSE(sounds(0, 1 << slot));
    }
}

TEST(Connections, ScenesSendAsMuchAsTheySay)
{
    for (const int active : {0, 1}) {
        Player player;
        player.set(player.patch.scene_active, active);
        player.synth.effects[4].request_type(fxt_eq);
        while (player.synth.effects.has_requests()) player.synth.process();
        player.patch.fx[4].return_level.value.f = 1.f;
        const auto level_with_send = [&](int scene) {
            // The comparison gives 1 for the scene that sends and 0 for the other.
            for (int s = 0; s < n_scenes; ++s) player.patch.scene[s].send_fx[0].value.f = s == scene;
            player.play(0.5f);
            player.play(0.1f);
            return player.level();
        };
        player.synth.play_note(0, 60, 100, 0.f);
        // The note sounds in the active scene alone. Its full send adds an equal copy, 1 + 1 = 2,
        // while the other scene has nothing to send and leaves 1.
        EXPECT_NEAR(level_with_send(active) / level_with_send(1 - active), 2.f, 0.05f) << active;
    }
}

// Echoes go on long after the last voice, and what stands behind them goes on with them.
TEST(Connections, EchoesOfASceneGoThroughTheGlobalEffects)
{
    const auto level_of_echoes = [](float gain) {
        Player player;
        for (const auto& [slot, type] : {std::pair{0, fxt_delay}, {6, fxt_conditioner}})
            player.synth.effects[slot].request_type(type);
        while (player.synth.effects.has_requests()) player.synth.process();
        player.patch.fx[0].p[2].value.f = 0.97f; // feedback
        player.patch.fx[6].p[7].value.f = gain;
        player.play(0.5f);
        beginning(player);
        player.synth.release_note(0, 60, 0);
        // The note itself ends within these 3 s, so the second that is measured after them holds
        // nothing but echoes.
        player.play(3.f);
        player.play(1.f);
        return player.level();
    };
    const float full = level_of_echoes(0.f);
    EXPECT_GT(full, 1e-3f);
    // If the global effect stopped with the last voice, its -24 dB would make no difference to the
    // echoes.
    EXPECT_LT(level_of_echoes(-24.f), 0.5f * full);
}
