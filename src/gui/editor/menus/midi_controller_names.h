#pragma once

#include <string>

inline constexpr int midi_controllers = 128;

std::string midi_controller_name(int controller); // 0 to 127

// What an assignment holds: "CC 74", "NRPN 300" or "RPN 2".
std::string midi_controller_label(int id);
