#pragma once

#include "common/oscillators/fm_oscillator.h"

// FM with three modulators: two that follow the note or stay at a frequency of their own,
// and one that always does.
class FM3Oscillator final : public FmOscillator
{
public:
    static const OscillatorDescription description;

    using FmOscillator::FmOscillator;

protected:
    void start_note(const NoteStart&) override;
    void modulate(Block& offset, double carrier_step) override;

private:
    double ratio_step(int parameter, double carrier_step) const;

    Modulator m1, m2, m3;
};
