/*
 * Plays snapshots of the effect menu in one slot and measures how loud, how changed and how high
 * in its peaks the result is. The fixture builds a storage on the factory data, an effect place on
 * its first slot and a chord for each side. For each snapshot the test calls choose, which
 * requests the setting and compares the parameters with it, and then play, which runs about three
 * seconds of the chord through the effect. The same place serves them all, so an effect is also
 * tested on taking over from the one before.
 */
#include "../support/temporary_folder.h"
#include "common/base/xml.h"
#include "common/effects/effect_slot.h"
#include "common/effects/effect_types.h"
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
            // Side 1 lies 0.3 Hz higher, times the harmonic, so the sides drift apart slowly. With
            // amplitudes of 0.08 / harmonic the 24 sines add up to 0.66 at most, which leaves room
            // below the peak limit of 1.
            const double step = 2. * std::numbers::pi * (hertz + 0.3 * side) * harmonic / 44100.;
            for (std::size_t i = 0; i < samples.size(); ++i)
                samples[i] += float(0.08 * std::sin(step * double(i)) / harmonic);
        }
    return samples;
}

struct Level
{
    double decibels; // over the input, in the second half
    double changed;  // how much of it is another sound than the input
    float peak;
};

class EffectSnapshots : public testing::Test
{
protected:
    // The members are built in this order and taken down in reverse: storage is given the folder's
    // path, and slot and place refer to storage.
    TemporaryFolder user;
    OvrinStorage storage{{FACTORY_DATA, user.path().string()}};
    FxStorage& slot = storage.get_patch().fx[0];
    EffectSlot place{storage, slot};

    EffectSnapshots() { storage.temposyncratio = storage.temposyncratio_inv = 1.f; } // 120 beats a minute

    // As the menu does.
    void choose(int type, const TiXmlElement& snapshot)
    {
        const EffectSetting setting = EffectSetting::read(type, snapshot);
        place.request(setting);
        place.finish();
        for (int n = 0; n < n_fx_params; ++n) {
            if (!setting.controls[n].number) continue;
            const Parameter& parameter = slot.p[n];
            EXPECT_NE(parameter.control_type, 0) << n;
            const float taken = parameter.value_kind == ValueKind::floating ? float(parameter.value.f)
                                                                            : float(parameter.value.i);
            EXPECT_EQ(taken, float(*setting.controls[n].number)) << n;
            const std::string off = "p" + std::to_string(n) + "_deactivated";
            // A missing attribute is equal to no number and so counts as not deactivated.
            EXPECT_EQ(parameter.deactivated, xml::int_attribute(snapshot, off.c_str()) == 1) << n;
        }
    }

    Level play()
    {
        double power_in = 0., power_out = 0., difference = 0.;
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
                // Nothing is counted in the first half, which gives the effect time to build up.
                return block < blocks / 2 ? 0. : sum;
            };
            power_in += power();
            // Writes over sides, so the input's power has to be taken before this and the output's
            // after it.
            place.process(sides[0], sides[1], true);
            power_out += power();
            for (int side = 0; side < 2 && block >= blocks / 2; ++side)
                for (int i = 0; i < BLOCK_SIZE; ++i)
                    difference += std::pow(sides[side][i] - chord[side][block * BLOCK_SIZE + i], 2.);
            for (const auto& side : sides)
                for (float sample : side)
                    peak = std::max(peak, std::isfinite(sample) ? std::abs(sample) : INFINITY);
        }
        // Both levels are relative to the input: 0 dB is as loud as the chord, and a chord left
        // untouched gives a change of minus infinity.
        return {10. * std::log10(power_out / power_in), 10. * std::log10(difference / power_in), peak};
    }

    const std::vector<float> chord[2] = {make_chord(0), make_chord(1)};
};
}

TEST_F(EffectSnapshots, SoundRightAtOnce)
{
    double softest_send = INFINITY, loudest_send = -INFINITY;
    for (const TiXmlElement& type : xml::children(*storage.configuration->get_snapshot_section("fx"), "type"))
        for (const TiXmlElement& snapshot : xml::children(type, "snapshot")) {
            SCOPED_TRACE(xml::text_attribute(type, "name") + ": " + xml::text_attribute(snapshot, "name"));
            const int number = xml::int_attribute(type, "i").value();
            if (!effect_description(number)) continue;
            choose(number, snapshot);

            const auto [decibels, changed, peak] = play();
            EXPECT_GT(decibels, -12.);
            EXPECT_LT(decibels, 7.);
            EXPECT_LT(peak, 1.f);
            const std::string name = xml::text_attribute(snapshot, "name");
            // Flat may leave the sound as it is; the others have to change it by more than a
            // thousandth of the input's power.
            if (name != "Flat") {
                EXPECT_GT(changed, -30.);
            }
            if (name.ends_with("for Sends")) {
                softest_send = std::min(softest_send, decibels);
                loudest_send = std::max(loudest_send, decibels);
            }
        }
    EXPECT_LT(loudest_send - softest_send, 6.)
        << "whoever tries one after the other turns the send each time";
}
