#pragma once

#include "effectsbank/processor.h"
#include "vst3/single_component.h"

#include <functional>
#include <memory>

namespace vst3
{
// The effects bank as a VST 3 host sees it.
//
// Threads: process comes on the audio thread; everything else on the host's window thread, which is also the
// only one that calls the host.
class FxBankFrontEnd final : public SingleComponentEffect, private FxBankHost
{
public:
    using BankMaker = std::function<std::shared_ptr<OvrinfxAudioProcessor>()>;
    explicit FxBankFrontEnd(BankMaker make_bank) : make_bank(std::move(make_bank)) {}

    // ---- Life
    tresult PLUGIN_API initialize(FUnknown* context) override;
    tresult PLUGIN_API terminate() override;
    tresult PLUGIN_API setActive(TBool) override;
    tresult PLUGIN_API setBusArrangements(SpeakerArrangement* inputs, int32 input_count,
                                          SpeakerArrangement* outputs, int32 output_count) override;
    tresult PLUGIN_API setupProcessing(ProcessSetup&) override;
    tresult PLUGIN_API setProcessing(TBool) override;
    uint32 PLUGIN_API getLatencySamples() override;
    uint32 PLUGIN_API getTailSamples() override;

    // ---- Sound
    tresult PLUGIN_API process(ProcessData&) override;

    // ---- Parameters. Their plain values are the same as those from 0 to 1.
    int32 PLUGIN_API getParameterCount() override { return FxBankParameters::count; }
    tresult PLUGIN_API getParameterInfo(int32 index, ParameterInfo&) override;
    tresult PLUGIN_API getParamStringByValue(ParamID, ParamValue, String128) override;
    tresult PLUGIN_API getParamValueByString(ParamID, TChar*, ParamValue&) override;
    ParamValue PLUGIN_API normalizedParamToPlain(ParamID, ParamValue value) override { return value; }
    ParamValue PLUGIN_API plainParamToNormalized(ParamID, ParamValue value) override { return value; }
    ParamValue PLUGIN_API getParamNormalized(ParamID) override;
    tresult PLUGIN_API setParamNormalized(ParamID, ParamValue) override;

    // ---- State and view
    tresult PLUGIN_API getState(IBStream*) override;
    tresult PLUGIN_API setState(IBStream*) override;
    IPlugView* PLUGIN_API createView(FIDString name) override;

private:
    void begin_edit(int parameter) override;
    void edit(int parameter, float position) override;
    void end_edit(int parameter) override;
    void values_changed() override;
    void idle() override { tell_news(); }
    void tell_news();

    void take(IParameterChanges&);
    OvrinfxAudioProcessor::ChangedParameters play(const ProcessData&);

    const BankMaker make_bank;
    std::shared_ptr<OvrinfxAudioProcessor> bank; // between initialize and terminate
    std::array<float, FxBankParameters::count> defaults{};
    double samplerate = 44100.;

    std::atomic<int> held{-1};           // the parameter that the user moves
    std::atomic<bool> is_playing{false}; // the host's song
    std::atomic<int> news{0};            // RestartFlags that the host hasn't heard of
    int known_latency = 0;               // on the audio thread
};
}
