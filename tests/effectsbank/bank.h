/*
 * Wraps the whole effects bank for tests that act as its host. The constructor prepares it for
 * playing, automate and load change it from outside, and play sends one buffer through and appends
 * the result to left and right. The signals depend only on the count of samples played, so the
 * same stretch can be rendered with buffers of different lengths and compared.
 */
#pragma once

#include "../support/effect_player.h"
#include "../support/empty_installation.h"
#include "effectsbank/processor.h"

#include <cmath>

using Layout = FxBankParameterLayout;

// An effects bank without files in a host that renders to a file: effects are there at once.
struct Bank
{
    static constexpr int rate = 48000;

    // Has to stand before the bank, which gets its folders from it while the members are built in
    // this order.
    EmptyInstallation folder;
    OvrinfxAudioProcessor bank{folder.folders()};
    FxStorage& sounding = bank.storage.get_patch().fx[0];
    std::vector<float> left, right; // what came out
    std::size_t played = 0;         // samples

    explicit Bank(int type = fxt_delay)
    {
        bank.setNonRealtime(true);
        bank.setRateAndBufferSizeDetails(rate, 512);
        bank.prepareToPlay(rate, 512);
        // Random numbers start from the same place in each test, which makes renderings
        // repeatable.
        seed_everything(bank.storage);
        if (type != fxt_delay) bank.resetFxType(type);
    }

    // As a host does it, with no more than the index that it knows.
    void automate(int parameter, float position)
    {
        bank.getParameters()[parameter]->setValueNotifyingHost(position);
    }
    float position(int parameter) const { return bank.position(parameter); }
    // Eight switches share one parameter as the bits of a byte. Bits 5 become 5 / 255 and come
    // back as 5 only by rounding, as cutting off could leave 4.
    int features(int place) const { return juce::roundToInt(255.f * position(Layout::features + place)); }
    // Type 0 has no position: type 1 lies at 0 and the last one at 1.
    static float position_of_type(int type) { return float(type - 1) / float(n_fx_types - 2); }
    static float position_of_features(int bits) { return float(bits) / 255.f; }

    std::string state()
    {
        juce::MemoryBlock block;
        bank.getStateInformation(block);
        // Takes the size along, since the state may contain zero bytes.
        return {block.begin(), block.getSize()};
    }
    void load(const std::string& state) { bank.setStateInformation(state.data(), int(state.size())); }

    static double input(int side, std::size_t sample)
    {
        // Sounds for 0.1 seconds and pauses for as long, so that tails are heard as well. The
        // right side has twice the frequency of the left.
        return 0.5 * std::sin(0.03 * double(sample) * (1 + side)) * (sample % 9600 < 4800);
    }
    static double side_chain(int side, std::size_t sample) { return std::sin(0.2 * double(sample) + side); }

    // One buffer with the signals above. What lies around it must stay as it is.
    void play(int samples, bool is_on = true)
    {
        // Far outside what the signals can reach, so that a stray sample can't pass for it.
        constexpr float guard = 1234.5f;
        constexpr int around = 64;
        // The first two channels are the input and later the output, the other two the side chain.
        std::array<std::vector<float>, 4> channels;
        float* pointers[4];
        for (int channel = 0; channel < 4; ++channel) {
            channels[channel].assign(std::size_t(samples + 2 * around), guard);
            pointers[channel] = channels[channel].data() + around;
            for (int i = 0; i < samples; ++i)
                pointers[channel][i] = float((channel < 2 ? input : side_chain)(channel % 2, played + i));
        }
        juce::AudioBuffer<float> buffer(pointers, 4, samples);
        juce::MidiBuffer no_events;
        if (is_on)
            bank.processBlock(buffer, no_events);
        else
            bank.processBlockBypassed(buffer, no_events);
        // The margins were only ever set to the guard, so they can be compared exactly.
        for (const auto& channel : channels)
            for (int i = 0; i < around; ++i)
                if (channel[i] != guard || channel[channel.size() - 1 - i] != guard)
                    throw std::runtime_error("written outside the buffer");
        left.insert(left.end(), pointers[0], pointers[0] + samples);
        right.insert(right.end(), pointers[1], pointers[1] + samples);
        played += std::size_t(samples);
    }
};
