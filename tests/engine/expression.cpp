// What moves a note while it sounds: sources and their routings, bends, pedals and glides.
#include "player.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

// The source moves the pitch; by how much of its depth is what it says.
TEST(Expression, SourcesSayWhatIsPlayed)
{
    using Play = std::function<void(Player&, SceneStorage&)>;
    // The helpers return closures that copy their arguments, as they run later, once for each
    // scene and long after the helper has returned.
    const auto note = [](int key, int velocity = 100) {
        return [=](Player& player, SceneStorage&) { player.synth.play_note(0, key, velocity, 0.f); };
    };
    // Both keys stay down in a monophonic scene, so the lowest, highest and latest key can differ
    // from the key that is heard.
    const auto keys = [](int held, int key) { // of which the last one sounds
        return [=](Player& player, SceneStorage& scene) {
            player.set(scene.polymode, pm_mono);
            player.synth.play_note(0, held, 100, 0.f);
            player.play(0.01f);
            player.synth.play_note(0, key, 100, 0.f);
        };
    };
    const auto controller = [](int number) {
        return [=](Player& player, SceneStorage&) {
            player.synth.play_note(0, 60, 100, 0.f);
            player.synth.channel_controller(0, number, 127);
            player.play(0.3f); // it arrives smoothly
        };
    };
    // With 0 the key stays down and the envelope is read at its height. Otherwise it is read that
    // long after the release: 0.3 s is well past the 1/8 s the LFO needs to fall to 0, while the 8
    // s of the amplitude envelope keep the note audible.
    const auto lfo = [](float seconds_after_the_key) {
        return [=](Player& player, SceneStorage& scene) {
            // The LFOs of the scene follow those of the voices in the array, so this index is the
            // first of them, which ms_slfo1 reads.
            player.set(scene.lfo[n_lfos_voice].shape, ls_envelope);
            scene.lfo[n_lfos_voice].release.value.f = -3.f; // 1/8 s
            scene.adsr[0].release.value.f = 3.f;            // 8 s
            player.synth.play_note(0, 60, 100, 0.f);
            player.play(0.1f);
            if (seconds_after_the_key == 0.f) return;
            player.synth.release_note(0, 60, 0);
            player.play(seconds_after_the_key);
        };
    };
    const struct
    {
        const char* what;
        int source;
        Play play;
        // The key that sounds without modulation, and the part of the depth that is added to it.
        // The key sources count octaves from key 60: a lowest key of 48 gives (48 - 60) / 12 = -1,
        // a highest key of 72 gives 1.
        float key, share;
    } cases[] = {
        {"full velocity", ms_velocity, note(60, 127), 60, 1.f},
        {"a soft key", ms_velocity, note(60, 32), 60, 32.f / 127.f},
        {"release velocity", ms_releasevelocity,
         [](Player& player, SceneStorage& scene) {
             // A long release, since the source gets its value when the key goes up and the note
             // has to be heard after that.
             scene.adsr[0].release.value.f = 3.f;
             player.synth.play_note(0, 60, 100, 0.f);
             player.play(0.1f);
             player.synth.release_note(0, 60, 127);
         },
         60, 1.f},
        {"pressure of the key", ms_polyaftertouch,
         [](Player& player, SceneStorage&) {
             player.synth.play_note(0, 60, 100, 0.f);
             player.synth.poly_aftertouch(0, 60, 127);
         },
         60, 1.f},
        {"pressure of the channel", ms_aftertouch,
         [](Player& player, SceneStorage&) {
             player.synth.play_note(0, 60, 100, 0.f);
             player.synth.channel_aftertouch(0, 127);
             player.play(0.3f);
         },
         60, 1.f},
        {"modulation wheel", ms_modwheel, controller(1), 60, 1.f},
        {"breath", ms_breath, controller(2), 60, 1.f},
        {"expression pedal", ms_expression, controller(11), 60, 1.f},
        {"sustain pedal", ms_sustain, controller(64), 60, 1.f},
        {"lowest key", ms_lowest_key, keys(48, 72), 72, -1.f},
        {"highest key", ms_highest_key, keys(72, 48), 48, 1.f},
        {"latest key", ms_latest_key, keys(72, 48), 48, -1.f},
        {"LFO of the scene", ms_slfo1, lfo(0.f), 60, 1.f},
        {"the same after the key", ms_slfo1, lfo(0.3f), 60, 0.f},
    };
    // Once in each scene, so that a source which reaches just the first one is noticed.
    for (const int active : {0, 1})
        for (const auto& c : cases) {
            Player player;
            player.set(player.patch.scene_active, active);
            SceneStorage& scene = player.patch.scene[active];
            // If the routing were refused, the depth below would be meaningless, so the case stops
            // here.
            ASSERT_TRUE(player.synth.modulation.set_modulation_depth01(scene.pitch.id, c.source, 0.25f));
            // Read back in semitones, the unit of the pitch, because the depth was set as a share
            // of the parameter's range.
            const float depth = player.synth.modulation.get_modulation_depth(scene.pitch.id, c.source);
            player.play(0.01f);
            c.play(player, scene);
            EXPECT_NEAR(player.key_now(), c.key + c.share * depth, 0.02f) << c.what << ", scene " << active;
        }
}

