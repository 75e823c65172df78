#pragma once

#include "common/oscillators/fm_oscillator.h"

// FM with three modulators: two that follow the note or stay at a frequency of their own, and one that always
// does.
class FM3Oscillator final : public FmOscillator
{
public:
    using FmOscillator::FmOscillator;

    void init(float pitch, bool is_display = false, bool nonzero_init_drift = false) override;
    void init_ctrltypes(int scene, int osc) override;
    void set_default_values() override;
    void apply_revision_fixups(int patch_revision, int current_revision) override;

protected:
    std::span<const ParameterDeclaration> parameters() const override;
    std::span<const ParameterUpgrade> upgrades() const override;
    void modulate(Block& offset, double carrier_step) override;

private:
    void name_ratios();
    double ratio_step(int parameter, double carrier_step) const;

    Modulator m1, m2, m3;
};
