#pragma once

#include <array>
#include <atomic>

// What the master plug-in would say, for a test to set.
struct TuningService
{
    std::atomic<bool> master{false};
    std::atomic<int> clients{0};
    std::array<double, 128> hertz{};
    std::array<double, 128> hertz_of_channel_3{};
    int unheard_key = -1;
};
extern TuningService tuning_service;
