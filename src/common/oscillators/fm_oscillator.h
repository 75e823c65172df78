#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/smoothing.h"
#include "common/oscillators/oscillator.h"

#include <cstdint>

// A sine whose phase is moved by sines of its own, by another oscillator and by its own output: what the FM
// types share. They differ in their modulators. Phases, steps and depths are in cycles.
class FmOscillator : public Oscillator
{
protected:
    using Oscillator::Oscillator;
    using Block = float[BLOCK_SIZE_OVERSAMPLED];

    class Modulator
    {
    public:
        void start(double at);
        void add_to(Block& offset, double step, double depth);

    private:
        std::uint32_t phase = 0;
        OnePoleLag<double> depth_lag;
    };

    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) final;
    bool is_mono() const final { return true; }

    void start_carrier(double at, const NoteStart&);

    // Adds what the type's modulators do to the phase.
    virtual void modulate(Block& offset, double carrier_step) = 0;

private:
    void add_fm_source(Block& offset, float fm_depth);

    std::uint32_t phase = 0;
    float fed_back = 0.f; // phase offset of the next sample
    DriftNoise drift_noise;
    OnePoleLag<double> fm_depth_lag, feedback_lag;
};
