// What is cut off or switched under a note must not click.
#include "common/parameters/filter_types.h"
#include "player.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

// The sharpest bend between samples. A step bends a low tone hundreds of times more than it bends itself.
static float sharpest_bend(const std::vector<float>& samples)
{
    // This takes the second difference: 0 on a straight line, whatever its slope, but the full
    // height of a step, as 0, 0, 1 gives 1 - 0 + 0. Fewer than three samples give 0.
    float sharpest = 0.f;
    for (std::size_t i = 2; i < samples.size(); ++i)
        sharpest = std::max(sharpest, std::fabs(samples[i] - 2.f * samples[i - 1] + samples[i - 2]));
    return sharpest;
}

using Change = std::function<void(Player&, SceneStorage&)>;

// How much sharper a change bends the tone than it bends by itself.
static float sharpness_of(const Change& before, const Change& now)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    scene.lowcut.value.f = 0.f; // 440 Hz
    scene.lowcut.deactivated = true;
    // An empty Change means that there is nothing to prepare; calling an empty std::function would
    // throw.
    if (before) before(player, scene);
    player.synth.play_note(0, 57, 100, 0.f);
    player.play(0.5f);
    player.play(0.1f);
    std::vector<float> heard = player.heard;
    const float tone_before = sharpest_bend(heard), peak = *std::max_element(heard.begin(), heard.end());
    // The change has to come near a crest, where cutting the tone makes a step of almost its full
    // height; near a zero crossing it would hardly show. The tone must keep its level for this
    // loop to end. In silence peak is 0 and the loop is skipped.
    while (heard.back() < 0.9f * peak) {
        player.play(0.001f);
        heard.insert(heard.end(), player.heard.begin(), player.heard.end());
    }
    now(player, scene);
    player.play(0.1f);
    // Joined to what came before the change, so that the seam is measured as well.
    heard.insert(heard.end(), player.heard.begin(), player.heard.end());
    player.play(0.1f);
    // Muting leaves silence and unmuting starts from it, so the sharper of the tones before and
    // after is the measure. The 0.1 s right after the change are left out of it.
    const float tone = std::max(tone_before, sharpest_bend(player.heard));
    return sharpest_bend(heard) / tone;
}

TEST(Clicks, AreNotHeard)
{
    const struct
    {
        const char* what;
        Change before, now;
    } cases[] = {
        {"mute", {}, [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 1); }},
        {"mute behind a filter", // which rounds the step off
         [](Player& p, SceneStorage& scene) {
             p.set(scene.filterunit[0].type, 1);
             scene.filterunit[0].cutoff.value.f = 12.f; // 880 Hz
         },
         [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 1); }},
        {"no mute any more", [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 1); },
         [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 0); }},
        {"waveshaper", {}, [](Player& p, SceneStorage& scene) { p.set(scene.wsunit.type, 1); }},
        {"configuration", {}, [](Player& p, SceneStorage& scene) { p.set(scene.fb_config, fc_stereo); }},
        {"low cut", [](Player&, SceneStorage& scene) { scene.lowcut.deactivated = false; },
         [](Player&, SceneStorage& scene) { scene.lowcut.deactivated = true; }},
        {"latch", [](Player& p, SceneStorage& scene) { p.set(scene.polymode, pm_latch); },
         [](Player& p, SceneStorage& scene) { p.set(scene.polymode, pm_poly); }},
        {"analog envelope",
         [](Player& p, SceneStorage& scene) {
             p.set(scene.polymode, pm_mono);
             p.set(scene.adsr[0].mode, 1);
             // Times are exponents of 2, in seconds: 2^-5 s is 31 ms.
             scene.adsr[0].attack.value.f = -5.f; // 31 ms
         },
         [](Player& p, SceneStorage&) { p.synth.play_note(0, 57, 100, 0.f); }},
        {"retriggering glide",
         [](Player& p, SceneStorage& scene) {
             p.set(scene.polymode, pm_mono_single_trigger);
             scene.portamento.value.f = -4.f; // 62 ms
             scene.portamento.porta_retrigger = true;
             scene.adsr[0].attack.value.f = -5.f;
         },
         [](Player& p, SceneStorage&) { p.synth.play_note(0, 60, 100, 0.f); }},
        {"all notes off", {}, [](Player& p, SceneStorage&) { p.synth.all_notes_off(); }},
        {"project",
         {},
         [](Player& p, SceneStorage&) {
             // Saved before the renaming, so what is loaded differs from the present patch in its
             // name alone.
             const auto project = p.synth.save_state();
             p.patch.name = "Another"; // notes go on where it is the present one
             p.synth.load_state(project);
         }},
    };
    // A bare step would be hundreds of times sharper than the tone; 10 leaves room for a short
    // fade.
    for (const auto& c : cases) EXPECT_LT(sharpness_of(c.before, c.now), 10.f) << c.what;
}

