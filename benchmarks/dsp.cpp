/*
 * Measures the throughput of the half-band resampler, the biquad, the gain ramp and the fast math
 * approximations. Each benchmark owns a Blocks with fixed test signals, works on it round after
 * round and calls ClobberMemory so that the stores really happen. count_samples then turns rounds
 * into items, which makes the rates of a fast form and its plain form directly comparable.
 */
#include "common/dsp/approximations.h"
#include "common/dsp/biquad.h"
#include "common/dsp/block_size.h"
#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"

#include <benchmark/benchmark.h>

#include <cmath>

// Every job stands beside the same job as a plain scalar loop. Items are samples of one channel.

namespace
{
struct Blocks
{
    // Each array starts on a 16-byte boundary, and so does each group of four samples in it.
    alignas(16) float left[64], right[64], out_left[64], out_right[64];
    Blocks()
    {
        for (int i = 0; i < 64; ++i) {
            left[i] = std::sin(0.1f * float(i));
            right[i] = std::cos(0.17f * float(i));
        }
        // ClobberMemory acts only on memory whose address has escaped. Without this line the
        // compiler could treat the arrays as private and drop the writes to them.
        benchmark::DoNotOptimize(this); // anyone might read the blocks
    }
};

void count_samples(benchmark::State& state, int samples)
{
    state.SetItemsProcessed(state.iterations() * samples);
}

// The half-band filter as its definition reads: two chains of allpasses that reach two samples back.
struct PlainHalfband
{
    float coefficient[2][6] = {{0.0366815f, 0.274632f, 0.561099f, 0.769742f, 0.892261f, 0.962095f},
                               {0.136548f, 0.423139f, 0.67754f, 0.83989f, 0.931542f, 0.987816f}};
    // Per chain and stage, index 0 is the previous sample and index 1 the one before it. All start
    // at zero, as after silence.
    float x[2][6][2] = {}, y[2][6][2] = {};

