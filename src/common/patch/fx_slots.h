#pragma once

#include <algorithm>

// The effect slots by the places of their records in the patch.
enum FxSlot
{
    insert_a1,
    insert_a2,
    insert_b1,
    insert_b2,
    send_1,
    send_2,
    global_1,
    global_2
};

// What becomes of two slots when one effect is taken to the other's place.
enum class FxMove
{
    swap = 1,
    copy = 2,
    move = 3
};

// Those that a position of FX Bypass leaves out, a bit for each.
constexpr int bypassed_slots(int position)
{
    constexpr int sends = 1 << send_1 | 1 << send_2, globals = 1 << global_1 | 1 << global_2;
    constexpr int left_out[] = {0, sends, sends | globals, 0xFF};
    return left_out[std::clamp(position, 0, 3)];
}
