/*
 * Hands the notes, controllers and automation of one host call to the instrument, block by block.
 * handOver brings the events and controllers that lie before a block, then the automation up to
 * that block's end; handOverRest does the same with the end of the call. event_index,
 * controlled_until and automated_until remember how far each stream has come, so handOver must be
 * called with rising positions. dispatchEvents pulls the controllers along before it sends an
 * event, which is how two separate lists end up in one order.
 */
#include "vst3/host_events.h"

#include "engine/instrument.h"
#include "vst3/host_echoes.h"
#include "vst3/parameter_ids.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <utility>

namespace vst3
{
HostEvents::HostEvents(const ProcessData& data, Instrument& instrument, HostEchoes& echoes,
                       AutomatedValues& single_values)
    : instrument(instrument), echoes(echoes), single_values(single_values), events(data.inputEvents),
      changes(data.inputParameterChanges), length(std::max(data.numSamples, 1))
{
    single_values.begin_call();
}

// Offsets outside the call move to its first or last sample: with a length of 64, -3 becomes 0 and
// 80 becomes 63. So handOverRest, whose limit is length, leaves no event or controller behind.
int32 HostEvents::withinCall(int32 offset) const
{
    return std::clamp(offset, 0, length - 1);
}

void HostEvents::handOver(int32 block_start)
{
    if (events) dispatchEvents(block_start);
    if (!changes) return;
    dispatchControllers(block_start);
    // For notes and controllers block_start is an exclusive limit, but automation looks ahead to
    // the end of the block about to be rendered. Once no queue has more to come, the queues are
    // not walked again in this call.
    if (automation_goes_on) automate(std::min(block_start + BLOCK_SIZE, length));
}

// Hosts send notes and controllers apart. In one moment, keys go up first, then controllers move, then keys
// go down: a note begins with its own bend, and no host that ends all notes ends the one after.
void HostEvents::dispatchEvents(int32 limit)
{
    for (const int32 count = events->getEventCount(); event_index < count; ++event_index) {
        Event event{};
        if (events->getEvent(event_index, event) != kResultOk) continue;
        const int32 sample = withinCall(event.sampleOffset);
        // event_index stays on this event, so the next handOver begins with it. Events further
        // down the list wait behind it.
        if (sample >= limit) return;
        // The limit is exclusive: for a note on at sample 10 the controllers of sample 10 go out
        // first, for a note off at 10 just those up to 9.
        if (changes) dispatchControllers(event.type == Event::kNoteOnEvent ? sample + 1 : sample);
        dispatchEvent(event);
    }
}

static bool is_playable(int channel, int key)
{
    return channel >= 0 && channel < midiChannels && key >= 0 && key < 128;
}

void HostEvents::dispatchEvent(const Event& event)
{
    switch (event.type) {
    case Event::kNoteOnEvent: {
        const NoteOnEvent& note = event.noteOn;
        if (!is_playable(note.channel, note.pitch)) return;
        // As in MIDI, a note on with velocity 0 ends the note. Tuning is cut towards zero to a
        // whole number: -1.7 becomes -1, and NaN becomes 0.
        if (note.velocity == 0.f)
            instrument.release_note(note.channel, note.pitch, 0);
        else
            instrument.play_note(
                note.channel, note.pitch, midi_value(note.velocity, 127),
                std::isnan(note.tuning) ? 0.f : std::trunc(std::clamp(note.tuning, -128.f, 127.f)));
        return;
    }
    case Event::kNoteOffEvent:
        if (is_playable(event.noteOff.channel, event.noteOff.pitch))
            instrument.release_note(event.noteOff.channel, event.noteOff.pitch,
                                    midi_value(event.noteOff.velocity, 127));
        return;
    case Event::kPolyPressureEvent: {
        const PolyPressureEvent& touch = event.polyPressure;
        if (is_playable(touch.channel, touch.pitch))
            instrument.poly_aftertouch(touch.channel, touch.pitch, midi_value(touch.pressure, 127));
        return;
    }
    }
}

namespace
{
// Hosts send each controller apart. Sorted, the values come as they are meant.
struct ControllerValue
{
    // The members are compared in the order they stand in, so moving one changes what the
    // instrument gets first.
    int32 sample;
    // Three points of one queue on the same sample get the turns 0, 1 and 2. When a host sets two
    // registered parameters in one moment, number and data of the first thus go out before those
    // of the second.
    int32 turn; // among those that the controller has for this moment
    int rank;
    std::size_t place; // the host's order
    int id;
    ParamValue value;

