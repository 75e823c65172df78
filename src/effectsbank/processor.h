#pragma once

#include "common/storage/storage.h"
#include "effectsbank/block_cutter.h"
#include "effectsbank/effect_controls.h"
#include "effectsbank/host_parameters.h"
#include "platform/worker.h"

#include <bitset>

// The effects bank: one effect of the synthesizer, for any track.
//
// Three things follow each other: the host's parameters, which anyone may set at any time; the controls,
// which take over what has changed there; and the effect that sounds, built aside where it is a new one.
// Whoever comes first, the audio thread with its next block or the window, moves changes on, under the
// storage's patch_mutex. The audio thread only tries that: it plays on with what it has.
class OvrinfxAudioProcessor final : public juce::AudioProcessor, private juce::AsyncUpdater
{
public:
    explicit OvrinfxAudioProcessor(const OvrinStorage::Folders& = {});
    ~OvrinfxAudioProcessor() override;

    // ---- For the window, on the message thread
    void resetFxType(int type);                                // chooses it, with its own settings
    void setUserEditingParameter(int parameter, bool editing); // by index: the user holds its control
    void set_parameter(int parameter, float position);         // 0 to 1
    void set_feature(int place, int bit, bool on);
    void follow_parameters();                         // brings the controls up to date
    int revision() const { return control_revision; } // changes with them

    OvrinStorage storage;    // a private one. Of its patch, two effect slots are in use
    EffectControls controls; // to be looked at under the patch_mutex

    // ---- For the host
    void prepareToPlay(double samplerate, int block_size) override;
    void releaseResources() override {}
    void reset() override
    {
        sounding.request_reset();
        starts_anew = true;
    }
    void processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer&) override { play(buffer, true); }
    void processBlockBypassed(juce::AudioBuffer<float>& buffer, juce::MidiBuffer&) override
    {
        play(buffer, false);
    }
    bool isBusesLayoutSupported(const BusesLayout&) const override;
    double getTailLengthSeconds() const override { return 2.; }

    void getStateInformation(juce::MemoryBlock&) override;
    void setStateInformation(const void* data, int size) override;

    const juce::String getName() const override { return "OvrinEffectsBank"; }
    bool hasEditor() const override { return true; }
    juce::AudioProcessorEditor* createEditor() override;
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    bool isMidiEffect() const override { return false; }
    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram(int) override {}
    const juce::String getProgramName(int) override { return "Default"; }
    void changeProgramName(int, const juce::String&) override {}

private:
    using Parameters = std::bitset<FxBankParameterLayout::count>;

    // A type, and what is given beside it; everything else is the type's own.
    struct Choice
    {
        struct Features
        {
            int known = 0, on = 0; // FxFeatureBits
        };
        int type;
        std::array<std::optional<float>, n_fx_params> positions = {};
        std::array<Features, n_fx_params> features = {};
    };

    void handleAsyncUpdate() override { follow_parameters(); }
    template <class Work> void change(Work&&);
    void take_changes();
    void choose(const Choice&);
    void show(int parameter, float position);
    void tell_host(const Parameters&);

    void play(juce::AudioBuffer<float>&, bool is_on);
    void play_block(float* left, float* right, bool is_on);
    void follow_controls();
    void read_tempo();

    FxTypeParameter* type_parameter = nullptr;
    std::array<juce::RangedAudioParameter*, FxBankParameterLayout::count> parameters{};

    // Guarded by the patch_mutex
    std::array<float, FxBankParameterLayout::count> taken{}; // positions that the controls have
    Parameters untold;                                       // that changed on our side
    bool sound_is_behind = false;                            // the controls have changed since

    std::atomic<int> control_revision{0};
    std::atomic<bool> starts_anew{false}; // nothing of the last buffer is to be heard
    BlockCutter cutter;
    EffectSlot sounding;
    platform::Worker builder; // of effects. Ends before what it uses
};
