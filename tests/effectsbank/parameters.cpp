// What the host sets, keeps and gives back.
#include "../support/memory_calls.h"
#include "bank.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace
{
// Compares three things: what the audio side plays, the positions that the host reads, and whether
// each bank shows as many switches set as it plays.
void expect_same_effect(const Bank& a, const Bank& b)
{
    EXPECT_EQ(a.sounding.type.value.i, b.sounding.type.value.i);
    for (int k = 0; k < n_fx_params; ++k) {
        SCOPED_TRACE("control " + std::to_string(k));
        const Parameter &p = a.sounding.p[k], &q = b.sounding.p[k];
        EXPECT_EQ(p.control_type, q.control_type);
        EXPECT_EQ(p.value.i, q.value.i);
        EXPECT_EQ(p.temposync, q.temposync);
        EXPECT_EQ(p.extend_range, q.extend_range);
        EXPECT_EQ(p.absolute, q.absolute);
        EXPECT_EQ(p.deactivated, q.deactivated);
    }
    for (int i = 0; i < Layout::count; ++i) EXPECT_EQ(a.position(i), b.position(i)) << "parameter " << i;

    // The window's places aren't in the order of the effect's own parameters: place 1 may be p[0]
    // and place 5 p[4]. So the switches are counted over all places and not compared one by one.
    const auto count = [](const auto& controls, auto Parameter::*which) {
        int set = 0;
        for (int k = 0; k < n_fx_params; ++k) set += bool(controls[k].*which);
        return set;
    };
    for (const auto which :
         {&Parameter::temposync, &Parameter::extend_range, &Parameter::absolute, &Parameter::deactivated})
        EXPECT_EQ(count(a.sounding.p, which), count(a.bank.controls, which)) << "what is shown sounds";
}

// As it stands in projects
std::string frame(const std::string& text)
{
    // The size counts the text without the null that follows it, and is written in the byte order
    // of the machine. "<other/>" gives a size of 8 and a frame of 4 + 4 + 8 + 1 = 17 bytes.
    const auto size = std::uint32_t(text.size());
    return "VC2!" + std::string(reinterpret_cast<const char*>(&size), 4) + text + '\0';
}
std::string state(const std::string& attributes)
{
    return frame("<?xml version=\"1.0\" encoding=\"UTF-8\"?> <ovrinfx " + attributes + "/>");
}
}

TEST(EffectsBankState, GivesBackEveryTypeWithItsControlsAndSwitches)
{
    // A fixed seed, so a failure comes again in the next run.
    std::minstd_rand random(1);
    const auto any_position = [&] { return float(random() % 1001) / 1000.f; };
    for (int type = fxt_delay; type < n_fx_types; ++type)
        for (int run = 0; run < (type == fxt_strandel ? 30 : 2); ++run) { // members of one type
            SCOPED_TRACE("type " + std::to_string(type));
            // The other bank begins with a type of its own, so what it has in the end must come
            // from the state.
            Bank saved, loaded(fxt_phaser);
            saved.automate(Layout::type, Bank::position_of_type(type));
            for (int place = 0; place < n_fx_params; ++place) {
                saved.automate(Layout::values + place, any_position());
                // The numbers 0 to 15 are all the ways to set four switches.
                saved.automate(Layout::features + place, Bank::position_of_features(int(random() % 16)));
            }
            // The automation reaches the sounding effect only while something plays, and the same
            // goes for the loaded state below.
            saved.play(BLOCK_SIZE);

            loaded.load(saved.state());
            loaded.play(BLOCK_SIZE);
            expect_same_effect(saved, loaded);
        }
}

TEST(EffectsBankState, OfOlderVersionsAndDamagedOnes)
{
    constexpr int left_time = 1; // the place of a control that follows the tempo
    struct Case
    {
        const char* attributes;
        float position;
        int features;
    };
    // The single switch for the tempo counts only where the features are missing: with both given,
    // features of 0 win. Positions beyond the range go to its nearer end, 7 to 1 and -7 to 0, but
    // what is no finite number becomes 0, also 1e999, which is too large for a double. A missing
    // type means the first one.
    for (const auto& [attributes, position, features] :
         {Case{"fxt='1' fxp_1='0.25' fxp_temposync_1='1'", 0.25f, temposync_bit},
          {"fxt='1' fxp_1='0.25' fxp_temposync_1='1' fxp_param_features_1='0'", 0.25f, 0},
          {"fxp_1='7'", 1.f, 0},
          {"fxp_1='-7'", 0.f, 0},
          {"fxp_1='nan'", 0.f, 0},
          {"fxp_1='1e999'", 0.f, 0}})
    {
        SCOPED_TRACE(attributes);
        Bank bank(fxt_phaser);
        bank.load(state(attributes));
        EXPECT_EQ(bank.bank.controls.type(), fxt_delay);
        EXPECT_EQ(bank.position(left_time), position);
        EXPECT_EQ(bank.features(left_time), features);
    }

    // What is no state changes nothing, and others say what they have.
    Bank bank(fxt_phaser);
    // So many open elements would exhaust the stack of a reader that calls itself for each level.
    std::string deep = "<ovrinfx>";
    for (int i = 0; i < 200000; ++i) deep += "<a>";
    for (const std::string& odd :
         {frame(deep), frame("<other/>"), std::string("?"), std::string(),
          frame("<!DOCTYPE a><ovrinfx fxt='3'/>"), frame("<ovrinfx fxt='3'><?x ?>text</ovrinfx>")})
    {
        bank.load(odd);
        EXPECT_EQ(bank.bank.controls.type(), fxt_phaser);
    }
}

