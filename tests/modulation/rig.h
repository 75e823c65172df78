/*
 * Runs an envelope or an LFO on its own, without a synthesizer around it. A rig sets up a context
 * at 48 kHz, declares the parameters with their types and defaults, writes the wanted settings and
 * then assigns the source to them. Tests advance it in blocks through run or render, and reach the
 * source itself through the public member to start or release it, as the rigs do neither.
 */
#pragma once

#include "common/parameters/control_types.h"
#include "common/patch/sound_context.h"
#include "engine/modulation/adsr_envelope.h"
#include "engine/modulation/lfo_source.h"

#include <cmath>
#include <vector>

// A source with its parameters, as a voice would run it.
template <class Settings> struct Rig
{
    SoundContext context;
    Settings settings;
    // Holds a copy of each declared parameter's value at its scene_index, so at most 16 can be
    // declared. The LFO, the larger of the two, uses 13.
    ParameterValue values[16];

    Rig()
    {
        context.set_samplerate(48000.f);
        context.temposyncratio_inv = 1.f; // 120 beats a minute
    }
    void declare(std::initializer_list<std::pair<Parameter Settings::*, int>> types)
    {
        // The order of the list gives the indices. The type is set first because the default value
        // is read right after it.
        for (int index = 0; const auto& [parameter, type] : types) {
            Parameter& p = settings.*parameter;
            p.set_type(type);
            p.scene_index = index++;
            p.value = values[p.scene_index] = p.default_value;
        }
    }
    void set(Parameter Settings::*parameter, float value)
    {
        // The parameter must have been declared, since its slot in values is assigned there. A
        // value that is not floating is cut to a whole number, and both copies are kept equal.
        Parameter& p = settings.*parameter;
        if (p.value_kind == ValueKind::floating)
            p.value.f = value;
        else
            p.value.i = int(value);
        values[p.scene_index] = p.value;
    }
    // A block is 32 samples: at 48 kHz it lasts 1/1500 s, so blocks(1.0) is 1500.
    double seconds_per_block() const { return 32. / context.dsamplerate; }
    int blocks(double seconds) const { return int(std::lround(seconds / seconds_per_block())); }
};

struct EnvelopeRig : Rig<ADSRStorage>
{
    AdsrEnvelope envelope;

    // Times in seconds
    EnvelopeRig(float attack, float decay, float sustain, float release)
    {
        // Envelope times are stored as the log2 of seconds: 0.25 s becomes -2 and 1 s becomes 0.
        // The times passed in must therefore be above zero.
        declare({{&ADSRStorage::attack, ct_envelope_time},
                 {&ADSRStorage::decay, ct_envelope_time},
                 {&ADSRStorage::sustain, ct_percent},
                 {&ADSRStorage::release, ct_envelope_time},
                 {&ADSRStorage::attack_shape, ct_attack_curve_shape},
                 {&ADSRStorage::decay_shape, ct_envelope_curve_shape},
                 {&ADSRStorage::release_shape, ct_envelope_curve_shape},
                 {&ADSRStorage::mode, ct_envelope_mode}});
        set(&ADSRStorage::attack, std::log2(attack));
        set(&ADSRStorage::decay, std::log2(decay));
        set(&ADSRStorage::sustain, sustain);
        set(&ADSRStorage::release, std::log2(release));
        envelope.assign(context, settings, values);
    }
    float run(double seconds)
    {
        // A time shorter than half a block rounds to no blocks, and the present output is
        // returned.
        for (int i = blocks(seconds); i > 0; --i) envelope.process_block();
        return envelope.get_output();
    }
};

struct LfoRig : Rig<LFOStorage>
{
    StepSequencerStorage steps;
    MSEGStorage mseg;
    LfoModulationSource lfo;

    // Without an envelope of its own, started by the key
    explicit LfoRig(int shape, float hertz = 1.f)
    {
        declare({{&LFOStorage::rate, ct_lfo_rate_deactivatable},
                 {&LFOStorage::shape, ct_lfo_shape},
                 {&LFOStorage::start_phase, ct_percent},
                 {&LFOStorage::magnitude, ct_percent_unipolar_or_bipolar},
                 {&LFOStorage::deform, ct_lfo_deform},
                 {&LFOStorage::trigmode, ct_lfo_trigger_mode},
                 {&LFOStorage::unipolar, ct_toggle_generic},
                 {&LFOStorage::delay, ct_envelope_time},
                 {&LFOStorage::hold, ct_envelope_time},
                 {&LFOStorage::attack, ct_envelope_time},
                 {&LFOStorage::decay, ct_envelope_time},
                 {&LFOStorage::sustain, ct_percent},
                 {&LFOStorage::release, ct_envelope_time_forever}});
        // The stages before the full level are made very short. The decay keeps its default, as
        // with a sustain of 1 it has no distance to cover. The rate is a log2 as well: 4 Hz is
        // stored as 2.
        for (const auto time : {&LFOStorage::delay, &LFOStorage::attack, &LFOStorage::hold}) set(time, -8.f);
        set(&LFOStorage::sustain, 1.f);
        set(&LFOStorage::release, 5.f);
        set(&LFOStorage::shape, float(shape));
        set(&LFOStorage::trigmode, 1.f);
        set(&LFOStorage::rate, std::log2(hertz));
        lfo.assign(context, settings, values, steps, mseg);
    }
    // Counts blocks, unlike the run of EnvelopeRig, which takes seconds.
    float run(int count)
    {
        for (int i = 0; i < count; ++i) lfo.process_block();
        return lfo.get_output();
    }
    std::vector<float> render(double seconds)
    {
        // One value per block, so a second gives 1500, going on from wherever the LFO stands.
        std::vector<float> out(std::size_t(blocks(seconds)));
        for (float& value : out) value = run(1);
        return out;
    }
};
