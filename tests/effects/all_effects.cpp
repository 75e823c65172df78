/*
 * Feeds music, tones, noise, silence and invalid samples through the effects and judges the output
 * by peak, rms or the differences between samples. The AllEffects suite runs for each type that
 * has a description, while the plain tests pick a few types by parameter number or put stub
 * effects into an EffectSlot to see what the slot does. Sound goes through player.play(), which
 * leaves the output of its latest call in left and right, or block by block through
 * place.process(), whose result says whether anything may still sound. Input is mostly a pure
 * function of side and sample number, so equal played counts give equal input.
 */
#include "../support/effect_player.h"
#include "common/base/random.h"

#include <gtest/gtest.h>

#include <limits>

// What every effect owes the musician, whatever it does to the sound.

namespace
{
// A chord with some noise, different on both sides.
double music(int side, std::size_t sample)
{
    // Time is counted at 48 kHz whatever the player's rate, so at 96 kHz the chord sounds an
    // octave higher. The sides are 1 Hz apart in both notes (220 and 221, 554 and 553), and the
    // sum stays within 0.25 + 0.2 + 0.05 = 0.5.
    const double t = double(sample) / 48000.;
    // Noise is hashed from the sample number and side instead of drawn from a generator with
    // state, so a test can ask for a past sample again and get the same value. The unsigned
    // products are meant to wrap. Below, the upper 24 bits become a number from -1 to just under
    // 1.
    std::uint32_t noise = std::uint32_t(sample * 2 + std::size_t(side)) * 2654435761u;
    noise = (noise ^ noise >> 15) * 2246822519u;
    const double cycle = 2. * std::numbers::pi;
    return 0.25 * std::sin(cycle * (220. + side) * t) + 0.2 * std::sin(cycle * (554. - side) * t) +
           0.05 * (double(noise >> 8) / 8388608. - 1.);
}

using AllEffects = testing::TestWithParam<int>;

std::vector<int> built_types()
{
    // A type without a description is left out here, which is why the tests can use
    // effect_description(GetParam()) without checking for null.
    std::vector<int> types;
    for (int type = 0; type < n_fx_types; ++type)
        if (effect_description(type)) types.push_back(type);
    return types;
}

// GoogleTest accepts only letters, digits and underscores in parameter names and needs them to be
// unique, hence no spaces. Two effects whose names differ by spaces alone would collide.
std::string type_name(const testing::TestParamInfo<int>& info)
{
    std::string name = effect_description(info.param)->name;
    std::erase(name, ' ');
    return name;
}
}

INSTANTIATE_TEST_SUITE_P(, AllEffects, testing::ValuesIn(built_types()), type_name);

// Menus, presets and old patches do this, on any thread.
TEST_P(AllEffects, DeclareTheirParametersWithoutAnInstance)
{
    const auto slot = std::make_unique<FxStorage>();
    slot->type.value.i = GetParam();
    // The slot holds nothing but its type when it is first declared. The second declaration then
    // runs over the defaults, as if they came from revision 1, and the checks below see the result
    // of both.
    declare_effect(*slot, {.set_defaults = true});
    declare_effect(*slot, {.upgrade_from_revision = 1});

    EXPECT_STRNE(effect_description(GetParam())->name, "");
    int declared = 0;
    for (const Parameter& parameter : slot->p) {
        if (parameter.control_type == ct_none) continue;
        ++declared;
        const ParameterValue value = parameter.value;
        if (parameter.value_kind == ValueKind::floating) {
            EXPECT_GE(value.f, parameter.min_value.f) << parameter.get_label();
            EXPECT_LE(value.f, parameter.max_value.f) << parameter.get_label();
        }
        // A parameter that starts deactivated needs some way to be switched on again.
        const bool has_switch = parameter.can_deactivate() || parameter.dynamic_deactivation;
        EXPECT_TRUE(has_switch || !parameter.is_deactivated()) << parameter.get_label();
        // Called for its own sake: the labels streamed behind the expectations are evaluated only
        // when one fails, so without this line a passing run would never ask for them.
        parameter.get_label();
    }
    // Without this, an effect that declares nothing would pass, since the loop would skip all its
    // parameters.
    EXPECT_GT(declared, 0);
}

