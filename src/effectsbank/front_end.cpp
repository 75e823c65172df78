/*
 * Connects the effects bank to a VST 3 host. The bank lives from initialize to terminate, and
 * methods that need it refuse or answer with nothing outside that time. In process, the host's
 * parameter changes are taken first, then the sound is rendered in pieces, and at last the
 * parameters that changed are reported back. Edits from the window go the other way, through
 * begin_edit, edit and end_edit; meanwhile the held parameter ignores what the host sends for it.
 * Notices such as a new latency gather as flags in news until tell_news passes them on.
 */
#include "effectsbank/front_end.h"

#include "effectsbank/editor.h"
#include "vst3/stream.h"
#include "vst3/text.h"

#include "pluginterfaces/vst/ivstparameterchanges.h"
#include "pluginterfaces/vst/ivstprocesscontext.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vst3
{
using Layout = FxBankParameterLayout;

// ---- Life

tresult PLUGIN_API FxBankFrontEnd::initialize(FUnknown* context)
{
    // If the base class fails, no bank is made and later calls are refused.
    if (const tresult result = SingleComponentEffect::initialize(context); result != kResultOk) return result;
    // The order matters: play reads input 0 as the main sound and input 1 as the side chain.
    addBus(kAudio, kInput, {u"Input", kMain, 2, SpeakerArr::kStereo});
    addBus(kAudio, kOutput, {u"Output", kMain, 2, SpeakerArr::kStereo});
    addBus(kAudio, kInput, {u"Sidechain", kAux, 2, SpeakerArr::kStereo});
    bank = make_bank();
    bank->host = this;
    // Taken from the fresh bank, before a state or the host can change its values;
    // getParameterInfo gives these as defaults.
    for (int i = 0; i < Layout::count; ++i) defaults[std::size_t(i)] = bank->parameters[i];
    return kResultOk;
}

tresult PLUGIN_API FxBankFrontEnd::terminate()
{
    // The host pointer is cleared first, since the bank may outlive this object and must not call
    // it any more.
    if (bank) bank->host = nullptr; // an open window keeps it
    bank.reset();
    return SingleComponentEffect::terminate();
}

tresult PLUGIN_API FxBankFrontEnd::setupProcessing(ProcessSetup& setup)
{
    if (!bank) return kNotInitialized;
    if (canProcessSampleSize(setup.symbolicSampleSize) != kResultTrue) return kResultFalse;
    // Only noted here; setActive prepares the bank with it.
    samplerate = setup.sampleRate;
    bank->renders_offline = setup.processMode == kOffline;
    return kResultOk;
}

tresult PLUGIN_API FxBankFrontEnd::setActive(TBool state)
{
    if (!bank) return kNotInitialized;
    // Until process says otherwise, setParamNormalized may set values directly.
    is_playing = false;
    if (!state) return kResultOk;
    bank->prepareToPlay(samplerate);
    // Asked after preparing. From here on process compares with this number, so a notice still
    // waiting is out of date and is dropped, while other flags stay.
    known_latency = bank->latency(); // which the host asks for now
    news &= ~kLatencyChanged;
    return kResultOk;
}

tresult PLUGIN_API FxBankFrontEnd::setProcessing(TBool state)
{
    if (!bank) return kNotInitialized;
    is_playing = false;
    if (!state) bank->reset();
    return kResultOk;
}

tresult PLUGIN_API FxBankFrontEnd::setBusArrangements(SpeakerArrangement* inputs, int32 input_count,
                                                      SpeakerArrangement* outputs, int32 output_count)
{
    if (!bank) return kNotInitialized;
    const auto are_stereo = [](const SpeakerArrangement* buses, int32 count) {
        return std::all_of(buses, buses + count, [](auto bus) { return bus == SpeakerArr::kStereo; });
    };
    // The side chain may be left out, but not the main input. The counts are checked before the
    // arrays are read.
    const bool accepted = input_count >= 1 && input_count <= 2 && output_count == 1 &&
                          are_stereo(inputs, input_count) && are_stereo(outputs, output_count);
    return accepted ? kResultOk : kResultFalse;
}

uint32 PLUGIN_API FxBankFrontEnd::getLatencySamples()
{
    return bank ? uint32(bank->latency()) : 0;
}

uint32 PLUGIN_API FxBankFrontEnd::getTailSamples()
{
    constexpr double seconds = 2.;
    // At 48000 samples a second this gives 96000.
    return samplerate > 0. ? uint32(std::lround(seconds * samplerate)) : kNoTail;
}

// ---- Sound

tresult PLUGIN_API FxBankFrontEnd::process(ProcessData& data)
{
    if (!bank) return kNotInitialized;
    const ProcessContext* context = data.processContext;
    // Hosts may pass no context; every flag then counts as not set.
    const auto has = [context](uint32 flag) { return context && context->state & flag; };
    is_playing = has(ProcessContext::kPlaying);
    bank->set_tempo(has(ProcessContext::kTempoValid) ? context->tempo : 0.);
    bank->renders_offline = data.processMode == kOffline;
    // Before the sound, so that the new values already hold for this call.
    if (data.inputParameterChanges) take(*data.inputParameterChanges);
    auto changed = play(data);

    // The window's thread has to tell that. Hosts hand it every value that has changed here, and come by
    // then.
    if (bank->latency() != std::exchange(known_latency, bank->latency())) {
        news |= kLatencyChanged;
        // Bypass only carries the message: its value is reported as it is, so that the host comes
        // to setParamNormalized, which tells the news.
        changed.set(Layout::bypass);
    }
    // Without a list from the host, or without changes, the loop ends at once.
    for (int i = 0; data.outputParameterChanges && changed.any() && i < Layout::count; ++i) {
        if (!changed[std::size_t(i)]) continue;
        int32 index = 0;
        // The host may give no queue, in which case this value goes unreported.
        IParamValueQueue* queue =
            data.outputParameterChanges->addParameterData(FxBankParameters::id(i), index);
        if (queue) queue->addPoint(0, bank->parameters[i], index);
    }
    return kResultOk;
}

// The last value of each holds for the whole call.
void FxBankFrontEnd::take(IParameterChanges& changes)
{
    for (int32 i = 0, count = changes.getParameterCount(); i < count; ++i) {
        IParamValueQueue* queue = changes.getParameterData(i);
        const int32 points = queue ? queue->getPointCount() : 0;
        // A queue that is missing or empty is treated like an unknown id, and skipped.
        const int parameter = points > 0 ? FxBankParameters::find(queue->getParameterId()) : -1;
        int32 offset = 0;
        ParamValue value = 0.;
        // While the user holds a parameter, the host's automation of it is passed over.
        if (parameter < 0 || parameter == held || queue->getPoint(points - 1, offset, value) != kResultOk)
            continue;
        bank->parameters.automate(parameter, float(value));
    }
}

// A mono bus sounds on both sides. False, and silence, where the host gives none.
static bool copy_in(const ProcessData& data, int32 bus, int32 start, int32 count, float* const sides[2])
{
    const AudioBusBuffers* buffers = data.inputs && bus < data.numInputs ? &data.inputs[bus] : nullptr;
    bool is_there = false;
    for (int side = 0; side < 2; ++side) {
        // With one channel, side 1 also reads channel 0. With none this is -1, which leads to
        // silence.
        const int32 channel = buffers ? std::min(side, buffers->numChannels - 1) : -1;
        const float* from =
            channel >= 0 && buffers->channelBuffers32 ? buffers->channelBuffers32[channel] : nullptr;
        if (from)
            std::copy_n(from + start, count, sides[side]);
        else
            std::fill_n(sides[side], count, 0.f);
        is_there |= from != nullptr;
    }
    return is_there;
}

static void copy_out(const ProcessData& data, int32 start, int32 count, const float* const sides[2])
{
    for (int32 bus = 0; data.outputs && bus < data.numOutputs; ++bus) {
        AudioBusBuffers& buffers = data.outputs[bus];
        // No channel is declared silent, whatever the flags said before.
        buffers.silenceFlags = 0;
        for (int32 channel = 0; buffers.channelBuffers32 && channel < buffers.numChannels; ++channel) {
            float* const to = buffers.channelBuffers32[channel];
            // The first two channels of the first bus get the sound, and any others are cleared. A
            // mono bus gets the left side.
            if (to && bus == 0 && channel < 2)
                std::copy_n(sides[channel], count, to + start);
            else if (to)
                std::fill_n(to + start, count, 0.f);
        }
    }
}

// In memory of our own: hosts may pass the same for several buses. Calls may be longer than announced, or
// without any sound.
OvrinfxAudioProcessor::ChangedParameters FxBankFrontEnd::play(const ProcessData& data)
{
    constexpr int32 longest = 16 * BLOCK_SIZE;
    // Each of the four rows is a multiple of 16 bytes long, so all of them start aligned.
    alignas(16) float memory[4][longest];
    float* const sound[] = {memory[0], memory[1]};
    float* const side_chain[] = {memory[2], memory[3]};
    OvrinfxAudioProcessor::ChangedParameters changed;
    int32 start = 0;
    // Runs at least once: a call without samples still reaches the bank with a count of 0. A call
    // of two and a half times the longest piece takes three rounds.
    do {
        const int32 count = std::clamp(data.numSamples - start, 0, longest);
        // The result isn't needed for the main input: if it is missing, the bank gets silence. A
        // missing side chain is told to it by null pointers instead.
        copy_in(data, 0, start, count, sound);
        const bool has_side_chain = copy_in(data, 1, start, count, side_chain);
        changed |= bank->processBlock({.left = sound[0],
                                       .right = sound[1],
                                       .side_left = has_side_chain ? side_chain[0] : nullptr,
                                       .side_right = has_side_chain ? side_chain[1] : nullptr},
                                      count);
        // Written only after this piece of the input was copied, so input and output may share
        // their buffers.
        copy_out(data, start, count, sound);
        start += count;
    } while (start < data.numSamples);
    return changed;
}

// ---- Parameters

tresult PLUGIN_API FxBankFrontEnd::getParameterInfo(int32 index, ParameterInfo& info)
{
    if (!bank) return kNotInitialized;
    if (index < 0 || index >= Layout::count) return kInvalidArgument;
    // Clears the step count too: 0 stands for a continuous parameter, which all but bypass are.
    info = {};
    info.id = FxBankParameters::id(index);
    writeText(FxBankParameters::name(index), info.title);
    writeText(FxBankParameters::name(index), info.shortTitle);
    info.defaultNormalizedValue = defaults[std::size_t(index)];
    info.flags = ParameterInfo::kCanAutomate;
    if (index == Layout::bypass) {
        // One step means two states, on and off.
        info.stepCount = 1;
        info.flags |= ParameterInfo::kIsBypass;
    }
    return kResultOk;
}

tresult PLUGIN_API FxBankFrontEnd::getParamStringByValue(ParamID id, ParamValue value, String128 text)
{
    // Needs no bank, as the text follows from parameter and value alone.
    const int parameter = FxBankParameters::find(id);
    if (parameter < 0) return kInvalidArgument;
    writeText(FxBankParameters::text(parameter, float(value)), text);
    return kResultOk;
}

tresult PLUGIN_API FxBankFrontEnd::getParamValueByString(ParamID id, TChar* text, ParamValue& value)
{
    const int parameter = FxBankParameters::find(id);
    if (parameter < 0 || !text) return kInvalidArgument;
    const auto position = FxBankParameters::read_text(parameter, readText(text));
    // Text that can't be read leaves the caller's value untouched.
    if (position) value = *position;
    return position ? kResultOk : kResultFalse;
}

ParamValue PLUGIN_API FxBankFrontEnd::getParamNormalized(ParamID id)
{
    const int parameter = FxBankParameters::find(id);
    return bank && parameter >= 0 ? bank->parameters[parameter] : 0.;
}

// While the song plays, values come with the sound. What the host tells here is older then.
tresult PLUGIN_API FxBankFrontEnd::setParamNormalized(ParamID id, ParamValue value)
{
    if (!bank) return kNotInitialized;
    // Comes before the checks, so a waiting latency notice goes out whatever parameter the host
    // came with.
    if (news & kLatencyChanged) tell_news();
    const int parameter = FxBankParameters::find(id);
    if (parameter < 0 || std::isnan(value)) return kInvalidArgument;
    // A value passed over here still counts as accepted for the host.
    if (!is_playing && parameter != held) bank->parameters.set(parameter, float(value));
    return kResultOk;
}

// ---- What the host is told

void FxBankFrontEnd::begin_edit(int parameter)
{
    // Set before the host hears of it, since it may answer from within beginEdit with a value of
    // its own.
    held = parameter;
    if (componentHandler) componentHandler->beginEdit(FxBankParameters::id(parameter));
}

void FxBankFrontEnd::edit(int parameter, float position)
{
    if (componentHandler) componentHandler->performEdit(FxBankParameters::id(parameter), position);
}

void FxBankFrontEnd::end_edit(int parameter)
{
    // Released before endEdit, so that a value the host sends from within that call is taken
    // again.
    held = -1;
    if (componentHandler) componentHandler->endEdit(FxBankParameters::id(parameter));
}

void FxBankFrontEnd::values_changed()
{
    news |= kParamValuesChanged;
    tell_news();
}

void FxBankFrontEnd::tell_news()
{
    // Reads and clears in one step, so a flag that process adds meanwhile is kept for the next
    // time.
    const int flags = news.exchange(0);
    if (flags != 0 && componentHandler) componentHandler->restartComponent(flags);
}

// ---- State and view

tresult PLUGIN_API FxBankFrontEnd::getState(IBStream* stream)
{
    if (!bank) return kNotInitialized;
    const std::string state = bank->getStateInformation();
    return stream && write_all(*stream, std::as_bytes(std::span(state))) ? kResultOk : kInternalError;
}

tresult PLUGIN_API FxBankFrontEnd::setState(IBStream* stream)
{
    if (!bank) return kNotInitialized;
    // The stream is read to its end first; if that fails, the bank keeps its present state.
    const auto state = stream ? read_all(*stream) : std::nullopt;
    if (!state) return kInvalidArgument;
    bank->setStateInformation({reinterpret_cast<const char*>(state->data()), state->size()});
    return kResultOk;
}

IPlugView* PLUGIN_API FxBankFrontEnd::createView(FIDString name)
{
    // The editor is the one kind of view there is; other names get none.
    if (!bank || !name || std::strcmp(name, ViewType::kEditor) != 0) return nullptr;
    return create_view([bank = bank] { return std::make_unique<OvrinfxAudioProcessorEditor>(bank); });
}
}
