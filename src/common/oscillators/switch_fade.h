#pragma once

// For what an oscillator can't glide to, like another wave: when it is chosen under a note, the sound moves
// over within a block, as a step would click.
class SwitchFade
{
public:
    void restart() { switches = -1; } // a note begins: there is nothing to go on from
    // All that can be chosen, as one number, and the block that was made with it; right is null in mono.
    void process(int now, float* left, float* right);

private:
    int switches = -1;
    float last_left = 0.f, last_right = 0.f;
};
