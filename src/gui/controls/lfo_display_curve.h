#pragma once

#include "common/patch/records.h"

#include <vector>

class OvrinStorage;

// Everything that the picture of an LFO depends on, as it was at one moment.
struct LfoSettings
{
    LFOStorage lfo;
    StepSequencerStorage steps;
    MSEGStorage mseg;
    float tempo = 1.f; // 1 is 120 beats per minute
    float samplerate = 44100.f;

    static LfoSettings now(OvrinStorage&, int scene, int lfo);

    bool operator==(const LfoSettings&) const; // they make the same picture
};

bool has_temposync(const LFOStorage&); // any of its parameters

// What an LFO does after a note starts, in columns of equal width. It comes from the source that the voices
// run, so it agrees with the sound.
struct LfoCurve
{
    struct Column
    {
        float average = 0.f, low = 0.f, high = 0.f;
    };

    float seconds = 0.f;      // that all columns span
    float column_width = 0.f; // as a share of them
    std::vector<Column> wave;
    std::vector<float> envelope;   // from 0 to the LFO's amplitude
    std::vector<Column> reference; // the other wave that was asked for, or nothing
};

// A second wave to compare the LFO with.
enum class LfoReference
{
    none,
    full_amplitude,
    one_cycle // of an LFO that stands still
};
// Which one there is to draw. The first one is the user's choice.
LfoReference reference_of(const LfoSettings&, bool shows_full_amplitude);

// Delay to release, in as many columns as the width in pixels at 100 % needs.
LfoCurve draw_lfo(OvrinStorage&, const LfoSettings&, LfoReference, int width);

// Sixteen steps of a sequencer. Only the average of each column and the envelope are of interest.
LfoCurve draw_step_sequence(OvrinStorage&, const LfoSettings&, int width);