// They know nothing of the sound that they join.
TEST(Clicks, AreNotHeardWhenAFilterIsChosen)
{
    for (int type = 1; type < filter_type_count; ++type) {
        const Change choose = [type](Player& p, SceneStorage& scene) {
            p.set(scene.filterunit[0].type, type);
            scene.pan2.value.f = 0.f; // both sides on the one that is heard
        };
        const Change cut = [](Player& p, SceneStorage& scene) {
            p.set(scene.filterunit[0].type, filter_lp_12);
            scene.filterunit[0].cutoff.value.f = -24.f; // 110 Hz
        };
        const Change add = [type](Player& p, SceneStorage& scene) { p.set(scene.filterunit[1].type, type); };
        const Change widen = [](Player& p, SceneStorage& scene) { p.set(scene.fb_config, fc_wide); };
        // The filter joins a sounding note in three ways: on the bare tone, behind another filter
        // that has darkened it, and by a change to the wide configuration while it runs.
        EXPECT_LT(sharpness_of({}, choose), 3.f) << type;
        EXPECT_LT(sharpness_of(cut, add), 3.f) << type << " behind another";
        EXPECT_LT(sharpness_of(choose, widen), 3.f) << type;
    }
}

// Hosts switch on the beat, where notes begin.
TEST(Clicks, AreNotAvoidedByFadingInTheNextNote)
{
    const auto attack = [](bool switches) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        // The low note is there to be switched under: the configuration changes a millisecond
        // before the high note begins. The level is then that of the high note's first 5 ms,
        // together with the low one.
        player.synth.play_note(0, 45, 100, 0.f);
        player.play(0.1f);
        if (switches) player.set(scene.fb_config, fc_stereo);
        player.play(0.001f);
        player.synth.play_note(0, 81, 100, 0.f);
        player.play(0.005f);
        return player.level();
    };
    // Fading in the whole scene after the switch would hide the click but take the new note's
    // attack with it. A quarter of the level is the most that may be lost.
    EXPECT_GT(attack(true), 0.75f * attack(false));
}

// What is switched between a note and its first block holds from its beginning on.
TEST(Clicks, AreNotAvoidedByFadingWhatANoteBeginsWith)
{
    const struct
    {
        const char* what;
        Change before, now;
    } cases[] = {
        {"mute", {}, [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 1); }},
        {"no mute any more", [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 1); },
         [](Player& p, SceneStorage& scene) { p.set(scene.mixer[0].mute, 0); }},
        {"oscillator", [](Player& p, SceneStorage& scene) { p.set(scene.osc[0].type, ot_fm3); },
         [](Player& p, SceneStorage& scene) { p.set(scene.osc[0].type, ot_sine); }},
        {"FM", [](Player& p, SceneStorage& scene) { p.set(scene.osc[1].type, ot_sine); },
         [](Player& p, SceneStorage& scene) { p.set(scene.fm_switch, 1); }},
        {"filter", {}, [](Player& p, SceneStorage& scene) { p.set(scene.filterunit[0].type, 2); }},
    };
    for (const auto& c : cases) {
        const auto attack = [&c](bool is_late) {
            Player player;
            SceneStorage& scene = player.patch.scene[0];
            if (c.before) c.before(player, scene);
            player.play(0.01f);
            // In either order the switch comes before the note's first block, so the note has made
            // no sound yet and there is nothing to fade from. A fade would set the late attack
            // apart from the early one by more than the 2 % allowed.
            if (!is_late) c.now(player, scene);
            player.synth.play_note(0, 81, 100, 0.f);
            if (is_late) c.now(player, scene);
            player.play(0.005f);
            return player.level();
        };
        EXPECT_NEAR(attack(true), attack(false), 0.02f * attack(false)) << c.what;
    }
}

// Most voices that make room for it end at once.
TEST(Clicks, AreNotHeardWhenAChordTakesTheVoicesOfAnother)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    // The first chord fills the six voices with 40, 43 and so on to 55. The next, from 41 to 56,
    // finds none free, so the whole first chord has to go.
    player.set(player.patch.polylimit, 6);
    scene.adsr[0].attack.value.f = -5.f; // 31 ms
    scene.adsr[0].release.value.f = 0.f; // a second
    const auto play_chord = [&](int lowest) {
        for (int i = 0; i < 6; ++i) player.synth.play_note(0, lowest + 3 * i, 100, 0.f);
    };
    play_chord(40);
    // Waits for a sample of at least 1, so that the chord is cut far from zero. Ending it at once
    // would make a step of about that height, fifty times what is allowed below.
    do player.play(0.001f);
    while (player.synth.output[0][0] < 1.f);
    std::vector<float> heard = player.heard;
    play_chord(41);
    player.play(0.05f);
    heard.insert(heard.end(), player.heard.begin(), player.heard.end());
    EXPECT_LT(sharpest_bend(heard), 0.02f);
}

