#pragma once

#include <optional>
#include <string>

// The text of a value that stands for a choice: "Sawtooth", "Dual 1". Nothing for control types whose values
// are numbers or named by others.
std::optional<std::string> value_name(int control_type, int value);

const char* string_exciter_mode_name(int mode);
int string_exciter_mode_count();
const char* ensemble_delay_type_name(int type);
int ensemble_delay_type_count();
std::string twist_engine_name(int engine);
const char* alias_wave_type_name(int type);
int alias_wave_type_count();
