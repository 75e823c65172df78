#include "common/oscillators/switch_fade.h"

#include "common/dsp/block_size.h"

#include <utility>

// The block then starts where the last one ended.
static void follow(float* block, float& last, bool fades)
{
    const float end = block[BLOCK_SIZE_OVERSAMPLED - 1];
    const float step = last - block[0];
    for (int i = 0; fades && i < BLOCK_SIZE_OVERSAMPLED; ++i)
        block[i] += step * (1.f - float(i) / BLOCK_SIZE_OVERSAMPLED);
    last = end;
}

void SwitchFade::process(int now, float* left, float* right)
{
    const int before = std::exchange(switches, now);
    const bool fades = before >= 0 && before != now;
    follow(left, last_left, fades);
    if (right)
        follow(right, last_right, fades);
    else
        last_right = last_left;
}
