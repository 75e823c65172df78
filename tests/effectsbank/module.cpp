// The built module, as a host loads it.
#include "module.h"
#include "offline_host.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace host;

static constexpr ParamID type = 887087884, size = 720135340; // as projects know them

TEST(EffectsBankModule, IsFoundByItsId)
{
    Module module(EFFECTS_BANK);
    PClassInfo info;
    ASSERT_EQ(module.factory().getClassInfo(0, &info), kResultOk);
    // 32 hexadecimal digits and the null at the end.
    char id[33] = {};
    FUID::fromTUID(info.cid).toString(id);
    EXPECT_STREQ(id, "ABCDEF019182FAEB4D7276514F465842");
    EXPECT_STREQ(info.name, "OvrinEffectsBank");
}

TEST(EffectsBankModule, SoundsAsItWasSaved)
{
    // The input sounds for 4800 samples of the 48000 rendered, so the stretch that energy() sums
    // up, from 9600 on, holds only what rings on.
    const auto play = [](OfflineHost& host) {
        host.input.assign(2, std::vector<float>(4800));
        for (auto& channel : host.input)
            for (int i = 0; i < 4800; ++i) channel[i] = float(std::sin(0.05 * i));
        return host.render(48000);
    };
    OfflineHost host(EFFECTS_BANK), reopened(EFFECTS_BANK);
    // The eleventh of 24 choices, which lie 1 / 23 apart.
    constexpr double reverb2 = 10. / 23.;
    host.input.resize(2);
    host.parameter(0, type, reverb2);
    host.parameter(0, size, 0.9);
    // A short call brings the new values to the plug-in before its state is taken.
    host.render(64);

    reopened.load_state(host.state());
    EXPECT_NEAR(reopened.controller().getParamNormalized(type), reverb2, 1e-6);
    EXPECT_NEAR(reopened.controller().getParamNormalized(size), 0.9, 1e-6);
    const Audio expected = play(host), heard = play(reopened);
    const auto energy = [](const Audio& audio) { // of the reverb's tail
        double sum = 0.;
        for (std::size_t i = 9600; i < 24000; ++i) sum += double(audio[0][i]) * audio[0][i];
        return sum;
    };
    EXPECT_GT(energy(heard), 0.1);
    // The energies may differ by one percent. The tails needn't agree sample by sample.
    EXPECT_NEAR(energy(heard) / energy(expected), 1., 0.01);
}
