/*
 * Answers the C calls of an MTS client from the global tuning_service, which a test fills in;
 * channel 3 alone has a table of its own.
 */
#include "service.h"

TuningService tuning_service;

extern "C" {
void MTS_RegisterClient()
{
    ++tuning_service.clients;
}
void MTS_DeregisterClient()
{
    --tuning_service.clients;
}
bool MTS_HasMaster()
{
    return tuning_service.master;
}
bool MTS_ShouldFilterNote(char key, char)
{
    // The initial unheard_key of -1 filters no key from 0 to 127.
    return key == tuning_service.unheard_key;
}
bool MTS_ShouldFilterNoteMultiChannel(char, char)
{
    return false;
}
const double* MTS_GetTuningTable()
{
    return tuning_service.hertz.data();
}
const double* MTS_GetMultiChannelTuningTable(char channel)
{
    return channel == 3 ? tuning_service.hertz_of_channel_3.data() : nullptr;
}
bool MTS_UseMultiChannelTuning(char channel)
{
    return channel == 3;
}
const char* MTS_GetScaleName()
{
    return "Slendro";
}
}
