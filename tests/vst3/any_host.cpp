// Both modules in the hands of hosts that do whatever they can, sensible or not.
#include "call.h"
#include "module.h"
#include "offline_host.h"

#include "pluginterfaces/gui/iplugview.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <set>

using namespace host;

namespace
{
// Each test runs once per module. The members below depend on their order: host comes first
// because the others are taken from it, and the processor reference is released before host is
// destroyed.
class AnyHost : public testing::TestWithParam<const char*>
{
protected:
    OfflineHost host{GetParam()};
    IComponent& component = host.instance();
    IEditController& controller = host.controller();
    const FUnknownPtr<IAudioProcessor> processor{&component};

    ParameterInfo parameter(int32 index)
    {
        ParameterInfo info;
        EXPECT_EQ(controller.getParameterInfo(index, info), kResultOk);
        return info;
    }

    // A note for the one, a tone for the other.
    void expect_sound(const std::string& when)
    {
        host.note(0, 60, 100, 50000);
        host.input.assign(2, std::vector<float>(60000));
        for (auto& channel : host.input)
            for (std::size_t i = 0; i < channel.size(); ++i) channel[i] = 0.1f * std::sin(0.05f * float(i));
        float peak = 0.f;
        // One sample that is not finite makes the peak infinite, and std::max keeps it so, which
        // breaks the upper limit. std::max alone would let a NaN pass, as max(peak, NaN) returns
        // peak.
        for (const auto& channel : host.render(60000))
            for (const float sample : channel)
                peak = std::isfinite(sample) ? std::max(peak, std::fabs(sample)) : INFINITY;
        EXPECT_GT(peak, 0.001f) << when;
        EXPECT_LT(peak, 2.f) << when;
    }
};
INSTANTIATE_TEST_SUITE_P(Modules, AnyHost, testing::Values(OVRIN_MODULE, EFFECTS_BANK),
                         [](const auto& module) {
                             // Test names may hold only letters, digits and underscores, which a
                             // module's path need not keep to.
                             return std::string(module.index == 0 ? "Instrument" : "EffectsBank");
                         });
}

TEST_P(AnyHost, HearsItAfterEachOddCall)
{
    const ParamID first = parameter(0).id;
    // Each entry spoils one fresh call. In "no channels" the vector already holds two pointers, so
    // assigning two null ones reuses its storage and channelBuffers32 still points to a valid
    // array.
    const std::pair<const char*, std::function<void(Call&)>> oddities[] = {
        {"no output", [](Call& call) { call.data.numOutputs = 0; }},
        {"no input", [](Call& call) { call.data.numInputs = 0; }},
        {"no buffers", [](Call& call) { call.buses[0].channelBuffers32 = nullptr; }},
        {"no channels", [](Call& call) { call.pointers.assign(2, nullptr); }},
        {"no samples", [](Call& call) { call.data.numSamples = 0; }},
        {"no lists",
         [](Call& call) {
             call.data.inputEvents = nullptr;
             call.data.inputParameterChanges = nullptr;
         }},
        {"invalid sound",
         [](Call& call) {
             for (auto& channel : call.memory) std::ranges::fill(channel, NAN);
         }},
        {"endless sound",
         [](Call& call) {
             for (auto& channel : call.memory) std::ranges::fill(channel, INFINITY);
         }},
        {"invalid automation",
         [first](Call& call) {
             // A value that is no number, then a value above 1 at a position beyond the 64
             // samples, then a negative position.
             call.changes.add(first, 0, std::nan(""));
             call.changes.add(first + 1, 5000, 7.);
             call.changes.add(0x7EADBEEF, -1, 0.5);
         }},
    };
    for (const auto& [name, make_odd] : oddities) {
        Call call(64);
        call.data.numInputs = 1;
        // Input and output are the same bus, as when a host processes in place, so sound written
        // to memory is also what the module reads.
        call.data.inputs = call.buses.data();
        make_odd(call);
        EXPECT_EQ(processor->process(call.data), kResultOk) << name;
        // The same instance goes through the whole list, so harm done by one call would also show
        // after later ones.
        expect_sound(name);
    }
}