// Also in what a note reads only once, like a time at its minimum, which is left out. Each source stands at 1
// here and has to do what a macro does there.
TEST(Expression, ANotesOwnSourcesCountFromItsStart)
{
    constexpr int key = 72, none = ms_off;
    // Plays one note for each parameter in the list, with the source routed to that parameter
    // alone, and returns what was heard. Each call has a new player, so the recordings for two
    // sources can be compared sample by sample.
    const auto notes_with = [](int source) {
        Player player;
        // The macro has to stand at 1 when the first note begins, without a ramp towards it.
        player.synth.sources.set_controller_smoothing_mode(ControllerModulationSource::direct);
        player.synth.parameters.set_parameter01(Instrument::first_macro_id, 1.f);
        SceneStorage& scene = player.patch.scene[0];
        // Key tracking counts octaves from this root, so key 72 with a root of 60 gives (72 - 60)
        // / 12 = 1.
        scene.ktrkroot.value.i = key - 12;
        LFOStorage& lfo = scene.lfo[0];
        lfo.rate.value.f = 3.f;
        lfo.sustain.value.f = 0.f;
        for (Parameter* time :
             {&lfo.delay, &lfo.attack, &lfo.hold, &scene.adsr[0].attack, &scene.adsr[1].attack})
            time->value.f = time->min_value.f;
        // These two routings make the parameters audible: the LFO's through the pitch, those of
        // the second envelope through the volume.
        player.synth.modulation.set_modulation_depth01(scene.osc[0].pitch.id, ms_lfo1, 0.5f);
        player.synth.modulation.set_modulation_depth01(scene.volume.id, ms_filtereg, -0.4f);

        std::vector<std::vector<float>> notes;
        for (const Parameter* read_at_start :
             {&lfo.start_phase, &lfo.rate, &lfo.delay, &lfo.attack, &lfo.hold, &scene.adsr[0].attack,
              &scene.adsr[1].attack, &scene.portamento})
        {
            // Portamento is last in the list, so leaving it out shortens the result but shifts no
            // other index.
            if (read_at_start == &scene.portamento && source == ms_keytrack)
                continue; // follows the glide itself
            player.synth.modulation.set_modulation_depth01(read_at_start->id, source, 0.4f);
            for (const int played : {key - 12, key}) { // the second one has the upper alternate value
                // Sent before the note, so that the pressure is there when the note reads its
                // parameters.
                player.synth.poly_aftertouch(0, played, 127);
                player.synth.play_note(0, played, 127, 0.f);
                player.play(0.1f);
                // The lower key is there to bring the alternating source to its other value and to
                // give the glide a start. What is compared is the upper one.
                if (played == key) notes.push_back(player.heard);
                player.synth.release_note(0, played, 0);
                player.play(0.1f);
            }
            // Removed before the next parameter has its turn, so that a difference belongs to one
            // parameter.
            player.synth.modulation.clear_modulation(read_at_start->id, source, true);
        }
        return notes;
    };
    const auto unmoved = notes_with(none), expected = notes_with(ms_macro1);
    for (const int source : {ms_velocity, ms_keytrack, ms_polyaftertouch, ms_alternate_unipolar}) {
        const auto notes = notes_with(source);
        // Counts the notes of this source, as key tracking has one fewer than the macro.
        for (std::size_t n = 0; n < notes.size(); ++n) {
            float error = 0.f, effect = 0.f;
            for (std::size_t i = 0; i < notes[n].size(); ++i) {
                error = std::max(error, std::fabs(notes[n][i] - expected[n][i]));
                // Shows that the macro changes the sound at all. If it did not, an error of 0
                // would say nothing about the source.
                effect = std::max(effect, std::fabs(unmoved[n][i] - expected[n][i]));
            }
            EXPECT_LT(error, 1e-4f) << modulation_source_info(source).long_name << ", parameter " << n;
            EXPECT_GT(effect, 0.01f) << "parameter " << n;
        }
    }
}

