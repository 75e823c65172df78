/*
 * Plays the oscillator snapshots and LFO presets one at a time on top of the Init patch and
 * measures the result. The snapshots come from the XML that the synthesizer itself has loaded, and
 * the presets from a scan of its folders. Each sound starts with a freshly chosen Init, so that
 * nothing of the previous one remains and chance runs alike.
 */
#include "common/base/xml.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/file_list.h"
#include "common/storage/modulator_presets.h"
#include "listener.h"

#include <gtest/gtest.h>

#include <numeric>
#include <set>

// In a new patch.
static void choose(Listener& listener, const TiXmlElement& type, const TiXmlElement& snapshot)
{
    OvrinSynthesizer& synth = *listener.synth;
    OscillatorStorage& osc = synth.storage.get_patch().scene[0].osc[0];
    const auto patches = synth.storage.patch_list();
    // The patch is found by name, so its place in the list may change.
    const auto init = std::ranges::find(patches->entries, "Init", &PatchListEntry::name);
    ASSERT_NE(init, patches->entries.end());
    listener.choose(int(init - patches->entries.begin()));
    // Listener::choose() leaves processing on. It is stopped again so that the type and its
    // settings are both in place before the first block is rendered.
    synth.set_processing(false);
    osc.request_type(xml::int_attribute(type, "i").value());
    // Only a pointer is handed over, so the element must outlive apply_requests(). It belongs to
    // the synthesizer's own configuration, which does.
    osc.pending_settings = &snapshot;
    synth.apply_requests();
    synth.set_processing(true);
}

// Every snapshot of the menu of oscillators, chosen in a new patch. What fails here is wrong in the
// oscillator or in data/configuration.xml.
TEST(OscillatorSnapshots, SoundRightAtOnce)
{
    Listener listener{FACTORY_DATA};
    OvrinSynthesizer& synth = *listener.synth;
    const OscillatorStorage& osc = synth.storage.get_patch().scene[0].osc[0];
    synth.input_connected = true; // a square wave of 1500 Hz
    // One period fills one block, so the same buffer joins up with itself however often it is
    // read.
    for (auto& channel : synth.input)
        for (int i = 0; i < BLOCK_SIZE; ++i) channel[i] = i < BLOCK_SIZE / 2 ? 0.3f : -0.3f;

    const TiXmlElement& menu = *synth.storage.configuration->get_snapshot_section("osc");
    for (const TiXmlElement& type : xml::children(menu, "type"))
        for (const TiXmlElement& snapshot : xml::children(type, "snapshot")) {
            SCOPED_TRACE(xml::text_attribute(type, "name") + ": " + xml::text_attribute(snapshot, "name"));
            choose(listener, type, snapshot);
            const Stereo heard = listener.play({{57, 100}}, 0.5, 0.);

            for (int n = 0; n < n_osc_params; ++n) {
                // The limits are read after the snapshot was chosen, because what a parameter is
                // depends on the oscillator's type.
                const Parameter& parameter = osc.p[n];
                const auto wanted = xml::float_attribute(snapshot, ("p" + std::to_string(n)).c_str());
                // A snapshot need not give every parameter.
                if (!wanted) continue;
                const bool is_float = parameter.value_kind == ValueKind::floating;
                // The number in the menu is checked, not the value that the parameter ended up
                // with. Whole-number limits are converted so that both kinds compare as floats.
                EXPECT_GE(*wanted, is_float ? parameter.min_value.f : float(parameter.min_value.i)) << n;
                EXPECT_LE(*wanted, is_float ? parameter.max_value.f : float(parameter.max_value.i)) << n;
            }
            EXPECT_GT(loudness(heard), -35.);
            EXPECT_LT(loudness(heard), -11.);
            EXPECT_LT(heard.peak(), 0.4f);
        }
}

// Drums, plucks and words end by themselves, however long the key is held.
TEST(OscillatorSnapshots, AreStruckWhereTheyAreNamedSo)
{
    Listener listener{FACTORY_DATA};
    const TiXmlElement& menu = *listener.synth->storage.configuration->get_snapshot_section("osc");
    // Names are taken out as they are met, so a renamed or missing snapshot is left over and fails
    // the last check. A second snapshot of the same name would be skipped.
    std::set<std::string> struck = {"Talking", "Harp", "Marimba", "Kick Drum", "Snare Drum", "Hi-Hat"};
    for (const TiXmlElement& type : xml::children(menu, "type"))
        for (const TiXmlElement& snapshot : xml::children(type, "snapshot")) {
            const std::string name = xml::text_attribute(snapshot, "name");
            if (struck.erase(name) == 0) continue;
            choose(listener, type, snapshot);
            const Stereo heard = listener.play({{57, 100}}, 5., 0.);
            const auto third = std::ptrdiff_t(heard.size() / 3);
            const auto power = [](auto from, auto to) { return std::inner_product(from, to, from, 0.); };
            // The last third, about 1.7 s, must hold less than a hundredth of the first third's
            // energy. Complete silence fails as well, since 0 is not less than 0.
            EXPECT_LT(power(heard.left.end() - third, heard.left.end()),
                      0.01 * power(heard.left.begin(), heard.left.begin() + third))
                << name;
        }
    EXPECT_TRUE(struck.empty());
}

// Likewise, every preset of the LFO menu: it moves the pitch that it is routed to.
TEST(ModulatorPresets, MoveWhatTheyAreRoutedTo)
{
    Listener listener{FACTORY_DATA};
    OvrinStorage& storage = listener.synth->storage;
    const auto patches = storage.patch_list();
    const auto init = std::ranges::find(patches->entries, "Init", &PatchListEntry::name);
    ASSERT_NE(init, patches->entries.end());
    const auto play_with = [&](const std::filesystem::path& preset) {
        listener.choose(int(init - patches->entries.begin()));
        if (!preset.empty()) {
            EXPECT_TRUE(ModulatorPresetLibrary::loadPresetFile(preset, storage, 0, 0));
        }
        const Parameter& pitch = storage.get_patch().scene[0].pitch;
        // The reference without a preset makes the same call with 0.5, so that both recordings go
        // the same way and differ only by depth and shape.
        listener.synth->modulation.set_modulation_depth01(pitch.id, ms_lfo1, preset.empty() ? 0.5f : 0.6f);
        return listener.play({{57, 100}}, 2., 0.);
    };

    const Stereo still = play_with({});
    int presets = 0;
    for (const auto& category : ModulatorPresetLibrary::scanPresetFolders(storage))
        for (const auto& preset : category.presets) {
            ++presets;
            const Stereo heard = play_with(preset.path);
            // The mean square of the difference on the left channel; -30 dB is 0.001.
            double difference = 0.;
            for (std::size_t i = 0; i < still.size(); ++i)
                difference += std::pow(heard.left[i] - still.left[i], 2.) / double(still.size());
            EXPECT_GT(decibels(difference), -30.) << category.path << ": " << preset.name;
        }
    // A scan that finds nothing would otherwise pass.
    EXPECT_GE(presets, 24);
}
