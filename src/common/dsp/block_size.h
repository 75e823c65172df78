#pragma once

// The engine works in blocks of 32 samples; voices run at twice the rate.
inline constexpr int BLOCK_SIZE = 32;
inline constexpr int BLOCK_SIZE_OVERSAMPLED = 2 * BLOCK_SIZE;
inline constexpr int BLOCK_QUADS = BLOCK_SIZE / 4;
inline constexpr int BLOCK_QUADS_OVERSAMPLED = BLOCK_SIZE_OVERSAMPLED / 4;