// They need no routing for that.
TEST(Expression, StepsStrikeTheEnvelopesAgain)
{
    // The trigger mask has a group of 16 bits for each envelope, one bit a step: bits 32 to 47
    // strike the first envelope, bits 16 to 31 the second.
    const struct
    {
        int envelope, first_trigger;
    } cases[] = {{0, 32}, {1, 16}};
    for (const auto& c : cases)
        for (const bool triggers : {false, true}) {
            Player player;
            SceneStorage& scene = player.patch.scene[0];
            scene.adsr[c.envelope].sustain.value.f = 0.f;
            scene.adsr[c.envelope].decay.value.f = -5.f; // 1/32 s
            // The second envelope is not heard by itself. With the volume at 0, its routing is
            // what lets the note through, so the level follows this envelope.
            if (c.envelope == 1) {
                scene.volume.value.f = 0.f;
                player.synth.modulation.set_modulation_depth01(scene.volume.id, ms_filtereg, 1.f);
            }
            player.set(scene.lfo[0].shape, ls_step_sequencer);
            scene.lfo[0].rate.value.f = 3.f; // 8 steps in a second
            player.patch.stepsequences[0][0].trigmask =
                triggers ? std::uint64_t(0xffff) << c.first_trigger : 0;
            player.synth.play_note(0, 60, 100, 0.f);
            player.play(1.f);
            // After the first second the stroke of the key has long decayed, at 1/32 s. This half
            // second holds about four steps, so it is silent unless they strike again.
            player.play(0.5f);
            EXPECT_EQ(player.level() > 1e-3f, triggers) << "envelope " << c.envelope;
        }
}

TEST(Expression, BendsHaveARangeToEachSide)
{
    Player player;
    // The two ranges differ, so that a mix-up shows: full bend down is 60 - 12 = 48, full bend up
    // 60 + 3 = 63.
    player.patch.scene[0].pbrange_up.value.i = 3;
    player.patch.scene[0].pbrange_dn.value.i = 12;
    player.synth.play_note(0, 60, 100, 0.f);
    player.synth.pitch_bend(0, -8192);
    EXPECT_NEAR(player.key_now(), 48.f, 0.1f); // it arrives smoothly
    player.synth.pitch_bend(0, 8191);
    EXPECT_NEAR(player.key_now(), 63.f, 0.1f);
}