    float run(int chain, float in)
    {
        for (int i = 0; i < 6; ++i) {
            // With a coefficient of 0.5, an impulse of 1 comes out as 0.5, then 0, then 0.5 * (0 -
            // 0.5) + 1 = 0.75.
            const float out = coefficient[chain][i] * (in - y[chain][i][1]) + x[chain][i][1];
            // The older value has to move up before the newer one is overwritten, or both would
            // hold the same sample.
            x[chain][i][1] = x[chain][i][0];
            x[chain][i][0] = in;
            y[chain][i][1] = y[chain][i][0];
            y[chain][i][0] = out;
            in = out;
        }
        return in;
    }
    void downsample(const float* in, float* out)
    {
        for (int i = 0; i < 64; i += 2) {
            // The result isn't needed, but the chain must see every input to keep its history
            // right. The same goes for the last call of the round.
            run(0, in[i]);
            const float b = run(1, in[i]);
            // Averages chain 0 at the odd sample with chain 1 at the even sample before it, so
            // chain 1 lags by one sample. 64 inputs give 32 outputs.
            out[i / 2] = 0.5f * (run(0, in[i + 1]) + b);
            run(1, in[i + 1]);
        }
    }
};

void downsample(benchmark::State& state)
{
    Blocks b;
    HalfbandResampler resampler(6, true);
    for (auto _ : state) {
        resampler.downsample_block(b.left, b.right, 64, b.out_left, b.out_right);
        benchmark::ClobberMemory();
    }
    count_samples(state, 128);
}
BENCHMARK(downsample);

void upsample(benchmark::State& state)
{
    Blocks b;
    HalfbandResampler resampler(6, true);
    for (auto _ : state) {
        resampler.upsample_block(b.left, b.right, b.out_left, b.out_right, 64);
        benchmark::ClobberMemory();
    }
    count_samples(state, 128);
}
BENCHMARK(upsample);

void halfband_filter(benchmark::State& state)
{
    Blocks b;
    HalfbandResampler resampler(6, true);
    for (auto _ : state) {
        resampler.filter_block(b.left, b.right, 64);
        benchmark::ClobberMemory();
    }
    count_samples(state, 128);
}
BENCHMARK(halfband_filter);

void downsample_plain(benchmark::State& state)
{
    Blocks b;
    PlainHalfband left, right;
    for (auto _ : state) {
        left.downsample(b.left, b.out_left);
        right.downsample(b.right, b.out_right);
        benchmark::ClobberMemory();
    }
    // Counts the 64 inputs of both sides rather than the 32 outputs, as downsample does.
    count_samples(state, 128);
}
BENCHMARK(downsample_plain);

void biquad(benchmark::State& state)
{
    Blocks b;
    BiquadFilter filter;
    filter.coeff_lowpass(0.3, 0.7);
    for (auto _ : state) {
        filter.process_block(b.left, b.right);
        benchmark::ClobberMemory();
    }
    count_samples(state, 64);
}
BENCHMARK(biquad);

void biquad_sample_by_sample(benchmark::State& state)
{
    Blocks b;
    BiquadFilter filter;
    filter.coeff_lowpass(0.3, 0.7);
    for (auto _ : state) {
        for (int i = 0; i < BLOCK_SIZE; ++i) filter.process_sample(b.left[i], b.right[i]);
        benchmark::ClobberMemory();
    }
    count_samples(state, 64);
}
BENCHMARK(biquad_sample_by_sample);

void ramp(benchmark::State& state)
{
    Blocks b;
    BlockLinearInterpolator gain;
    gain.set_target(0.7f);
    for (auto _ : state) {
        gain.multiply_2_blocks_to(b.left, b.right, b.out_left, b.out_right, BLOCK_QUADS_OVERSAMPLED);
        benchmark::ClobberMemory();
    }
    count_samples(state, 128);
}
BENCHMARK(ramp);

void ramp_plain(benchmark::State& state)
{
    Blocks b;
    float gain = 0.f;
    for (auto _ : state) {
        // Makes the compiler take gain for unknown. Otherwise it could work out the whole ramp in
        // advance, since it starts at zero each time.
        benchmark::DoNotOptimize(gain);
        float g = gain;
        for (int i = 0; i < 64; ++i) {
            // Steps of 0.0109375 reach 0.7 at the last of 64 samples.
            g += 0.7f / 64.f;
            b.out_left[i] = b.left[i] * g;
            b.out_right[i] = b.right[i] * g;
        }
        benchmark::ClobberMemory();
    }
    count_samples(state, 128);
}
BENCHMARK(ramp_plain);

// Runs f over the left side in 16 groups of four. The callable is a template parameter, so its
// call can be inlined and the loop measures arithmetic.
template <class F> void four_lanes(benchmark::State& state, F f)
{
    Blocks b;
    for (auto _ : state) {
        for (int i = 0; i < 64; i += 4) f(f4::load(b.left + i)).store(b.out_left + i);
        benchmark::ClobberMemory();
    }
    count_samples(state, 64);
}

template <class F> void one_by_one(benchmark::State& state, F f)
{
    Blocks b;
    for (auto _ : state) {
        for (int i = 0; i < 64; ++i) b.out_left[i] = f(b.left[i]);
        benchmark::ClobberMemory();
    }
    count_samples(state, 64);
}

BENCHMARK_CAPTURE(four_lanes, fast_sin, [](f4 x) { return fast_sin(x); });
BENCHMARK_CAPTURE(four_lanes, fast_sin_2pi, [](f4 x) { return fast_sin_2pi(x); });
// Adding the two results uses both, so neither half of the work can be optimized away.
BENCHMARK_CAPTURE(four_lanes, fast_sin_and_cos, [](f4 x) {
    f4 s, c;
    fast_sin_cos(x, s, c);
    return s + c;
});
BENCHMARK_CAPTURE(one_by_one, fast_sin, [](float x) { return fast_sin(x); });
BENCHMARK_CAPTURE(one_by_one, std_sin, [](float x) { return std::sin(x); });
BENCHMARK_CAPTURE(four_lanes, fast_tanh, [](f4 x) { return fast_tanh(x); });
BENCHMARK_CAPTURE(one_by_one, fast_tanh, [](float x) { return fast_tanh(x); });
BENCHMARK_CAPTURE(one_by_one, std_tanh, [](float x) { return std::tanh(x); });
BENCHMARK_CAPTURE(four_lanes, fast_exp2, [](f4 x) { return fast_exp2(x); });
BENCHMARK_CAPTURE(one_by_one, std_exp2, [](float x) { return std::exp2(x); });
// The test signal is a sine between -1 and 1. Adding 2 moves it to between 1 and 3, where the
// logarithm is defined.
BENCHMARK_CAPTURE(four_lanes, fast_log2, [](f4 x) { return fast_log2(x + 2.f); });
BENCHMARK_CAPTURE(one_by_one, std_log2, [](float x) { return std::log2(x + 2.f); });
}
