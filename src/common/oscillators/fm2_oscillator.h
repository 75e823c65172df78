#pragma once

#include "common/oscillators/fm_oscillator.h"

// FM with two modulators at whole multiples of the note, which can be pushed apart by a few hertz.
class FM2Oscillator final : public FmOscillator
{
public:
    static const OscillatorDescription description;

    using FmOscillator::FmOscillator;

protected:
    void start_note(const NoteStart&) override;
    void modulate(Block& offset, double carrier_step) override;

private:
    Modulator m1, m2;
    OnePoleLag<double> phase_offset_lag;
};
