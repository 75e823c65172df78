#pragma once

#include "../stress/dice.h"
#include "../stress/watchdog.h"
#include "effectsbank/processor.h"

#include <atomic>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

// An effects bank in a host that never rests: its audio thread sends automation and buffers of all sizes,
// and stops at times for a moment. What the bank tells it waits for the lock that it plays under.
class PlayedBank : private juce::AudioProcessorListener
{
public:
    PlayedBank(unsigned seed, const OvrinStorage::Folders&, Watchdog&);
    ~PlayedBank() override;

    OvrinfxAudioProcessor bank;

    void act(); // does one thing that hosts do on their window thread

    bool isSane() const { return sane; } // no sample was invalid

    std::function<void()> onCall; // what the host does besides when it is called

private:
    static constexpr int longest = 1024;

    void play();
    void restart(double sample_rate);
    void useProject();

    void hear();
    void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override { hear(); }
    void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override { hear(); }
    void audioProcessorParameterChangeGestureBegin(juce::AudioProcessor*, int) override { hear(); }
    void audioProcessorParameterChangeGestureEnd(juce::AudioProcessor*, int) override { hear(); }

    Dice audioDice, windowDice;
    const std::thread::id windowThread = std::this_thread::get_id();
    bool isAnswering = false;
    juce::MemoryBlock project;
    std::mutex processing; // held during each call of processBlock
    std::atomic<bool> stopping{false}, sane{true};
    std::thread audio;
    std::future<void> projectWork;
};
