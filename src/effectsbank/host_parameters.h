#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include "common/patch/records.h"

#include <atomic>
#include <bitset>

// The switches of a control, as bits of one number that the host knows as "FX Temposync".
enum FxFeatureBits
{
    temposync_bit = 1,
    extend_range_bit = 2,
    absolute_bit = 4,
    deactivated_bit = 8,
    all_feature_bits = 15
};

// Where each parameter stands in the host's list, which never changes: one after the other for each of the
// window's twelve places.
struct FxBankParameterLayout
{
    static constexpr int values = 0, type = n_fx_params, features = type + 1, count = features + n_fx_params;
    using Set = std::bitset<count>;
};

// The type of the effect, 1 to 24. Projects may store another number: there is no effect then. Until one is
// chosen, the host sees a position beside that of the first type, so that choosing this one is a change, too.
class FxTypeParameter final : public juce::RangedAudioParameter
{
public:
    FxTypeParameter() : RangedAudioParameter(juce::ParameterID("fxtype", 1), "FX Type") {}

    int type() const { return number; }
    void setType(int type) { number = type; }

    float getValue() const override { return isEffect() ? convertTo0to1(float(number)) : no_effect; }
    void setValue(float position) override
    {
        if (position != no_effect) number = juce::roundToInt(convertFrom0to1(position));
    }
    float getDefaultValue() const override { return 0.f; }
    juce::String getText(float position, int) const override
    {
        return juce::String(juce::roundToInt(convertFrom0to1(position)));
    }
    float getValueForText(const juce::String& text) const override
    {
        return convertTo0to1(float(text.getIntValue()));
    }
    const juce::NormalisableRange<float>& getNormalisableRange() const override { return range; }

private:
    static constexpr float no_effect = 1e-6f;
    bool isEffect() const { return number > fxt_off && number < n_fx_types; }

    const juce::NormalisableRange<float> range{1.f, float(n_fx_types - 1), 1.f};
    std::atomic<int> number{1};
};
