/*
 * Checks that a host which believes only what the bank reports keeps a true picture of its
 * parameters. The track stores one position per parameter and corrects it from listener calls,
 * from the news after a block, and by reading them all when it starts or loads a project. The test
 * lets a random user work the bank's window, mixes in automation, projects, play and rest, and
 * compares both sides after each round.
 */
#include "../gui/support/messages.h"
#include "../support/temporary_folder.h"
#include "effectsbank/editor.h"
#include "random_user.h"

#include <gtest/gtest.h>

#include <array>
#include <chrono>

namespace
{
// A track with an effects bank, which knows of its parameters what it is told.
struct BelievingTrack : private juce::AudioProcessorListener
{
    explicit BelievingTrack(OvrinfxAudioProcessor& bank) : bank(bank)
    {
        bank.addListener(this);
        read();
    }
    ~BelievingTrack() override { bank.removeListener(this); }

    void read()
    {
        for (int i = 0; i < FxBankParameterLayout::count; ++i) known[i] = bank.position(i);
    }
    void automate(int parameter, float position)
    {
        bank.automate(parameter, position);
        // Read back rather than copied from the argument, so that a value which the bank rounds or
        // refuses is no mistake of the track.
        known[parameter] = bank.position(parameter);
    }
    void play()
    {
        juce::AudioBuffer<float> buffer(4, 64);
        buffer.clear();
        juce::MidiBuffer no_events;
        bank.processBlock(buffer, no_events);
        const auto news = bank.takeNews();
        for (int i = 0; i < FxBankParameterLayout::count; ++i)
            if (news[i]) known[i] = bank.position(i);
    }
    std::string mistakes() const
    {
        // Compared exactly, without tolerance. As std::to_string prints six decimals, a line may
        // show the same number twice: 0.5 and 0.50000006 both come out as 0.500000.
        std::string all;
        for (int i = 0; i < FxBankParameterLayout::count; ++i)
            if (known[i] != bank.position(i))
                all += bank.getParameters()[i]->getName(64).toStdString() + " is " +
                       std::to_string(bank.position(i)) + ", not " + std::to_string(known[i]) + '\n';
        return all;
    }

private:
    void audioProcessorParameterChanged(juce::AudioProcessor*, int parameter, float position) override
    {
        known[parameter] = position;
    }
    void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}

    OvrinfxAudioProcessor& bank;
    // Has no values until read() has run, which the constructor sees to.
    std::array<float, FxBankParameterLayout::count> known;
};
}

TEST(OpenWindows, TellTheTrackAllThatItKnows)
{
    setenv("PATH", "/nowhere", 1); // no browser opens
    const unsigned seed = chosen_seed();
    const TemporaryFolder user;
    OvrinfxAudioProcessor bank({FACTORY_DATA, user.path().string()});
    bank.setRateAndBufferSizeDetails(48000., 64);
    bank.prepareToPlay(48000., 64);
    {
        // Of these two, the user goes first at the end of the scope: its window closes while the
        // track still listens, and the bank outlives both.
        BelievingTrack track(bank);
        RandomUser at_window(seed, [&] { return std::make_unique<OvrinfxAudioProcessorEditor>(bank); });
        Dice dice(seed + 1);
        std::vector<juce::MemoryBlock> projects;
        using Clock = std::chrono::steady_clock;
        // Stops at the first failure, since later rounds would repeat the same mistake under deeds
        // that didn't cause it.
        for (const auto end = Clock::now() + std::chrono::seconds(1); Clock::now() < end && !HasFailure();) {
            at_window.act();
            std::string deed = at_window.last_deed();
            while (dice.one_in(4)) {
                const int parameter = dice.below(FxBankParameterLayout::count);
                track.automate(parameter, dice.share());
                deed += "; the host set " + std::to_string(parameter);
            }
            if (dice.one_in(50)) {
                bank.getStateInformation(projects.emplace_back());
                // The project just saved is among the choices, so there is always one; the first
                // time, it is loaded straight back.
                const auto& project = projects[std::size_t(dice.below(int(projects.size())))];
                bank.setStateInformation(project.getData(), int(project.getSize()));
                track.read();
                deed += "; the host loaded a project";
            }
            if (dice.one_in(2)) {
                track.play();
                deed += "; it played";
            }
            else {
                bank.idle(); // the first time, it has just played
                bank.idle();
                deed += "; it rested";
            }
            EXPECT_EQ(track.mistakes(), "") << deed;
        }
    }
    handle_messages();
}
