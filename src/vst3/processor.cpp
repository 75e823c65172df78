/*
 * Carries the host's life cycle and audio calls to the instrument that initialize creates and
 * terminate lets go. Calls come in lengths of the host's choice, while the engine renders
 * BLOCK_SIZE samples at a time. So renderSamples hands over events and renders a block whenever
 * blockPosition is 0, and streamBlock copies as much as fits in and out. blockPosition outlasts
 * the call, which lets a block begin in one call and end in the next; setProcessing puts it back
 * to 0.
 */
#include "vst3/processor.h"

#include "platform/dialogs.h"
#include "platform/threads.h"
#include "vst3/host_events.h"
#include "vst3/text.h"

#include "pluginterfaces/vst/ivsthostapplication.h"
#include "pluginterfaces/vst/ivstprocesscontext.h"

#include <algorithm>
#include <cmath>
#include <exception>

namespace vst3
{
tresult PLUGIN_API OvrinVst3Processor::queryInterface(const TUID iid, void** object)
{
    return offer<IMidiMapping>(this, iid, object) ? kResultOk
                                                  : SingleComponentEffect::queryInterface(iid, object);
}

// ---- Life

tresult PLUGIN_API OvrinVst3Processor::initialize(FUnknown* context)
{
    if (const tresult result = SingleComponentEffect::initialize(context); result != kResultOk) return result;

    addBus(kAudio, kInput, {u"SideChain In", kAux, 2, SpeakerArr::kStereo});
    // The order counts: streamBlock takes bus 0 for the main output and buses 1 and 2 for the
    // scenes.
    addBus(kAudio, kOutput, {u"Stereo Out", kMain, 2, SpeakerArr::kStereo});
    addBus(kAudio, kOutput, {u"Scene A Out", kMain, 2, SpeakerArr::kStereo});
    addBus(kAudio, kOutput, {u"Scene B Out", kMain, 2, SpeakerArr::kStereo});
    addBus(kEvent, kInput, {u"MIDI In", kMain, 16, SpeakerArr::kEmpty});

    createSynthesizer();
    if (!synthesizer) return kOutOfMemory;

    String128 name{};
    if (const FUnknownPtr<IHostApplication> host(context); host) host->getName(name);
    synthesizer->set_host_name(read_text(name));
    announceNewNames(); // nobody knows the old ones
    return kResultOk;
}

void OvrinVst3Processor::createSynthesizer()
{
    // An exception must not reach the host. Failure shows as a null synthesizer, which initialize
    // turns into kOutOfMemory.
    try {
        synthesizer = makeInstrument();
    } catch (const std::exception&) { // the system has no memory left, or no thread
    }
    if (!synthesizer) PlatformDialogs::log_error("Unable to allocate OvrinSynthesizer!", "Out Of Memory");
}

tresult PLUGIN_API OvrinVst3Processor::terminate()
{
    // Gives up this instance's share; a window that got one from instrument() keeps the engine
    // alive.
    synthesizer.reset();
    return SingleComponentEffect::terminate();
}

tresult PLUGIN_API OvrinVst3Processor::setActive(TBool)
{
    return synthesizer ? kResultOk : kNotInitialized;
}

tresult PLUGIN_API OvrinVst3Processor::setBusArrangements(SpeakerArrangement* inputs, int32 input_count,
                                                          SpeakerArrangement* outputs, int32 output_count)
{
    if (!synthesizer) return kNotInitialized;
    const auto is_stereo = [](SpeakerArrangement speakers) {
        return SpeakerArr::getChannelCount(speakers) == 2;
    };
    // The arrangement is judged, not stored: the buses stay as initialize added them. Counts are
    // tested before the arrays are read.
    const bool accepted = output_count == 1 && is_stereo(outputs[0]) &&
                          (input_count == 0 || (input_count == 1 && is_stereo(inputs[0])));
    return accepted ? kResultOk : kResultFalse;
}

tresult PLUGIN_API OvrinVst3Processor::setupProcessing(ProcessSetup& setup)
{
    if (!synthesizer) return kNotInitialized;
    // streamBlock works on channelBuffers32 alone, so other sample sizes have to be refused here.
    if (canProcessSampleSize(setup.symbolicSampleSize) != kResultTrue) return kResultFalse;
    synthesizer->set_samplerate(float(setup.sampleRate));
    return kResultOk;
}

tresult PLUGIN_API OvrinVst3Processor::setProcessing(TBool state)
{
    if (!synthesizer) return kNotInitialized;
    if (state) {
        // The rest of a block from before the stop is not played, nor its side chain heard. The
        // fill runs over both channels, which lie one behind the other.
        blockPosition = 0;
        std::fill_n(synthesizer->input[0], 2 * BLOCK_SIZE, 0.f);
    }
    else
        echoes.end_automation();
    synthesizer->set_processing(state != 0);
    return kNotImplemented; // hosts take this for "fine, and no need to ask"
}

// ---- Sound

tresult PLUGIN_API OvrinVst3Processor::process(ProcessData& data)
{
    if (!synthesizer) return kNotInitialized;
    const FlushDenormals flush;
    synthesizer->renders_offline = data.processMode == kOffline;
    HostEvents events(data, *synthesizer, echoes, singleValues);
    // Hosts deliver late events in calls that have nothing to fill.
    if (data.numOutputs > 0 && data.outputs && data.numSamples > 0) {
        updateTransport(data.processContext);
        renderSamples(data, events);
    }
    events.handOverRest(); // heard from the next block on
    return kResultOk;
}

void OvrinVst3Processor::updateTransport(const ProcessContext* context)
{
    const auto has = [context](uint32 flags) { return context && (context->state & flags) == flags; };
    // A NaN fails this comparison too, so the host's position and tempo are taken only when they
    // are finite.
    const auto is_possible = [](double x) { return std::fabs(x) < 1e9; }; // no LFO finds its place beyond
    TimeData& time = synthesizer->time_data;
    // When the host stands still or gives no position, the old one is kept and renderSamples
    // counts on from it.
    if (has(ProcessContext::kPlaying | ProcessContext::kProjectTimeMusicValid) &&
        is_possible(context->projectTimeMusic))
        time.song_position = context->projectTimeMusic;
    time.time_sig_numerator = has(ProcessContext::kTimeSigValid) ? context->timeSigNumerator : 4;
    time.time_sig_denominator = has(ProcessContext::kTimeSigValid) ? context->timeSigDenominator : 4;
    time.tempo = has(ProcessContext::kTempoValid) && is_possible(context->tempo) ? context->tempo : 120.;
    synthesizer->update_tempo();
}

// The two channels of a bus; null where the host gives none.
static float* const* stereo_buffers(const AudioBusBuffers* buses, int32 count)
{
    if (count <= 0 || !buses || buses[0].numChannels < 2) return nullptr;
    float* const* channels = buses[0].channelBuffers32;
    return channels && channels[0] && channels[1] ? channels : nullptr;
}

void OvrinVst3Processor::renderSamples(ProcessData& data, HostEvents& events)
{
    const ProcessContext* context = data.processContext;
    // Quarters in a block: at a tempo of 120 and 48000 Hz a sample is 120 / 2880000 = 1/24000 of a
    // quarter, times BLOCK_SIZE. Without a sample rate the step is 0.
    const double block_in_quarters =
        context && context->sampleRate > 0.
            ? synthesizer->time_data.tempo * BLOCK_SIZE / (context->sampleRate * 60.)
            : 0.;
    synthesizer->input_connected = stereo_buffers(data.inputs, data.numInputs) != nullptr;

    for (int32 i = 0; i < data.numSamples;) {
        if (blockPosition == 0) {
            // The host gives its position once for the whole call, so each new block adds its own
            // step. Events must be handed over before process, or the block would be rendered
            // without them.
            synthesizer->time_data.song_position += block_in_quarters;
            events.handOver(i);
            synthesizer->process();
        }
        // If BLOCK_SIZE were 32, a call of 100 samples from position 0 would be cut into 32, 32,
        // 32 and 4. blockPosition then stays at 4, and the next call begins with the other 28.
        const int32 count = std::min(BLOCK_SIZE - blockPosition, data.numSamples - i);
        streamBlock(data, i, count);
        i += count;
        blockPosition = (blockPosition + count) % BLOCK_SIZE;
    }
    // No channel is reported as silent, not even one filled with zeros.
    for (int32 bus = 0; bus < data.numOutputs; ++bus) data.outputs[bus].silenceFlags = 0;
}

// Moves samples of the current block between the host's buffers and the engine's: first in, then out, as
// hosts may pass the same memory for both.
void OvrinVst3Processor::streamBlock(ProcessData& data, int32 start, int32 count)
{
    float* const* const side_chain = stereo_buffers(data.inputs, data.numInputs);
    for (int channel = 0; channel < 2; ++channel) {
        // The current block has been rendered already, so the side chain written here is heard by
        // the next one.
        float* const input = synthesizer->input[channel] + blockPosition;
        if (side_chain)
            std::copy_n(side_chain[channel] + start, count, input);
        else
            std::fill_n(input, count, 0.f); // or the last block would be heard once more when it comes back
    }

    // Exactly three buses, so that bus - 1 below stays 0 or 1.
    const bool scenes_are_heard = data.numOutputs == 3 && synthesizer->extra_outputs_active();
    for (int32 bus = 0; bus < data.numOutputs; ++bus) {
        const AudioBusBuffers& buffers = data.outputs[bus];
        if (!buffers.channelBuffers32) continue;
        for (int32 channel = 0; channel < buffers.numChannels; ++channel) {
            float* const out = buffers.channelBuffers32[channel];
            if (!out) continue;
            // Stays null where the engine has nothing to give. Such channels get zeros, as the
            // host's memory may still hold something else, its input for example.
            const float* block = nullptr;
            if (channel < 2 && bus == 0) block = synthesizer->output[channel];
            if (channel < 2 && bus > 0 && scenes_are_heard) block = synthesizer->sceneout[bus - 1][channel];
            if (block)
                std::copy_n(block + blockPosition, count, out + start);
            else
                std::fill_n(out + start, count, 0.f);
        }
    }
}
}
