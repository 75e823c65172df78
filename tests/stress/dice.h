#pragma once

#include <cstddef>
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