// Whatever is switched at one source, the others play on as if they were alone.
TEST(Clicks, AreAvoidedAtTheSourceThatIsSwitched)
{
    const Change changes[] = {
        [](Player& p, SceneStorage& scene) { p.set(scene.mixer[1].mute, 1); },
        [](Player& p, SceneStorage& scene) { p.set(scene.mixer[2].mute, 0); },
        [](Player& p, SceneStorage& scene) { p.set(scene.mixer[1].route, 2); },
        [](Player& p, SceneStorage& scene) { p.set(scene.osc[1].type, ot_sine); },
    };
    const auto play = [](float first_level, float second_level, const Change& change) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        for (const int osc : {0, 1}) player.set(scene.osc[osc].type, ot_fm3);
        // It has to start at the same place in its wave each time, or the samples of two
        // renderings couldn't be compared.
        player.set(scene.osc[1].retrigger, 1);
        player.set(scene.mixer[1].mute, 0);
        player.play(0.01f);
        for (const int depth : {0, 2}) scene.osc[0].p[depth].value.f = 0.8f; // bright
        // The third source stays at level 0, so unmuting it must leave the rest as it is.
        const float levels[] = {first_level, second_level, 0.f};
        for (int osc = 0; osc < n_oscs; ++osc) scene.mixer[osc].level.value.f = levels[osc];
        player.synth.play_note(0, 57, 100, 0.f);
        player.play(0.1f);
        change(player, scene);
        player.play(0.02f);
        return player.heard;
    };
    for (const Change& change : changes) {
        const auto both = play(0.7f, 0.7f, change), first = play(0.7f, 0.f, change),
                   second = play(0.f, 0.7f, change), alone = play(0.7f, 0.f, [](Player&, SceneStorage&) {});
        // Equal to the last bit: with the second source at level 0, switching may not touch the
        // first, not even by a short fade of the whole.
        EXPECT_EQ(first, alone);
        // Sources just add up here, so the switched mix has to be the sum of the two rendered
        // alone. ASSERT stops at the first sample that is off instead of reporting thousands.
        for (std::size_t i = 0; i < both.size(); ++i)
            ASSERT_NEAR(both[i], first[i] + second[i], 1e-4f) << &change - changes << " at " << i;
    }
}

TEST(Clicks, AreNotHeardWhereASoftNoteBegins)
{
    for (const int envelope_mode : {0, 1}) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        player.set(scene.osc[0].retrigger, 0); // it begins anywhere in its wave
        player.set(scene.adsr[0].mode, envelope_mode);
        scene.adsr[0].attack.value.f = -5.f; // 31 ms
        player.play(0.1f);
        float start = 0.f, tone = 0.f;
        // A single start may happen to fall near zero, so the worst of twenty is taken.
        for (int note = 0; note < 20; ++note) {
            player.synth.play_note(0, 45, 100, 0.f);
            player.play(0.1f);
            // The two zeros let the first sample count: if the note starts at 0.3, it bends by 0.3
            // - 0 + 0. Without them a step at the onset would go unseen.
            player.heard.insert(player.heard.begin(), 2, 0.f); // the silence before it
            start = std::max(start, sharpest_bend(player.heard));
            // By now the 31 ms of attack are over, so this stretch gives the plain tone to compare
            // with.
            player.play(0.1f);
            tone = std::max(tone, sharpest_bend(player.heard));
            player.synth.release_note(0, 45, 0);
            player.play(0.1f);
        }
        EXPECT_LT(start, 30.f * tone) << envelope_mode;
    }
}

TEST(Clicks, ASideChainThatComesBackBringsNothingOld)
{
    Player player;
    player.set(player.patch.scene[0].osc[0].type, ot_audio_input);
    player.play(0.01f);
    player.synth.play_note(0, 60, 100, 0.f);
    const auto play = [&](bool is_connected, float input) {
        player.synth.input_connected = is_connected;
        for (auto& channel : player.synth.input) std::ranges::fill(channel, input);
        player.play(0.5f);
        return *std::ranges::max_element(player.heard, {}, [](float x) { return std::fabs(x); });
    };
    play(true, 0.5f);
    play(false, 0.f);
    // The input is 0 on its return, so whatever sounds now would be left from the 0.5 before the
    // gap.
    EXPECT_NEAR(play(true, 0.f), 0.f, 1e-4f);
}

TEST(Clicks, APauseOfTheHostLeavesNothingToFadeOut)
{
    Player player;
    player.synth.play_note(0, 45, 100, 0.f);
    player.play(0.1f);
    // The order is the point: the note ends while processing is off, and the call to end all notes
    // comes before the first block after the pause. Anything left of the old note would be heard
    // in that block.
    player.synth.set_processing(false);
    player.synth.apply_requests(); // what played is surely ended
    player.synth.set_processing(true);
    player.synth.all_notes_off(); // as some hosts say first
    player.play(0.01f);
    EXPECT_LT(player.level(), 1e-6f);
}