namespace
{
// What comes out while a control leaps away from one end and back, as a square LFO does it, in proportion to
// all gains together. The seed says which control, how often, and where the others stand.
float level_while_leaping(int type, unsigned seed)
{
    MinimalStandard random(seed);
    EffectPlayer player(type);
    float gains = 1.f;
    std::vector<Parameter*> movable;
    for (Parameter& p : player.slot.p) {
        // Drawn before the parameter is looked at, so that skipped ones use up a number too. The
        // stretch beyond 0 to 1 makes the ends likely: a draw of 0.1 gives -0.22 and so 0, 0.5
        // stays 0.5, and 0.9 gives 1.22 and so 1.
        const float position = std::clamp(1.8f * random.next_01() - 0.4f, 0.f, 1.f);
        if (p.control_type == ct_none || p.value_kind != ValueKind::floating) continue;
        // Gains are recognised by their display text and never leap. They stand at 0.3 of their
        // maximum, and their product is divided out at the end: with a maximum of 24 dB that is
        // 7.2 dB, a factor of about 2.3.
        if (p.get_display_text().ends_with("dB")) {
            p.value.f = 0.3f * p.max_value.f;
            gains *= std::pow(10.f, p.value.f / 20.f);
        }
        else {
            p.value = p.value_at(position);
            movable.push_back(&p);
        }
    }
    // With nothing to move the result is 0, which passes the caller's upper limit.
    if (movable.empty()) return 0.f;
    // The factor 0.999 keeps the index below the size even if the draw is 1. Changing the order or
    // number of draws from here up gives the known seeds another meaning.
    Parameter& p = *movable[std::size_t(random.next_01() * 0.999f * float(movable.size()))];
    const ParameterValue home = p.min_value, away = p.value_at(random.next_01());
    // Long at home, 20 blocks or more, and short away, from 1 block to about 4.
    const int blocks_home = 20 + int(50.f * random.next_01()), blocks_away = 1 + int(3.f * random.next_01());
    p.value = home;
    player.start();

    float loudest = 0.f;
    for (int block = 0; block < 1500; block += blocks_home + blocks_away)
        for (const bool is_away : {false, true}) {
            p.value = is_away ? away : home;
            // The input noise comes from the same generator as the settings, so a seed fixes the
            // whole run.
            player.play(is_away ? blocks_away : blocks_home,
                        [&](int, std::size_t) { return 0.25 * random.next_pm1(); });
            // Taken after each stretch, because the next play() replaces left and right.
            loudest = std::max({loudest, peak(player.left), peak(player.right)});
        }
    return loudest / gains;
}
}

