/*
 * Runs a VST 3 plug-in without a sound card or a window and renders its output into memory. The
 * constructor takes the plug-in through its start-up calls, and the destructor goes back through
 * them in reverse. Notes, MIDI and parameter changes gather in one schedule, which render sorts
 * and process deals out block by block. Times in the schedule count from the start of the next
 * render, while song_position runs on from one render to the next.
 */
#include "offline_host.h"

#include "module.h"

#include "pluginterfaces/vst/ivstmidicontrollers.h"
#include "pluginterfaces/vst/ivstprocesscontext.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace host
{
// Anything but kResultOk throws, kResultFalse included, so calls whose failure is bearable are
// made without it.
static void require(tresult result, const char* what)
{
    if (result != kResultOk) throw std::runtime_error(std::string("the plug-in failed to ") + what);
}

// The interface of an object of the plug-in; null when it has none.
template <class Interface> static IPtr<Interface> face(FUnknown* object)
{
    // The query has already added a reference for the caller. `owned` takes that one over, where a
    // plain IPtr would add another and leak the object.
    void* found = nullptr;
    return object->queryInterface(Interface::iid, &found) == kResultOk ? owned(static_cast<Interface*>(found))
                                                                       : nullptr;
}

template <class Interface> static IPtr<Interface> create(Module& module, const TUID id)
{
    void* created = nullptr;
    require(module.factory().createInstance(id, Interface::iid, &created), "create an instance");
    return owned(static_cast<Interface*>(created));
}

// The order follows the VST 3 life cycle: initialise, set up processing, activate the buses,
// become active and then start processing. Only the factory's first class is used.
OfflineHost::OfflineHost(const std::filesystem::path& path, const Settings& s)
    : settings(s), module(std::make_unique<Module>(path))
{
    PClassInfo info;
    require(module->factory().getClassInfo(0, &info), "name its class");
    component = create<IComponent>(*module, info.cid);
    require(component->initialize(&application), "start");
    processor = face<IAudioProcessor>(component);
    if (!processor) throw std::runtime_error("the plug-in processes no audio");
    edit_controller = face<IEditController>(component);
    // A plug-in may be one object with both faces, or have its controller as a class of its own,
    // which then needs its own creation and start.
    if (!edit_controller) start_separate_controller();
    midi_mapping = face<IMidiMapping>(component);

    // The block size given here is the most the plug-in has to be ready for; render keeps to it.
    ProcessSetup setup{kOffline, kSample32, settings.block_size, settings.sample_rate};
    require(processor->setupProcessing(setup), "take the sample rate");
    for (const BusDirection direction : {kInput, kOutput})
        if (component->getBusCount(kAudio, direction) > 0) component->activateBus(kAudio, direction, 0, true);
    require(component->setActive(true), "become active");
    // The result is passed over, so a plug-in that doesn't implement this call still runs.
    processor->setProcessing(true);
}

void OfflineHost::start_separate_controller()
{
    TUID id;
    require(component->getControllerClassId(id), "name its controller");
    edit_controller = create<IEditController>(*module, id);
    require(edit_controller->initialize(&application), "start its controller");
    connect(true);
    // Tells the destructor and load_state that there is a second object to look after. With a
    // single object, terminating the controller too would end the component twice.
    is_controller_separate = true;
}

// Joins or parts the component and its controller in both directions, and does nothing unless both
// have a connection point.
void OfflineHost::connect(bool wanted)
{
    const auto one = face<IConnectionPoint>(component), other = face<IConnectionPoint>(edit_controller);
    if (!one || !other) return;
    if (wanted) {
        one->connect(other);
        other->connect(one);
    }
    else {
        one->disconnect(other);
        other->disconnect(one);
    }
}

// Undoes the start in reverse: processing stops before the component becomes inactive, and the two
// parts are disconnected while both are still initialised.
OfflineHost::~OfflineHost()
{
    processor->setProcessing(false);
    component->setActive(false);
    if (is_controller_separate) {
        connect(false);
        edit_controller->terminate();
    }
    component->terminate();
}

void OfflineHost::add(std::int64_t sample, const Event& event)
{
    // kNoParamId marks the entry as an event; process tells the two kinds apart by it.
    schedule.push_back({sample, event, kNoParamId, 0.});
}

void OfflineHost::parameter(std::int64_t sample, ParamID id, ParamValue normalised)
{
    schedule.push_back({sample, {}, id, normalised});
}

// Schedules both ends at once. The note's end may lie beyond the next render, in which case it
// waits for a later one.
void OfflineHost::note(std::int64_t sample, int key, int velocity, std::int64_t length, int channel)
{
    midi(sample, 0x90 | channel, key, velocity);
    midi(sample + length, 0x80 | channel, key, 0);
}

// Notes and key pressure become events, while controllers, channel pressure and pitch bend become
// parameter changes. Other statuses, such as program changes, do nothing.
void OfflineHost::midi(std::int64_t sample, int status, int data1, int data2)
{
    const auto channel = int16(status & 15);
    // VST 3 has no controller events on input, so the plug-in is asked which parameter the
    // controller stands for. Without a mapping the message is dropped.
    const auto controller = [&](int number, double value) {
        ParamID id;
        if (midi_mapping &&
            midi_mapping->getMidiControllerAssignment(0, channel, CtrlNumber(number), id) == kResultOk)
            parameter(sample, id, value);
    };
    Event event{};
    switch (status & 0xF0) {
    case 0x80:
        event.type = Event::kNoteOffEvent;
        event.noteOff = {channel, int16(data1), float(data2) / 127.f, -1, 0.f};
        return add(sample, event);
    case 0x90:
        event.type = Event::kNoteOnEvent;
        // The order of fields differs from noteOff: here tuning comes before velocity. The -1 says
        // that the note has no id.
        event.noteOn = {channel, int16(data1), 0.f, float(data2) / 127.f, 0, -1};
        return add(sample, event);
    case 0xA0:
        event.type = Event::kPolyPressureEvent;
        event.polyPressure = {channel, int16(data1), float(data2) / 127.f, -1};
        return add(sample, event);
    case 0xB0:
        return controller(data1, data2 / 127.);
    case 0xD0:
        return controller(kAfterTouch, data1 / 127.);
    case 0xE0:
        // The first byte holds the low seven bits: 0x00 and 0x40 make 8192, and 8192 / 16383 is
        // just over 0.5, the middle.
        return controller(kPitchBend, (data1 | data2 << 7) / 16383.);
    }
}

Audio OfflineHost::render(std::int64_t samples, const std::function<void(double)>& progress)
{
    // Stable, so changes at the same sample reach the plug-in in the order they were scheduled.
    std::stable_sort(schedule.begin(), schedule.end(), [](auto& a, auto& b) { return a.sample < b.sample; });
    next_change = 0;
    // Input that is too short is filled up with silence, and input that is too long is cut, so
    // process can point into it at any block.
    for (auto& channel : input) channel.resize(std::size_t(samples));
    Audio output(2 * std::size_t(settings.output_buses), std::vector<float>(std::size_t(samples)));
    for (std::int64_t start = 0; start < samples;) {
        // The last block may be shorter: 1000 samples in blocks of 512 give 512 and 488.
        const auto count = int(std::min<std::int64_t>(settings.block_size, samples - start));
        process(start, count, output);
        start += count;
        if (progress) progress(double(start) / double(samples));
    }
    // Input serves one render only and has to be set again for the next.
    input.clear();
    // Drops what has been played and moves the rest to the new start: after 1000 samples, a change
    // at 1500 stands at 500.
    schedule.erase(schedule.begin(), schedule.begin() + std::ptrdiff_t(next_change));
    for (Change& later : schedule) later.sample -= samples;
    return output;
}

void OfflineHost::process(std::int64_t start, int samples, Audio& output)
{
    EventList events;
    ParameterChanges changes, changes_out;
    // A change exactly at the end of the block belongs to the next one. The loop relies on the
    // sorted schedule and goes on where the last block stopped.
    for (; next_change < schedule.size() && schedule[next_change].sample < start + samples; ++next_change) {
        Change& change = schedule[next_change];
        // Offsets count from the start of the block: sample 600 in a block that starts at 512 gets
        // 88.
        const auto offset = int32(change.sample - start);
        change.event.sampleOffset = offset;
        if (change.parameter == kNoParamId)
            events.addEvent(change.event);
        else
            changes.add(change.parameter, offset, change.value);
    }

    std::vector<float*> out;
    // Filled completely before the buses point into it, since a growing vector would move the
    // pointers. Bus 1 takes channels 2 and 3.
    for (auto& channel : output) out.push_back(channel.data() + start);
    std::vector<AudioBusBuffers> buses(std::size_t(settings.output_buses));
    for (std::size_t bus = 0; bus < buses.size(); ++bus) {
        buses[bus].numChannels = 2;
        buses[bus].channelBuffers32 = out.data() + 2 * bus;
    }

    std::vector<float*> in;
    for (auto& channel : input) in.push_back(channel.data() + start);
    AudioBusBuffers in_bus;
    in_bus.numChannels = int32(in.size());
    in_bus.channelBuffers32 = in.data();

    ProcessContext context{};
    context.state = ProcessContext::kPlaying | ProcessContext::kProjectTimeMusicValid |
                    ProcessContext::kTempoValid | ProcessContext::kTimeSigValid;
    context.sampleRate = settings.sample_rate;
    context.projectTimeSamples = song_position;
    // The position in quarter notes: 48000 samples at 48 kHz and a tempo of 120 make 2.
    context.projectTimeMusic = double(song_position) / settings.sample_rate * settings.tempo / 60.;
    context.tempo = settings.tempo;
    context.timeSigNumerator = context.timeSigDenominator = 4;

    ProcessData data;
    data.processMode = kOffline;
    data.symbolicSampleSize = kSample32;
    data.numSamples = samples;
    // Without input the plug-in is told of no input bus at all, rather than one without channels.
    data.numInputs = in.empty() ? 0 : 1;
    data.inputs = in.empty() ? nullptr : &in_bus;
    data.numOutputs = settings.output_buses;
    data.outputs = buses.data();
    data.inputEvents = &events;
    data.inputParameterChanges = &changes;
    // Gives the plug-in somewhere to write its own changes; they are discarded when the block is
    // done.
    data.outputParameterChanges = &changes_out;
    data.processContext = &context;
    require(processor->process(data), "process");
    song_position += samples;
}

std::vector<std::byte> OfflineHost::state() const
{
    MemoryStream stream;
    require(component->getState(&stream), "save its state");
    // A member isn't moved on return by itself, so without std::move the bytes would be copied.
    return std::move(stream.data);
}

void OfflineHost::load_state(std::span<const std::byte> state)
{
    MemoryStream stream;
    stream.data.assign(state.begin(), state.end());
    require(component->setState(&stream), "load a state");
    if (!is_controller_separate) return;
    // The component has just read the stream, so the controller would otherwise start where it
    // left off.
    stream.seek(0, IBStream::kIBSeekSet, nullptr);
    edit_controller->setComponentState(&stream);
}
}