    // place differs among values sorted together, so id and value never decide, and a NaN in value
    // cannot upset the sort.
    auto operator<=>(const ControllerValue&) const = default;
};

// The number of a registered parameter comes before its data, whose last part completes it. Many devices take
// the number back then: 127 is none.
int rank_of(int controller, ParamValue value)
{
    const bool is_registered = controller == kCtrlRPNSelectLSB || controller == kCtrlRPNSelectMSB;
    // This test must come before the range below, which includes both of these controllers.
    if (is_registered && midi_value(value, 127) == 127) return 3;
    if (controller >= kCtrlNRPNSelectLSB && controller <= kCtrlRPNSelectMSB) return 0;
    return controller == kCtrlDataEntryLSB ? 2 : 1;
}
}

void HostEvents::dispatchControllers(int32 limit)
{
    if (limit <= controlled_until) return;
    std::array<ControllerValue, 256> values; // hardly any block has more
    std::size_t waiting = 0;
    const auto dispatch_waiting = [&] {
        std::sort(values.begin(), values.begin() + std::ptrdiff_t(waiting));
        for (std::size_t i = 0; i < waiting; ++i) dispatchController(values[i].id, values[i].value);
        waiting = 0;
    };
    const int32 count = changes->getParameterCount();
    for (int32 i = 0; i < count; ++i) {
        IParamValueQueue* queue = changes->getParameterData(i);
        if (!queue || !is_midi_param(queue->getParameterId())) continue;
        const int id = int(queue->getParameterId());
        const int32 points = queue->getPointCount();
        int32 offset = 0, last_sample = -1, turn = 0;
        ParamValue value = 0.;
        for (int32 point = 0; point < points; ++point) {
            if (queue->getPoint(point, offset, value) != kResultOk) continue;
            const int32 sample = withinCall(offset);
            // Counted on the clamped sample: in a call of 64, points at 70 and 80 both land on 63
            // and get the turns 0 and 1. last_sample begins at -1, which no clamped sample equals.
            turn = std::exchange(last_sample, sample) == sample ? turn + 1 : 0;
            if (sample < controlled_until || sample >= limit) continue;
            // A full array is sorted and sent to make room, so no value is dropped and the audio
            // thread needs no heap.
            if (waiting == values.size()) dispatch_waiting();
            values[waiting] = {sample, turn, rank_of(midi_controller(id), value), waiting, id, value};
            ++waiting;
        }
    }
    dispatch_waiting();
    controlled_until = limit;
}

void HostEvents::dispatchController(int id, ParamValue value)
{
    const int channel = midi_channel(id);
    switch (const int controller = midi_controller(id)) {
    case kCtrlAllSoundsOff:
    case kCtrlAllNotesOff:
        // Channel and value are not looked at: both controllers end in the same call.
        instrument.all_notes_off();
        return;
    case kAfterTouch:
        instrument.channel_aftertouch(channel, midi_value(value, 127));
        return;
    case kPitchBend:
        // 0..1 becomes -8192..8191, with 0 at 8192 / 16383.
        instrument.pitch_bend(channel, midi_value(value, 16383) - 8192);
        return;
    default:
        instrument.channel_controller(channel, controller, midi_value(value, 127));
    }
}

// ---- Automation

// Hosts send parameters in any order.
void HostEvents::automate(int32 limit)
{
    // The stretch begins where the last one ended. The first begins at 0, not at block_start, so
    // changes that fall into the rest of an older block are not missed.
    const int32 start = std::exchange(automated_until, limit), count = changes->getParameterCount();
    automation_goes_on = false;
    // Each turn walks the whole list, so parameters of turn 0 are set before those of turn 1,
    // wherever the host put them.
    for (int turn = 0; turn < HostParameters::turns; ++turn)
        for (int32 i = 0; i < count; ++i) {
            IParamValueQueue* queue = changes->getParameterData(i);
            if (!queue || is_midi_param(queue->getParameterId()) || echoes.is_held(queue->getParameterId()) ||
                instrument.host_parameters().turn_of(int(queue->getParameterId())) != turn)
                continue;
            // With |= the call is made for each queue; || would skip it as soon as one had more to
            // come.
            automation_goes_on |= automate(*queue, start, limit);
            echoes.automate(queue->getParameterId());
        }
}

// True: there is more to come in this call.
bool HostEvents::automate(IParamValueQueue& queue, int32 start, int32 limit)
{
    const ParamID id = queue.getParameterId();
    const AutomationLine line(queue, length);
    // is_editable goes first, as other ids have no place of their own in single_values.
    const bool is_late =
        is_editable(id) && line.is_single_value() && single_values.is_on_line(place_among_editable(id));
    return line.follow(start, limit, is_late, [&](float value, float way) {
        instrument.automate_parameter(int(id), value, way, is_late);
    });
}
}
