#pragma once

#include <array>

// Those that have a meaning of their own.
namespace midi_controller
{
enum
{
    bank_msb = 0,
    modwheel = 1,
    breath = 2,
    data_msb = 6,
    pan = 10,
    expression = 11,
    bank_lsb = 32,
    data_lsb = 38,
    sustain = 64,
    timbre = 74,
    nrpn_lsb = 98,
    nrpn_msb = 99,
    rpn_lsb = 100,
    rpn_msb = 101,
    all_sound_off = 120,
    all_notes_off = 123
};

// What has learned one holds its number, or that of a registered parameter with one of these.
inline constexpr int nrpn_id = 0x10000, rpn_id = 0x20000;
}

// What the sixteen MIDI channels say beside their notes. Audio thread only.
struct MidiChannelState
{
    struct ParameterNumber // of the last selection and its data bytes, MSB and LSB
    {
        int msb = 0, lsb = 0, data_msb = 0, data_lsb = 0;
        int number() const { return msb * 128 + lsb; }
    };
    ParameterNumber nrpn, rpn;
    bool nrpn_selected = false;
    ParameterNumber& selected() { return nrpn_selected ? nrpn : rpn; }

    bool sustain = false;
    int pitch_bend = 0;   // of the channel alone with MPE: -8192..8191
    float pan = 0.f;      // MPE, -1..1
    float pressure = 0.f; // 0..1
    float timbre = 0.f;   // MPE, -1..1
};

using MidiChannels = std::array<MidiChannelState, 16>;
