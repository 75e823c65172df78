#pragma once

#include <chrono>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <random>

// The choices of one thread.
class Dice
{
public:
    explicit Dice(unsigned seed) : engine(seed) {}

    int below(int count) { return int(engine() % unsigned(count)); }
    int from(int lowest, int highest) { return lowest + below(highest - lowest + 1); }
    bool one_in(int count) { return below(count) == 0; }
    float share() { return float(engine() >> 8) / float(1 << 24); }
    template <class T, std::size_t count> const T& any(const T (&choices)[count])
    {
        return choices[below(int(count))];
    }

private:
    std::mt19937 engine;
};

// A new one for each run, or that of the run to be repeated.
inline unsigned chosen_seed()
{
    const char* text = std::getenv("OVRIN_SEED");
    const unsigned seed = text ? unsigned(std::strtoul(text, {}, 10)) : std::random_device()();
    std::printf("OVRIN_SEED=%u\n", seed);
    std::fflush(stdout);
    return seed;
}

// How long to go on, in seconds, unless somebody asks for more.
inline std::chrono::duration<double> chosen_time(double usual)
{
    const char* text = std::getenv("OVRIN_SECONDS");
    return std::chrono::duration<double>(text ? std::atof(text) : usual);
}