// Projects keep what was chosen when a later version has more to choose from, and positions have moved.
TEST(EffectsBankState, KnowsChoicesByTheirNumbers)
{
    constexpr int last_member = 53;
    Bank bank;
    for (const int member : {0, 31, last_member, last_member + 1}) {
        // The position and the number of the choice contradict each other on purpose. The position
        // is 0.5 for every member, so only the number can lead to the right one. It holds also for
        // 54, one past last_member.
        bank.load(state("fxt='14' fxp_0='0.5' fxp_choice_0='" + std::to_string(member) + "' fxp_1='0.3'"));
        bank.play(4800); // the effect before fades out
        EXPECT_EQ(bank.sounding.p[0].value.i, member);
        EXPECT_NE(bank.state().find("fxp_choice_0=\"" + std::to_string(member)), std::string::npos);
    }
    bank.load(state("fxt='10' fxp_7='0.5' fxp_choice_7='1'")); // input of the vocoder
    EXPECT_EQ(bank.bank.controls[7].value.i, 1);
}

// A newer version may have stored it. The sound passes until somebody chooses an effect, also the first one,
// and until then the project keeps the number.
TEST(EffectsBankState, OfAnUnknownTypePassesTheSound)
{
    for (const char* attributes : {"fxt='0'", "fxt='25'", "fxt='-1'", "fxt='1000000'"}) {
        SCOPED_TRACE(attributes);
        Bank bank(fxt_ring_modulator);
        bank.load(state(attributes));
        bank.play(4800);
        // The input has to come out bit for bit, one block later.
        for (int i = 0; i < 480; ++i) ASSERT_EQ(bank.left[i + BLOCK_SIZE], float(Bank::input(0, i)));

        std::string kept = attributes;
        // The cases are written with single quotes, while the saved state has double ones.
        std::ranges::replace(kept, '\'', '"');
        EXPECT_NE(bank.state().find(kept), std::string::npos);

        // The first type lies at position 0, where the parameter may stand already. Choosing it
        // must count all the same.
        bank.automate(Layout::type, Bank::position_of_type(fxt_delay));
        bank.play(4800);
        EXPECT_EQ(bank.sounding.type.value.i, fxt_delay);
    }
}

// Whatever the effect before had; and what the host sends along holds.
TEST(EffectsBankParameters, OfANewTypeAreItsOwn)
{
    constexpr int given = 2;
    for (int type = fxt_delay + 1; type < n_fx_types; ++type) {
        SCOPED_TRACE("type " + std::to_string(type));
        // One bank begins with the type, the other comes to it from another effect with every
        // switch set. Both must end alike, so no switch may be carried over.
        Bank chosen(type), automated;
        for (int place = 0; place < n_fx_params; ++place)
            automated.automate(Layout::features + place, Bank::position_of_features(all_feature_bits));
        automated.play(BLOCK_SIZE);
        // The value comes before the type and in the same block. The defaults of the type are put
        // in place around it and mustn't replace it.
        automated.automate(given, 0.77f);
        automated.automate(Layout::type, Bank::position_of_type(type));
        automated.play(4800); // the effect before fades out
        EXPECT_EQ(automated.position(given), 0.77f);
        chosen.automate(given, 0.77f);
        chosen.play(BLOCK_SIZE);
        expect_same_effect(chosen, automated);
    }
}

TEST(EffectsBankParameters, MayBeTypedWithADecimalComma)
{
    Bank bank;
    // A reader that knows only the point would stop at the comma and give 0.
    EXPECT_EQ(bank.bank.getParameters()[Layout::values]->getValueForText("0,25"), 0.25f);
}

