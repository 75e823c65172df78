#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/smoothing.h"

#include <cstdint>

// What a tone does during one block of samples at twice the rate. Phases are signed or not, as their reader
// likes: 2^32 is a whole cycle, so they wrap by themselves.
struct ToneBlock
{
    alignas(16) std::uint32_t phase[BLOCK_SIZE_OVERSAMPLED];
    alignas(16) float increment[BLOCK_SIZE_OVERSAMPLED]; // cycles for each sample, at most 1/2
    int resets[BLOCK_SIZE_OVERSAMPLED / 2];              // samples after which sync starts the cycle anew
    int n_resets = 0;
};

// A phase that runs on its own or starts anew with the cycles of a reference tone. Both glide to new pitches.
class SyncedTone
{
public:
    enum Resets
    {
        every_cycle,
        every_second_cycle
    };

    void start(std::uint32_t at);
    void set_increments(double reference, double own);
    void run(ToneBlock&, bool synced, Resets);

private:
    void run_free(ToneBlock&);
    void run_synced(ToneBlock&, Resets);

    std::uint32_t phase = 0, reference_phase = 0;
    bool second_cycle = false;
    OnePoleLag<double> increment, reference_increment;
};
