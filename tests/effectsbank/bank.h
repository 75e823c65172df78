#pragma once

#include "../support/effect_player.h"
#include "effectsbank/processor.h"

#include <cmath>
#include <memory>

using Layout = FxBankParameterLayout;

inline void seed() // every run is the same
{
    seed_rand15(1);
    GlobalRandom::seed(1);
}

// An effects bank without files in a host that renders to a file: effects are there at once.
struct Bank
{
    static constexpr int rate = 48000;

    EmptyInstallation folder;
    const std::shared_ptr<OvrinfxAudioProcessor> owner =
        std::make_shared<OvrinfxAudioProcessor>(folder.folders());
    OvrinfxAudioProcessor& bank = *owner;
    FxStorage& sounding = bank.storage.get_patch().fx[0];
    std::vector<float> left, right;                   // what came out
    std::size_t played = 0;                           // samples
    OvrinfxAudioProcessor::ChangedParameters changed; // in the last call, by the bank itself

    explicit Bank(int type = fxt_delay)
    {
        bank.renders_offline = true;
        bank.prepareToPlay(rate);
        bank.storage.rand_engine.set_seed(1);
        seed();
        if (type != fxt_delay) bank.resetFxType(type);
    }

    // As a host does it, with no more than the index that it knows.
    void automate(int parameter, float position) { bank.parameters.set(parameter, position); }
    float position(int parameter) const { return bank.parameters[parameter]; }
    int features(int place) const { return bank.parameters.feature_bits(place); }
    static float position_of_type(int type) { return float(type - 1) / float(n_fx_types - 2); }
    static float position_of_features(int bits) { return FxBankParameters::position_of_features(bits); }

    static double input(int side, std::size_t sample)
    {
        return 0.5 * std::sin(0.03 * double(sample) * (1 + side)) * (sample % 9600 < 4800);
    }
    static double side_chain(int side, std::size_t sample) { return std::sin(0.2 * double(sample) + side); }

    // One buffer with the signals above. What lies around it must stay as it is.
    void play(int samples, bool is_on = true)
    {
        constexpr float guard = 1234.5f;
        constexpr int around = 64;
        std::array<std::vector<float>, 4> channels;
        float* pointers[4];
        for (int channel = 0; channel < 4; ++channel) {
            channels[channel].assign(std::size_t(samples + 2 * around), guard);
            pointers[channel] = channels[channel].data() + around;
            for (int i = 0; i < samples; ++i)
                pointers[channel][i] = float((channel < 2 ? input : side_chain)(channel % 2, played + i));
        }
        automate(Layout::bypass, is_on ? 0.f : 1.f);
        changed = bank.processBlock({pointers[0], pointers[1], pointers[2], pointers[3]}, samples);
        for (const auto& channel : channels)
            for (int i = 0; i < around; ++i)
                if (channel[i] != guard || channel[channel.size() - 1 - i] != guard)
                    throw std::runtime_error("written outside the buffer");
        left.insert(left.end(), pointers[0], pointers[0] + samples);
        right.insert(right.end(), pointers[1], pointers[1] + samples);
        played += std::size_t(samples);
    }
};