TEST(EffectsBankParameters, MemberOfTheCollectionBringsItsDefaults)
{
    Bank bank(fxt_strandel);
    bank.automate(0, 0.5f); // away from the first one, which the type begins with, all down
    bank.play(BLOCK_SIZE);
    int with_controls = 0;
    // Steps of 0.02 from 0.01 on visit about 50 positions across the whole collection.
    for (float position = 0.01f; position < 1.f; position += 0.02f) {
        bank.automate(0, position);
        bank.play(4800);
        for (int place = 1; place < n_fx_params; ++place) {
            const Parameter& control = bank.bank.controls[place];
            // Members leave some places empty, and those have no default to compare.
            if (control.control_type == ct_none) continue;
            ++with_controls;
            EXPECT_EQ(control.get_value_normalized(), control.get_default_value_normalized());
            // The host's position has to follow the control, or it would go on showing the value
            // of the member before.
            EXPECT_EQ(bank.position(place), control.get_value_normalized());
        }
    }
    // Makes sure that the checks above have run, and not just skipped empty places.
    EXPECT_GT(with_controls, 50);
}

TEST(EffectsBankParameters, FollowTheTempo)
{
    // It stands before the bank, which keeps only its address, and so outlives it.
    struct Head final : juce::AudioPlayHead
    {
        juce::Optional<double> tempo;
        juce::Optional<PositionInfo> getPosition() const override
        {
            PositionInfo info;
            info.setBpm(tempo);
            return info;
        }
    } head;
    Bank bank;
    bank.bank.setPlayHead(&head);
    // The ratio is the tempo over 120: 90 gives 0.75 and 240 gives 2. No tempo, 0 and NaN give 1.
    // 240 comes before the odd ones at the end, so that a ratio merely left as it was would show.
    for (const auto& [tempo, ratio] : {std::pair<juce::Optional<double>, float>{90., 0.75f},
                                       {{}, 1.f},
                                       {240., 2.f},
                                       {0., 1.f},
                                       {240., 2.f},
                                       {std::nan(""), 1.f}})
    {
        head.tempo = tempo;
        bank.play(BLOCK_SIZE);
        EXPECT_EQ(bank.bank.storage.temposyncratio, ratio);
        EXPECT_EQ(bank.bank.storage.temposyncratio_inv, 1.f / ratio);
    }
}

TEST(EffectsBankParameters, ChangeWithoutMemoryCallsOnTheAudioThread)
{
    Bank bank;
    bank.bank.setNonRealtime(false);
    // Made before the counting starts, with two channels for the sound and two for the side chain.
    juce::AudioBuffer<float> buffer(4, 480);
    juce::MidiBuffer no_events;
    for (int type = fxt_delay + 1; type < n_fx_types; ++type) {
        bank.automate(Layout::type, Bank::position_of_type(type));
        // The automation above may use memory, so the count begins after it and covers every block
        // until the new effect sounds.
        memory_calls = 0;
        do {
            buffer.clear();
            // Called directly, as Bank::play gathers its output in a container that grows, and
            // that would be counted too.
            bank.bank.processBlock(buffer, no_events);
            // Lets other threads get on with the new effect while this one keeps asking for sound.
            std::this_thread::yield();
        } while (bank.sounding.type.value.i != type);
        EXPECT_EQ(memory_calls, 0) << "type " << type;
    }
}

TEST(EffectsBankThreads, ChangeEverythingWhileSoundPlays)
{
    Bank bank;
    bank.bank.setNonRealtime(false);
    std::atomic<bool> plays{true};
    // Plays the part of the host: any parameter, also the type, may jump before each buffer of 1
    // to 200 samples.
    std::thread audio([&] {
        std::minstd_rand random(1);
        while (plays) {
            bank.automate(int(random() % Layout::count), float(random() % 1001) / 1000.f);
            bank.play(1 + int(random() % 200));
            bank.left.clear();
            std::this_thread::yield();
        }
    });
    // Goes through the types from 1 on and sets and clears a switch in turns. The state is taken
    // before the parameter moves and loaded after it, so saving, moving and loading all meet the
    // running sound.
    for (int round = 0; round < 60; ++round) {
        bank.bank.resetFxType(1 + round % (n_fx_types - 1));
        bank.bank.setFeature(round % n_fx_params, temposync_bit, round & 1);
        const std::string project = bank.state();
        bank.bank.moveParameter(round % n_fx_params, 0.3f);
        bank.load(project);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    // After the join only this thread uses the bank, so what follows no longer depends on chance.
    plays = false;
    audio.join();

    bank.bank.resetFxType(fxt_phaser); // and in the end it is as chosen last
    // Waits up to 5000 rounds of at least 1 ms for the effect to be taken over, as it needn't be
    // there at the first block.
    for (int i = 0; i < 5000 && bank.sounding.type.value.i != fxt_phaser; ++i) {
        bank.play(BLOCK_SIZE);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(bank.sounding.type.value.i, fxt_phaser);
}
