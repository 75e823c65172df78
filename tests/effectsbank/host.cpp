// What a host hears of the built module, and when.
#include "../vst3/call.h"
#include "common/dsp/block_size.h"
#include "effectsbank/host_parameters.h"
#include "offline_host.h"

#include "pluginterfaces/gui/iplugview.h"

#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <map>
#include <thread>

using namespace host;
using Layout = FxBankParameterLayout;

namespace
{
// Knows what it was told, and nothing else. It wants to be called on the thread of its windows only.
class EffectsBankHost : public testing::Test, public HostObject<IComponentHandler>
{
protected:
    // The controller and the processor are taken from host, so it has to stay declared before
    // them: members are built in this order, and the processor's reference is given back before
    // the instance ends.
    OfflineHost host{EFFECTS_BANK};
    IEditController& controller = host.controller();
    const FUnknownPtr<IAudioProcessor> processor{&host.instance()};
    std::vector<ParamID> ids;
    // Normalized values as a host believes them to be. They begin as the defaults and change
    // through automation, through what process() puts out and through performEdit.
    std::map<ParamID, double> known;
    // Zero until restartComponent brings kLatencyChanged, so a test can wait for a value other
    // than zero or set it back to see whether another notice comes.
    int latency = 0;
    const std::thread::id windowThread = std::this_thread::get_id();

    // ids keeps the order of the controller, so the tests can name a parameter by its place in
    // Layout and leave the translation to the number a project stores to this list.
    EffectsBankHost()
    {
        controller.setComponentHandler(this);
        for (int32 i = 0; i < controller.getParameterCount(); ++i) {
            ParameterInfo info;
            controller.getParameterInfo(i, info);
            ids.push_back(info.id);
            known[info.id] = info.defaultNormalizedValue;
        }
    }
    // The controller outlives this body, as host is a member. It must forget the handler before
    // the object it points to is gone.
    ~EffectsBankHost() override { controller.setComponentHandler(nullptr); }

    // Automation reaches the sound; the window's side hears of it later, as of what the plug-in has changed.
    void play(int samples, std::initializer_list<std::pair<int, double>> automation = {})
    {
        Call call(samples);
        for (const auto& [parameter, value] : automation) {
            call.changes.add(ids[std::size_t(parameter)], 0, value);
            known[ids[std::size_t(parameter)]] = value;
        }
        ParameterChanges changed;
        call.data.outputParameterChanges = &changed;
        // process() runs on a thread of its own, so a call to the handler from within it would
        // fail the check in hear(). Waiting for the end makes it right to read the queues below
        // without a lock.
        std::async(std::launch::async, [&] { processor->process(call.data); }).wait();
        for (auto& queue : changed.queues) {
            // The last point of a queue is the value at the end of the call. The controller is
            // told on this thread, as the host has to carry values from the sound to the window's
            // side.
            known[queue.getParameterId()] = queue.points.back().second;
            controller.setParamNormalized(queue.getParameterId(), queue.points.back().second);
        }
    }

    tresult hear()
    {
        EXPECT_EQ(std::this_thread::get_id(), windowThread);
        return kResultOk;
    }
    tresult PLUGIN_API beginEdit(ParamID) override { return hear(); }
    tresult PLUGIN_API endEdit(ParamID) override { return hear(); }
    tresult PLUGIN_API performEdit(ParamID id, double value) override
    {
        known[id] = value;
        return hear();
    }
    tresult PLUGIN_API restartComponent(int32 flags) override
    {
        // The flags are a mask that may hold other changes too. The latency is asked for within
        // the notice, so it has to be valid by then.
        if (flags & kLatencyChanged) latency = int(processor->getLatencySamples());
        return hear();
    }
};
}

// A new host that loads the project sees the same values.
TEST_F(EffectsBankHost, HearsNewValuesWithTheCallThatBringsThem)
{
    for (int type = fxt_delay; type < n_fx_types; ++type) {
        SCOPED_TRACE(type);
        // Types count from 1, so type 1 lies at position 0 and n_fx_types - 1 at 1. The type and
        // the value at place 3 come in the same call, and the value must outlast the defaults of
        // the type.
        play(64, {{Layout::type, float(type - 1) / (n_fx_types - 2)}, {3, 0.7}});
        play(64, {{5, 0.2}}); // which the type's own value mustn't replace
        // A call without automation collects what the plug-in reports late, before the values are
        // compared.
        play(64);
        EXPECT_FLOAT_EQ(float(known[ids[3]]), 0.7f);
        EXPECT_FLOAT_EQ(float(known[ids[5]]), 0.2f);
        OfflineHost reopened(EFFECTS_BANK);
        reopened.load_state(host.state());
        for (const auto& [id, value] : known)
            EXPECT_FLOAT_EQ(float(value), float(reopened.controller().getParamNormalized(id))) << id;
    }
}

