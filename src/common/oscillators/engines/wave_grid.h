#pragma once

namespace quenna
{
// 192 single-cycle waves in three banks of eight by eight: tones, voices and bells. To the right they get
// brighter or open another vowel. What is stored is each wave's running sum: an oscillator that takes its
// differences hardly has aliases.
struct WaveGrid
{
    static constexpr int banks = 3, side = 8, per_bank = side * side, count = banks * per_bank;
    static constexpr int length = 256;

    // The difference of two neighbours is the wave by 256. The first samples come again at the end.
    float sums[count][length + 4];
};
extern const WaveGrid& wave_grid; // built when the module is loaded
}
