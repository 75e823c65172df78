/*
 * Moves a value block by block towards a target that other threads may set. step_toward_target()
 * compares the atomic target with `heading`, the one it last saw, and notes a new starting point
 * when they differ; next_value() then works out the step for the smoothing mode. assign() has to
 * come first, because a movement reads the rate tables.
 */
#include "engine/modulation/controller_source.h"

#include "common/dsp/rate_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

void ControllerModulationSource::set_target01(float value)
{
    set_target(is_bipolar() ? 2.f * value - 1.f : value);
}

void ControllerModulationSource::set_at_once(float value)
{
    set_target(value);
    arrive();
}

void ControllerModulationSource::arrive()
{
    heading = start = get_target();
    set_output(heading);
}

void ControllerModulationSource::reset()
{
    set_at_once(0.f);
    set_bipolar(false);
}

void ControllerModulationSource::process_block()
{
    switch (smoothing_mode.load(std::memory_order_relaxed)) {
    // No distance is below a threshold of 0, so this mode lacks the final snap to the goal.
    case legacy:
        step_toward_target(0.f);
        break;
    case fast_exponential:
        step_toward_target(0.005f);
        break;
    default:
        step_toward_target(0.0025f);
    }
}

bool ControllerModulationSource::step_toward_target(float threshold)
{
    const float goal = get_target(), value = get_output();
    if (value == goal && heading == goal) return false; // most of the time
    // The start changes only with the goal, because fast_linear takes its step from the whole way.
    if (goal != std::exchange(heading, goal)) start = value;
    set_output(
        next_value(smoothing_mode.load(std::memory_order_relaxed), start, value, goal, threshold, *rates));
    return get_output() != goal;
}

float ControllerModulationSource::next_value(int mode, float start, float value, float goal, float threshold,
                                             const RateTables& rates)
{
    const float distance = std::fabs(goal - value);
    const float tempo = 44100.f * rates.samplerate_inv; // the same speed at every rate
    switch (mode) {
    case legacy:
    case slow_exponential:
    case fast_exponential: {
        // The share of the way grows with the distance: jumps are followed at once, the last bit gently.
        const float share = std::min((mode == fast_exponential ? 0.99f : 0.9f) * tempo * distance, 1.f);
        // In slow mode at 44100 Hz, a distance of 0.5 gives a share of 0.45, a move of 0.225.
        return distance < threshold ? goal : (1.f - share) * value + share * goal;
    }
    case fast_linear: {
        // A fiftieth of the way per block at 44100 Hz: from 0 to 1 in steps of 0.02. The last step
        // lands exactly on the goal.
        const float step = (goal - start) * tempo * (1.f / 50.f);
        return std::fabs(step) >= distance ? goal : value + step;
    }
    case direct:
        return goal;
    default:
        return value;
    }
}
