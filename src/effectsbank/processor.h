#pragma once

#include "common/storage/storage.h"
#include "effectsbank/block_cutter.h"
#include "effectsbank/effect_controls.h"
#include "effectsbank/host_parameters.h"
#include "engine/played_values.h"
#include "platform/worker.h"

// The effects bank: one effect of the synthesizer, for any track.
//
// Three things follow each other: the host's parameters, which anyone may set at any time; the controls,
// which take over what has changed there; and the effect that sounds, built aside where it is a new one.
// While audio runs, its thread moves changes on with the next block, under the storage's patch_mutex. It only
// tries that, and plays on with what it has. Otherwise the window's thread does.
class OvrinfxAudioProcessor final : public juce::AudioProcessor
{
public:
    explicit OvrinfxAudioProcessor(const OvrinStorage::Folders& = {});
    ~OvrinfxAudioProcessor() override;

    // ---- For the window, on the message thread
    void resetFxType(int type);                                // chooses it, with its own settings
    void setUserEditingParameter(int parameter, bool editing); // by index: the user holds its control
    void moveParameter(int parameter, float position);         // 0 to 1
    void setFeature(int place, int bit, bool on);
    float position(int parameter) const { return parameters[parameter]->getValue(); }
    void idle();                                     // to be called some times a second
    int revision() const { return controlRevision; } // changes with the controls

    OvrinStorage storage;    // a private one. Of its patch, two effect slots are in use
    EffectControls controls; // to be looked at under the patch_mutex

    // ---- For the wrapper, on the audio thread, which takes none of JUCE's locks here: the window's thread
    // holds them while it calls the host, which may wait for its sound.
    using ChangedParameters = FxBankParameterLayout::Set;

    // What the host plays counts also where it is the same as before. Choices and switches go no part of the
    // way to a position: they change as they arrive, or at once where that is due.
    void automate(int parameter, float position, float way = 1.f, bool isDue = false);

    // What the bank has changed by itself. The host is to hear of it with the same call: whatever it sets
    // after that holds.
    ChangedParameters takeNews() { return std::exchange(news, {}); }
    int latency() const { return BlockCutter::latency + effectLatency; } // samples
    std::atomic<int> knownLatency{BlockCutter::latency};                 // to the host

    // ---- For the host
    void prepareToPlay(double samplerate, int block_size) override;
    void releaseResources() override {}
    void reset() override
    {
        sounding.request_reset();
        startsAnew = true;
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
    // A type, and what is given beside it; everything else is the type's own.
    struct Choice
    {
        struct Features
        {
            int known = 0, on = 0; // FxFeatureBits
        };
        int type;
        std::array<std::optional<float>, n_fx_params> positions = {};
        std::array<std::optional<int>, n_fx_params> numbers = {}; // hold where positions have moved
        std::array<Features, n_fx_params> features = {};
    };

    template <class Work> void change(Work&&);
    void takeChanges(const ChangedParameters& automated = {});
    void choose(const Choice&);
    void followChange(); // of the controls
    void show(int parameter, float position);
    void tellHost(const ChangedParameters&);
    int featureBits(int place) const;

    void play(juce::AudioBuffer<float>&, bool is_on);
    void playBlock(float* left, float* right, bool is_on);
    void followControls();
    void readTempo();

    FxTypeParameter* typeParameter = nullptr;
    std::array<juce::RangedAudioParameter*, FxBankParameterLayout::count> parameters{};

    // Guarded by the patch_mutex
    std::array<float, FxBankParameterLayout::count> taken{}; // positions that the controls have
    ChangedParameters untold;                                // that changed on our side
    ChangedParameters turned;                                // by the user since the sound has followed
    bool soundIsBehind = false;                              // the controls have changed since

    std::atomic<int> controlRevision{0};
    std::atomic<int> held{-1};                  // parameter that the user has in hand
    std::atomic<int> effectLatency{0};          // of the chosen effect, which may still have to be built
    int unknownLatency = 0;                     // to the host, as of the last buffer; 0: it knows
    std::atomic<bool> startsAnew{false};        // nothing of the last buffer is to be heard
    std::atomic<bool> hasPlayed{false};         // since the window asked
    ChangedParameters automated, news, gliding; // the audio thread's own. The last: with values in between
    BlockCutter cutter;
    PlayedValues played{storage};
    ModulationSource always; // at 1, for what glides
    EffectSlot sounding;
    platform::Worker builder; // of effects. Ends before what it uses
};
