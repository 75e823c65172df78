#pragma once

#include "common/patch/records.h"
#include "engine/instrument.h"

#include "pluginterfaces/vst/ivstmidicontrollers.h"

#include <algorithm>
#include <cmath>

// How the host numbers parameters. Those of the synthesizer keep its own ids; then come the MIDI controllers,
// which hosts may only deliver as parameter changes: 130 for each of 16 channels.
namespace vst3
{
inline constexpr int midiChannels = 16;
// 0 to 127 as in MIDI, pressure, pitch bend.
inline constexpr int midiControllers = Steinberg::Vst::kCountCtrlNumber;

inline constexpr int firstMidiParamId = 664;
static_assert(n_total_params <= firstMidiParamId,
              "ids never change: more parameters need others than their own");
inline constexpr int midiParamCount = midiControllers * midiChannels;
inline constexpr int midiParamEnd = firstMidiParamId + midiParamCount;

inline constexpr int editableCount = n_total_params + n_macros; // what the editor has controls for
inline constexpr int listedCount = editableCount + midiParamCount;

constexpr bool is_midi_param(std::uint32_t id)
{
    return id >= firstMidiParamId && id < midiParamEnd;
}
constexpr int midi_controller(int id)
{
    return (id - firstMidiParamId) / midiChannels;
}
constexpr int midi_channel(int id)
{
    return (id - firstMidiParamId) % midiChannels;
}

constexpr bool is_macro(std::uint32_t id)
{
    return id >= Instrument::first_macro_id && id < Instrument::first_macro_id + n_macros;
}

// The host lists the macros first and the first eight parameters of the patch, whose place they take, last.
constexpr int id_at_list_index(int index)
{
    if (index < n_macros) return Instrument::first_macro_id + index;
    if (index < n_total_params) return index;
    if (index < editableCount) return index - n_total_params;
    return firstMidiParamId + index - editableCount;
}

constexpr bool is_editable(std::uint32_t id)
{
    return id < n_total_params || is_macro(id);
}
constexpr std::size_t place_among_editable(std::uint32_t id)
{
    return is_macro(id) ? id - Instrument::first_macro_id + n_total_params : id;
}

// MIDI value of a host's 0..1. Single precision: there every n / top of the host comes back as n.
inline int midi_value(double value, int top)
{
    return int(std::clamp(std::isnan(value) ? 0.f : float(value), 0.f, 1.f) * float(top));
}
}
