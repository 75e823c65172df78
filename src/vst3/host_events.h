#pragma once

#include "vst3/automation_line.h"
#include "vst3/parameter_ids.h"

#include "pluginterfaces/vst/ivstaudioprocessor.h"
#include "pluginterfaces/vst/ivstevents.h"

class Instrument;

namespace vst3
{
using namespace Steinberg;
using namespace Steinberg::Vst;

class HostEchoes;
using AutomatedValues = SingleValues<editableCount>;

// The notes and parameter changes that come with one call of the host, handed to the instrument as time
// passes: notes and controllers with the first block after them, automation with the block that it moves.
class HostEvents
{
public:
    HostEvents(const ProcessData&, Instrument&, HostEchoes&, AutomatedValues&);

    void handOver(int32 block_start);
    void handOverRest() { handOver(length); }

private:
    void dispatchEvents(int32 limit);
    void dispatchEvent(const Event&);
    void dispatchControllers(int32 limit);
    void dispatchController(int id, ParamValue);
    void automate(int32 limit);
    bool automate(IParamValueQueue&, int32 start, int32 limit);
    int32 withinCall(int32 offset) const;

    Instrument& instrument;
    HostEchoes& echoes;
    AutomatedValues& single_values;
    IEventList* const events;
    IParameterChanges* const changes;
    const int32 length; // samples, at least 1: calls without any bring late events
    int32 event_index = 0;
    int32 controlled_until = 0, automated_until = 0; // changes before these samples have been dealt with
    bool automation_goes_on = true;
};
}
