#include "../support/temporary_folder.h"
#include "common/base/xml.h"
#include "common/effects/effect_types.h"
#include "common/patch/slot_types.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/storage.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

// Every snapshot of the effect menu, played as a musician would meet it: chosen while a chord sounds. What
// fails here is wrong in the effect or in data/configuration.xml.

namespace
{
constexpr int blocks = 3 * 44100 / BLOCK_SIZE;

// Three notes with some harmonics, a little apart on both sides.
std::vector<float> make_chord(int side)
{
    std::vector<float> samples(blocks * BLOCK_SIZE);
    for (double hertz : {220., 277.2, 329.6})
        for (int harmonic = 1; harmonic <= 8; ++harmonic) {
            const double step = 2. * std::numbers::pi * (hertz + 0.3 * side) * harmonic / 44100.;
            for (std::size_t i = 0; i < samples.size(); ++i)
                samples[i] += float(0.08 * std::sin(step * double(i)) / harmonic);
        }
    return samples;
}

struct Level
{
    double decibels; // over the input, in the second half
    float peak;
};

class EffectSnapshots : public testing::Test
{
protected:
    TemporaryFolder user;
    OvrinStorage storage{{FACTORY_DATA, user.path().string()}};
    FxStorage& slot = storage.get_patch().fx[0];

    EffectSnapshots() { storage.temposyncratio = storage.temposyncratio_inv = 1.f; } // 120 beats a minute

    // As the menu does. Null for a type that isn't built.
    std::unique_ptr<Effect> choose(int type, const TiXmlElement& snapshot)
    {
        slot.type.value.i = type;
        if (!effect_description(type)) return nullptr;
        declare_effect(slot, {.set_defaults = true});
        for (int n = 0; n < n_fx_params; ++n) {
            const std::string name = "p" + std::to_string(n);
            Parameter& parameter = slot.p[n];
            if (parameter.value_kind == ValueKind::floating)
                parameter.value.f =
                    float(xml::float_attribute(snapshot, name.c_str()).value_or(parameter.value.f));
            else
                parameter.value.i = xml::int_attribute(snapshot, name.c_str()).value_or(parameter.value.i);
            parameter.temposync = xml::int_attribute(snapshot, (name + "_temposync").c_str()) == 1;
            parameter.extend_range = xml::int_attribute(snapshot, (name + "_extend_range").c_str()) == 1;
            parameter.deactivated = xml::int_attribute(snapshot, (name + "_deactivated").c_str()) == 1;
            if (!snapshot.Attribute(name)) continue;
            EXPECT_NE(parameter.control_type, 0) << name;
            const bool is_float = parameter.value_kind == ValueKind::floating;
            EXPECT_TRUE(is_float ? parameter.value.f >= parameter.min_value.f &&
                                       parameter.value.f <= parameter.max_value.f
                                 : parameter.value.i >= parameter.min_value.i &&
                                       parameter.value.i <= parameter.max_value.i)
                << name;
        }
        storage.get_patch().copy_global_values(storage.get_patch().global_values());
        auto effect = create_effect(type, &storage, &slot, storage.get_patch().global_values());
        effect->init();
        return effect;
    }

    Level play(Effect& effect)
    {
        double power_in = 0., power_out = 0.;
        float peak = 0.f;
        for (int block = 0; block < blocks; ++block) {
            alignas(16) float sides[2][BLOCK_SIZE];
            for (int side = 0; side < 2; ++side) {
                std::copy_n(&chord[side][block * BLOCK_SIZE], BLOCK_SIZE, sides[side]);
                std::copy_n(sides[side], BLOCK_SIZE, storage.audio_in_non_os[side]); // for the vocoder
            }
            const auto power = [&] {
                double sum = 0.;
                for (const auto& side : sides)
                    for (float sample : side) sum += sample * sample;
                return block < blocks / 2 ? 0. : sum;
            };
            power_in += power();
            effect.process_with_ringout(sides[0], sides[1], true);
            power_out += power();
            for (const auto& side : sides)
                for (float sample : side)
                    peak = std::max(peak, std::isfinite(sample) ? std::abs(sample) : INFINITY);
        }
        return {10. * std::log10(power_out / power_in), peak};
    }

    const std::vector<float> chord[2] = {make_chord(0), make_chord(1)};
};
}

TEST_F(EffectSnapshots, SoundRightAtOnce)
{
    for (const TiXmlElement& type : xml::children(*storage.configuration->get_snapshot_section("fx"), "type"))
        for (const TiXmlElement& snapshot : xml::children(type, "snapshot")) {
            SCOPED_TRACE(xml::text_attribute(type, "name") + ": " + xml::text_attribute(snapshot, "name"));
            const auto effect = choose(xml::int_attribute(type, "i").value(), snapshot);
            if (!effect) continue;

            const auto [decibels, peak] = play(*effect);
            EXPECT_GT(decibels, -18.);
            EXPECT_LT(decibels, 10.);
            EXPECT_LT(peak, 3.f);
        }
}
