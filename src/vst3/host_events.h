#pragma once

#include "pluginterfaces/vst/ivstaudioprocessor.h"
#include "pluginterfaces/vst/ivstevents.h"

class Instrument;

namespace vst3
{
using namespace Steinberg;
using namespace Steinberg::Vst;

// The notes and parameter changes that come with one call of the host, handed to the instrument as time
// passes.
class HostEvents
{
public:
    HostEvents(const ProcessData&, Instrument&);

    void handOver(int32 limit); // what lies before this sample: notes first, then parameter changes
    void handOverRest() { handOver(length); }

private:
    void dispatchEvents(int32 limit);
    void dispatchEvent(const Event&);
    void setParameters();
    void dispatchParameterChanges(int32 limit);
    void dispatchController(int id, ParamValue);
    int32 withinCall(int32 offset) const;

    Instrument& instrument;
    IEventList* const events;
    IParameterChanges* const changes;
    const int32 length; // samples, at least 1: calls without any bring late events
    int32 eventIndex = 0;
    int32 handedOver = 0; // parameter changes before this sample have been dealt with
    bool parametersAreSet = false;
};
}
