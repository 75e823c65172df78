// The module: JUCE's wrapper for plug-ins around the effects bank. What it trusts hosts to do, or calls them
// for on threads of its own, the two classes below keep from it.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1 // which the wrapper needs
#include "effectsbank/processor.h"
#include "platform/dialogs.h"
#include "pluginterfaces/vst/ivsthostapplication.h"
#include "vst3/automation_line.h"
#include "vst3/stream.h"

#include <cmath>
#include <exception>
#include <string_view>

// JUCE's factory is to find our functions in place of its own, which the file defines under another name.
namespace juce
{
static Steinberg::FUnknown* createComponentInstance(Steinberg::Vst::IHostApplication*);
static Steinberg::FUnknown* createControllerInstance(Steinberg::Vst::IHostApplication*);
}
#define createComponentInstance(host) createPlainComponent(host)
#define createControllerInstance(host) createPlainController(host)

// Its message thread would connect to an X server for every instance, and a host without windows would end
// with that server. The first window connects by itself.
namespace juce
{
struct NoXServer
{
    static void getInstance() {}
};
}
#define XWindowSystem NoXServer
#include <juce_audio_plugin_client/VST3/juce_VST3_Wrapper.cpp>
#undef XWindowSystem
#undef createComponentInstance
#undef createControllerInstance

namespace juce
{
using namespace std::string_view_literals;

static OvrinfxAudioProcessor& bank_in(AudioProcessor& processor)
{
    return static_cast<OvrinfxAudioProcessor&>(processor);
}

// JUCE adds to each state whether the plug-in is bypassed, and believes every byte when it reads that again.
static bool is_undamaged(std::string_view state)
{
    constexpr std::string_view ends[] = {
        "\0\0\0\0\0\0\0\0JUCEPrivateData\0\1\1Bypass\0\1\1\2\0\x1d\0\0\0\0\0\0\0JUCEPrivateData"sv,
        "\0\0\0\0\0\0\0\0JUCEPrivateData\0\1\1Bypass\0\1\1\3\0\x1d\0\0\0\0\0\0\0JUCEPrivateData"sv};
    return !state.ends_with("JUCEPrivateData") || state.ends_with(ends[0]) || state.ends_with(ends[1]);
}

// The host's buses from one sample on.
class LaterBuses
{
public:
    LaterBuses(const Vst::AudioBusBuffers* host, int32 count, int32 start)
        : count(host ? jlimit(0, most_buses, count) : 0)
    {
        for (int bus = 0; bus < this->count; ++bus) {
            buses[bus] = host[bus];
            buses[bus].numChannels = jlimit(0, most_channels, host[bus].numChannels);
            if (!host[bus].channelBuffers32) continue;
            buses[bus].channelBuffers32 = channels[bus];
            for (int channel = 0; channel < buses[bus].numChannels; ++channel) {
                float* const samples = host[bus].channelBuffers32[channel];
                channels[bus][channel] = samples ? samples + start : nullptr;
            }
        }
    }
    LaterBuses(const LaterBuses&) = delete;

    // All inputs with the channels that were agreed on, or JUCE would play nothing at all. Some hosts
    // activate the side chain and send nothing there, or one channel for both sides.
    void complete(const AudioProcessor& processor)
    {
        static float silence[most_samples] = {}; // only read
        for (; count < most_buses; ++count) buses[count] = {};
        for (int bus = 0; bus < most_buses; ++bus) {
            const int given = buses[bus].channelBuffers32 ? buses[bus].numChannels : 0;
            const int agreed =
                jmin(most_channels, processor.getBus(true, bus)->getLastEnabledLayout().size());
            float* const other = given > 0 && channels[bus][0] ? channels[bus][0] : silence;
            for (int channel = 0; channel < agreed; ++channel)
                if (channel >= given || !channels[bus][channel]) channels[bus][channel] = other;
            buses[bus].numChannels = agreed;
            buses[bus].channelBuffers32 = channels[bus];
        }
    }

    static constexpr int most_buses = 2, most_channels = 64, most_samples = 512;
    int32 count;
    Vst::AudioBusBuffers buses[most_buses];

private:
    float* channels[most_buses][most_channels];
};

class BankComponent final : public JuceVST3Component
{
public:
    explicit BankComponent(Vst::IHostApplication* host) : JuceVST3Component(host)
    {
        parameters.loadFrom(static_cast<Vst::IComponent*>(this));
    }

    // Calls may be longer than announced, and JUCE's buffers are as long as it is told.
    tresult PLUGIN_API setupProcessing(Vst::ProcessSetup& announced) override
    {
        Vst::ProcessSetup setup = announced;
        setup.maxSamplesPerBlock = longest;
        return JuceVST3Component::setupProcessing(setup);
    }