// A bounce comes in long calls, playing in short ones: a gain rises alike.
TEST_F(EffectsBankHost, FollowsAutomationInCallsOfAnyLength)
{
    constexpr int length = 9600, gain = 11;
    play(64, {{Layout::type, double(fxt_graphic_eq - 1) / (n_fx_types - 2)}});
    host.render(length); // the effect before fades out
    const auto play_rise = [this](int call, int points_apart) {
        host.settings.block_size = call;
        // The position rises from 0.4 in a straight line: 0.5 at sample 4800 and just below 0.6 at
        // the last one.
        const auto set = [this](int at) { host.parameter(at, ids[gain], 0.4 + 0.2 * at / length); };
        set(0);
        // Plays a whole length at the first value, so that the end of the run before doesn't reach
        // into this one.
        host.render(length);
        for (int at = 0; at < length; at += points_apart) set(at);
        set(length - 1);
        host.input = Audio(2, std::vector<float>(length, 0.5f));
        return host.render(length)[0];
    };
    // These are the same rise told in four ways: short calls with a point each, one call with a
    // point every 64 samples, one call with only its two ends, and calls of 960 with a point at
    // their start.
    const auto played = play_rise(64, 64), bounced = play_rise(9600, 64), line = play_rise(9600, 9600),
               staircase = play_rise(960, 960); // a line, which is known one call later
    // The gain has to move at all, or four flat curves would agree as well.
    EXPECT_GT(played.back(), 2.f * played[1000]);
    // The start is left out. The end at 7680 keeps the shifted index of the staircase below 8640,
    // within what was rendered.
    for (int at = 1000; at < length - 2 * 960; ++at) {
        ASSERT_NEAR(bounced[at], played[at], 0.02f * played[at]) << at;
        ASSERT_NEAR(line[at], played[at], 0.02f * played[at]) << at;
        ASSERT_NEAR(staircase[at + 960], played[at], 0.02f * played[at]) << at;
    }
}

TEST_F(EffectsBankHost, HearsOfALatencyOnTheThreadOfItsWindows)
{
    play(64);
    EXPECT_EQ(processor->getLatencySamples(), BLOCK_SIZE);
    play(64, {{Layout::type, double(fxt_conditioner - 1) / (n_fx_types - 2)}});
    // It gives up after 1000 rounds of at least 5 ms, so a notice that never comes fails the test
    // below and doesn't hang it.
    for (int i = 0; i < 1000 && latency == 0; ++i) { // until the new effect is built
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        play(64);
    }
    EXPECT_EQ(latency, BLOCK_SIZE + 128);
}

// An export may begin right after the load.
TEST_F(EffectsBankHost, KnowsTheLatencyOfAProjectAtOnce)
{
    play(64, {{Layout::type, double(fxt_conditioner - 1) / (n_fx_types - 2)}});
    OfflineHost reopened(EFFECTS_BANK);
    reopened.load_state(host.state());
    const FUnknownPtr<IAudioProcessor> sound(&reopened.instance());
    // No call to process() has come before, so the load alone must have settled the latency.
    EXPECT_EQ(sound->getLatencySamples(), BLOCK_SIZE + 128);
}

// It would stop the sound and start it again.
TEST_F(EffectsBankHost, IsNotToldOfALatencyThatItHasAskedFor)
{
    play(64, {{Layout::type, double(fxt_conditioner - 1) / (n_fx_types - 2)}});
    host.instance().setActive(false);
    host.instance().setActive(true); // with the new effect
    EXPECT_EQ(processor->getLatencySamples(), BLOCK_SIZE + 128);
    latency = 0; // it was told if the effect was there within the first call
    // This gives the plug-in an occasion to speak on the window's thread. A notice of a changed
    // latency would set the field to something other than zero.
    controller.setParamNormalized(ids[3], 0.7);
    EXPECT_EQ(latency, 0);
}