// Modulation can carry values a full range beyond both ends. The effect survives that without the slot's
// help, and soon sounds as if nothing had been.
TEST_P(AllEffects, StaySoundUnderExtremeModulation)
{
    for (const float rate : {22050.f, 48000.f, 192000.f}) {
        EffectPlayer player(GetParam(), {}, rate), fresh(GetParam(), {}, rate);
        // A copy of the settings as they were at the start, to which all values return after each
        // trial.
        const auto normal = std::make_unique<FxStorage>(player.slot);
        for (int target = 0; target <= n_fx_params; ++target) // the last time all together
            for (const int direction : {-1, 1}) {
                for (int n = 0; n < n_fx_params; ++n) {
                    Parameter& p = player.slot.p[n];
                    // For target n only that parameter moves. For target n_fx_params the second
                    // condition is never true, so all declared ones move at once.
                    if (p.control_type == ct_none || (target != n && target != n_fx_params)) continue;
                    if (p.value_kind == ValueKind::floating) {
                        // A modulatable range of 0 to 1 is driven to -1 and to 2. Without
                        // modulation a value goes no further than its own ends, and neither do the
                        // whole numbers and switches below.
                        const float beyond = p.modulatable ? p.max_value.f - p.min_value.f : 0.f;
                        p.value.f = direction < 0 ? p.min_value.f - beyond : p.max_value.f + beyond;
                    }
                    else
                        p.value.i = direction < 0 ? p.min_value.i : p.max_value.i;
                }
                player.play(150, music);
                const float loudest = std::max(peak(player.left), peak(player.right));
                const float limit =
                    target < n_fx_params ? 1e7f : 1e20f; // all gains together: finite is enough
                EXPECT_LT(loudest, limit) << "parameter " << target << " to " << direction << " at " << rate;
                for (int n = 0; n < n_fx_params; ++n) player.slot.p[n].value = normal->p[n].value;
            }

        const int second = int(rate) / BLOCK_SIZE;
        // The levels can be compared only if both hear the same stretch of the beat, so the fresh
        // player takes over the sample count of the used one.
        fresh.played = player.played; // the two sides beat
        // Six seconds to recover, then one second to measure: the rms below covers the last play()
        // alone. The fresh player goes through the same steps, so that slow effects are equally
        // far along.
        player.play(6 * second, music);
        fresh.play(6 * second, music);
        player.play(second, music);
        fresh.play(second, music);
        EXPECT_NEAR(20. * std::log10(rms(player.left) / rms(fresh.left)), 0., 10.) << "at " << rate;
    }

    // With these, filters howled whose stored sound became louder with each leap.
    for (const unsigned seed : {2009u, 3017u, 6024u})
        EXPECT_LT(level_while_leaping(GetParam(), seed), 10.f) << "seed " << seed;
}

TEST_P(AllEffects, ForgetInvalidInput)
{
    EffectPlayer player(GetParam());
    player.play(100, music);
    // Each value fills one block on the left, one after the other into the same running effect,
    // with no reset between them.
    for (const float invalid : {std::numeric_limits<float>::quiet_NaN(), INFINITY, -1e30f}) {
        alignas(16) float left[BLOCK_SIZE], right[BLOCK_SIZE];
        std::fill_n(left, BLOCK_SIZE, invalid);
        std::fill_n(right, BLOCK_SIZE, 0.f);
        player.place.process(left, right, true);
        EXPECT_LT(peak({left, left + BLOCK_SIZE}), 100.f);
    }
    player.play(1500, music);
    EXPECT_LT(peak(player.left), 100.f);
    // An effect that protects itself by staying mute would pass the peak check. This one demands
    // that it plays again.
    EXPECT_GT(rms(player.left) + rms(player.right), 1e-3);
}

// An effect that stops with its input has rung out by then, and one that never stops leaves nothing behind.
TEST_P(AllEffects, FallSilentAfterTheirInput)
{
    for (const float rate : {48000.f, 192000.f}) {
        EffectPlayer player(GetParam(), {}, rate);
        const int second = int(rate) / BLOCK_SIZE;
        // The half wave adds an offset of about 0.3 / pi = 0.095 to the input, so an effect must
        // also get rid of a constant level. Its 90 Hz are true at each rate, unlike the notes of
        // music().
        player.play(second, [rate](int side, std::size_t i) { // more above zero than below
            const double tone = std::sin(2. * std::numbers::pi * 90. * double(i) / rate);
            return music(side, i) + 0.3 * std::max(tone, 0.);
        });
        // Starts at 1 so that a slot that stops at the very first block fails instead of passing
        // unheard.
        float last = 1.f;
        for (int block = 0; block < 60 * second; ++block) {
            alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
            // The input is already silent here; the first block merely counts as active. On a
            // stop, last keeps the level of the block before, which is what would be cut off. An
            // effect that goes on is judged by its level after 60 seconds.
            if (!player.place.process(left, right, block == 0)) break;
            last = std::max(peak({left, left + BLOCK_SIZE}), peak({right, right + BLOCK_SIZE}));
        }
        EXPECT_LT(last, 1e-4f) << rate;
    }
}

