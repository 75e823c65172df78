/*
 * Plays a bank on a thread of its own while the window thread saves, loads, restarts and asks it
 * for texts. Blocks and restarts exclude each other through one mutex, and whatever the bank tells
 * its listener waits for that mutex too. Each thread has its own dice, so neither needs a lock to
 * roll them.
 */
#include "played_bank.h"

#include "../stress/odd_things.h"

#include <chrono>
#include <cmath>

PlayedBank::PlayedBank(unsigned seed, const OvrinStorage::Folders& folders, Watchdog& watchdog)
    : bank(folders), audioDice(seed), windowDice(seed + 1)
{
    bank.addListener(this);
    bank.getStateInformation(project);
    restart(48000.);
    // Started last: the loop needs a prepared bank. The watchdog is held by reference and must
    // outlive this object.
    audio = std::thread([this, &watchdog] {
        Watchdog::Watched watched(watchdog, "The bank's audio thread");
        while (!stopping) {
            watched.begin_step();
            play();
            if (audioDice.one_in(2000))
                std::this_thread::sleep_for(std::chrono::milliseconds(audioDice.below(150)));
        }
    });
}

PlayedBank::~PlayedBank()
{
    stopping = true;
    // Joined before the listener is removed and the members go. A project still being used on
    // another thread is waited for by the future's destructor; one that was put off and not yet
    // asked for is dropped without running.
    audio.join();
    bank.removeListener(this);
}

void PlayedBank::restart(double sample_rate)
{
    // The mutex isn't recursive and hear() takes it as well, so the bank must not call its
    // listener from within prepareToPlay, nor from what play() does under the lock.
    const std::lock_guard lock(processing);
    bank.setRateAndBufferSizeDetails(sample_rate, longest);
    bank.prepareToPlay(sample_rate, longest);
}

void PlayedBank::hear()
{
    {
        const std::lock_guard lock(processing);
    }
    // The thread is compared first, so isAnswering is touched on the window thread alone. Calls
    // that an answer causes return here, and the outermost one clears the flag.
    if (std::this_thread::get_id() != windowThread || std::exchange(isAnswering, true)) return;
    const int answer = windowDice.below(100);
    if (answer == 0) { // hands back what it gets
        juce::MemoryBlock present;
        bank.getStateInformation(present);
        bank.setStateInformation(present.getData(), int(present.getSize()));
    }
    if (answer == 1)
        for (auto* parameter : bank.getParameters()) parameter->getText(parameter->getValue(), 64);
    if (onCall) onCall();
    isAnswering = false;
}

void PlayedBank::play()
{
    Dice& dice = audioDice;
    constexpr int sizes[] = {0, 1, 31, 32, 64, 100, 441, 512, longest};
    juce::AudioBuffer<float> buffer(4, dice.any(sizes));
    const float level = dice.one_in(100) ? 100.f : 0.5f;
    // A share of 0.75 at level 0.5 gives 0.5 * (1.5 - 1) = 0.25.
    for (int channel = 0; channel < 4; ++channel)
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            buffer.setSample(channel, i, level * (2.f * dice.share() - 1.f));
    // What comes in goes on where the effect is off, but not the side chain.
    if (buffer.getNumSamples() > 0 && dice.one_in(100))
        buffer.setSample(dice.from(2, 3), 0, std::numeric_limits<float>::quiet_NaN());

    const std::lock_guard lock(processing);
    while (dice.one_in(5)) bank.automate(dice.below(FxBankParameterLayout::count), dice.share());
    bank.setNonRealtime(dice.one_in(10));
    juce::MidiBuffer no_events;
    if (dice.one_in(20))
        bank.processBlockBypassed(buffer, no_events);
    else
        bank.processBlock(buffer, no_events);
    bank.takeNews();
    // Only the two channels that never get the NaN are checked. One bad sample is enough: nothing
    // sets sane back to true.
    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            if (!std::isfinite(buffer.getSample(channel, i))) sane = false;
}

void PlayedBank::act()
{
    Dice& dice = windowDice;
    constexpr double rates[] = {8000., 44100., 48000., 96000., 192000.};
    auto& parameter = *bank.getParameters()[dice.below(FxBankParameterLayout::count)];
    switch (dice.below(20)) {
    case 0:
        return restart(dice.any(rates));
    case 1:
    case 2:
    case 3:
        return useProject();
    case 4:
        return bank.reset();
    case 5:
        return parameter.setValueNotifyingHost(dice.share());
    case 6:
        return bank.idle();
    default:
        parameter.getText(dice.share(), 64);
    }
}

// Some hosts save and load on a thread of their own, while their windows go on.
void PlayedBank::useProject()
{
    Dice& dice = windowDice;
    // Waits for work on another thread, or runs here what was put off. Only then may project be
    // copied, as a save writes to it.
    if (projectWork.valid()) projectWork.get(); // one at a time
    const bool saves = dice.one_in(3);
    juce::MemoryBlock read = project;
    // Harms the copy alone, so a later load can start from an intact project again.
    if (dice.one_in(4)) damage({static_cast<std::byte*>(read.getData()), read.getSize()}, dice);
    projectWork = std::async(dice.one_in(2) ? std::launch::async : std::launch::deferred, [=, this] {
        saves ? bank.getStateInformation(project)
              : bank.setStateInformation(read.getData(), int(read.getSize()));
    });
}
