#pragma once

// Glides a control value from block to block: half of the way takes 5 blocks. The first value holds at once.
class BlockLag
{
public:
    void restart() { is_first = true; }
    float next(float target)
    {
        current = is_first ? target : current + 0.12037f * (target - current);
        is_first = false;
        return current;
    }

private:
    float current = 0.f;
    bool is_first = true;
};