// With MPE.
TEST(Expression, AFingerMovesItsOwnNote)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.synth.modulation.set_modulation_depth01(scene.pitch.id, ms_aftertouch, 0.25f);
    const float depth = player.synth.modulation.get_modulation_depth(scene.pitch.id, ms_aftertouch);
    // Channel 0 is the main channel and the 15 others are its members, so channels 3 and 4 are two
    // fingers.
    player.set_zone(0, 15);
    player.synth.play_note(3, 60, 100, 0.f);
    player.synth.channel_aftertouch(4, 127);
    EXPECT_NEAR(player.key_now(), 60.f, 0.02f) << "another one presses";
    player.synth.channel_aftertouch(3, 127);
    EXPECT_NEAR(player.key_now(), 60.f + depth, 0.02f);
    // Back to no pressure, so that the pedal is tested at the plain pitch of 60.
    player.synth.channel_aftertouch(3, 0);

    player.synth.channel_controller(0, 64, 127);
    player.synth.release_note(3, 60, 0);
    EXPECT_NEAR(player.key_now(), 60.f, 0.02f) << "the pedal of the main channel holds all";
    player.synth.channel_controller(0, 64, 0);
    // Here -1 stands for no note: with the pedal up, nothing holds the released key any longer.
    EXPECT_EQ(player.key_now(), -1.f);
}

// With MPE, its channel is centred for the next one.
TEST(Expression, ANoteStaysWhereItsFingerLeftIt)
{
    // The key goes up in both cases; the note then lives on either in its long release or under
    // the pedal.
    for (const bool pedal : {false, true}) {
        Player player;
        player.patch.scene[0].adsr[0].release.value.f = 3.f; // 8 seconds
        player.set_zone(0, 15);
        if (pedal) player.synth.channel_controller(0, 64, 127);
        player.synth.play_note(3, 60, 100, 0.f);
        // The bend is 1024 of 8192, an eighth of a range of 48 semitones.
        player.synth.pitch_bend(3, 1024); // 6 semitones
        player.play(0.3f);
        player.synth.release_note(3, 60, 0);
        // This centres the channel after the release, and the note has to keep its 6 semitones.
        player.synth.pitch_bend(3, 0);
        EXPECT_NEAR(player.key_now(), 66.f, 0.02f) << pedal;
        // A full bend of the main channel adds its own 2 semitones to the 66.
        player.synth.pitch_bend(0, 8191);
        EXPECT_NEAR(player.key_now(), 68.f, 0.02f) << "the main channel still bends all";
    }
}

// Sequencers and controllers name the members of both zones, often 0 for the upper one.
TEST(Expression, MpeIsOnWhileAZoneHasMembers)
{
    const struct
    {
        // Sent in this order, and the order matters: a zone of 0 members takes back what the same
        // main channel was given before, but not the zone of the other one. So 0 with 7, 15 with
        // 7, 0 with 0 leaves the upper zone on.
        std::vector<std::pair<int, int>> zones; // main channel, members
        bool is_on;
    } cases[] = {{{{0, 15}, {15, 0}}, true},  {{{15, 0}, {0, 15}}, true},        {{{15, 7}}, true},
                 {{{15, 7}, {15, 0}}, false}, {{{0, 7}, {15, 7}, {0, 0}}, true}, {{{0, 15}, {0, 0}}, false}};
    for (const auto& c : cases) {
        Player player;
        for (const auto& [channel, members] : c.zones) player.set_zone(channel, members);
        // The index of the case, which works because c refers to the element in the array and is
        // not a copy.
        EXPECT_EQ(player.synth.storage.mpe_enabled, c.is_on) << &c - cases;
    }
}

// Hosts send both in one moment. Nobody has heard the bend before.
TEST(Expression, TheFirstNoteBeginsWithTheBendOfItsMoment)
{
    for (const int scene : {0, 1}) {
        Player player;
        // The bend has 0.1 s to arrive while nothing sounds, and is taken back right before the
        // note. If it then moved smoothly back to the centre, the note would begin too high.
        player.synth.pitch_bend(0, 8191);
        player.play(0.1f);
        player.synth.pitch_bend(0, 0);
        player.set(player.patch.scene_active, scene);
        player.synth.play_note(0, 96, 100, 0.f);
        // Short, so that a bend still on its way is not averaged out. Key 96 is about 2093 Hz,
        // which leaves some 42 periods in 0.02 s to measure the pitch by.
        player.play(0.02f);
        EXPECT_NEAR(Player::key(player.heard), 96.f, 0.02f) << scene;
    }
}

