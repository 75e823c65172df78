#pragma once

#include "common/effects/collection/registry.h"
#include "common/effects/effect.h"
#include "common/effects/shared/fades.h"

// One member of the effect collection in a slot. The first parameter names it, the others are its controls.
class StrandelEffect final : public Effect
{
public:
    static const EffectDescription description;

    StrandelEffect(SoundContext*, FxStorage*, const ParameterValue*, int member);
    void init() override;
    bool resets_slowly() const override;
    void process(float* left, float* right) override;
    bool sounds_by_itself() const override;

private:
    static constexpr int max_controls = int(std::size(DataSheet{}.controls));

    float control_value(int control) const;
    void take_values();
    void glide();

    const DataSheet* sheet;                    // null: of a newer version; the sound passes
    std::unique_ptr<StrandelBaseClass> member; // likewise
    float current[max_controls] = {};
    float target[max_controls] = {};
    bool starts = true;         // at the values of the first block
    SilentChange choice_change; // a choice, like a mode, can't glide
};