// What can't sound any more costs nothing, and is there with the next note.
TEST_P(AllEffects, RestInSilence)
{
    EffectPlayer player(GetParam());
    // Returns whether the slot may still sound after the last block, and the loudest sample on the
    // left. The music begins at sample 0 in each call, so the levels before and after the pause
    // come from the same input.
    const auto play = [&](int blocks, bool is_active) {
        bool may_sound = true;
        float loudest = 0.f;
        for (int block = 0; block < blocks; ++block) {
            alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
            for (int i = 0; is_active && i < BLOCK_SIZE; ++i)
                left[i] = right[i] = float(music(0, std::size_t(block * BLOCK_SIZE + i)));
            may_sound = player.place.process(left, right, is_active);
            loudest = std::max(loudest, peak({left, left + BLOCK_SIZE}));
        }
        return std::pair(may_sound, loudest);
    };
    const float before = play(1500, true).second;
    // Thirty seconds at 48 kHz, after which the slot must report that it rests.
    EXPECT_FALSE(play(30 * 1500, false).first);
    EXPECT_GE(play(1500, true).second, 0.5f * before);
}

namespace
{
// Rings longer than it says.
struct SteadyEffect final : Effect
{
    using Effect::Effect;
    // Makes the left side infinite while the right stays at its steady level.
    bool fails = false; // on the left
    void init() override {}
    // The sound from process() has no end, so whatever fades or stops after 10 blocks is the
    // slot's doing.
    int ringout_blocks() const override { return 10; }
    void process(float* left, float* right) override
    {
        std::fill_n(left, BLOCK_SIZE, fails ? INFINITY : 0.5f);
        std::fill_n(right, BLOCK_SIZE, 0.5f);
    }
};
struct SteadySlot final : EffectSlot
{
    // The reload stands in this constructor because a virtual call made while the base is being
    // built would not reach the create() below.
    explicit SteadySlot(EffectPlayer& player) : EffectSlot(player.context, player.slot) { reload(); }
    std::unique_ptr<Effect> create(int, int) const override
    {
        // The stub's own methods use none of the three pointers, so null will do.
        return std::make_unique<SteadyEffect>(nullptr, nullptr, nullptr);
    }
};
}

TEST(EffectSlot, FadesOutWhatStillRings)
{
    // The delay only lends its context and storage; the sound comes from the stub.
    EffectPlayer player(fxt_delay);
    SteadySlot slot(player);
    std::vector<float> heard;
    for (int block = 0; block < 20; ++block) {
        alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
        if (!slot.process(left, right, block == 0)) break;
        heard.insert(heard.end(), left, left + BLOCK_SIZE);
    }
    // Ten blocks, as ringout_blocks() says, counting the active one. Nine are at full level and
    // the tenth is the fade.
    ASSERT_EQ(heard.size(), 10 * BLOCK_SIZE);
    constexpr std::size_t fades = 9 * BLOCK_SIZE;
    EXPECT_EQ(heard[fades - 1], 0.5f);
    // A straight fade from 0.5 to 0 over the 32 samples of a block takes steps of about 0.016,
    // just under the limit. A sudden stop would be a step of 0.5.
    for (std::size_t i = fades; i < heard.size(); ++i) EXPECT_NEAR(heard[i], heard[i - 1], 0.02f);
    EXPECT_NEAR(heard.back(), 0.f, 0.02f);
}

TEST(EffectSlot, HoldsInvalidSoundBack)
{
    EffectPlayer player(fxt_delay);
    SteadySlot slot(player);
    // The good block after the bad one must be back at full level at once, and the right side must
    // not notice either change.
    for (const bool fails : {false, true, false}) {
        static_cast<SteadyEffect*>(slot.running_effect())->fails = fails;
        alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
        slot.process(left, right, true);
        EXPECT_EQ(peak({left, left + BLOCK_SIZE}), fails ? 0.f : 0.5f);
        EXPECT_EQ(peak({right, right + BLOCK_SIZE}), 0.5f);
    }
}