TEST_P(AnyHost, StartsItInAnyOrderAtAnyRate)
{
    for (const double rate : {0., std::nan(""), -1., 192000., 8000., 48000.}) {
        ProcessSetup setup{kOffline, kSample32, 512, rate};
        // Stopping and starting twice, and processing before activation, have to be harmless. The
        // results are not checked, because a rate such as 0 may be refused; what counts is that
        // sound still comes out.
        component.setActive(false);
        component.setActive(false);
        processor->setupProcessing(setup);
        processor->setProcessing(true);
        component.setActive(true);
        component.setActive(true);
        expect_sound("at " + std::to_string(rate) + " Hz");
    }
    ProcessSetup twice_as_exact{kOffline, kSample64, 512, 48000.};
    // Either answer will do for 64-bit samples, as long as both methods agree.
    EXPECT_EQ(processor->setupProcessing(twice_as_exact), processor->canProcessSampleSize(kSample64));
}

TEST_P(AnyHost, ReadsAndSetsEveryParameter)
{
    std::set<ParamID> ids;
    for (int32 i = 0; i < controller.getParameterCount(); ++i) {
        const ParameterInfo info = parameter(i);
        const ParamID id = info.id;
        EXPECT_TRUE(ids.insert(id).second) << id;
        EXPECT_NE(info.title[0], 0) << id;
        EXPECT_TRUE(info.defaultNormalizedValue >= 0. && info.defaultNormalizedValue <= 1.) << id;
        for (const double value : {0., 0.3, 1.}) {
            String128 text, again;
            double read = 0.;
            ASSERT_EQ(controller.getParamStringByValue(id, value, text), kResultOk) << id;
            // Texts are compared instead of values because a text may be rounded: the value read
            // back can differ from 0.3 and still show the same text. Parameters that cannot read
            // their own text are passed over.
            if (controller.getParamValueByString(id, text, read) != kResultOk) continue;
            controller.getParamStringByValue(id, read, again);
            EXPECT_EQ(std::basic_string(text), std::basic_string(again)) << id;
        }
        const double before = controller.getParamNormalized(id);
        // The old value comes last, so the parameter is put back before the next one is tried.
        for (const double value : {-3., 7., std::numeric_limits<double>::infinity(), before}) {
            controller.setParamNormalized(id, value);
            const double now = controller.getParamNormalized(id);
            // A NaN fails both comparisons, so it is caught here as well.
            EXPECT_TRUE(now >= 0. && now <= 1.) << id << " became " << now << " from " << value;
        }
    }
}

// Some ask for its size where there is no screen, and close the module when the process has all but ended.
TEST_P(AnyHost, AsksForAViewThatItNeverShows)
{
    // A static object is destroyed only after main has returned, later than the fixtures and their
    // hosts.
    static const Module closed_at_the_end(GetParam());
    for (int i = 0; i < 3; ++i) {
        // createView hands over a reference, which owned takes without adding another, so each
        // view is released at the end of its round.
        const auto view = owned(controller.createView(ViewType::kEditor));
        ASSERT_TRUE(view);
        ViewRect size;
        EXPECT_EQ(view->getSize(&size), kResultOk);
        EXPECT_GT(size.getWidth(), 300);
        EXPECT_NE(view->attached(nullptr, "a screen of its own"), kResultOk);
    }
}

TEST_P(AnyHost, EndsAnInstanceBeforeItsViewIsShown)
{
    auto ended = std::make_unique<OfflineHost>(GetParam());
    const auto view = owned(ended->controller().createView(ViewType::kEditor));
    // The view is still referenced here and has to answer without the instance that made it.
    ended.reset();
    ViewRect size;
    EXPECT_EQ(view->getSize(&size), kResultOk);
    EXPECT_GT(size.getWidth(), 300);
}
