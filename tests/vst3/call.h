/*
 * Builds one process call together with the memory it uses. ProcessData points to the buses, these
 * to pointers, and these to the samples in memory, all inside the same Call. A copy would still
 * point into the original, so a Call is best used where it was made.
 */
#pragma once

#include "host_objects.h"

#include "pluginterfaces/vst/ivstaudioprocessor.h"

#include <vector>

namespace host
{
// One call of the host. Buses may be changed before it is sent.
struct Call
{
    explicit Call(int samples, int output_buses = 1)
        : memory(std::size_t(2 * output_buses),
                 std::vector<float>(std::size_t(samples), 7.f)), // 7: not written
          buses(std::size_t(output_buses))
    {
        // Filled completely before the buses take addresses from it, since push_back may move the
        // array.
        for (auto& channel : memory) pointers.push_back(channel.data());
        for (std::size_t bus = 0; bus < buses.size(); ++bus) {
            buses[bus].numChannels = 2;
            // One bit per channel: both start out marked silent.
            buses[bus].silenceFlags = 3;
            buses[bus].channelBuffers32 = pointers.data() + 2 * bus;
        }
        data.symbolicSampleSize = kSample32;
        data.numSamples = samples;
        data.numOutputs = output_buses;
        data.outputs = buses.data();
        data.inputEvents = &events;
        data.inputParameterChanges = &changes;
    }
    void note_on(int offset, int channel, int key, float velocity, float tuning = 0.f)
    {
        Event event{};
        event.type = Event::kNoteOnEvent;
        event.sampleOffset = offset;
        // The last two fields are the length, 0, and the note id, where -1 means none.
        event.noteOn = {int16(channel), int16(key), tuning, velocity, 0, -1};
        events.events.push_back(event);
    }

    std::vector<std::vector<float>> memory;
    std::vector<float*> pointers;
    std::vector<AudioBusBuffers> buses;
    EventList events;
    ParameterChanges changes;
    ProcessData data;
};
}
