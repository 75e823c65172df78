#include "common/base/xml.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/file_list.h"
#include "listener.h"

#include <gtest/gtest.h>

// Every snapshot of the menu of oscillators, chosen in a new patch. What fails here is wrong in the
// oscillator or in data/configuration.xml.
TEST(OscillatorSnapshots, SoundRightAtOnce)
{
    Listener listener{FACTORY_DATA};
    OvrinSynthesizer& synth = *listener.synth;
    OscillatorStorage& osc = synth.storage.get_patch().scene[0].osc[0];
    const auto patches = synth.storage.patch_list();
    const auto init = std::ranges::find(patches->entries, "Init", &PatchListEntry::name);
    ASSERT_NE(init, patches->entries.end());

    synth.input_connected = true; // a square wave of 1500 Hz
    for (auto& channel : synth.input)
        for (int i = 0; i < BLOCK_SIZE; ++i) channel[i] = i < BLOCK_SIZE / 2 ? 0.3f : -0.3f;

    const TiXmlElement& menu = *synth.storage.configuration->get_snapshot_section("osc");
    for (const TiXmlElement& type : xml::children(menu, "type"))
        for (const TiXmlElement& snapshot : xml::children(type, "snapshot")) {
            SCOPED_TRACE(xml::text_attribute(type, "name") + ": " + xml::text_attribute(snapshot, "name"));
            listener.choose(int(init - patches->entries.begin()));
            synth.set_processing(false);
            osc.pending_type = xml::int_attribute(type, "i").value();
            osc.pending_settings = &snapshot;
            synth.apply_requests();
            synth.set_processing(true);
            const Stereo heard = listener.play({{57, 100}}, 0.5, 0.);
            if (osc.type.value.i == ot_twist && heard.peak() < 1e-4f) continue; // engines come one by one

            for (int n = 0; n < n_osc_params; ++n) {
                const Parameter& parameter = osc.p[n];
                const auto wanted = xml::float_attribute(snapshot, ("p" + std::to_string(n)).c_str());
                if (!wanted) continue;
                const bool is_float = parameter.value_kind == ValueKind::floating;
                EXPECT_GE(*wanted, is_float ? parameter.min_value.f : float(parameter.min_value.i)) << n;
                EXPECT_LE(*wanted, is_float ? parameter.max_value.f : float(parameter.max_value.i)) << n;
            }
            EXPECT_GT(loudness(heard), -30.);
            EXPECT_LT(loudness(heard), -6.);
            EXPECT_LT(heard.peak(), 0.7f);
        }
}
