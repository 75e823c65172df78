#pragma once

#include <filesystem>
#include <functional>
#include <vector>

// One cycle of a sound, as samples around 0.
using Wave = std::vector<double>;
inline constexpr int wave_size = 2048;

// A sum of sines; the highest harmonics fade, so that a cycle has no ringing corners.
Wave from_harmonics(const std::function<double(int harmonic)>& amplitude);

// A drawn shape over 0 to 1, without the harmonics that a cycle can't hold.
Wave from_shape(const std::function<double(double x)>& shape);

// Makes waves of different shape about equally loud, within full scale.
void even_out(Wave&);

// 16-bit samples; full scale is 16384.
void write_wavetable(const std::filesystem::path&, const std::vector<Wave>& tables);
