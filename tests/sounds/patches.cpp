/*
 * Judges every factory patch by ear-like measures: loudness across keys, clicks, tuning, peak,
 * decay, processor load and what its macros change. Each test instance walks its own share of the
 * list through each(), which loads a patch and hands its index to a lambda. The lambdas read
 * category, name and labels from the patch that is loaded at that moment. They choose the patch
 * again before a measurement that must not hear the one before, and leave that out where the
 * carried-over state is what they measure.
 */
#include "listener.h"

#include "common/storage/file_list.h"

#include <gtest/gtest.h>

#include <cstring>

#include <time.h>

// What a musician would notice of the factory patches, for all of them. The table that it prints helps
// whoever works on one.

namespace
{
using Notes = std::vector<Listener::Note>;

// Each of the tests takes every eighth patch, so that they share the work.
constexpr int shares = 8;

// The parameter is a share from 0 to 7, not a patch index: share 3 plays patches 3, 11, 19 and so
// on.
struct Patches : testing::TestWithParam<int>
{
    Listener listener{FACTORY_DATA};
    // This refers into the listener's storage, so it has to be declared after it.
    OvrinPatch& patch = listener.synth->storage.get_patch();

    template <class Judge> void each(Judge judge)
    {
        const auto list = listener.synth->storage.patch_list();
        // An empty or short list would let the loop pass without having judged anything.
        EXPECT_GE(list->entries.size(), 48u);
        for (int i = GetParam(); i < int(list->entries.size()); i += shares) {
            listener.choose(i);
            // The label is read after choose(), or a failure would carry the name of the patch
            // before.
            SCOPED_TRACE(patch.category + ": " + patch.name);
            judge(i);
        }
    }
};
INSTANTIATE_TEST_SUITE_P(Factory, Patches, testing::Range(0, shares));

// std::clock goes on while others have the processor, on Windows.
double processor_seconds()
{
    // This clock adds up the time of all threads of the process, so work that the synthesizer
    // gives to helpers counts too.
    timespec time;
    ::clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

// How many cents a sound is away from its key, or from an octave of it.
double cents_off(const Stereo& heard, int key, double from, double to)
{
    // The lag is four periods of the key, so a sound one or two octaves lower, or whole octaves
    // higher, repeats at it as well. Key 69 gives 4 * 48000 / 440 = 436.4 samples. The moments
    // from and to must lie within what was heard.
    const double cycles = 4. * Listener::rate / (440. * std::exp2((key - 69) / 12.));
    std::vector<float> x;
    for (auto i = std::size_t(from * Listener::rate); i < std::size_t(to * Listener::rate); ++i)
        x.push_back(heard.left[i] + heard.right[i]);
    // Starting below zero makes silence settle on the first candidate: its product of 0 beats -1,
    // and the result is 80 cents, far outside the tolerance.
    double best = -1., off = 0.;
    for (double cents = -80.; cents <= 80.; cents += 2.) {
        const double distance = cycles * std::exp2(cents / 1200.);
        const auto whole = std::size_t(distance);
        // Two cents are often less than a sample, so the delayed signal is interpolated between
        // its two neighbours. The loop ends early enough to read both.
        const float rest = float(distance - double(whole));
        double product = 0.;
        for (std::size_t i = 0; i + whole + 1 < x.size(); ++i)
            product += x[i] * (x[i + whole] * (1.f - rest) + x[i + whole + 1] * rest);
        if (product > best) {
            best = product;
            // A longer lag means a lower sound, hence the sign: a best match at +10 is a sound 10
            // cents flat.
            off = -cents;
        }
    }
    return off;
}
}

TEST_P(Patches, AreReadyToPlay)
{
    const Notes loudest = {{36, 127}, {52, 127}, {55, 127}, {60, 127}, {64, 127}};
    if (GetParam() == 0)
        std::printf("%-20s %s\n", "",
                    "loudness from low to high keys  soft  chord  loudest peak  rings  core");

    each([&](int index) {
        const std::string category = patch.category, name = patch.name;
        if (category == "Init") { // what is made from it is the user's
            EXPECT_EQ(patch.author + patch.comment, "");
        }
        // These patches change while the key is held, so their release is compared with nearly the
        // whole note instead of its last tenth of a second.
        const bool grows = category == "Effects", moves = grows || category == "Sequences";
        const bool has_pitch = !grows && category != "Percussion";
        const double held = grows ? 4. : 1.5;
        const int low = category == "Basses" ? 24 : 36;
        // Both rows contain key 60, 24 to 72 for basses and 36 to 84 otherwise, so each patch with
        // a pitch gets its tuning checked.
        const int keys[] = {low, low + 12, low + 24, low + 36, low + 48};

        double loud[std::size(keys)];
        for (std::size_t k = 0; k < std::size(keys); ++k) {
            listener.choose(index);
            const Stereo heard = listener.play({{keys[k], 100}}, held, 0.1);
            loud[k] = loudness(heard);

            // Neither the first moment nor the key's release stands out.
            const HighBand high(heard);
            // About 50 dB below the peak. Without this floor, a patch with almost nothing above 4
            // kHz would fail over a change that is inaudible.
            const double unheard = 0.003 * heard.peak();
            EXPECT_LT(high.peak(0., 0.001), 2. * std::max(high.peak(0.001, 0.04), unheard)) << keys[k];
            EXPECT_LT(high.peak(held, held + 0.01),
                      2. * std::max(high.peak(moves ? 0.1 : held - 0.1, held), unheard))
                << keys[k];
            if (has_pitch && keys[k] == 60) {
                EXPECT_NEAR(cents_off(heard, 60, 0.4, 0.9), 0., 16.);
            }
        }
        const auto [lowest, highest] = std::minmax_element(std::begin(loud), std::end(loud));
        EXPECT_LT(*highest - *lowest, 12.);

        if (category == "Basses") { // no line loses a note
            double strikes[10];
            // The patch is not chosen again between strikes, so each starts from whatever phase
            // and tail the last one left.
            for (double& strike : strikes) strike = loudness(listener.play({{low + 12, 100}}, 0.25, 0.1));
            const auto [softest, loudest] = std::minmax_element(std::begin(strikes), std::end(strikes));
            EXPECT_LT(*loudest - *softest, 4.5);
        }

        listener.choose(index);
        // The same key at velocity 50 may be at most 12 dB quieter than at 100.
        const double soft = loudness(listener.play({{keys[2], 50}}, held, 0.));
        EXPECT_GT(soft, loud[2] - 12.);

        // Whoever goes from patch to patch leaves the volume where it is.
        listener.choose(index);
        const Notes played = {{keys[1], 100}, {keys[1] + 7, 100}, {keys[2], 100}, {keys[2] + 4, 100}};
        const double chord = loudness(listener.play(played, held, 0.)); // some patches play one of its notes
        EXPECT_NEAR(chord, -15.5, 3.);

        listener.choose(index);
        const double began = processor_seconds();
        Stereo heard = listener.play(loudest, 3., 0.);
        // Processor seconds per second of sound: 0.6 s spent on these 3 s is 0.2, a fifth of a
        // core.
        const double core = (processor_seconds() - began) / 3.;
        const float peak = heard.peak();
        EXPECT_LT(peak, 1.f);
        if (category == "Pads") {
            EXPECT_GT(width(heard), -10.);
        }

        constexpr double longest = 15.;
        double rings = 0.;
        // play() ended at the release, so the count starts there. The quiet quarter is counted
        // too: a patch that stops at once rings 0.25 s, and one that is still heard after 60
        // quarters reaches 15 and fails.
        for (bool silent = false; !silent && rings < longest; rings += 0.25) {
            // listen() appends, so without clearing, the peak would be that of the held chord.
            heard = {};
            listener.listen(0.25, heard);
            silent = heard.peak() < 1e-4f;
        }
        EXPECT_LT(rings, longest);
#ifdef NDEBUG
        // Only an optimized build says something about speed.
        EXPECT_LT(core, 0.2);
#endif
        std::printf("%-20s", name.c_str());
        for (const double l : loud) std::printf("%6.1f", l);
        std::printf("%8.1f%7.1f%14.2f%6.1fs%5.1f%%\n", soft, chord, peak, rings, 100. * core);
    });
}

// Whoever steps through the patches comes back to where they began.
TEST(FactoryPatches, InitIsWhatANewInstancePlays)
{
    Listener listener{FACTORY_DATA};
    OvrinSynthesizer& synth = *listener.synth;
    const int first = synth.patches.current_patch();
    ASSERT_GE(first, 0);
    // A second instance in which no patch is ever chosen, to compare with the one that loads its
    // current patch explicitly.
    const Listener untouched{FACTORY_DATA};
    listener.choose(first);
    for (const Parameter* parameter : synth.storage.get_patch().param_ptr) {
        const Parameter& before = *untouched.synth->storage.get_patch().param_ptr[parameter->id];
        EXPECT_EQ(parameter->get_display_text(), before.get_display_text()) << parameter->get_full_name();
        EXPECT_EQ(parameter->value.i, before.value.i) << parameter->get_full_name();
    }
    synth.set_processing(false);
    synth.patches.jog_patch(true, true);
    EXPECT_EQ(synth.storage.get_patch().name, "Init Alias");
}

TEST_P(Patches, KeepWhatTheirMacrosPromise)
{
    const auto play = [&](int index, int macro) {
        listener.choose(index);
        // This has to follow choose(), which loads the patch and its macro positions anew. A macro
        // of -1 leaves them all alone.
        if (macro >= 0) listener.synth->parameters.set_parameter01(Instrument::first_macro_id + macro, 1.f);
        Stereo ignored;
        // The turned macro gets a tenth of a second before the notes. The plain sound waits just
        // as long, so both recordings line up sample by sample.
        listener.listen(0.1, ignored);
        return listener.play({{48, 100}, {55, 100}, {64, 100}}, 2., 1.);
    };
    // How much of the sound is another one, in decibels.
    const auto change = [](const Stereo& a, const Stereo& b) {
        // Choosing a patch seeds chance alike, so the difference comes from the macro. Identical
        // sounds give -120 dB, and the -20 asked for below is a hundredth of the plain sound's
        // power.
        double difference = 0., power = 1e-12;
        for (std::size_t i = 0; i < a.size(); ++i) {
            difference += std::pow(a.left[i] - b.left[i], 2.);
            power += std::pow(a.left[i], 2.);
        }
        return decibels(difference / power);
    };

    each([&](int index) {
        const ModulationMatrix& modulation = listener.synth->modulation;
        // Routings store destinations relative to their scene, so the scene's start is added
        // before looking up a parameter.
        for (int scene = 0; scene < n_scenes; ++scene)
            for (const auto* list :
                 {&patch.scene[scene].modulation_scene, &patch.scene[scene].modulation_voice})
                for (const ModulationRouting& routing : *list)
                    EXPECT_TRUE(modulation.is_valid_modulation(
                        OvrinPatch::scene_start[scene] + routing.destination_id, routing.source_id))
                        << patch.param_ptr[OvrinPatch::scene_start[scene] + routing.destination_id]
                               ->get_full_name();

        const Stereo plain = play(index, -1);
        int macros = 0;
        for (int n = 0; n < n_macros; ++n) {
            const std::string name = patch.custom_controller_label[n];
            // A dash labels a slot that the patch leaves unused, which does not count towards the
            // three macros wanted.
            if (name == "-") continue;
            ++macros;
            const Stereo turned = play(index, n);
            EXPECT_GT(change(plain, turned), -20.) << name;
            EXPECT_LT(turned.peak(), 1.f) << name;
            EXPECT_NEAR(loudness(turned), loudness(plain), 9.) << name;
        }
        EXPECT_GE(macros, patch.category == "Init" ? 0 : 3);
    });
}