// Whoever turns the decay down after a last chord hears it fade faster, not stop.
TEST(EffectSlot, LetsAShortenedTailFade)
{
    // The parameter number of the decay differs between the types, as do its ends: for the delay
    // it is a feedback, for the reverbs a time.
    const struct
    {
        int type, decay;
        float longest, shortest;
    } cases[] = {{fxt_delay, 2, 0.95f, 0.f}, {fxt_reverb1, 3, 6.f, -2.f}, {fxt_reverb2, 2, 6.f, -2.f}};
    for (const auto& c : cases) {
        EffectPlayer player(c.type, {{c.decay, c.longest}});
        std::vector<float> heard;
        const auto play = [&](int blocks, bool is_active) {
            for (int block = 0; block < blocks; ++block) {
                alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
                // A cycle is 240 samples, so the 1500 blocks of 32 samples hold exactly 200. The
                // input thus ends at a zero crossing and adds no step of its own to the tail.
                for (int i = 0; is_active && i < BLOCK_SIZE; ++i) // whole cycles
                    left[i] = right[i] = float(std::sin(std::numbers::pi / 120. * (block * BLOCK_SIZE + i)));
                player.place.process(left, right, is_active);
                heard.insert(heard.end(), left, left + BLOCK_SIZE);
            }
        };
        play(1500, true);
        play(3000, false);
        player.set(c.decay, c.shortest);
        // The blocks are processed directly here, so the new decay is copied to the global values
        // by hand before they run.
        player.context.get_patch().copy_global_values(player.context.get_patch().global_values());
        heard.clear();
        play(300, false);
        EXPECT_GT(peak(heard), 1e-3f) << c.type;
        // The limit goes with the level of the tail. A plain 200 Hz sine moves by at most pi /
        // 120, about 0.026 of its peak, from one sample to the next, so 0.3 leaves room for the
        // change but not for a cut.
        for (std::size_t i = 1; i < heard.size(); ++i)
            ASSERT_NEAR(heard[i], heard[i - 1], 0.3f * peak(heard)) << c.type << " at " << i;
    }
}

// Stopping all sound must stop theirs.
TEST_P(AllEffects, AreSilentAfterReset)
{
    EffectPlayer player(GetParam());
    player.play(1500, music);
    // The effect itself is reset, not the slot around it.
    player.effect->reset();
    player.play_silence(1500);
    EXPECT_LT(std::max(peak(player.left), peak(player.right)), 1e-4f);
}

// Filters on the way to their settings may boost the treble beyond all measure.
TEST_P(AllEffects, BeginWithoutABurst)
{
    const auto treble = [](int, std::size_t i) {
        return 0.4 * std::sin(2. * std::numbers::pi * 15000. * double(i) / 48000.);
    };
    EffectPlayer player(GetParam());
    for (const char* when : {"at the first start", "after a stop"}) {
        // Lets the controls run without sound before the first note, both on a new effect and on
        // one just reset.
        player.effect->process_controls_only(); // it rests until somebody plays
        player.play(300, treble);
        const float first = peak(player.left);
        player.play(3000, treble);
        // Compares the first 0.2 seconds with the 2 seconds after them. The 0.01 is for effects
        // that let hardly any treble through, where twice the peak would be next to nothing.
        EXPECT_LT(first, 2.f * peak(player.left) + 0.01f) << when;
        player.effect->reset();
    }
}