// Automation of the same moment comes one block before. Nobody has heard where the macro was.
TEST(Expression, TheFirstNoteBeginsWithTheMacroOfItsMoment)
{
    Player player;
    const int pitch = player.patch.scene[0].pitch.id;
    player.synth.modulation.set_modulation_depth01(pitch, ms_macro1, 0.5f);
    player.synth.automate_parameter(Instrument::first_macro_id, 1.f);
    // The one block between the automation and the note.
    player.synth.process();
    player.synth.play_note(0, 84, 100, 0.f);
    player.play(0.02f);
    EXPECT_NEAR(Player::key(player.heard),
                84.f + player.synth.modulation.get_modulation_depth(pitch, ms_macro1), 0.02f);
}

TEST(Expression, GlidesGoOnFromWhereTheyAre)
{
    Player player;
    player.set(player.patch.scene[0].polymode, pm_mono_single_trigger);
    player.patch.scene[0].portamento.value.f = 0.f; // one second
    // Plays a key and never lets it go, then measures during 0.02 s, half a second into the glide.
    const auto play = [&](int key) {
        player.synth.play_note(0, key, 100, 0.f);
        player.play(0.5f);
        player.play(0.02f);
        return Player::key(player.heard);
    };
    play(48);
    // From 48 to 72 in one second, so half of the way is 60.
    EXPECT_NEAR(play(72), 60.f, 1.f);
    // The last glide was cut short near 60, so the next one has its middle at (60 + 84) / 2 = 72.
    // Starting from key 72, it would be at 78.
    EXPECT_NEAR(play(84), 72.f, 1.5f) << "half-way from 60";

    // At twice the tempo they take half the time.
    player.patch.scene[0].portamento.temposync = true;
    // Twice the usual 120, so one second becomes half a second and the glide has arrived when it
    // is measured.
    player.synth.time_data.tempo = 240.;
    player.synth.update_tempo();
    // Lets the glide to 84 end before the next one starts.
    player.play(2.f);
    EXPECT_NEAR(play(60), 60.f, 0.2f);
}

TEST(Expression, GlidesTakeTheWayThatIsChosen)
{
    // Two octaves up in a second: where a note is after half of it.
    const auto half_way = [](void (*choose)(Parameter&)) {
        Player player;
        Parameter& portamento = player.patch.scene[0].portamento;
        portamento.value.f = 0.f;
        choose(portamento);
        player.synth.play_note(0, 48, 100, 0.f);
        player.play(0.02f);
        player.synth.release_note(0, 48, 0);
        player.play(0.1f);
        player.synth.play_note(0, 72, 100, 0.f);
        // The measured stretch runs from 0.49 to 0.51 s, so its middle is half a second.
        player.play(0.49f);
        player.play(0.02f);
        return Player::key(player.heard);
    };
    EXPECT_NEAR(half_way([](Parameter&) {}), 60.f, 0.7f);
    // This curve is ahead of the straight line in the middle, the opposite one behind it.
    EXPECT_GT(half_way([](Parameter& p) { p.porta_curve = -1; }), 63.f);
    EXPECT_LT(half_way([](Parameter& p) { p.porta_curve = 1; }), 57.f);
    // Two octaves now take two seconds, so half a second covers 6 semitones: 48 + 6 = 54.
    EXPECT_NEAR(half_way([](Parameter& p) { p.porta_const_rate = true; }), 54.f, 0.5f)
        << "a second an octave";
    const float step = half_way([](Parameter& p) {
        p.porta_gliss = p.porta_const_rate = true;
        // One octave takes 2^1.1, about 2.14 s, so half a second covers 2.8 semitones. In steps of
        // whole semitones that is 3, hence 51, and the measured stretch stays clear of the change
        // to the next step.
        p.value.f = 1.1f; // a little more than two seconds an octave
    });
    EXPECT_NEAR(step, 51.f, 0.01f);
}

