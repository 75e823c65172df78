#pragma once

#include "engine/modulation/modulation_source.h"

class RateTables;

// A value that arrives in steps, from a MIDI controller, a macro or a key, and moves there smoothly.
// Any thread may set where it goes; the audio thread moves it.
class ControllerModulationSource final : public ModulationSource
{
public:
    enum SmoothingMode
    {
        legacy = -1, // as slow_exponential, but hardly ever arrives
        slow_exponential = 0,
        fast_exponential = 1,
        fast_linear = 2, // arrives after 36 ms
        direct = 3
    };

    // Before anything else. The tables tell the sample rate and must live as long.
    void assign(const RateTables& tables, int smoothing)
    {
        rates = &tables;
        set_smoothing_mode(smoothing);
    }
    void set_smoothing_mode(int mode) { smoothing_mode.store(mode, std::memory_order_relaxed); }

    void set_target(float value) { target.store(value, std::memory_order_relaxed); }
    void set_target01(float value); // 0 to 1, for -1 to 1 when bipolar
    void set_at_once(float value);  // not while the audio thread moves it
    void arrive();                  // where it goes, at once
    float get_target() const { return target.load(std::memory_order_relaxed); }
    float get_target_unipolar() const { return is_bipolar() ? 0.5f * get_target() + 0.5f : get_target(); }

    void process_block() override;
    // The same, but arrives when nearer than the threshold. True while it moves.
    bool step_toward_target(float threshold);

    // What follows a value one block later, on its way from start to goal.
    static float next_value(int smoothing_mode, float start, float value, float goal, float threshold,
                            const RateTables&);

    void reset() override; // to 0, unipolar
    bool is_bipolar() const override { return bipolar.load(std::memory_order_relaxed); }
    void set_bipolar(bool b) override { bipolar.store(b, std::memory_order_relaxed); }

private:
    const RateTables* rates = nullptr;
    std::atomic<int> smoothing_mode{legacy};
    std::atomic<float> target{0.f};
    std::atomic<bool> bipolar{false};
    float heading = 0.f; // the target as last seen while moving
    float start = 0.f;   // where the way to it began
};
