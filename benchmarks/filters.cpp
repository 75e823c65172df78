/*
 * Registers three benchmarks for each filter type and a selection of its subtypes: 64 and 4 voices
 * in lanes, and a plain loop over 16 voices. Setup makes the coefficients once for either form.
 * The lanes go through render_filter_groups, while the plain loop compiles the same filter units
 * with Single in place of a lane and finds the right one through UnitTable. count_samples scales
 * both to one voice and sample, so the number of voices drops out of the comparison.
 */
#include "common/base/random.h"
#include "common/filters/coefficient_maker.h"
#include "common/filters/quad_filter.h"
#include "common/filters/units/unit_table.h"
#include "common/parameters/filter_types.h"
#include "common/tuning/tuning_state.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <string>
#include <vector>

// What a filter costs, in time per voice and sample: in groups of four voices as the engine runs them, and as
// a plain loop over the samples of one voice after another. The arithmetic of both is the same source.

namespace
{
constexpr int block = BLOCK_SIZE_OVERSAMPLED;

// A float that filter units take for a lane.
struct Single
{
    float v;

    // Leaves v unset, so arrays of Single hold garbage until they are filled. plainly() does that
    // for each voice.
    Single() = default;
    Single(float x) : v(x) {}

    Single& operator+=(Single x) { return v += x.v, *this; }
    Single& operator*=(Single x) { return v *= x.v, *this; }
    friend Single operator+(Single x, Single y) { return x.v + y.v; }
    friend Single operator-(Single x, Single y) { return x.v - y.v; }
    friend Single operator*(Single x, Single y) { return x.v * y.v; }
    friend Single operator/(Single x, Single y) { return x.v / y.v; }
    friend Single operator-(Single x) { return -x.v; }
    friend bool operator>(Single x, Single y) { return x.v > y.v; }
    // A plain bool stands where lanes would have a mask. As with lanes, both x and y are computed
    // before one is chosen.
    friend Single select(bool condition, Single x, Single y) { return condition ? x : y; }
    friend Single min(Single x, Single y) { return x.v < y.v ? x : y; }
    friend Single max(Single x, Single y) { return x.v > y.v ? x : y; }
    friend Single clamp(Single x, Single low, Single high) { return max(min(x, high), low); }
};
// Levels off at ±1: an input of 1.5 gives 1.5 - 0.14814815 * 3.375 = 1, and the clamp holds
// anything beyond there.
Single soft_clip(Single x)
{
    const Single c = clamp(x, -1.5f, 1.5f);
    return c - 0.14814815f * c * c * c;
}
// A ratio of polynomials close to tanh for moderate inputs: 1 gives 152839 / 200683, about
// 0.76159. Nothing clamps it, so for large inputs it grows like x / 28.
Single tanh_pade(Single x)
{
    const Single x2 = x * x, x4 = x2 * x2;
    return x * ((x2 + 378.f) * x4 + (17325.f * x2 + 135135.f)) /
           ((28.f * x2 + 3150.f) * x4 + (62370.f * x2 + 135135.f));
}

// Carries the members that filter units read and write, with one Single per value. The ramps have
// a delta of zero: their additions are still carried out, but the levels stay put.
struct PlainVoice
{
    Single coeff[8], coeff_delta[8], reg[16];
    float* line;
    int position = 0;
    float gain = 0.5f, mix_a = 1.f, mix_b = 1.f, left = 0.7f, right = 0.5f, delta = 0.f;
};

template <class Unit> Single plain_sample(PlainVoice& voice, Single x)
{
    return Unit::process(voice, x);
}

constexpr int comb_line = comb_line_size(48000.f, false);

// The comb's lanes have a loop of their own, so its plain form is written out.
Single plain_comb(PlainVoice& voice, Single x)
{
    // Works as a wraparound only if comb_line is a power of two.
    constexpr int mask = comb_line - 1;
    filter_units::glide<0, 1>(voice);
    // The delay in 256ths of a sample. 100.25 becomes 25664: a whole part of 100 and a fraction of
    // 64, which picks row 191 of the table.
    const int delay = int(std::lrint(voice.coeff[0].v * 256.f));
    // For a delay of 100 the twelve taps cover the samples 106 to 95 back. The mask also wraps a
    // negative start to the end of the line.
    const float* line = voice.line + ((voice.position - (delay >> 8) - 6) & mask);
    const float* taps = sinc_table[255 - (delay & 255)];
    Single delayed = 0.f;
    for (int i = 0; i < 12; ++i) delayed += line[i] * taps[i];
    const float in = soft_clip(voice.coeff[1] * delayed + x).v;
    voice.line[voice.position] = in;
    // The taps can run up to 11 samples past the end of the ring. Repeating its beginning there
    // lets them read straight on without wrapping each index.
    if (voice.position < comb_line_tail) voice.line[voice.position + comb_line] = in;
    voice.position = (voice.position + 1) & mask;
    return voice.coeff[3] * delayed + voice.coeff[2] * x;
}
// Sends the comb to its own loop; every other unit uses the general template.
template <> Single plain_sample<filter_units::Comb>(PlainVoice& voice, Single x)
{
    return plain_comb(voice, x);
}

// One voice through "Serial 1" with filter A alone.
struct PlainLoop
{
    using Function = void (*)(PlainVoice&, const float* in, float* out_l, float* out_r);