// In a scale of 24 steps an octave: from the pitch that sounded, and an octave takes its time.
TEST(Expression, GlidesKnowTheTuning)
{
    std::string quarter_tones = "Quarter tones\n24\n";
    // Each step is 50 cents, so the last line is 1200 cents, the octave that closes the scale.
    for (int step = 1; step <= 24; ++step) quarter_tones += std::to_string(50 * step) + ".0\n";
    for (const int mode : {TuningState::after_modulation, TuningState::at_midi_input}) {
        Player player;
        player.synth.storage.apply_scale(Tunings::parse_scl_text(quarter_tones));
        player.synth.storage.set_tuning_application_mode(mode);
        Parameter& portamento = player.patch.scene[0].portamento;
        portamento.value.f = 0.f; // one second
        portamento.porta_const_rate = true;
        player.synth.play_note(0, 60, 100, 0.f);
        EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
        player.synth.release_note(0, 60, 0);
        player.play(0.1f);
        // These 48 keys are 24 semitones, so the note is heading for 84. After one second at an
        // octave a second it is at 72; if keys were counted instead of pitch, it would be at 66.
        player.synth.play_note(0, 108, 100, 0.f); // two octaves higher
        player.play(0.99f);
        player.play(0.02f);
        EXPECT_NEAR(Player::key(player.heard), 72.f, 0.3f) << "mode " << mode;
        player.synth.release_note(0, 108, 0);
        // With the second before, more than the two seconds that the glide needs, so it ends at
        // 84.
        player.play(1.2f);
        player.synth.play_note(0, 12, 100, 0.f);
        // At 12 semitones a second the new glide moves less than half a semitone in this time, so
        // it still shows where it began: at the pitch of 84, not at key 108.
        player.play(0.04f);
        EXPECT_NEAR(Player::key(player.heard), 84.f, 0.5f) << "mode " << mode;
    }
}

TEST(Expression, AFingerBendsAtOnceWhatStillGlides)
{
    Player player;
    player.set_zone(0, 15);
    player.patch.scene[0].portamento.value.f = 3.f; // 8 seconds
    player.synth.play_note(3, 60, 100, 0.f);
    player.synth.pitch_bend(3, 1024); // 6 semitones
    EXPECT_NEAR(player.key_now(), 66.f, 0.01f) << "the first note has nowhere to come from";
    player.synth.release_note(3, 60, 0);
    player.play(0.1f);
    player.synth.play_note(4, 61, 100, 0.f);
    player.synth.pitch_bend(4, 1024);
    // The glide runs from key 60 to 61 and has hardly begun, while the 6 semitones of the finger
    // are there in full: 60 + 6 = 66.
    EXPECT_NEAR(player.key_now(), 66.f, 0.1f);

    // Another finger takes the note over from where it is.
    player.set(player.patch.scene[0].polymode, pm_mono_single_trigger);
    // Channel 5 is not bent, so the 66 has to come from the pitch that sounded. In 0.05 of 8
    // seconds the note hardly moves towards 64.
    player.synth.play_note(5, 64, 100, 0.f);
    player.play(0.05f);
    EXPECT_NEAR(Player::key(player.heard), 66.f, 0.1f);
}

TEST(Expression, GlidesStrikeTheNotesOnTheirWay)
{
    for (const bool strikes : {false, true}) {
        Player player;
        SceneStorage& scene = player.patch.scene[0];
        // With no sustain and a short decay a note is silent soon after its start, unless
        // something strikes it again.
        scene.adsr[0].sustain.value.f = 0.f;
        scene.adsr[0].decay.value.f = -6.f; // 16 ms
        scene.portamento.value.f = 0.f;
        scene.portamento.porta_retrigger = strikes;
        player.synth.play_note(0, 48, 100, 0.f);
        player.play(0.1f);
        player.synth.play_note(0, 72, 100, 0.f);
        player.play(0.2f);
        // From 0.2 to 0.7 s of a glide that takes one second, so there are still semitones to
        // pass, and the stroke of the key itself is over.
        player.play(0.5f);
        EXPECT_EQ(player.level() > 1e-3f, strikes);
    }
}