TEST_P(AllEffects, LeaveTheInputAloneAtMixZero)
{
    EffectPlayer player(GetParam());
    int mix = -1;
    for (int n = 0; n < n_fx_params; ++n)
        if (player.slot.p[n].get_label() == "Mix") mix = n;
    const bool saturates_dry_signal = GetParam() == fxt_flanger || GetParam() == fxt_ensemble;
    // Effects without a control labelled Mix have nothing to show here, and the two named ones
    // change the dry signal too.
    if (mix < 0 || saturates_dry_signal) return;

    player.set(mix, 0.f);
    for (const char* when : {"at the first start", "after a stop"}) {
        // Taken before playing, so that the input of each output sample can be computed again:
        // left[i] belongs to sample from + i.
        const std::size_t from = player.played;
        player.play(200, music);
        std::size_t late = 0; // some samples, as the wet sound is
        while (late < 40 && std::fabs(player.left[1000] - music(0, from + 1000 - late)) > 1e-5) ++late;
        // The samples before late would be answers to input from before this run.
        for (std::size_t i = late; i < player.left.size(); ++i) {
            ASSERT_NEAR(player.left[i], music(0, from + i - late), 1e-5) << when;
            ASSERT_NEAR(player.right[i], music(1, from + i - late), 1e-5) << when;
        }
        player.effect->reset();
    }
}

// Whatever of the wet sound is as it came would be cancelled by a dry one that is earlier.
TEST(EffectMix, IsNotHollow)
{
    const auto level = [](int type, float mix, double hertz) {
        EffectPlayer player(type);
        for (int n = 0; n < n_fx_params; ++n)
            if (player.slot.p[n].get_label() == "Mix") player.set(n, mix);
        player.play(300, [hertz](int, std::size_t i) {
            return 0.01 * std::sin(2. * std::numbers::pi * hertz * double(i) / 48000.);
        });
        // Leaves out the first 4800 samples, a tenth of a second, and measures the other half of
        // the run.
        return rms({player.left.begin() + 4800, player.left.end()});
    };
    const struct
    {
        int type;
        double least; // of the level that both have side by side
    } cases[] = {
        {fxt_tape, 0.9}, {fxt_tarn, 0.9}, {fxt_combulator, 0.4}}; // between its notes, a comb takes away
    // If dry and wet coincide, half of each is as loud as the average of both alone. If they are 4
    // samples apart, 6300 Hz is shifted by 189 degrees and all but vanishes, while 400 Hz is
    // shifted by just 12 degrees. Hence several frequencies.
    for (const auto [type, least] : cases)
        for (const double hertz : {400., 800., 2400., 3471., 6300.})
            EXPECT_GT(level(type, 0.5f, hertz),
                      least * 0.5 * (level(type, 0.f, hertz) + level(type, 1.f, hertz)))
                << type << " at " << hertz;
}

TEST(EffectGains, StartAtTheirSettings)
{
    const struct
    {
        int type, gain;
        float decibels;
    } cases[] = {{fxt_eq, 9, -24.f}, {fxt_graphic_eq, 11, -24.f}, {fxt_distortion, 4, 12.f}};
    for (const auto& c : cases) {
        // One cycle is 320 samples, or 10 blocks, so each short play() below measures exactly one
        // cycle and its rms doesn't depend on the phase.
        const auto tone = [](int, std::size_t i) {
            return 0.1 * std::sin(2. * std::numbers::pi * double(i) / 320.);
        };
        EffectPlayer player(c.type, {{c.gain, c.decibels}});
        for (const char* when : {"at the first start", "after a stop"}) {
            player.play(10, tone);
            const double first = rms(player.left);
            player.play(200, tone);
            player.play(10, tone);
            // A gain that glided from 0 dB to -24 dB would make the first cycle much louder than
            // the later one. The 200 blocks between them give any glide time to end.
            EXPECT_NEAR(decibels(first / rms(player.left)), 0., 1.5) << c.type << " " << when;
            player.effect->reset();
        }
    }
}

