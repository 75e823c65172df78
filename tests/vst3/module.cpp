// The built module, as a host loads it.
#include "module.h"
#include "offline_host.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace host;

static constexpr ParamID osc1_type = 116, osc1_retrigger = 127, osc_drift = 155; // of scene A

// Looks at the range from `from` up to but not including `to`; an empty one gives 0.
static float peak(const std::vector<float>& samples, std::size_t from, std::size_t to)
{
    float highest = 0.f;
    for (std::size_t i = from; i < to; ++i) highest = std::max(highest, std::abs(samples[i]));
    return highest;
}

TEST(Module, TellsHostsWhatItIs)
{
    Module module(OVRIN_MODULE);
    void* found = nullptr;
    ASSERT_EQ(module.factory().queryInterface(IPluginFactory2::iid, &found), kResultOk);
    // queryInterface has already counted a reference; owned() takes it over without adding
    // another.
    const auto factory = owned(static_cast<IPluginFactory2*>(found));
    ASSERT_EQ(factory->countClasses(), 1);
    PClassInfo2 info;
    ASSERT_EQ(factory->getClassInfo2(0, &info), kResultOk);
    // 32 hex digits and the terminating zero.
    char id[33] = {};
    FUID::fromTUID(info.cid).toString(id);
    EXPECT_STREQ(id, "8F1C5A3E27B94D60A4E3071DC95B62F8") << "projects find the synthesizer by this id";
    EXPECT_STREQ(info.category, "Audio Module Class");
    EXPECT_STREQ(info.subCategories, "Instrument|Synth");
    EXPECT_STREQ(info.name, "Ovrin");
    EXPECT_STREQ(info.sdkVersion, "VST 3.6.12");
    EXPECT_EQ(factory->getClassInfo2(1, &info), kInvalidArgument);
    // found still points to the factory here, so the null below shows that the refused call
    // cleared it.
    EXPECT_EQ(factory->createInstance(info.cid, nullptr, &found), kInvalidArgument);
    EXPECT_EQ(found, nullptr);
}

// However the host cuts the time into calls, the music is the same to the last bit.
TEST(Module, PlaysTheSameInEveryBufferSize)
{
    Audio expected;
    // The first pass, 512, sets the reference for the others. Neither 3001 nor 12000 is a multiple
    // of any size but 1, so the second note and the end don't fall on the calls' borders.
    for (const int size : {512, 1, 7, 64, 4096}) {
        OfflineHost host(OVRIN_MODULE, {.block_size = size});
        host.controller().setParamNormalized(osc1_type, 0.005 + 0.99 / 11.); // a sine
        host.controller().setParamNormalized(osc1_retrigger, 1.); // else every note starts somewhere else
        host.note(1000, 60, 100, 6000);
        host.note(3001, 67, 80, 2000);
        const Audio audio = host.render(12000);
        if (expected.empty()) {
            expected = audio;
            // Two silent renders would be equal too, so the reference must be quiet before sample
            // 1000 and sound after it.
            EXPECT_LT(peak(audio[0], 0, 1000), 1e-6f);
            EXPECT_GT(peak(audio[0], 1000, 3000), 0.01f);
        }
        EXPECT_EQ(audio, expected) << "calls of " << size << " samples";
    }
}

TEST(Module, RestoresItsState)
{
    OfflineHost host(OVRIN_MODULE);
    host.controller().setParamNormalized(osc_drift, 0.25);
    const auto state = host.state();
    // Another value, so that the 0.25 below can only come from the loaded state.
    host.controller().setParamNormalized(osc_drift, 0.75);
    host.load_state(state);
    EXPECT_FLOAT_EQ(float(host.controller().getParamNormalized(osc_drift)), 0.25f);
    EXPECT_TRUE(host.state() == state) << "a project that was only opened looks changed";
}

// Hosts may keep an instance active and ask for no sound, for hours.
TEST(Module, SavesATypeThatNoBlockHasPlayedYet)
{
    OfflineHost host(OVRIN_MODULE), reopened(OVRIN_MODULE);
    // Lets the instance play once; the type set afterwards meets no further render before its
    // state is taken.
    host.render(64);
    const double sine = 0.005 + 0.99 / 11.;
    host.controller().setParamNormalized(osc1_type, sine);
    reopened.load_state(host.state());
    EXPECT_FLOAT_EQ(float(reopened.controller().getParamNormalized(osc1_type)), float(sine));
}