TEST(Expression, RandomValuesStayWithTheirNote)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.synth.modulation.set_modulation_depth01(scene.pitch.id, ms_random_bipolar, 1.f);
    player.synth.play_note(0, 60, 100, 0.f);
    // Includes the random offset, so it is not 60 but the value that the first note has to keep.
    const float key = player.key_now();
    // Each of these notes starts and ends while the first is held, and may draw a value of its own
    // but not change the first one's.
    for (const int other : {62, 64, 65}) {
        player.synth.play_note(0, other, 100, 0.f);
        player.play(0.01f);
        player.synth.release_note(0, other, 0);
        EXPECT_NEAR(player.key_now(), key, 0.01f);
    }
}

TEST(Expression, ThePedalOfAMonophonicSceneHoldsOrGivesBack)
{
    for (const int mode : {0, 1}) {
        Player player;
        player.set(player.patch.scene[0].polymode, pm_mono);
        player.synth.storage.mono_pedal_mode = mode;
        player.synth.play_note(0, 60, 100, 0.f);
        player.play(0.02f);
        player.synth.play_note(0, 64, 100, 0.f);
        // Key 60 is still down as well. When 64 goes up, mode 0 lets the pedal hold 64, and mode 1
        // goes back to 60.
        player.synth.channel_controller(0, 64, 127);
        player.synth.release_note(0, 64, 0);
        EXPECT_NEAR(player.key_now(), mode ? 60.f : 64.f, 0.01f);
    }

    // What it holds has its priority.
    Player player;
    player.set(player.patch.scene[0].polymode, pm_mono);
    player.patch.scene[0].mono_voice_priority = 2; // high
    player.synth.play_note(0, 72, 100, 0.f);
    player.synth.channel_controller(0, 64, 127);
    player.synth.release_note(0, 72, 0);
    player.synth.play_note(0, 60, 100, 0.f);
    // Key 72 is up but held by the pedal, so as the higher one it goes before the key that is
    // really down.
    EXPECT_NEAR(player.key_now(), 72.f, 0.01f);
}

TEST(Expression, OscillatorsFollowTheKeysAsTheyAreSet)
{
    Player player;
    OscillatorStorage& osc = player.patch.scene[0].osc[0];
    player.set(osc.keytrack, 0);
    player.synth.play_note(0, 48, 100, 0.f);
    EXPECT_NEAR(player.key_now(), 60.f, 0.01f);
    // Switched while the note sounds, which has to follow without a new key.
    player.set(osc.keytrack, 1);
    EXPECT_NEAR(player.key_now(), 48.f, 0.01f);
    // The pitch offset now counts in hertz instead of semitones, 10 Hz for each unit.
    osc.pitch.absolute = true;
    osc.pitch.value.f = 2.f; // 20 Hz
    // Key 48 is 130.8 Hz, which makes 150.8 Hz with the offset, or about key 50.46.
    const float hertz = 440.f * std::exp2((48.f - 69.f) / 12.f) + 20.f;
    EXPECT_NEAR(player.key_now(), 69.f + 12.f * std::log2(hertz / 440.f), 0.01f);
}

TEST(Expression, RoomIsMadeByNotesThatFadeAlready)
{
    Player player;
    player.set(player.patch.polylimit, 2);
    player.patch.scene[0].adsr[0].release.value.f = 3.f; // 8 s
    player.synth.play_note(0, 48, 100, 0.f);             // held, and the oldest
    player.play(0.05f);
    player.synth.play_note(0, 60, 100, 0.f);
    player.play(0.05f);
    player.synth.release_note(0, 60, 0);
    player.play(0.05f);
    // The third note of two. It has to take the place of 60, which is fading, and not that of 48,
    // which is older but held.
    player.synth.play_note(0, 72, 100, 0.f);
    player.play(0.05f);
    // A release of about 16 ms clears 72 away, so that 48 is heard alone if it is still there.
    player.patch.scene[0].adsr[0].release.value.f = -6.f;
    player.synth.release_note(0, 72, 0);
    EXPECT_NEAR(player.key_now(), 48.f, 0.01f);
}
