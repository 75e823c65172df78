#pragma once

#include "../stress/dice.h"
#include "../stress/watchdog.h"
#include "effectsbank/front_end.h"
#include "host_objects.h"

#include <atomic>
#include <mutex>
#include <thread>

// An effects bank in a host that never rests: its audio thread sends automation and buffers of all sizes,
// and stops at times for a moment. What the bank tells it waits for the lock that it plays under.
class PlayedBank : private host::HostObject<host::IComponentHandler>
{
public:
    PlayedBank(unsigned seed, const OvrinStorage::Folders&, Watchdog&);
    virtual ~PlayedBank();

    const std::shared_ptr<OvrinfxAudioProcessor> bank; // a window may keep it

    void act(); // does one thing that hosts do on their window thread

    bool is_sane() const { return sane; } // no sample was invalid

private:
    static constexpr int longest = 3000;

    void play();
    void restart(double sample_rate);

    host::tresult hear()
    {
        const std::lock_guard lock(processing);
        return host::kResultOk;
    }
    host::tresult PLUGIN_API beginEdit(host::ParamID) override { return hear(); }
    host::tresult PLUGIN_API performEdit(host::ParamID, double) override { return hear(); }
    host::tresult PLUGIN_API endEdit(host::ParamID) override { return hear(); }
    host::tresult PLUGIN_API restartComponent(host::int32) override { return hear(); }

    Dice audio_dice, window_dice;
    const vst3::IPtr<vst3::FxBankFrontEnd> plugin;
    host::MemoryStream project;
    std::mutex processing;         // held during each call of process
    host::ParameterChanges echoes; // of what the last calls have changed
    std::atomic<bool> stopping{false}, sane{true};
    std::thread audio;
};