// What was turned in a pause doesn't glide under the note that ends it.
TEST(EffectSlot, WakesWithThePresentSettings)
{
    const struct
    {
        int type, control;
        float before;
    } cases[] = {{fxt_eq, 9, 24.f}, {fxt_graphic_eq, 11, 24.f}, {fxt_distortion, 4, 24.f}};
    for (const auto& c : cases) {
        EffectPlayer player(c.type);
        // The default, read before the control is turned up; the test returns to it during the
        // pause.
        const float present = player.slot.p[c.control].value.f;
        bool may_sound = true;
        const auto play = [&](int blocks, bool is_active) {
            player.context.get_patch().copy_global_values(player.context.get_patch().global_values());
            float loudest = 0.f;
            for (int block = 0; block < blocks; ++block) {
                alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
                for (int i = 0; is_active && i < BLOCK_SIZE; ++i) // whole cycles
                    left[i] = right[i] = 0.1f * float(std::sin(std::numbers::pi / 16. * i));
                may_sound = player.place.process(left, right, is_active);
                loudest = std::max(loudest, peak({left, left + BLOCK_SIZE}));
            }
            return loudest;
        };
        player.set(c.control, c.before);
        play(1500, true);
        // Silence by the second until the slot rests, for at most 30 seconds. Unless it does rest,
        // the change below would not fall into a pause, which the assertion makes sure of.
        for (int second = 0; second < 30 && may_sound; ++second) play(1500, false);
        ASSERT_FALSE(may_sound);
        player.set(c.control, present);
        const float first = play(10, true);
        play(1500, true);
        // A glide down from 24 dB would begin up to 16 times too loud. The second call of play()
        // measures the settled level with the same input.
        EXPECT_LT(first, 1.2f * play(10, true)) << effect_description(c.type)->name;
    }
}

// Whatever is turned from one end to the other or switched: a step in a low tone would be sharper than this.
TEST_P(AllEffects, DontClickWhenSettingsChange)
{
    const auto tone = [](int, std::size_t i) {
        return 0.25 * std::sin(2. * std::numbers::pi * 100. * double(i) / 48000.);
    };
    // The second difference: a step of 0.1 shows up as 0.1, while the 100 Hz tone at 0.25 reaches
    // only about 0.00004. The first two samples after from serve as the past of the third.
    const auto sharpness = [](const std::vector<float>& x, std::size_t from) {
        float sharpest = 0.f;
        for (std::size_t i = from + 2; i < x.size(); ++i)
            sharpest = std::max(sharpest, std::abs(x[i] - 2.f * x[i - 1] + x[i - 2]));
        return sharpest;
    };
    constexpr int blocks = 600;
    constexpr std::size_t settled = blocks / 2 * BLOCK_SIZE;

    for (int n = 0; n < n_fx_params; ++n)
        for (const bool is_switch : {false, true}) {
            EffectPlayer player(GetParam());
            Parameter& p = player.slot.p[n];
            if (p.control_type == ct_none || (is_switch && !p.can_deactivate())) continue;
            // Full wet, so that the dry tone doesn't cover a click. This comes before the line
            // that sets the parameter under test to its minimum, so that Mix itself still begins
            // there when it is the one turned.
            for (Parameter& mix : player.slot.p)
                if (mix.get_label() == "Mix") mix.value.f = 1.f;
            if (!is_switch) p.value = p.min_value;
            player.start();
            player.play(blocks, tone);

            // Up the whole range and back. For a switch the values go unused, and the two rounds
            // turn it over and back again.
            for (const ParameterValue next : {p.max_value, p.min_value}) {
                // The last two samples from before the change come first, so that the differences
                // reach across the seam, where a click would be.
                std::vector<float> heard(player.left.end() - 2, player.left.end());
                const float before = sharpness(player.left, settled);
                if (is_switch)
                    p.deactivated = !p.deactivated;
                else
                    p.value = next;
                player.play(blocks, tone);
                heard.insert(heard.end(), player.left.begin(), player.left.end());
                // Some effects are sharp by themselves. The second half of each run, before and
                // after the change, shows how much of that is their own.
                const float by_itself = std::max(before, sharpness(player.left, settled));
                EXPECT_LT(sharpness(heard, 0), std::max({0.3f * peak(heard), 2.f * by_itself, 0.05f}))
                    << p.get_label() << (is_switch ? " switched" : "");
            }
        }
}

