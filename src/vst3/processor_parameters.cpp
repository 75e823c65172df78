/*
 * Lists the parameters for the host and converts their values between its 0..1, plain numbers and
 * text. Two kinds share one range of ids: synthesizer parameters and macros go to
 * host_parameters(), while names, texts and rest values of MIDI controllers are worked out here,
 * as their values reach the notes through process. setParamNormalized is the method that changes
 * the sound, and it steps back when a gesture or the automation of a block already has the
 * parameter.
 */
#include "vst3/parameter_ids.h"
#include "vst3/processor.h"
#include "vst3/text.h"

#include <cmath>

namespace vst3
{
// Id 776 is 664 + 7 * 16 + 0: controller 7 on channel 0, which is shown as channel 1.
static std::string midi_title(int id)
{
    return "MIDI CC " + std::to_string(midi_controller(id)) + ", Channel " +
           std::to_string(midi_channel(id) + 1);
}

// Where a controller rests. A host that writes back what it read must not bend the notes.
static double midi_rest(int id)
{
    return midi_controller(id) == kPitchBend ? 0.5 : 0.;
}

int32 PLUGIN_API OvrinVst3Processor::getParameterCount()
{
    // A fixed number, which does not depend on an instrument being there.
    return listedCount;
}

tresult PLUGIN_API OvrinVst3Processor::getParameterInfo(int32 index, ParameterInfo& info)
{
    if (!synthesizer) return kNotInitialized;
    if (index < 0 || index >= listedCount) return kInvalidArgument;
    const int id = id_at_list_index(index);
    info = {};
    info.id = ParamID(id);
    if (is_midi_param(info.id)) {
        write_text(midi_title(id), info.title);
        write_text(midi_title(id), info.shortTitle);
        info.defaultNormalizedValue = midi_rest(id);
    }
    else {
        write_text(synthesizer->host_parameters().get_parameter_name(id), info.title);
        write_text(synthesizer->host_parameters().get_parameter_short_name(id), info.shortTitle);
        info.defaultNormalizedValue = synthesizer->host_parameters().get_parameter_meta(id).default_value;
        // MIDI controllers keep the flags at 0 from the clearing above, so hosts are not offered
        // them for automation.
        info.flags = ParameterInfo::kCanAutomate;
    }
    return kResultOk;
}

tresult PLUGIN_API OvrinVst3Processor::getParamStringByValue(ParamID id, ParamValue normalised,
                                                             String128 text)
{
    if (!synthesizer) return kNotInitialized;
    // Macros pass wherever their ids lie; other ids from midiParamEnd on stand for nothing.
    if (id >= midiParamEnd && !is_macro(id)) return kInvalidArgument;
    if (!is_midi_param(id))
        write_text(synthesizer->host_parameters().get_parameter_string(int(id), float(normalised)), text);
    else if (midi_controller(int(id)) == kPitchBend)
        write_text(std::to_string(midi_value(normalised, 16383) - 8192), text);
    else
        write_text(std::to_string(midi_value(normalised, 127)), text);
    return kResultOk;
}

tresult PLUGIN_API OvrinVst3Processor::getParamValueByString(ParamID id, TChar* text, ParamValue& normalised)
{
    if (!synthesizer) return kNotInitialized;
    if (id >= midiParamEnd) return kInvalidArgument;
    float value = 0.f;
    // When the text gives no value, normalised is left as it was.
    if (!synthesizer->host_parameters().string_to_normalized(int(id), read_text(text), value))
        return kResultFalse;
    normalised = value;
    return kResultOk;
}

ParamValue PLUGIN_API OvrinVst3Processor::normalizedParamToPlain(ParamID id, ParamValue normalised)
{
    return synthesizer ? synthesizer->host_parameters().normalized_to_plain(int(id), float(normalised)) : 0.;
}

ParamValue PLUGIN_API OvrinVst3Processor::plainParamToNormalized(ParamID id, ParamValue plain)
{
    return synthesizer ? synthesizer->host_parameters().plain_to_normalized(int(id), float(plain)) : 0.;
}

ParamValue PLUGIN_API OvrinVst3Processor::getParamNormalized(ParamID id)
{
    if (!synthesizer) return 0.;
    // The last value of a controller is not kept, so the host reads the rest position, whatever
    // was played.
    return is_midi_param(id) ? midi_rest(int(id)) : synthesizer->host_parameters().get_parameter01(int(id));
}

tresult PLUGIN_API OvrinVst3Processor::setParamNormalized(ParamID id, ParamValue value)
{
    if (!synthesizer) return kNotInitialized;
    if (std::isnan(value)) return kInvalidArgument;
    if (is_midi_param(id)) return kResultOk; // blocks bring the controllers: there is nothing to wait for
    // Answered as done although the value is dropped: while a parameter is held, the host does not
    // move it.
    if (echoes.is_held(id)) return kResultOk;
    HostParameters& parameters = synthesizer->host_parameters();
    // An automated parameter gets its value in HostEvents::automate and is not set again here.
    // Those of the last turn are finished with that; earlier turns go on to the names below.
    if (!echoes.is_automated(id))
        parameters.set_parameter01(int(id), float(value));
    else if (parameters.turn_of(int(id)) == HostParameters::turns - 1)
        return kResultOk; // as hosts say many times a second
    // An automated type gives others their names: with no window open, nobody else tells the host.
    synthesizer->finish_type_changes();
    announceNews();
    return kResultOk;
}

tresult PLUGIN_API OvrinVst3Processor::getMidiControllerAssignment(int32, int16 channel,
                                                                   CtrlNumber controller, ParamID& id)
{
    if (controller < 0 || controller >= midiControllers || channel < 0 || channel >= midiChannels)
        return kResultFalse;
    // The inverse of midi_controller and midi_channel: pitch bend, 129, on channel 2 gives 664 +
    // 129 * 16 + 2 = 2730. Back again, 2066 / 16 is 129, remainder 2.
    id = ParamID(firstMidiParamId + controller * midiChannels + channel);
    return kResultOk;
}
}
