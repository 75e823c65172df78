#pragma once

#include "common/patch/modulation_sources.h"

#include <atomic>

// One value that can move parameters, renewed at most once in each block. On its own it is a value that its
// owner sets. The audio thread runs it; any thread may read its output.
class ModulationSource
{
public:
    ModulationSource() = default;
    ModulationSource(const ModulationSource&) = delete;
    virtual ~ModulationSource() = default;

    virtual void process_block() {}
    virtual void attack() {}
    virtual void release() {}
    virtual void reset() {}

    float get_output() const { return output.load(std::memory_order_relaxed); }
    void set_output(float value) { output.store(value, std::memory_order_relaxed); }

    virtual bool is_bipolar() const { return false; }
    virtual void set_bipolar(bool) {}

private:
    std::atomic<float> output{0.f};
};