// Megabytes are not cleared between two blocks: a new effect with the same settings comes instead.
TEST(EffectSlot, RenewsWhatResetsSlowly)
{
    // Remembers the highest first sample of any block since init() and plays it without end, so
    // whatever is left of the past is plain to hear.
    struct HeldSound final : Effect
    {
        using Effect::Effect;
        void init() override { held = 0.f; }
        bool resets_slowly() const override { return true; }
        void process(float* left, float* right) override
        {
            held = std::max(held, left[0]);
            std::fill_n(left, BLOCK_SIZE, held);
            std::fill_n(right, BLOCK_SIZE, held);
        }
        float held = 0.f;
    };
    struct Slot final : EffectSlot
    {
        // Unlike SteadySlot this doesn't reload itself: create() reads the player member, so the
        // tests call reload() when construction is over.
        explicit Slot(EffectPlayer& player, Place place = in_the_way)
            : EffectSlot(player.context, player.slot, place), player(player)
        {
        }
        std::unique_ptr<Effect> create(int, int) const override
        {
            return std::make_unique<HeldSound>(&player.context, &player.slot, nullptr);
        }
        float play(float sample)
        {
            alignas(16) float left[BLOCK_SIZE], right[BLOCK_SIZE];
            std::fill_n(left, BLOCK_SIZE, sample);
            std::fill_n(right, BLOCK_SIZE, sample);
            process(left, right, true);
            // The last sample of the block, where a fade within it has got furthest.
            return left[BLOCK_SIZE - 1];
        }
        EffectPlayer& player;
    };
    EffectPlayer player(fxt_delay);
    player.set(2, 0.7f);
    Slot slot(player);
    slot.reload();
    slot.play(1.f);
    ASSERT_EQ(slot.play(0.f), 1.f);

    slot.reset();
    // Right after the reset nothing of the held 1 may come through, even before work() and
    // update() have brought the new effect.
    EXPECT_EQ(slot.play(0.f), 0.f);
    slot.work();
    slot.update();
    // An old effect that came back would play 1 here. These silent blocks also give the fade-in
    // time to finish, so that the next sound is at full level.
    for (int block = 0; block < 100; ++block) EXPECT_EQ(slot.play(0.f), 0.f);
    EXPECT_NEAR(slot.play(1.f), 1.f, 0.01f);
    EXPECT_NEAR(slot.play(0.f), 1.f, 0.01f); // it holds again
    // The renewal must leave the settings alone and not go back to defaults.
    EXPECT_EQ(float(player.slot.p[2].value.f), 0.7f);

    // A send plays no blocks until something is sent there, but it fades in all the same.
    Slot send(player, EffectSlot::on_a_side);
    send.reload();
    ASSERT_EQ(send.play(1.f), 1.f);
    send.reset();
    send.work();
    send.update();
    // No block ran between the reset and this one, so the fade-in is still under way at its end,
    // whereas the first load above began at full level.
    EXPECT_LT(send.play(1.f), 0.5f);
}

// Hosts change the rate of an instance that has been playing.
TEST_P(AllEffects, SoundAtAnotherRateAsIfTheyBeganThere)
{
    // Both players go through the same steps, so all that can set them apart is what the used one
    // played before. The random numbers are seeded anew and the sample count returns to 0, or the
    // input and any random modulation would differ.
    const auto render = [](EffectPlayer& player) {
        seed_everything(player.context);
        player.context.set_samplerate(96000.f);
        player.place.follow_samplerate();
        player.played = 0;
        player.play(600, music);
        return player.left;
    };
    EffectPlayer used(GetParam()), fresh(GetParam(), {}, 96000.f);
    used.play(100, music);
    const std::vector<float> expected = render(fresh), heard = render(used);
    for (std::size_t i = 0; i < expected.size(); ++i) ASSERT_NEAR(heard[i], expected[i], 1e-3f) << i;
}