TEST_F(EffectsBankHost, MaySendCallsLongerThanAnnounced)
{
    // Plays the same 96000 samples in calls of the given length, with the phase of the sine
    // running on from call to call. The length has to divide 96000, as 480 does with 200 calls, or
    // the passes would differ in size.
    const auto render = [this](int length) {
        processor->setProcessing(false);
        std::vector<float> heard;
        for (int at = 0; at < 96000; at += length) {
            Call call(length);
            for (auto& channel : call.memory)
                for (int i = 0; i < length; ++i) channel[std::size_t(i)] = float(std::sin(0.03 * (at + i)));
            call.data.inputs = call.data.outputs; // in place
            call.data.numInputs = 1;
            call.data.processMode = kOffline;
            processor->process(call.data);
            heard.insert(heard.end(), call.memory[1].begin(), call.memory[1].end());
        }
        return heard;
    };
    play(64, {{Layout::type, double(fxt_eq - 1) / (n_fx_types - 2)}});
    render(96000); // the effect before fades out
    const auto whole = render(96000);
    // Silence would be equal in calls of any length too.
    EXPECT_GT(std::fabs(*std::ranges::max_element(whole)), 0.5f);
    EXPECT_EQ(whole, render(480));
}

TEST_F(EffectsBankHost, MaySendNothingToASideChainThatItActivates)
{
    play(64, {{Layout::type, double(fxt_eq - 1) / (n_fx_types - 2)}});
    host.render(9600); // the effect before fades out
    for (const SpeakerArrangement side_chain : {SpeakerArr::kStereo, SpeakerArr::kMono}) {
        // VST 3 lets the buses be arranged only while the component is inactive, so each
        // arrangement needs this pair of calls around it.
        host.instance().setActive(false);
        SpeakerArrangement arranged[] = {SpeakerArr::kStereo, side_chain};
        EXPECT_EQ(processor->setBusArrangements(arranged, 2, arranged, 1), kResultTrue);
        host.instance().activateBus(kAudio, kInput, 1, true);
        host.instance().setActive(true);
        // With one bus the active side chain is left out of the call. With two it comes with no
        // channels, with one or with both, whatever was arranged.
        for (const int buses : {1, 2})
            for (const int channels : {0, 1, 2}) {
                Call call(4800);
                std::vector inputs(2, call.buses[0]); // in place
                inputs[1].numChannels = channels;
                if (channels == 0) inputs[1].channelBuffers32 = nullptr;
                call.data.inputs = inputs.data();
                call.data.numInputs = buses;
                std::ranges::fill(call.memory[0], 0.5f);
                processor->process(call.data);
                EXPECT_GT(call.memory[0].back(), 0.4f) << side_chain << ", " << buses << ", " << channels;
            }
    }
}

TEST_F(EffectsBankHost, KeepsTheBypassAndRefusesADamagedState)
{
    const ParamID bypass = ids.back();
    play(64, {{Layout::count, 1.}});
    const auto state = host.state();
    OfflineHost reopened(EFFECTS_BANK);
    reopened.load_state(state);
    EXPECT_EQ(reopened.controller().getParamNormalized(bypass), 1.);

    // Damages one byte at a time, from the last one back to the sixtieth, each time in a new copy.
    // 0x7f turns seven bits of it and 0xff all eight. The state at the end must be that of before,
    // after all 120 attempts.
    for (std::size_t from_end = 1; from_end <= 60; ++from_end)
        for (const int damage : {0x7f, 0xff}) {
            MemoryStream damaged;
            damaged.data = state;
            damaged.data[state.size() - from_end] ^= std::byte(damage);
            host.instance().setState(&damaged);
        }
    EXPECT_EQ(host.state(), state);
}

TEST_F(EffectsBankHost, MayEndTheInstanceBeforeItsView)
{
    auto ended = std::make_unique<OfflineHost>(EFFECTS_BANK);
    const auto view = owned(ended->controller().createView(ViewType::kEditor));
    ended.reset();
    ViewRect size;
    EXPECT_EQ(view->getSize(&size), kResultOk);
    EXPECT_EQ(size.getWidth(), 650);
    // The view still lives here, so whatever it does later on has time to run without its
    // instance.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
}
