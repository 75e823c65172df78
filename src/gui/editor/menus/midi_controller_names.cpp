/*
 * Turns controller numbers and stored assignments into text. midi_controller_name looks a number
 * up in tables for the pairs below 64, for those from 64 on and for the last eight, and falls back
 * to the number where there is no name. midi_controller_label takes the wider ids of assignments,
 * which can also be NRPN or RPN.
 */
#include "gui/editor/menus/midi_controller_names.h"

#include "engine/midi_state.h"

namespace
{
// The first 64 are pairs for values of 14 bits. Those without a name are called by their numbers.
constexpr const char* coarse_and_fine[32] = {
    "Bank Select",
    "Modulation Wheel",
    "Breath Controller",
    nullptr,
    "Foot Controller",
    "Portamento Time",
    "Data Entry",
    "Volume",
    "Balance",
    nullptr,
    "Pan",
    "Expression",
    "Effect #1",
    "Effect #2",
    nullptr,
    nullptr,
    "General Purpose Controller #1",
    "General Purpose Controller #2",
    "General Purpose Controller #3",
    "General Purpose Controller #4",
};
// Index 0 is controller 64. The places left out at the end, from controller 102 on, are null
// pointers.
constexpr const char* from_64[64] = {
    "Sustain Pedal",
    "Portamento Pedal",
    "Sostenuto Pedal",
    "Soft Pedal",
    "Legato Pedal",
    "Hold Pedal",
    "Sound Control #1 Sound Variation",
    "Sound Control #2 Timbre",
    "Sound Control #3 Release Time",
    "Sound Control #4 Attack Time",
    "Sound Control #5 Brightness / MPE Timbre",
    "Sound Control #6 Decay Time",
    "Sound Control #7 Vibrato Rate",
    "Sound Control #8 Vibrato Depth",
    "Sound Control #9 Vibrato Delay",
    "Sound Control #10 Control 79",
    "General Purpose Controller #5",
    "General Purpose Controller #6",
    "General Purpose Controller #7",
    "General Purpose Controller #8",
    "Portamento Control",
    nullptr,
    nullptr,
    nullptr,
    "High Resolution Velocity Prefix",
    nullptr,
    nullptr,
    "Reverb Send Level",
    "Tremolo Depth",
    "Chorus Send Level",
    "Celeste Depth",
    "Phaser Depth",
    "Data Increment",
    "Data Decrement",
    "NRPN LSB",
    "NRPN MSB",
    "RPN LSB",
    "RPN MLSB",
};
constexpr const char* from_120[8] = {"All Sound Off", "Reset All Controllers", "Local Control On/Of",
                                     "All Notes Off", "Omni Mode Off",         "Omni Mode On",
                                     "Mono Mode Off", "Mono Mode On"};
}

// Controllers 7 and 39 both land on place 7 and give "Volume MSB" and "Volume LSB". Controller 35
// has place 3, which has no name, and becomes "Control 3 LSB". From 120 on the name follows the
// number: "Control 123 All Notes Off".
std::string midi_controller_name(int controller)
{
    const bool is_pair = controller < 64;
    const int place = is_pair ? controller % 32 : controller - 64;
    const char* name = is_pair ? coarse_and_fine[place] : from_64[place];
    std::string text = name ? name : "Control " + std::to_string(is_pair ? place : controller);
    if (controller >= 120) text += std::string(" ") + from_120[controller - 120];
    if (is_pair) text += controller < 32 ? " MSB" : " LSB";
    return text;
}

std::string midi_controller_label(int id)
{
    using namespace midi_controller;
    // The bits above the low 16 tell the kind, and the low 16 hold the number. Callers sort out
    // negative ids, which mean no controller, before they come here.
    const int kind = id & ~0xFFFF;
    return (kind == nrpn_id ? "NRPN " : kind == rpn_id ? "RPN " : "CC ") + std::to_string(id & 0xFFFF);
}
