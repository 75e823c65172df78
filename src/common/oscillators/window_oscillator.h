#pragma once

#include "common/dsp/noise.h"
#include "common/dsp/smoothing.h"
#include "common/dsp/unison.h"
#include "common/oscillators/cut_filters.h"
#include "common/oscillators/oscillator.h"

// Plays one grain in each cycle of the note: a stretch of the slot's wavetable, at a pitch of its own, under
// one of the instrument's windows.
class WindowOscillator final : public Oscillator
{
public:
    static const OscillatorDescription description;

    using Oscillator::Oscillator;

protected:
    void start_note(const NoteStart&) override;
    void render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth) override;
    bool is_mono() const override { return unison.voices == 1; }

private:
    static constexpr int max_voices = UnisonSpread::max_voices;

    // What a grain keeps until the next one begins.
    struct Grain
    {
        int table = -1; // none yet
        int window = 0;
        std::uint32_t formant = 0; // cycles of the wave in the window, times 2^16
    };
    struct Voice
    {
        std::uint32_t phase = 0; // in the window
        Grain grain;
    };
    struct Course;

    std::uint32_t formant() const;
    void modulate(Course&, float fm_depth);
    void render_voices(const Course&, float pitch, float drift, bool stereo, bool fm);
    template <bool modulated> static void play(Voice&, std::int64_t step, const Course&, float* out);
    static void play_grain(const Grain&, std::int64_t step, const Course&, const std::uint32_t* phases,
                           int from, int to, float* out);

    Voice voices[max_voices];
    UnisonSpread unison;
    DriftNoise drift_noise[max_voices];
    OnePoleLag<double> fm_depth_lag;
    CutFilters cut_filters;
};
