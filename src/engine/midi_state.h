#pragma once

#include "common/patch/records.h"

#include <cstdint>
#include <vector>

// What the sixteen MIDI channels and their keys are doing. Audio thread only.

struct MidiKeyState
{
    int velocity = 0;   // 0: the key is up
    float detune = 0.f; // semitones
    std::int64_t note_order = 0;
};

struct MidiChannelState
{
    MidiKeyState key[128];

    struct ParameterNumber // of the last selection and its data bytes, MSB and LSB
    {
        int msb = 0, lsb = 0, data_msb = 0, data_lsb = 0;
        int number() const { return msb * 128 + lsb; }
    };
    ParameterNumber nrpn, rpn;
    bool nrpn_selected = false;

    bool sustain = false;
    int pitch_bend = 0;   // of the channel alone with MPE: -8192..8191
    float pan = 0.f;      // MPE, -1..1
    float pressure = 0.f; // 0..1
    float timbre = 0.f;   // MPE, -1..1
};

// A key released while a sustain pedal was down.
struct HeldNote
{
    int channel, key;
};
