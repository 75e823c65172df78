#pragma once

#include "common/dsp/approximations.h"

// The circuit behind the four delay lines, one in each lane: a current that grows with the cube root of the
// signal charges two capacitors in series with the input. Solved for the voltage of the second one.
class EnsembleCircuit
{
public:
    void prepare(double samplerate)
    {
        // Conductances; the capacitors' are those of a rule between trapezoid and backward Euler.
        constexpr double damping = 0.4, leak = 1e-9;
        const double first = (1. + damping) * 1.7e-12 * samplerate,
                     second = (1. + damping) * 0.33e-12 * samplerate;
        const double all = first + second + leak;
        from_input = float(first / all);
        from_voltage = float((first + second - damping * leak) / all);
        from_current = float(4e-9 / all);
        reset();
    }
    void reset() { voltage = last_input = last_current = f4::zero(); }

    f4 process(f4 input)
    {
        const f4 pull = 0.1f * input - 0.001f * voltage;
        const f4 current = pull * fast_exp2(-0.335f * fast_log2(pull * pull + 1e-10f)); // straight at silence
        voltage = from_input * (input - last_input) + from_voltage * voltage +
                  from_current * (current + 0.4f * last_current);
        last_input = input;
        last_current = current;
        return voltage;
    }

private:
    float from_input = 0.f, from_voltage = 0.f, from_current = 0.f;
    f4 voltage = 0.f, last_input = 0.f, last_current = 0.f;
};