    template <class Unit> static void run(PlainVoice& voice, const float* in, float* out_l, float* out_r)
    {
        // Works on a local copy, because writes to the outputs could otherwise alias the voice and
        // force reloads. The filter's state goes back at the end, but the ramped levels don't, so
        // each block starts from the same ones.
        PlainVoice v = voice;
        float gain = v.gain, mix_a = v.mix_a, left = v.left, right = v.right;
        for (int i = 0; i < block; ++i) {
            gain += v.delta, mix_a += v.delta, left += v.delta, right += v.delta;
            const float filtered = plain_sample<Unit>(v, in[i]).v;
            // Fades from the dry to the filtered sample. At a mix of 1 only the filtered one is
            // left: 1 becomes 0.5 after the gain, then 0.35 left and 0.25 right.
            const float out = (in[i] + mix_a * (filtered - in[i])) * gain;
            out_l[i] += left * out;
            out_r[i] += right * out;
        }
        voice = v;
    }
    template <class Unit> static constexpr Function of = run<Unit>;
};

void count_samples(benchmark::State& state, int voices)
{
    using benchmark::Counter;
    // The rate multiplies by the rounds and divides by the time, and kInvert turns that into
    // seconds per sample. 4096 samples in 8.192 microseconds show as 2 nanoseconds.
    state.counters["per voice and sample"] =
        Counter(double(voices * block), Counter::kIsIterationInvariantRate | Counter::kInvert);
}

struct Setup
{
    TuningState tuning;
    FilterCoefficientMaker maker;
    alignas(16) float out_l[block] = {}, out_r[block] = {};

    Setup(int type, int subtype) { maker.make_coefficients(12.f, 0.5f, type, subtype, tuning, false); }
};

void in_lanes(benchmark::State& state, int type, int subtype, int voices)
{
    // Voices must come in multiples of four: 64 make 16 groups, 4 make one.
    const int groups = voices / 4;
    Setup setup(type, subtype);
    MinimalStandard random;
    std::vector<QuadFilterState> quads(groups);
    std::vector<float> lines(voices * (comb_line + comb_line_tail));
    for (int g = 0; g < groups; ++g) {
        QuadFilterState& s = quads[g];
        s = {};
        s.gain = 0.5f, s.mix_a = s.mix_b = 1.f, s.out_gain_l = 0.7f, s.out_gain_r = 0.5f;
        for (int i = 0; i < 8; ++i) s.unit[0].coeff[i] = setup.maker.coeff[i];
        s.unit[0].line_size = comb_line;
        for (int lane = 0; lane < 4; ++lane) {
            s.unit[0].active[lane] = -1;
            // Every lane gets its own stretch of the buffer, tail included. Lane 2 of group 3
            // takes stretch 14.
            s.unit[0].delay_line[lane] = &lines[(4 * g + lane) * (comb_line + comb_line_tail)];
        }
        for (f4& x : s.input_l)
            x = f4(random.next_pm1(), random.next_pm1(), random.next_pm1(), random.next_pm1());
    }
    // Only filter A has a type, which is why only unit[0] is set up above.
    const FilterStage stage = {.configuration = 0,
                               .type_a = type,
                               .subtype_a = subtype,
                               .type_b = 0,
                               .subtype_b = 0,
                               .waveshaper = 0};
    for (auto _ : state) {
        render_filter_groups(quads.data(), groups, stage, setup.out_l, setup.out_r);
        benchmark::ClobberMemory();
    }
    count_samples(state, voices);
}

void plainly(benchmark::State& state, int type, int subtype)
{
    constexpr int voices = 16;
    Setup setup(type, subtype);
    MinimalStandard random;
    std::vector<PlainVoice> plain_voices(voices);
    std::vector<float> lines(voices * (comb_line + comb_line_tail));
    for (PlainVoice& voice : plain_voices) {
        voice.line = &lines[(&voice - plain_voices.data()) * (comb_line + comb_line_tail)];
        for (int i = 0; i < 16; ++i) {
            voice.reg[i] = 0.f;
            if (i < 8) voice.coeff[i] = setup.maker.coeff[i], voice.coeff_delta[i] = 0.f;
        }
    }
    float in[block];
    for (float& x : in) x = random.next_pm1();
    // Looked up before the timing starts. Inside it, each voice costs one indirect call per block,
    // not per sample.
    const PlainLoop::Function run = filter_units::UnitTable<PlainLoop>::find(type, subtype);
    for (auto _ : state) {
        for (PlainVoice& voice : plain_voices) run(voice, in, setup.out_l, setup.out_r);
        benchmark::ClobberMemory();
    }
    count_samples(state, voices);
}

const bool registered = [] {
    for (int type = 1; type < filter_type_count; ++type) {
        // A type without subtypes still gets one round, with subtype 0.
        const int count = std::max(filter_type_info(type).subtype_count, 1);
        for (int subtype = 0; subtype < count; ++subtype) {
            // Of 12 subtypes, this keeps 0, 3, 4, 7, 8 and 11.
            if (count > 5 && subtype % 4 != 0 && subtype % 4 != 3) continue; // one and four stages
            const std::string name =
                std::string(filter_type_info(type).full_name) + ", " + filter_subtype_name(type, subtype);
            benchmark::RegisterBenchmark((name + "/64 voices").c_str(), in_lanes, type, subtype, 64);
            benchmark::RegisterBenchmark((name + "/4 voices").c_str(), in_lanes, type, subtype, 4);
            benchmark::RegisterBenchmark((name + "/plain").c_str(), plainly, type, subtype);
        }
    }
    return true;
}();
}
