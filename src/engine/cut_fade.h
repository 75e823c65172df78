#pragma once

#include "common/dsp/step_fade.h"
#include "engine/instrument.h"

#include <atomic>

// All sound may end from one block to the next: with a panic button, or another project. What the host gets
// fades out even then.
class CutFade
{
public:
    void cut() // between two blocks
    {
        int expected = goes_on;
        ending.compare_exchange_strong(expected, just_now);
    }
    void begin_anew() { ending = long_ago; } // the next block follows nothing

    void process(Instrument& sound, bool is_silent)
    {
        const int ended = ending == goes_on ? goes_on : ending.exchange(goes_on);
        const bool is_cut = ended == just_now || (is_silent && !was_silent);
        was_silent = is_silent;

        float* const outputs[][2] = {{sound.output[0], sound.output[1]},
                                     {sound.sceneout[0][0], sound.sceneout[0][1]},
                                     {sound.sceneout[1][0], sound.sceneout[1][1]}};
        for (int i = 0; i < 3; ++i) {
            if (ended == long_ago) fades[i].reset();
            if (is_cut) fades[i].expect_end();
            fades[i].process(outputs[i][0], outputs[i][1], BLOCK_SIZE);
        }
    }

private:
    enum
    {
        goes_on,
        just_now,
        long_ago
    };
    std::atomic<int> ending{goes_on};
    bool was_silent = true;
    StepFade fades[3];
};
