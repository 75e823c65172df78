#pragma once

#include "../support/effect_player.h"

// Signals to send into an effect at 48 kHz, and what to look for in its answer.

inline auto sine(double hertz, double amplitude = 0.5)
{
    return [=](int, std::size_t i) {
        return amplitude * std::sin(2. * std::numbers::pi * hertz * double(i) / 48000.);
    };
}

// One sample on both sides, or on one.
inline auto click(int only_side = -1)
{
    return [=](int side, std::size_t i) { return i == 0 && (only_side < 0 || side == only_side) ? 1. : 0.; };
}

struct Echo
{
    double seconds, level;
};

// The loudest sample of each burst that rises above a level, with its neighbours' share.
inline std::vector<Echo> find_echoes(const std::vector<float>& samples, float threshold,
                                     double shortest_gap = 0.002)
{
    std::vector<Echo> echoes;
    for (std::size_t i = 1; i + 1 < samples.size(); ++i) {
        const double level = std::abs(samples[i]), seconds = double(i) / 48000.;
        if (level < threshold) continue;
        if (echoes.empty() || seconds - echoes.back().seconds > shortest_gap)
            echoes.push_back({seconds, level});
        else if (level > echoes.back().level)
            echoes.back() = {seconds, level};
    }
    return echoes;
}
