// What a host hears, and when.
#include "effectsbank/front_end.h"
#include "../gui/support/messages.h"
#include "../support/empty_installation.h"
#include "../vst3/call.h"

#include "pluginterfaces/gui/iplugview.h"

#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <map>
#include <thread>

using Layout = FxBankParameterLayout;

namespace
{
// Knows what it was told, and nothing else. It has locks of its own, and so must not be called under ours.
class EffectsBankFrontEnd : public testing::Test, public host::HostObject<host::IComponentHandler>
{
protected:
    EmptyInstallation folder;
    // The front end gets this same processor through its function, so tests can change it behind
    // the host's back.
    std::shared_ptr<OvrinfxAudioProcessor> bank = std::make_shared<OvrinfxAudioProcessor>(folder.folders());
    // With false the pointer takes over the reference that a new object starts with, instead of
    // adding another.
    vst3::IPtr<vst3::FxBankFrontEnd> plugin{new vst3::FxBankFrontEnd([this] { return bank; }), false};
    // Changes only by what the plug-in tells and by the host's own automation. A value that
    // changes without notice therefore differs in expect_current_values.
    std::map<host::ParamID, double> known;
    int latency = 0;
    const std::thread::id window_thread = std::this_thread::get_id();

    EffectsBankFrontEnd()
    {
        plugin->initialize(nullptr);
        plugin->setComponentHandler(this);
        host::ProcessSetup setup{host::kOffline, host::kSample32, 512, 48000.};
        plugin->setupProcessing(setup);
        plugin->setActive(true);
        read_values();
    }

    void read_values()
    {
        for (int i = 0; i < Layout::count; ++i) {
            const auto id = FxBankParameters::id(i);
            known[id] = plugin->getParamNormalized(id);
        }
    }
    void expect_current_values()
    {
        for (const auto& [id, value] : known)
            EXPECT_FLOAT_EQ(float(value), float(plugin->getParamNormalized(id))) << id;
    }

    // Automation reaches the sound; the window's side hears of it later, as of what the plug-in has changed.
    void play(int samples, std::initializer_list<std::pair<int, double>> automation = {})
    {
        host::Call call(samples);
        for (const auto& [parameter, value] : automation) {
            call.changes.add(FxBankParameters::id(parameter), 0, value);
            // The host knows its own automation, so the plug-in needn't tell it.
            known[FxBankParameters::id(parameter)] = value;
        }
        host::ParameterChanges changed;
        call.data.outputParameterChanges = &changed;
        // The sound runs on a thread of its own, as in a host. A call to the handler from there
        // would fail the check of the thread in expect_to_be_free.
        std::async(std::launch::async, [&] { plugin->process(call.data); }).wait();
        for (auto& queue : changed.queues) {
            known[queue.getParameterId()] = queue.points.back().second;
            // The window's side learns the last value of each queue here, on the window's thread.
            plugin->setParamNormalized(queue.getParameterId(), queue.points.back().second);
        }
    }

    // Runs in each call that the host gets from the plug-in. The lock is tried from another
    // thread, since a thread that already holds a mutex can't find out by trying it again.
    void expect_to_be_free()
    {
        EXPECT_EQ(std::this_thread::get_id(), window_thread);
        const auto lock_is_free = [this] { // within a second: others hold it for moments
            bool is_free = false;
            for (int i = 0; i < 1000 && !is_free; ++i) {
                is_free = bool(std::unique_lock(bank->storage.patch_mutex, std::try_to_lock));
                std::this_thread::sleep_for(std::chrono::milliseconds(!is_free));
            }
            return is_free;
        };
        EXPECT_TRUE(std::async(std::launch::async, lock_is_free).get());
    }
    host::tresult PLUGIN_API beginEdit(host::ParamID) override { return expect_to_be_free(), 0; }
    host::tresult PLUGIN_API endEdit(host::ParamID) override { return expect_to_be_free(), 0; }
    host::tresult PLUGIN_API performEdit(host::ParamID id, double value) override
    {
        known[id] = value;
        return expect_to_be_free(), 0;
    }
    host::tresult PLUGIN_API restartComponent(host::int32 flags) override
    {
        // One call can carry several flags, so each is looked at by itself.
        if (flags & host::kParamValuesChanged) read_values();
        if (flags & host::kLatencyChanged) latency = int(plugin->getLatencySamples());
        return expect_to_be_free(), 0;
    }
};
}

TEST_F(EffectsBankFrontEnd, TellsNewValuesWithTheCallThatBringsThem)
{
    for (int type = fxt_delay; type < n_fx_types; ++type) {
        const float position = float(type - 1) / (n_fx_types - 2);
        play(64, {{Layout::type, position}, {3, 0.7}});
        expect_current_values();
        play(64, {{5, 0.2}}); // which the type's own value mustn't replace
        // One more call, in which a late default of the new type would show up.
        play(64);
        expect_current_values();
        EXPECT_FLOAT_EQ(float(known[FxBankParameters::id(5)]), 0.2f);
    }
    // These changes come from inside the bank and without any sound running, so the handler has to
    // hear of them at once.
    bank->resetFxType(fxt_vocoder);
    expect_current_values();
    bank->set_parameter(2, 0.4f);
    bank->set_feature(2, deactivated_bit, true);
    expect_current_values();
}

TEST_F(EffectsBankFrontEnd, TellsItsLatencyOnTheWindowsThread)
{
    play(64);
    EXPECT_EQ(latency, 0);
    play(100);
    // The call of 100 samples brings a delay of one block, and the host must know by the time play
    // returns.
    EXPECT_EQ(latency, BLOCK_SIZE);
}

TEST_F(EffectsBankFrontEnd, PlaysCallsLongerThanAnnounced)
{
    const auto render = [this](int length) {
        // Done before each rendering so that both begin alike, or they couldn't be equal sample by
        // sample.
        plugin->setProcessing(false);
        std::vector<float> heard;
        for (int at = 0; at < 96000; at += length) {
            host::Call call(length);
            for (auto& channel : call.memory)
                for (int i = 0; i < length; ++i) channel[i] = float(std::sin(0.03 * (at + i)));
            call.data.inputs = call.data.outputs; // in place
            call.data.numInputs = 1;
            call.data.processMode = host::kOffline;
            plugin->process(call.data);
            heard.insert(heard.end(), call.memory[1].begin(), call.memory[1].end());
        }
        return heard;
    };
    bank->resetFxType(fxt_eq);
    render(96000); // the effect before fades out
    // One call of 96000 samples, where 512 were announced, against 200 calls of 480.
    EXPECT_EQ(render(96000), render(480));
}

TEST_F(EffectsBankFrontEnd, MayEndUnderItsOpenWindow)
{
    const auto view = owned(plugin->createView(host::ViewType::kEditor));
    vst3::ViewRect size;
    EXPECT_EQ(view->getSize(&size), vst3::kResultOk);
    EXPECT_EQ(size.getWidth(), 650);
    plugin->terminate();
    plugin = nullptr;
    // Gives up the test's own share. With the plug-in gone too, the open view has to keep the bank
    // alive.
    const std::weak_ptr still_there = std::exchange(bank, {});
    ASSERT_FALSE(still_there.expired());
    still_there.lock()->resetFxType(fxt_phaser);
    // The window gets time to show the new effect while nothing but itself holds the bank.
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(100);
    while (std::chrono::steady_clock::now() < end) handle_messages();
}
