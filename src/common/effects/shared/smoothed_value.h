#pragma once

// Moves to each new target in equal steps. To move by equal factors, give it logarithms.
class SmoothedValue
{
public:
    explicit SmoothedValue(int steps = 1) : steps(steps) {}

    void set_steps(int count) { steps = count; }
    void restart() { is_first = true; } // the next target holds at once

    void set_target_value(float next)
    {
        if (is_first) current = target = next;
        is_first = false;
        if (next == target) return;
        target = next;
        remaining = steps;
        step = (target - current) / float(steps);
    }

    float get_next_value()
    {
        if (remaining == 0) return current;
        --remaining;
        return current = remaining == 0 ? target : current + step;
    }
    bool is_smoothing() const { return remaining > 0; }

private:
    float current = 0.f, target = 0.f, step = 0.f;
    int steps;
    int remaining = 0;
    bool is_first = true;
};
