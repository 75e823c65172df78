#pragma once

#include <atomic>
#include <cstdint>

// A whole number from 0 to 32767 from one process-wide source. Any thread may draw: two that draw at the
// same moment may get the same number, which nobody hears, and neither ever waits.
int rand15();
void rand15(int* out, int count);     // faster than one by one
void seed_rand15(std::uint32_t seed); // for renders and tests that must repeat

// Minimal-standard generator (multiplier 48271, modulus 2^31 - 1).
class MinimalStandard
{
public:
    explicit MinimalStandard(std::uint32_t seed = 1) { set_seed(seed); }
    void set_seed(std::uint32_t seed)
    {
        state = seed % 2147483647u;
        if (state == 0) state = 1;
    }
    std::uint32_t next() { return state = std::uint32_t(std::uint64_t(state) * 48271u % 2147483647u); }
    float next_01() { return float((next() - 1) >> 7) / 16777216.f; } // never 1: whole bits of a float only
    float next_pm1() { return 2.f * next_01() - 1.f; }

private:
    std::uint32_t state;
};

// The 32-bit linear congruential sequence that the granular effect and the macro engines draw from. Any
// thread may draw: two that draw at the same moment may get the same number, which nobody hears,
// and neither waits.
class SharedRandom
{
public:
    std::uint32_t next_word()
    {
        const std::uint32_t next = state.load(std::memory_order_relaxed) * 1664525u + 1013904223u;
        state.store(next, std::memory_order_relaxed);
        return next;
    }
    float next_float() { return float(next_word() >> 8) / 16777216.f; } // 0 up to, never, 1
    std::int16_t next_sample() { return std::int16_t(next_word() >> 16); }
    void next_floats(float* out, int count) // faster than one by one
    {
        std::uint32_t word = state.load(std::memory_order_relaxed);
        for (int i = 0; i < count; ++i) {
            word = word * 1664525u + 1013904223u;
            out[i] = float(word >> 8) / 16777216.f;
        }
        state.store(word, std::memory_order_relaxed);
    }
    void seed(std::uint32_t word) { state.store(word, std::memory_order_relaxed); }

private:
    std::atomic<std::uint32_t> state{33};
};

// One of them for the whole process.
class GlobalRandom
{
public:
    static std::uint32_t next_word() { return shared.next_word(); }
    static float next_float() { return shared.next_float(); }
    static void seed(std::uint32_t word) { shared.seed(word); }

private:
    static SharedRandom shared;
};
