#include "vst3/host_events.h"

#include "engine/instrument.h"
#include "vst3/host_echoes.h"
#include "vst3/parameter_ids.h"
#include "vst3/single_values.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace vst3
{
HostEvents::HostEvents(const ProcessData& data, Instrument& instrument, HostEchoes& echoes,
                       SingleValues& singleValues)
    : instrument(instrument), echoes(echoes), singleValues(singleValues), events(data.inputEvents),
      changes(data.inputParameterChanges), length(std::max(data.numSamples, 1))
{
    singleValues.beginCall();
}

int32 HostEvents::withinCall(int32 offset) const
{
    return std::clamp(offset, 0, length - 1);
}

void HostEvents::handOver(int32 blockStart)
{
    if (events) dispatchEvents(blockStart);
    if (!changes) return;
    dispatchControllers(blockStart);
    if (automationGoesOn) automate(std::min(blockStart + BLOCK_SIZE, length));
}

// Hosts send notes and controllers apart. In one moment, keys go up first, then controllers move, then keys
// go down: a note begins with its own bend, and no host that ends all notes ends the one after.
void HostEvents::dispatchEvents(int32 limit)
{
    for (const int32 count = events->getEventCount(); eventIndex < count; ++eventIndex) {
        Event event{};
        if (events->getEvent(eventIndex, event) != kResultOk) continue;
        const int32 sample = withinCall(event.sampleOffset);
        if (sample >= limit) return;
        if (changes) dispatchControllers(event.type == Event::kNoteOnEvent ? sample + 1 : sample);
        dispatchEvent(event);
    }
}

static bool isPlayable(int channel, int key)
{
    return channel >= 0 && channel < midiChannels && key >= 0 && key < 128;
}

void HostEvents::dispatchEvent(const Event& event)
{
    switch (event.type) {
    case Event::kNoteOnEvent: {
        const NoteOnEvent& note = event.noteOn;
        if (!isPlayable(note.channel, note.pitch)) return;
        if (note.velocity == 0.f)
            instrument.release_note(note.channel, note.pitch, 0);
        else
            instrument.play_note(
                note.channel, note.pitch, midiValue(note.velocity, 127),
                std::isnan(note.tuning) ? 0.f : std::trunc(std::clamp(note.tuning, -128.f, 127.f)));
        return;
    }
    case Event::kNoteOffEvent:
        if (isPlayable(event.noteOff.channel, event.noteOff.pitch))
            instrument.release_note(event.noteOff.channel, event.noteOff.pitch,
                                    midiValue(event.noteOff.velocity, 127));
        return;
    case Event::kPolyPressureEvent: {
        const PolyPressureEvent& touch = event.polyPressure;
        if (isPlayable(touch.channel, touch.pitch))
            instrument.poly_aftertouch(touch.channel, touch.pitch, midiValue(touch.pressure, 127));
        return;
    }
    }
}

void HostEvents::dispatchControllers(int32 limit)
{
    if (limit <= controlledUntil) return;
    const int32 count = changes->getParameterCount();
    for (int32 i = 0; i < count; ++i) {
        IParamValueQueue* queue = changes->getParameterData(i);
        if (!queue || !isMidiParam(queue->getParameterId())) continue;
        const int32 points = queue->getPointCount();
        int32 offset = 0;
        ParamValue value = 0.;
        for (int32 point = 0; point < points; ++point)
            if (queue->getPoint(point, offset, value) == kResultOk && withinCall(offset) >= controlledUntil &&
                withinCall(offset) < limit)
                dispatchController(int(queue->getParameterId()), value);
    }
    controlledUntil = limit;
}

void HostEvents::dispatchController(int id, ParamValue value)
{
    const int channel = midiChannel(id);
    switch (const int controller = midiController(id)) {
    case kCtrlAllSoundsOff:
    case kCtrlAllNotesOff:
        instrument.all_notes_off();
        return;
    case kAfterTouch:
        instrument.channel_aftertouch(channel, midiValue(value, 127));
        return;
    case kPitchBend:
        instrument.pitch_bend(channel, midiValue(value, 16383) - 8192);
        return;
    default:
        instrument.channel_controller(channel, controller, midiValue(value, 127));
    }
}

// ---- Automation

// Hosts send parameters in any order.
void HostEvents::automate(int32 limit)
{
    const int32 start = std::exchange(automatedUntil, limit), count = changes->getParameterCount();
    automationGoesOn = false;
    for (const bool givesMeaning : {true, false})
        for (int32 i = 0; i < count; ++i) {
            IParamValueQueue* queue = changes->getParameterData(i);
            if (!queue || isMidiParam(queue->getParameterId()) || echoes.isHeld(queue->getParameterId()) ||
                instrument.host_parameters().gives_meaning(int(queue->getParameterId())) != givesMeaning)
                continue;
            automationGoesOn |= automate(*queue, start, limit);
            echoes.automate(queue->getParameterId());
        }
}

bool HostEvents::isOnLineToNextCall(IParamValueQueue& queue)
{
    int32 offset = 0;
    ParamValue value = 0.;
    return queue.getPointCount() == 1 && queue.getPoint(0, offset, value) == kResultOk &&
           withinCall(offset) == 0 && singleValues.isOnLine(queue.getParameterId());
}

// Straight lines lead from point to point, and to the first one from the value before. True: there are more.
bool HostEvents::automate(IParamValueQueue& queue, int32 start, int32 limit)
{
    const int id = int(queue.getParameterId());
    const bool isLate = isOnLineToNextCall(queue); // its value is reached with the last sample
    const int32 points = queue.getPointCount();
    int32 reached = start - 1, offset = 0;
    ParamValue value = 0.;
    std::optional<float> last;
    for (int32 point = 0; point < points; ++point) {
        if (queue.getPoint(point, offset, value) != kResultOk || std::isnan(value)) continue;
        const int32 sample = isLate ? length - 1 : withinCall(offset);
        if (sample < start) continue;
        if (sample >= limit) {
            if (last) instrument.automate_parameter(id, *last);
            instrument.automate_parameter(id, float(value),
                                          float(limit - 1 - reached) / float(sample - reached), isLate);
            return true;
        }
        last = float(value);
        reached = sample;
    }
    if (last) instrument.automate_parameter(id, *last);
    return false;
}
}
