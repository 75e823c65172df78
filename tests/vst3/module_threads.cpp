// The host's window thread works on an instance while its audio thread plays it.
#include "offline_host.h"
#include "platform/files.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <future>
#include <thread>

using namespace host;

TEST(ModuleThreads, HostsEditSaveAndLoadWhileTheMusicPlays)
{
    constexpr ParamID volume = 2, scene_mode = 4, osc1_type = 116, osc1_octave = 117, cutoff = 200;
    OfflineHost host(OVRIN_MODULE, {.block_size = 64});
    IEditController& controller = host.controller();
    controller.setParamNormalized(osc1_type, 0.005 + 0.99 / 11.); // a sine
    // Holds the sine; it is loaded again and again during the run and compared at the end.
    const auto start = host.state();

    // Both threads touch these flags, so they are atomic. playing is cleared after the last render
    // and ends the loop below; sane only ever turns false, so one bad sample is enough.
    std::atomic<bool> playing{true}, sane{true};
    std::thread audio([&] {
        for (int i = 0; i < 150; ++i) {
            host.note(0, 40 + i % 40, 100, 1500);
            for (const auto& channel : host.render(1000))
                for (const float sample : channel)
                    if (!std::isfinite(sample) || std::fabs(sample) > 8.f) sane = false;
        }
        playing = false;
    });
    for (int i = 0; playing; ++i) {
        String128 text;
        // The cast gives the list a single element type, without which it could not be deduced.
        for (const ParamID id : {volume, scene_mode, osc1_octave, cutoff, ParamID(20480)}) {
            controller.setParamNormalized(id, i % 10 / 10.);
            controller.getParamStringByValue(id, controller.getParamNormalized(id), text);
        }
        // Goes through the twelve types, one for every 20 passes: pass 25 gives 25 / 20 = 1, the
        // sine. Saving and loading follow 5 and 10 passes later.
        if (i % 20 == 5) controller.setParamNormalized(osc1_type, 0.005 + 0.99 * (i / 20 % 12) / 11.);
        if (i % 20 == 10) host.state();
        if (i % 20 == 15) host.load_state(start);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // From here on this thread alone uses the host.
    audio.join();
    EXPECT_TRUE(sane);
    host.load_state(start);
    host.render(64);
    EXPECT_EQ(host.state(), start);
}

TEST(ModuleThreads, InstancesAtDifferentRatesPlayAsIfAlone)
{
    const auto piano =
        platform::read_file(OVRIN_MODULE "/../OvrinData/patches_factory/Keys/Tine Parlour.fxp");
    ASSERT_TRUE(piano);
    // Each call makes its own host; the calls share only the file's bytes, which they just read.
    const auto play = [&](double rate) {
        OfflineHost host(OVRIN_MODULE, {.sample_rate = rate});
        host.load_state(std::span(*piano).subspan(60));
        for (const int key : {48, 55, 64}) host.note(0, key, 100, std::int64_t(0.5 * rate));
        return host.render(std::int64_t(rate));
    };
    const double rates[] = {44100., 48000., 96000.};
    std::vector<Audio> alone;
    std::vector<std::future<Audio>> together;
    // Played one after another, before any other thread starts, as the reference.
    for (const double rate : rates) alone.push_back(play(rate));
    // With the default policy std::async could put the work off until get(), and the instances
    // would not overlap.
    for (const double rate : rates) together.push_back(std::async(std::launch::async, play, rate));
    for (std::size_t i = 0; i < std::size(rates); ++i)
        EXPECT_TRUE(together[i].get() == alone[i]) << "at " << rates[i] << " Hz";
}