    // Block by block where the host moves parameters.
    tresult PLUGIN_API process(Vst::ProcessData& data) override
    {
        const int32 samples = jmax(0, data.numSamples);
        singleValues.begin_call();
        bool isAutomated = data.inputParameterChanges != nullptr;
        Vst::ProcessData piece = data;
        piece.inputParameterChanges = nullptr;
        int32 start = 0;
        tresult result = kResultOk;
        do {
            piece.numSamples = jmin(samples - start, isAutomated ? BLOCK_SIZE : longest);
            const int32 end = start + piece.numSamples;
            if (isAutomated) isAutomated = automate(*data.inputParameterChanges, start, end, samples);
            LaterBuses inputs(data.inputs, data.numInputs, start),
                outputs(data.outputs, data.numOutputs, start);
            inputs.complete(bank);
            piece.numInputs = inputs.count;
            piece.inputs = inputs.buses;
            piece.numOutputs = outputs.count;
            piece.outputs = outputs.buses;
            result = JuceVST3Component::process(piece);
            start = end;
        } while (result == kResultOk && start < samples);
        for (int32 bus = 0; data.outputs && bus < data.numOutputs; ++bus) data.outputs[bus].silenceFlags = 0;
        if (data.outputParameterChanges) tellNews(*data.outputParameterChanges);
        return result;
    }

    uint32 PLUGIN_API getLatencySamples() override { return uint32(bank.knownLatency = bank.latency()); }

    tresult PLUGIN_API setState(IBStream* stream) override
    {
        if (!stream) return kInvalidArgument;
        stream->seek(0, IBStream::kIBSeekSet, nullptr);
        const auto state = vst3::read_all(*stream);
        if (!state || !is_undamaged({reinterpret_cast<const char*>(state->data()), state->size()}))
            return kResultFalse;
        return JuceVST3Component::setState(stream);
    }

private:
    static constexpr int longest = LaterBuses::most_samples;

    // True: there is more to come in this call.
    bool automate(Vst::IParameterChanges& changes, int32 start, int32 end, int32 samples)
    {
        bool goesOn = false;
        for (int32 i = 0, count = changes.getParameterCount(); i < count; ++i) {
            Vst::IParamValueQueue* queue = changes.getParameterData(i);
            AudioProcessorParameter* parameter =
                queue ? parameters->getParamForVSTParamID(queue->getParameterId()) : nullptr;
            if (!parameter) continue;
            const int index = parameter->getParameterIndex(); // that of the bypass, which is JUCE's, is -1
            const vst3::AutomationLine line(*queue, jmax(1, samples));
            const bool isLate =
                index >= 0 && line.is_single_value() && singleValues.is_on_line(std::size_t(index));
            goesOn |= line.follow(start, jmax(1, end), isLate, [&](float value, float way) {
                const float position = jlimit(0.f, 1.f, value);
                if (index >= 0)
                    bank.automate(index, position, way, isLate);
                else if (way >= 1.f)
                    parameter->setValue(position);
            });
        }
        return goesOn;
    }

    void tellNews(Vst::IParameterChanges& changes)
    {
        const auto news = bank.takeNews();
        for (int i = 0; news.any() && i < int(news.size()); ++i) {
            int32 index = 0;
            Vst::IParamValueQueue* queue =
                news[std::size_t(i)] ? changes.addParameterData(parameters->getVSTParamIDForIndex(i), index)
                                     : nullptr;
            if (queue) queue->addPoint(0, bank.position(i), index);
        }
    }

    OvrinfxAudioProcessor& bank = bank_in(getPluginInstance());
    VSTComSmartPtr<JuceAudioProcessor> parameters; // and their ids
    vst3::SingleValues<FxBankParameterLayout::count> singleValues;
};

class BankController final : public JuceVST3EditController
{
public:
    using JuceVST3EditController::JuceVST3EditController;

    // Hosts may end an instance under its open window, which keeps this controller.
    tresult PLUGIN_API terminate() override
    {
        shown.loadFrom(static_cast<Vst::IEditController*>(this));
        return JuceVST3EditController::terminate();
    }

    // Hosts hand every value here that has changed with the sound. That is the moment to tell of a latency
    // that they haven't asked for yet: without a window, JUCE would do it on its own thread.
    tresult PLUGIN_API setParamNormalized(Vst::ParamID id, Vst::ParamValue value) override
    {
        if (std::isnan(value)) return kInvalidArgument;
        if (auto* processor = getPluginInstance()) {
            auto& bank = bank_in(*processor);
            const int latency = bank.latency();
            if (latency != bank.knownLatency.exchange(latency) && getComponentHandler())
                getComponentHandler()->restartComponent(Vst::kLatencyChanged);
        }
        return JuceVST3EditController::setParamNormalized(id, value);
    }

private:
    VSTComSmartPtr<JuceAudioProcessor> shown;
};

static FUnknown* createComponentInstance(Vst::IHostApplication* host)
{
    try {
        return static_cast<Vst::IAudioProcessor*>(new BankComponent(host));
    } catch (const std::exception&) { // the system has no memory left, or no thread
        PlatformDialogs::log_error("Unable to allocate OvrinEffectsBank!", "Out Of Memory");
        return nullptr;
    }
}

static FUnknown* createControllerInstance(Vst::IHostApplication* host)
{
    return static_cast<Vst::IEditController*>(new BankController(host));
}
}

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new OvrinfxAudioProcessor;
}
