/*
 * Plays the Twist oscillator as a patch would, through its parameters, and checks its pitch,
 * level, labels, gate and changes under a sounding note. play() sets the rate, starts a note and
 * returns the left channel, and tests that change something midway go on with player.play() on the
 * same player. listen() boils a recording down to the four numbers of Heard, which are compared
 * with a table. Parameters are reached by the indices of TwistControl, both in a Sound and in
 * slot.p.
 */
#include "../support/oscillator_player.h"

#include <gtest/gtest.h>

#include <array>
#include <utility>

// The oscillator around the engines.

namespace
{
// Indices into slot.p. The four from harmonics to aux_mix must stay next to each other, because
// the test of the labels counts up from harmonics.
enum TwistControl
{
    engine,
    harmonics,
    timbre,
    morph,
    aux_mix,
    lpg_response,
    lpg_decay
};

// The rate is that of the samples that come out, twice the one the context is told: 96000 sets
// 48000. The length is cut to whole blocks. The right channel stays in the player for those who
// need it.
std::vector<float> play(OscillatorPlayer& player, float note, double rate, double seconds)
{
    player.context.set_samplerate(float(rate / 2.));
    player.start(note);
    player.play(note, int(seconds * rate / BLOCK_SIZE_OVERSAMPLED));
    return player.left;
}

struct Heard
{
    double cents, amplitude;  // of one partial
    double level, brightness; // of everything: rms, and the frequency of a sine that is as steep
};

// A sine of frequency f has slope and level in the ratio 2 * sin(pi * f / rate). Half of that,
// through asin and times rate / pi, gives f back, which makes brightness comparable between rates.
// At 96000, 443 Hz has a steepness of about 0.0145.
Heard listen(const std::vector<float>& signal, double frequency, double rate)
{
    std::vector<float> slope;
    for (size_t i = 1; i < signal.size(); ++i) slope.push_back(signal[i] - signal[i - 1]);
    // Noise can be steeper than 1 allows, and asin of more than 1 is not a number.
    const double steepness = std::min(0.5 * rms(slope) / rms(signal), 1.);
    // The amplitude is then taken at the frequency that was found, so a partial a few cents off
    // isn't measured as too quiet.
    const double found = measure_frequency(signal, frequency, rate);
    return {1200. * std::log2(found / frequency), partial(signal, found, rate).amplitude, rms(signal),
            std::asin(steepness) * rate / std::numbers::pi};
}

// All engines play 4.6 cents sharp, chords almost in tune.
TEST(Twist, EnginesSoundAlikeAtEveryRate)
{
    // Names the same parameter by its effect in the table: at 1 only the second sound is heard.
    constexpr int second = aux_mix;
    const struct
    {
        Sound sound;
        // The note that is played is 69 in each row. The sub-octave is looked for at 57, and the
        // first hi-hat at 81, an octave above.
        int note; // of the partial that is looked at
        Heard heard;
        // Decides whether the gate's response is active. Rows such as the two bass drums with the
        // same controls differ only in this: one is struck, the other sounds as long as it is
        // held.
        bool is_struck = false;
    } cases[] = {
        {{"square and saw", ot_twist, {{engine, 0}, {timbre, -1.f}}}, 69, {4.61, 0.2127, 0.1941, 2392}},
        {{"pair in sync", ot_twist, {{engine, 0}, {harmonics, 1.f}, {timbre, -1.f}, {second, 1.f}}},
         69,
         {4.61, 0.3823, 0.4039, 2575}},
        {{"waveshaper", ot_twist, {{engine, 1}}}, 69, {4.61, 0.2472, 0.3551, 2557}},
        {{"its other folder", ot_twist, {{engine, 1}, {second, 1.f}}}, 69, {4.61, 0.1329, 0.2827, 3289}},
        {{"two-operator FM", ot_twist, {{engine, 2}, {timbre, -1.f}}}, 69, {4.61, 0.6005, 0.4246, 443}},
        {{"its sub-octave", ot_twist, {{engine, 2}, {timbre, -1.f}, {second, 1.f}}},
         57,
         {4.61, 0.6007, 0.4248, 224}},
        {{"formants", ot_twist, {{engine, 3}}}, 69, {4.61, 0.3510, 0.2583, 525}},
        {{"phase distortion", ot_twist, {{engine, 3}, {second, 1.f}}}, 69, {4.61, 0.2326, 0.2765, 4906}},
        {{"partials", ot_twist, {{engine, 4}, {harmonics, -1.f}, {timbre, -1.f}}},
         69,
         {4.61, 0.7743, 0.5475, 443}},
        {{"organ pipes", ot_twist, {{engine, 4}, {harmonics, -1.f}, {timbre, -1.f}, {second, 1.f}}},
         69,
         {4.61, 0.7743, 0.5475, 443}},
        {{"wavetables", ot_twist, {{engine, 5}}}, 69, {4.61, 0.1741, 0.1841, 2649}},
        {{"five bits", ot_twist, {{engine, 5}, {second, 1.f}}}, 69, {4.61, 0.1642, 0.1767, 2718}},
        {{"chord", ot_twist, {{engine, 6}, {harmonics, -1.f}, {timbre, -0.2f}}},
         69,
         {1.65, 0.4986, 0.4295, 1536}},
        {{"its root", ot_twist, {{engine, 6}, {harmonics, -1.f}, {timbre, -0.2f}, {second, 1.f}}},
         69,
         {1.15, 0.7646, 0.5954, 1620}},
        {{"sung vowel", ot_twist, {{engine, 7}, {harmonics, -1.f}}}, 69, {4.61, 0.0604, 0.0669, 1313}},
        {{"vowel of sines", ot_twist, {{engine, 7}, {harmonics, -2.f / 3.f}}},
         69,
         {4.61, 0.0659, 0.1323, 1219}},
        {{"spoken vowel", ot_twist, {{engine, 7}, {harmonics, -1.f / 3.f}}}, 69, {0., 0.1252, 0.3535, 4315}},
        {{"grains", ot_twist, {{engine, 8}, {harmonics, -1.f}, {morph, 1.f}}},
         69,
         {4.61, 0.5287, 0.4765, 1988}},
        {{"their sines", ot_twist, {{engine, 8}, {harmonics, -1.f}, {morph, 1.f}, {second, 1.f}}},
         69,
         {4.61, 0.9644, 0.6818, 443}},
        {{"filtered noise", ot_twist, {{engine, 9}, {morph, 0.8f}}}, 69, {1.62, 0.4780, 0.3483, 443}},
        {{"two resonances", ot_twist, {{engine, 9}, {morph, 0.8f}, {second, 1.f}}},
         69,
         {2.99, 0.5052, 0.3973, 444}},
        {{"particles", ot_twist, {{engine, 10}, {harmonics, -1.f}, {timbre, 1.f}, {morph, 0.8f}}},
         69,
         {1.16, 0.6345, 0.4202, 442}},
        {{"bare clicks", ot_twist, {{engine, 10}, {timbre, 1.f}, {second, 1.f}}},
         69,
         {4.94, 0.0054, 0.1951, 12136}},
        {{"string", ot_twist, {{engine, 11}, {harmonics, -0.5f}}}, 69, {-7.29, 0.0157, 0.0742, 598}, true},
        {{"string in dust", ot_twist, {{engine, 11}, {timbre, 0.6f}}}, 69, {0.80, 0.2328, 0.3251, 2142}},
        {{"body", ot_twist, {{engine, 12}, {harmonics, -0.46f}}}, 69, {4.60, 0.0178, 0.1138, 2600}, true},
        {{"body in dust", ot_twist, {{engine, 12}, {harmonics, -0.46f}}}, 69, {5.54, 0.1032, 0.3440, 2676}},
        {{"bass drum", ot_twist, {{engine, 13}, {harmonics, -1.f}}}, 69, {4.66, 0.0298, 0.0625, 521}, true},
        {{"synthetic bass drum", ot_twist, {{engine, 13}, {second, 1.f}}},
         69,
         {4.72, 0.0144, 0.1298, 822},
         true},
        {{"bass drum that is held", ot_twist, {{engine, 13}, {harmonics, -1.f}}},
         69,
         {4.61, 0.3413, 0.2414, 442}},
        {{"snare drum", ot_twist, {{engine, 14}}}, 69, {4.59, 0.0169, 0.0902, 7302}, true},
        {{"synthetic snare drum", ot_twist, {{engine, 14}, {second, 1.f}}},
         69,
         {2.31, 0.0120, 0.0801, 9024},
         true},
        {{"snare drum that is held", ot_twist, {{engine, 14}}}, 69, {4.62, 0.0699, 0.0919, 5862}},
        {{"hi-hat", ot_twist, {{engine, 15}, {harmonics, -1.f}}}, 81, {4.55, 0.0005, 0.0864, 3700}, true},
        {{"other hi-hat", ot_twist, {{engine, 15}, {second, 1.f}}}, 69, {0., 0., 0.0431, 5924}, true},
    };
    for (const auto& c : cases)
        for (const double rate : {88200., 96000., 192000.}) {
            // A new player for each rate, so nothing that was worked out for the last one is left.
            OscillatorPlayer player(c.sound);
            player.slot.p[lpg_response].deactivated = !c.is_struck;
            const Heard heard = listen(play(player, 69.f, rate, 0.5), frequency_of(c.note), rate);
            const std::string what = std::string(c.sound.name) + " at " + std::to_string(int(rate / 2.));
            // An amplitude of 0 in the table says that there is no partial, and thus no pitch to
            // compare. That it is missing is still checked below.
            if (c.heard.amplitude > 0.) {
                EXPECT_NEAR(heard.cents, c.heard.cents, 0.1) << what;
            }
            // The fixed part keeps faint partials from failing over tiny differences: 0.0054 may
            // be off by about 0.00015, 0.7743 by about 0.0078.
            EXPECT_NEAR(heard.amplitude, c.heard.amplitude, 1e-4 + 0.01 * c.heard.amplitude) << what;
            EXPECT_NEAR(heard.level, c.heard.level, 0.01 * c.heard.level) << what;
            EXPECT_NEAR(heard.brightness, c.heard.brightness, 0.02 * c.heard.brightness) << what;
        }
}

TEST(Twist, ControlsAreNamedByTheEngine)
{
    const struct
    {
        int engine;
        // Labels of harmonics, timbre, morph and aux_mix, in this order. The flags below cover
        // only the first three, as aux_mix depends on its range and not on the engine.
        std::array<const char*, 4> names;
        std::array<bool, 3> bipolar;
        const char* panned;
    } cases[] = {
        {0, {"Detune", "Square Shape", "Saw Shape", "Sync Mix"}, {true, true, true}, "Main<>Sync Pan"},
        {7, {"Speak", "Species", "Segment", "Raw Mix"}, {false, true, false}, "Main<>Raw Pan"},
        {15,
         {"Tone<>Noise", "Low Cut", "Decay Time", "Variation Mix"},
         {true, false, false},
         "Main<>Variation Pan"},
    };
    // One player serves all rows, so the labels must follow the engine's value at once, without a
    // note being played.
    OscillatorPlayer player(ot_twist);
    auto& p = player.slot.p;
    for (const auto& c : cases) {
        p[engine].value.i = c.engine;
        // The row before has left the range extended.
        p[aux_mix].extend_range = false;
        for (int i = 0; i < 4; ++i) EXPECT_EQ(p[harmonics + i].get_label(), c.names[i]);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(p[harmonics + i].is_bipolar(), c.bipolar[i]) << c.names[i];
        EXPECT_FALSE(p[aux_mix].is_bipolar());
        // The extended range turns the mix into a pan between the two sounds, which has a middle
        // and therefore becomes bipolar.
        p[aux_mix].extend_range = true;
        EXPECT_EQ(p[aux_mix].get_label(), c.panned);
        EXPECT_TRUE(p[aux_mix].is_bipolar());
    }
    // Decay has no switch of its own here: it follows the response, which is off until the next
    // line turns it on.
    EXPECT_TRUE(p[lpg_decay].is_deactivated());
    p[lpg_response].deactivated = false;
    EXPECT_FALSE(p[lpg_decay].is_deactivated());
    EXPECT_EQ(p[lpg_decay].get_deactivation_driver(), &p[lpg_response]);
}

TEST(Twist, PansTheTwoSoundsOrMixesThem)
{
    OscillatorPlayer player({"FM", ot_twist, {{engine, 2}, {aux_mix, 0.5f}}});
    player.slot.p[aux_mix].extend_range = true;
    // Has to be set before playing, as the right channel is needed too.
    player.stereo = true;
    play(player, 69.f, player.rate, 0.5);
    const double a = 441.174;
    // The second sound is the only one with an octave below.
    const double left = partial(player.left, a / 2.).amplitude,
                 right = partial(player.right, a / 2.).amplitude;
    // Panned halfway to the right, a sound keeps (1 - 0.5) / 2 = 0.25 on the left and gets (1 +
    // 0.5) / 2 = 0.75 on the right.
    EXPECT_NEAR(left / right, 1. / 3., 0.01);
}

TEST(Twist, StrikesSoundWithTheNoteHoweverLowItIs)
{
    for (const float note : {12.f, 36.f, 96.f}) {
        OscillatorPlayer player({"FM", ot_twist, {{engine, 2}, {lpg_response, 1.f}, {lpg_decay, 0.2f}}});
        player.slot.p[lpg_response].deactivated = false;
        player.slot.retrigger.value.b = false;
        play(player, note, player.rate, 1.);
        const std::vector<float> start(player.left.begin(), player.left.begin() + 9600),
            end(player.left.end() - 9600, player.left.end());
        // The strike must come through at the start, and the gate must have closed by the end, to
        // less than a hundredth of it, although the key is still held.
        EXPECT_GT(rms(start), 0.05) << note;
        EXPECT_LT(rms(end), 0.01 * rms(start)) << note;
    }
}

// A note may be over before its first block is made.
TEST(Twist, StrikesSoundWhenTheKeyIsUpAlready)
{
    for (const int number : {2, 13}) {
        OscillatorPlayer player({"", ot_twist, {{engine, float(number)}, {lpg_decay, 0.5f}}});
        player.slot.p[lpg_response].deactivated = false;
        // The helper play() won't do here, since the gate has to fall between the start and the
        // first block.
        player.start(48.f);
        player.oscillator->set_gate(false);
        player.play(48.f, 100);
        EXPECT_GT(rms(player.left), 0.05) << number;
    }
}

TEST(Twist, SoundsAlikeWhenAnEngineIsChosenUnderANote)
{
    for (const int number : {0, 1, 2, 3, 4, 5, 6}) {
        OscillatorPlayer fresh({"", ot_twist, {{engine, float(number)}}}),
            changed({"", ot_twist, {{engine, number == 2 ? 4.f : 2.f}}});
        // The second player begins with another engine, FM or, when FM itself is tested, engine 4,
        // so that each number brings a real change.
        play(fresh, 69.f, fresh.rate, 0.2);
        play(changed, 69.f, fresh.rate, 0.2);
        changed.set_int(engine, number);
        // Time for the change to pass before both recordings are cleared.
        changed.play(69.f, 300);
        for (OscillatorPlayer* player : {&fresh, &changed}) {
            player->left.clear();
            player->play(69.f, 300);
        }
        // Amplitudes are compared and not samples: the changed player has run for longer, so the
        // phases needn't agree.
        for (int n = 1; n < 8; ++n)
            EXPECT_NEAR(partial(fresh.left, n * 441.174).amplitude,
                        partial(changed.left, n * 441.174).amplitude, 0.005)
                << "engine " << number << ", partial " << n;
    }
}

TEST(Twist, GatesStayCalmWhenModulationGoesBeyondTheirControls)
{
    // Each pair pushes one of the two out of its range: the response below and above, then the
    // decay below.
    for (const auto& [response, decay] : {std::pair{-1.f, 0.2f}, {2.f, 0.2f}, {0.5f, -1.f}}) {
        OscillatorPlayer player(
            {"FM", ot_twist, {{engine, 2}, {lpg_response, response}, {lpg_decay, decay}}});
        player.slot.p[lpg_response].deactivated = false;
        play(player, 60.f, player.rate, 0.5);
        for (const float x : player.left) ASSERT_LT(std::fabs(x), 0.7f) << response << ", " << decay;
        // By the end of half a second the gate must be closed, even with such values.
        EXPECT_NEAR(player.left.back(), 0.f, 0.001f) << response << ", " << decay;
    }
}

// Their first cycle is over in a moment, at another pitch, which mustn't be heard.
TEST(Twist, LowNotesOfWavesBeginNoLouderThanTheyGoOn)
{
    for (const Sound& sound :
         {Sound{"wavetable", ot_twist, {{engine, 5}, {harmonics, -0.9f}, {timbre, 0.5f}, {morph, -0.8f}}},
          Sound{"chord", ot_twist, {{engine, 6}, {timbre, -0.7f}, {morph, 0.8f}}}})
    {
        OscillatorPlayer player(sound);
        play(player, 12.f, player.rate, 0.5);
        // The first 300 samples are the start. The rest of the half second holds about eight
        // cycles of note 12, enough to contain the true peak.
        const auto start_end = player.left.begin() + 300;
        // Looks at both signs, since a wave may reach further down than up.
        const auto loudest = [](auto first, auto last) {
            const auto [low, high] = std::minmax_element(first, last);
            return std::max(-*low, *high);
        };
        EXPECT_LT(loudest(player.left.begin(), start_end), 1.1f * loudest(start_end, player.left.end()))
            << sound.name;
    }
}

TEST(Twist, JumpsFromWaveToWaveAreNoLouderThanTheWaves)
{
    // Pairs each engine with the control that moves it between waves.
    for (const auto& [engine_number, control] : {std::pair{5, harmonics}, {6, morph}}) {
        OscillatorPlayer player({"waves", ot_twist, {{engine, float(engine_number)}, {timbre, -0.2f}}});
        player.start(12.f);
        for (int jump = 0; jump < 20; ++jump) {
            // Jumps between two distant places every 60 blocks under one long note. Nothing is
            // cleared, so the check below sees each jump.
            player.set(control, jump % 2 == 0 ? 1.f : 0.4f);
            player.play(12.f, 60);
        }
        for (const float x : player.left) ASSERT_LT(std::fabs(x), 0.7f) << "engine " << engine_number;
    }
}

TEST(Twist, NothingClicksWhenAnotherEngineOrTheGateTakesOver)
{
    for (const int next : {2, 4, 13}) { // the same with a gate, a sine, a drum that nobody strikes
        OscillatorPlayer player(
            {"FM", ot_twist, {{engine, 2}, {harmonics, -1.f}, {timbre, -1.f}, {morph, 0.f}}});
        play(player, 69.f, player.rate, 0.1);
        player.set_int(engine, next);
        player.set(morph, next == 4 ? 1.f : 0.f);
        // The gate stays off for engine 4 and is switched on for the other two, so with FM the
        // gate is the only thing that changes.
        player.slot.p[lpg_response].deactivated = next == 4;
        player.play(69.f, 150);
        float steepest = 0.f;
        for (size_t i = 1; i < player.left.size(); ++i)
            steepest = std::max(steepest, std::fabs(player.left[i] - player.left[i - 1]));
        // A sine's steepest step is its amplitude times 2 * pi * f / rate. With 0.7743, the level
        // of engine 4 in the table above, and a rate of 96000 that is about 0.0224, so the limit
        // leaves little room for a click.
        EXPECT_LT(steepest, 0.025f) << next;
    }
}

TEST(Twist, CloudsOfLongGrainsBeginInSilence)
{
    OscillatorPlayer player({"cloud", ot_twist, {{engine, 8}, {timbre, -0.7f}}});
    // These 5 ms are about ten cycles of note 96, so a grain that began at full level would show.
    for (const float x : play(player, 96.f, player.rate, 0.005)) ASSERT_NEAR(x, 0.f, 0.01f);
}

TEST(Twist, AnotherOscillatorBendsThePitch)
{
    // A constant input is a constant interval: 137 semitones by the depth, which is squared.
    std::array<float, BLOCK_SIZE_OVERSAMPLED> up;
    up.fill(0.1f);
    OscillatorPlayer player({"FM", ot_twist, {{engine, 2}, {timbre, -1.f}}});
    // The player is given a pointer and not a copy: the array has to live as long as it plays.
    player.fm_source = up.data();
    player.fm_depth = 0.5f;
    play(player, 57.f, player.rate, 0.5);
    // 13.7 is 137 times the input of 0.1. The amount comes to about 0.583, which makes about 4.47
    // semitones.
    const double amount = (143.5 - 18.) * 0.00464684, semitones = 13.7 * 1.05 * amount * (amount - 0.05);
    // 0.0462 semitones are the 4.6 cents that the engines are sharp, so this is about 285.6 Hz.
    const double bent = frequency_of(57. + 0.0462 + semitones);
    EXPECT_NEAR(measure_frequency(player.left, bent) / bent, 1., 1e-3);
}

TEST(Twist, FollowsItsControlsWhileItSounds)
{
    OscillatorPlayer player({"FM", ot_twist, {{engine, 2}, {timbre, -1.f}}});
    const double a = 441.174;
    // Clears the recording first, so both the amplitude and the next steepest() refer to just
    // these blocks.
    const auto sub_octave = [&](int blocks) {
        player.left.clear();
        player.play(69.f, blocks);
        return partial(player.left, a / 2.).amplitude;
    };
    play(player, 69.f, player.rate, 0.1);
    EXPECT_LT(sub_octave(75), 0.001);
    // The last sample before the change. Without it the step from the old sound to the new one
    // would be missed.
    float last = player.left.back();
    const auto steepest = [&] {
        float steep = 0.f;
        // exchange hands back the sample before and stores this one, so the next call goes on from
        // the end of this recording. It must therefore be called once after each recording that is
        // checked.
        for (const float x : player.left) steep = std::max(steep, std::fabs(x - std::exchange(last, x)));
        return steep;
    };
    player.set(aux_mix, 1.f);
    EXPECT_GT(sub_octave(150), 0.4);
    EXPECT_LT(steepest(), 0.03f) << "it glides there";
    player.slot.p[aux_mix].extend_range = true; // the second sound goes to the right
    // The glide still contains the octave below, so this amplitude isn't judged; only the
    // recording after it is.
    sub_octave(150);
    EXPECT_LT(steepest(), 0.03f) << "it glides there";
    EXPECT_LT(sub_octave(150), 0.001);
    player.slot.p[aux_mix].extend_range = false;

    // Another engine takes over in the same place: the lowest partial of eight organ pipes.
    player.set_int(engine, 4);
    player.set(harmonics, -1.f);
    // Lets the change of engine pass unjudged.
    sub_octave(75);
    EXPECT_LT(sub_octave(150), 0.001);
    EXPECT_GT(partial(player.left, a).amplitude, 0.7);
}
}
