#pragma once

#include <optional>
#include <string>

// The text of a value that stands for a choice: "Sawtooth", "Dual 1". Nothing for control types whose values
// are numbers or named by others.
std::optional<std::string> value_name(int control_type, int value);
