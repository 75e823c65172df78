#pragma once

#include "engine/instrument.h"
#include "vst3/host_echoes.h"
#include "vst3/host_events.h"
#include "vst3/single_component.h"

#include <atomic>
#include <map>
#include <memory>
#include <thread>
#include <vector>

namespace vst3
{
// An editor in a window of the host. What it shows is kept in the project: it writes that down when asked.
class AttachedEditor
{
public:
    virtual void writeViewState() = 0;

protected:
    ~AttachedEditor() = default;
};

// The synthesizer as a VST 3 host sees it. Owns the instrument between initialize and terminate and forwards
// the host's calls to it; without one, calls answer kNotInitialized or 0.
//
// Threads: process comes on the audio thread, setProcessing on either, getState and setState on any;
// everything else on the host's UI thread.
class OvrinVst3Processor final : public SingleComponentEffect, public IMidiMapping
{
public:
    using InstrumentMaker = std::unique_ptr<Instrument> (*)();
    using ViewMaker = IPlugView* (*)(OvrinVst3Processor&);
    explicit OvrinVst3Processor(InstrumentMaker maker, ViewMaker view = nullptr)
        : makeInstrument(maker), makeView(view)
    {
    }

    tresult PLUGIN_API queryInterface(const TUID iid, void** object) override;
    uint32 PLUGIN_API addRef() override { return SingleComponentEffect::addRef(); }
    uint32 PLUGIN_API release() override { return SingleComponentEffect::release(); }

    // ---- Life (processor.cpp)
    tresult PLUGIN_API initialize(FUnknown* context) override;
    tresult PLUGIN_API terminate() override;
    tresult PLUGIN_API setActive(TBool) override;
    tresult PLUGIN_API setBusArrangements(SpeakerArrangement* inputs, int32 input_count,
                                          SpeakerArrangement* outputs, int32 output_count) override;
    tresult PLUGIN_API setupProcessing(ProcessSetup&) override;
    tresult PLUGIN_API setProcessing(TBool) override;

    // ---- Sound (processor.cpp)
    tresult PLUGIN_API process(ProcessData&) override;

    // ---- Parameters (processor_parameters.cpp)
    int32 PLUGIN_API getParameterCount() override;
    tresult PLUGIN_API getParameterInfo(int32 index, ParameterInfo&) override;
    tresult PLUGIN_API getParamStringByValue(ParamID, ParamValue normalised, String128 text) override;
    tresult PLUGIN_API getParamValueByString(ParamID, TChar* text, ParamValue& normalised) override;
    ParamValue PLUGIN_API normalizedParamToPlain(ParamID, ParamValue normalised) override;
    ParamValue PLUGIN_API plainParamToNormalized(ParamID, ParamValue plain) override;
    ParamValue PLUGIN_API getParamNormalized(ParamID) override;
    tresult PLUGIN_API setParamNormalized(ParamID, ParamValue) override;
    tresult PLUGIN_API getMidiControllerAssignment(int32 bus, int16 channel, CtrlNumber, ParamID&) override;

    // ---- State and view (processor_state.cpp)
    tresult PLUGIN_API getState(IBStream*) override;
    tresult PLUGIN_API setState(IBStream*) override;
    IPlugView* PLUGIN_API createView(FIDString name) override;

    // ---- For the editor's window
    void editorAttached(AttachedEditor& editor)
    {
        editorThread = std::this_thread::get_id();
        attachedEditors.push_back(&editor);
    }
    void editorRemoved(AttachedEditor& editor)
    {
        std::erase(attachedEditors, &editor);
        echoes.let_go(); // a window may close under the mouse
    }
    std::atomic<float> rememberedZoom{-1.f}; // percent, of the last editor that was open; -1: there was none

    // It lives for as long as somebody has it, even if the host ends this instance under an open window.
    std::shared_ptr<Instrument> instrument() const { return synthesizer; }
    IComponentHandler* hostHandler() const { return componentHandler; } // null until the host gives one

    // ---- For the editor's controls (edit_gestures.cpp). A control opens a gesture when the mouse goes down
    // and ends it when the button is released; changes in between reach the host as one movement.
    tresult beginEdit(ParamID);
    tresult endEdit(ParamID);
    tresult sendParameterAutomation(ParamID, float normalised);

    void announceChange(); // of the project, in what no parameter stands for

    // Tells the host when parameters have got other names, and when the user has chosen another patch. The
    // editor calls the first with every idle tick; one in three looks. True when there were new names.
    bool pollParameterNamesChanged();
    bool announceNews();

private:
    void createSynthesizer();
    void updateTransport(const ProcessContext*);
    void renderSamples(ProcessData&, HostEvents&);
    void streamBlock(ProcessData&, int32 start, int32 count);
    bool announceNewNames();

    const InstrumentMaker makeInstrument;
    const ViewMaker makeView; // null: hosts show controls of their own for the parameters
    std::vector<AttachedEditor*> attachedEditors;
    std::atomic<std::thread::id> editorThread;
    std::shared_ptr<Instrument> synthesizer;
    int32 blockPosition = 0; // in the engine's current block; survives from call to call
    std::map<ParamID, int32> openGestureCounts;
    HostEchoes echoes;
    AutomatedValues singleValues;
    int32 namesPollCounter = 0;
    std::atomic<std::uint64_t> announcedNames{0}; // signature of the parameters that the host knows
};
}
