#include "common/effects/ensemble/bucket_brigade.h"

#include <algorithm>
#include <cmath>
#include <complex>

namespace
{
using Complex = std::complex<float>;

// Measured on the circuits around such lines, at the cutoff below. Each stands for itself and its conjugate.
constexpr float input_cutoff = 9900.f, output_cutoff = 9500.f;
constexpr Complex input_roots[2] = {{-10329.271f, -329.848f}, {366.99057f, -1811.4318f}};
constexpr Complex input_poles[2] = {{-55482.f, -25082.f}, {-26292.f, -59437.f}};
constexpr Complex output_roots[2] = {{-11256.f, -99566.f}, {-13802.f, -24606.f}};
constexpr Complex output_poles[2] = {{-51468.f, -21437.f}, {-26276.f, -59699.f}};

}

inline f4 BucketBrigadeLines::BucketBrigadeFilterBank::process(f4 input)
{
    f4 sum = direct * input;
    for (int i = 0; i < 2; ++i) {
        const f4 x = re[i], y = im[i];
        re[i] = pole_re[i] * x - pole_im[i] * y + input;
        im[i] = pole_re[i] * y + pole_im[i] * x;
        sum += gain_re[i] * re[i] - gain_im[i] * im[i];
    }
    return sum;
}

void BucketBrigadeLines::prepare(double rate)
{
    samplerate = float(rate);
    clear();
}

void BucketBrigadeLines::set_stages(int count)
{
    stages = count;
    clear();
}

void BucketBrigadeLines::clear()
{
    for (Line& line : lines) {
        line.next = first_bucket();
        std::fill_n(line.buckets.data(), line.next, 0.f);
    }
    for (f4* state : {input_bank.re, input_bank.im}) state[0] = state[1] = f4::zero();
    for (f4& sample : past_input) sample = f4::zero();
    wait = last_output = f4::zero();
}

// Gain of the input filter's poles at 0 Hz.
static float input_level(float scale)
{
    float level = 0.f;
    for (int i = 0; i < 2; ++i)
        level += std::real(2.f * scale * input_roots[i] / (1.f - std::exp(input_poles[i] * scale)));
    return level;
}

// The lower the sample rate, the louder are the poles of the input filter. Patches count on that up to 48
// kHz; above, the direct sound makes up for it.
void BucketBrigadeLines::set_cutoff(float hertz)
{
    const float scale = hertz / (input_cutoff * samplerate),
                scale_at_48_khz = hertz / (input_cutoff * 48000.f);
    input_bank.direct = scale < scale_at_48_khz ? input_level(scale_at_48_khz) - input_level(scale) : 0.f;
    low_gain = input_level(std::max(scale, scale_at_48_khz));
    for (int i = 0; i < 2; ++i) {
        const Complex pole = std::exp(input_poles[i] * scale), gain = 2.f * scale * input_roots[i];
        input_bank.pole_re[i] = pole.real();
        input_bank.pole_im[i] = pole.imag();
        input_bank.gain_re[i] = gain.real();
        input_bank.gain_im[i] = gain.imag();
    }
    output_gain = output_edge = 0.f;
    for (int i = 0; i < 2; ++i) {
        const Complex share = 2.f * output_roots[i] / output_poles[i];
        output_gain -= share.real();
        output_edge += std::real(share * std::exp(output_poles[i] * (hertz / (output_cutoff * samplerate))));
    }
    low_gain *= output_gain;
}

// Between two points a curve loses treble. So at the points it has a little more than they do.
inline BucketBrigadeLines::Cubic BucketBrigadeLines::Cubic::through(f4 before, f4 from, f4 to, f4 after)
{
    constexpr float sharpness = 0.05f;
    const f4 start = from + sharpness * (2.f * from - before - to),
             end = to + sharpness * (2.f * to - from - after);
    const f4 start_slope = 0.5f * (to - before), end_slope = 0.5f * (after - from), way = end - start;
    return {start, start_slope, 3.f * way - 2.f * start_slope - end_slope,
            start_slope + end_slope - 2.f * way};
}

// Buckets take what the signal is at their tick, between two samples.
inline void BucketBrigadeLines::fill(const Cubic& signal, f4 cycle, i4 ticks)
{
    alignas(16) float c[4][4], first[4], step[4];
    std::int32_t count[4];
    signal.c0.store(c[0]);
    signal.c1.store(c[1]);
    signal.c2.store(c[2]);
    signal.c3.store(c[3]);
    wait.store(first);
    cycle.store(step);
    ticks.store_unaligned(count);

    for (int i = 0; i < 4; ++i) {
        float* const buckets = lines[i].buckets.data();
        int& next = lines[i].next;
        if (next + count[i] > 2 * stages + most_ticks) { // go on at the start
            std::copy_n(buckets + next - first_bucket(), first_bucket(), buckets);
            next = first_bucket();
        }
        const Cubic own = {c[0][i], c[1][i], c[2][i], c[3][i]};
        f4 time = first[i] + step[i] * f4(0.f, 1.f, 2.f, 3.f);
        for (int n = 0; n < count[i]; n += 4) { // what is too much is written over next time
            own.at(time).store_unaligned(buckets + next + n);
            time += 4.f * step[i];
        }
        next += count[i];
    }
}

inline BucketBrigadeLines::Cubic BucketBrigadeLines::read() const
{
    f4 charges[4];
    for (int i = 0; i < 4; ++i)
        charges[i] = f4::load_unaligned(lines[i].buckets.data() + lines[i].next - first_bucket());
    transpose(charges[0], charges[1], charges[2], charges[3]);
    return Cubic::through(charges[0], charges[1], charges[2], charges[3]);
}

f4 BucketBrigadeLines::process(f4 input, f4 delay)
{
    const f4 filtered = input_bank.process(input);
    const Cubic signal = Cubic::through(past_input[0], past_input[1], past_input[2], filtered);
    past_input[0] = past_input[1];
    past_input[1] = past_input[2];
    past_input[2] = filtered;

    constexpr float latency = 0.65f; // of the curves
    const f4 cycle = max((delay - latency) * (1.f / float(stages)), 1.f / most_ticks), rate = 1.f / cycle;
    const i4 ticks = to_int_nearest(max((1.f - wait) * rate + 0.5f, 0.f)); // all before the next sample
    fill(signal, cycle, ticks);
    wait = max(wait + to_float(ticks) * cycle - 1.f, 0.f);

    // A bucket takes over from the one before within a cycle, or within a sample where cycles are longer. When
    // the clock gets much faster, the next tick may still be many of its cycles away.
    const f4 output = read().at(clamp((cycle - wait) * max(rate, 1.f), 0.f, 1.f));
    const f4 change = output - last_output;
    last_output = output;
    return output_gain * output + output_edge * change;
}
