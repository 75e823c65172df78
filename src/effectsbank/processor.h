#pragma once

#include "common/storage/storage.h"
#include "effectsbank/block_cutter.h"
#include "effectsbank/effect_controls.h"
#include "effectsbank/host_parameters.h"
#include "platform/worker.h"

#include <bitset>

// What the host is told from the window's thread. No lock of ours is held then: the host may have its own.
class FxBankHost
{
public:
    virtual void begin_edit(int parameter) = 0;
    virtual void edit(int parameter, float position) = 0; // by the user, between the other two
    virtual void end_edit(int parameter) = 0;
    virtual void values_changed() = 0; // by the bank itself
    virtual void idle() = 0;           // comes some times a second while a window is open

protected:
    ~FxBankHost() = default;
};

// The effects bank: one effect of the synthesizer, for any track.
//
// Three things follow each other: the host's parameters, which anyone may set at any time; the controls,
// which take over what has changed there; and the effect that sounds, built aside where it is a new one.
// While audio runs, its thread moves changes on with the next block, under the storage's patch_mutex. It only
// tries that, and plays on with what it has. Otherwise the window's thread does.
class OvrinfxAudioProcessor final
{
public:
    explicit OvrinfxAudioProcessor(const OvrinStorage::Folders& = {});
    ~OvrinfxAudioProcessor();

    FxBankParameters parameters;
    FxBankHost* host = nullptr; // of the window's thread, which may change it. Null: nobody listens

    // ---- For the window, on its thread
    void resetFxType(int type);                                // chooses it, with its own settings
    void setUserEditingParameter(int parameter, bool editing); // the user holds its control
    void set_parameter(int parameter, float position);         // by the user
    void set_feature(int place, int bit, bool on);
    void idle();                                      // to be called some times a second
    int revision() const { return control_revision; } // changes with the controls

    OvrinStorage storage;    // a private one. Of its patch, two effect slots are in use
    EffectControls controls; // to be looked at under the patch_mutex

    // ---- For the host, on its window's thread
    void prepareToPlay(double samplerate); // while no audio runs
    std::string getStateInformation();     // for its project
    void setStateInformation(std::string_view);

    // ---- For the host, on any thread
    void reset(); // nothing of what was played is to be heard any more
    std::atomic<bool> renders_offline{false};

    // ---- On the audio thread
    using ChangedParameters = std::bitset<FxBankParameters::count>;

    // Any number of samples, in place. Returns the parameters that the bank has changed by itself, for the
    // host to hear at once: whatever it sets after this block holds.
    ChangedParameters processBlock(const BlockCutter::Channels&, int samples);
    void set_tempo(double beats_per_minute); // 0: unknown
    int latency() const { return cutter.latency(); }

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
        std::array<std::optional<int>, n_fx_params> numbers =
            {}; // hold where a control's positions have moved
        std::array<Features, n_fx_params> features = {};
    };

    template <class Work> void change(Work&&);
    void take_changes();
    void choose(const Choice&);
    void show(int parameter, float position);

    ChangedParameters follow_controls();

    // Guarded by the patch_mutex
    std::array<float, FxBankParameters::count> taken{}; // positions that the controls have
    ChangedParameters untold;                           // that changed on our side
    bool sound_is_behind = false;                       // the controls have changed since

    std::atomic<int> control_revision{0};
    std::atomic<bool> starts_anew{false}, has_played{false}; // since somebody asked
    BlockCutter cutter;
    EffectSlot sounding;
    platform::Worker builder; // of effects. Ends before what it uses
};
