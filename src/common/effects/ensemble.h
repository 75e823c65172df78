#pragma once

#include "common/dsp/biquad.h"
#include "common/dsp/smoothing.h"
#include "common/effects/effect.h"
#include "common/effects/ensemble/bucket_brigade.h"
#include "common/effects/ensemble/circuit.h"
#include "common/effects/ensemble/digital_lines.h"
#include "common/effects/shared/fades.h"
#include "common/effects/shared/howl_limit.h"
#include "common/effects/shared/output_stage.h"

// A string machine's ensemble: four delay lines, two for each side, that swing in three voices a third of a
// cycle apart, both slowly and fast.
class BBDEnsembleEffect final : public Effect
{
public:
    static const EffectDescription description;

    using Effect::Effect;

    void init() override;
    void reset() override;
    void process(float* left, float* right) override;
    void process_controls_only() override { update_delays(); }

private:
    enum Parameters
    {
        filter,
        frequency_1,
        depth_1,
        frequency_2,
        depth_2,
        type,
        clock_rate,
        saturation,
        feedback,
        width,
        mix
    };

    float clock() const; // kHz
    float filter_cutoff_hz() const;
    void update_filters();
    bool is_digital() const { return present_type == 0; }
    int stages() const;
    void update_delays();
    template <class Lines> void run(Lines&, float new_feedback_gain, float* left, float* right);
    void saturate();

    BucketBrigadeLines brigades;
    DigitalLines digital;
    EnsembleCircuit circuit;
    BiquadFilter input_filter;
    BiquadFilter feedback_filter[2];
    OutputStage output;

    // Lanes: left voices 1 and 2, right voices 2 and 3
    f4 voices[BLOCK_SIZE];            // what the lines give in this block
    f4 delay = 0.f, next_delay = 0.f; // in samples, at the start and at the end of the block
    f4 returned = 0.f;
    float phase_1 = 0.f, phase_2 = 0.f;
    float cutoff_hertz = 0.f; // of the filters' coefficients
    float circuit_share = 0.f;
    int present_type = -1;
    SilentChange type_change;
    OnePoleLag<float> cutoff_octave{lag_per_block};
    float feedback_gain = 0.f;
    HowlLimit howl_limit; // bright lines give back more than they take
    float loudest_feedback = 2.f;
};
