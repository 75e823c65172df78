// What one block of a modulation source costs. A voice runs two envelopes and up to six LFOs in each.

#include "../tests/modulation/rig.h"

#include <benchmark/benchmark.h>

#include <array>

namespace
{
// The yardstick: a sine LFO as one would write it with the library alone.
void plain_sine(benchmark::State& state)
{
    float phase = 0.f;
    for (auto _ : state) {
        phase += std::exp2(1.f) * 32.f / 48000.f;
        if (phase > 1.f) phase -= 1.f;
        benchmark::DoNotOptimize(std::sin(6.2831853f * phase));
    }
}
BENCHMARK(plain_sine);

void lfo(benchmark::State& state, int shape)
{
    LfoRig rig(shape, 2.f);
    MSEGModel::create_default_envelope(rig.mseg);
    rig.lfo.attack();
    for (auto _ : state) {
        rig.lfo.process_block();
        benchmark::DoNotOptimize(rig.lfo.get_output());
    }
}
BENCHMARK_CAPTURE(lfo, sine, ls_sine);
BENCHMARK_CAPTURE(lfo, saw, ls_saw);
BENCHMARK_CAPTURE(lfo, noise, ls_noise);
BENCHMARK_CAPTURE(lfo, step_sequencer, ls_step_sequencer);
BENCHMARK_CAPTURE(lfo, mseg, ls_mseg);

// Looping quickly over a full record, each segment of one type.
void mseg_segments(benchmark::State& state, int type)
{
    LfoRig rig(ls_mseg, 20.f);
    MSEGModel::create_sine_shape(rig.mseg, MSEGStorage::max_segments);
    for (MSEGStorage::Segment& segment : rig.mseg.segments) {
        segment.type = type;
        segment.cpv = 0.5f;
        segment.cpduration = 1.f;
    }
    rig.set(&LFOStorage::deform, 0.3f);
    rig.lfo.attack();
    for (auto _ : state) {
        rig.lfo.process_block();
        benchmark::DoNotOptimize(rig.lfo.get_output());
    }
}
BENCHMARK_CAPTURE(mseg_segments, hold, MSEGModel::seg_hold);
BENCHMARK_CAPTURE(mseg_segments, linear, MSEGModel::seg_linear);
BENCHMARK_CAPTURE(mseg_segments, bezier, MSEGModel::seg_bezier);
BENCHMARK_CAPTURE(mseg_segments, s_curve, MSEGModel::seg_s_curve);
BENCHMARK_CAPTURE(mseg_segments, stairs, MSEGModel::seg_stairs);
BENCHMARK_CAPTURE(mseg_segments, brownian, MSEGModel::seg_brownian);

void envelope(benchmark::State& state, float mode)
{
    EnvelopeRig rig(1.f, 30.f, 0.5f, 1.f);
    rig.set(&ADSRStorage::mode, mode);
    rig.set(&ADSRStorage::decay_shape, 2.f);
    rig.envelope.attack();
    for (auto _ : state) {
        rig.envelope.process_block();
        benchmark::DoNotOptimize(rig.envelope.get_output());
    }
}
BENCHMARK_CAPTURE(envelope, digital, 0.f);
BENCHMARK_CAPTURE(envelope, analog, 1.f);

// The start of a chord: six LFOs and two envelopes for each of sixteen notes.
void start_sixteen_notes(benchmark::State& state)
{
    struct Note
    {
        LfoModulationSource lfos[6];
        AdsrEnvelope envelopes[2];
    };
    LfoRig lfo_rig(ls_noise);
    EnvelopeRig envelope_rig(1.f, 1.f, 0.5f, 1.f);
    std::array<Note, 16> notes;
    for (auto _ : state)
        for (Note& note : notes) {
            for (LfoModulationSource& lfo : note.lfos) {
                lfo.assign(lfo_rig.context, lfo_rig.settings, lfo_rig.values, lfo_rig.steps, lfo_rig.mseg);
                lfo.attack();
            }
            for (AdsrEnvelope& envelope : note.envelopes) {
                envelope.assign(envelope_rig.context, envelope_rig.settings, envelope_rig.values);
                envelope.attack();
            }
        }
    state.counters["bytes_per_note"] = sizeof(Note);
}
BENCHMARK(start_sixteen_notes);
}
