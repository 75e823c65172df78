#pragma once

#include "common/patch/records.h"

#include <array>
#include <cstdint>
#include <span>

// What the Alias oscillator can play: 256 steps of eight bits, of which 127 is silence. A rising phase reads
// them from the last to the first.
using AliasWave = std::array<std::uint8_t, 256>;

// The numbers that patches store.
enum AliasWaveType
{
    aw_sine,
    aw_ramp,
    aw_pulse,
    aw_noise,
    aw_own_memory,
    aw_oscillator_memory,
    aw_scene_memory,
    aw_project_memory,
    aw_sequence_memory,
    aw_audio_input,
    aw_tx2,
    aw_tx8 = aw_tx2 + 6,
    aw_additive,
    n_alias_waves
};

extern const AliasWave alias_sine;
extern const std::array<AliasWave, 7> alias_tx_waves; // bent sines: TX 2 to TX 8

extern ParameterDiscreteIndexRemapper& alias_wave_menu;

// ---- Waves of what there is at the moment

inline constexpr int alias_harmonics = 16;
using AliasHarmonics = std::span<const float, alias_harmonics>; // from -1 to 1, the fundamental first

// As loud as one sine, whatever their amplitudes.
AliasWave wave_of_harmonics(AliasHarmonics);
// One block at twice the rate, left and right in turn. From 0 to 1 it rises through all steps, from there and
// from -1 again.
AliasWave wave_of_input(const float* left, const float* right);

// Records as computers of old would have played them: numbers as they lie in memory, four bytes each, then
// texts, then zeros. Only what is part of a patch or project gets in, so sounds repeat.
AliasWave wave_of_oscillator(const OscillatorStorage&);
AliasWave wave_of_values(std::span<const ParameterValue>);
AliasWave wave_of_project(const DawExtraState&);
AliasWave wave_of_sequences(std::span<const StepSequencerStorage>);
