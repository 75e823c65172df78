/*
 * Loads changed project data into an effects bank, plays it, and checks that the output is bounded
 * and that a saved state survives loading. The driver calls LLVMFuzzerTestOneInput per input and
 * gets its starting inputs from fuzz_seeds, which cuts off the same head and final zero that the
 * target puts back.
 */
#include "fuzz.h"

#include "../effectsbank/bank.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

// Projects with an effects bank, played. Inputs are the text behind the host's side of it.

namespace
{
constexpr std::size_t head_size = 8, place_of_size = 4;

void require(bool condition, const char* what)
{
    if (condition) return;
    std::fprintf(stderr, "Not so: %s\n", what);
    std::abort();
}
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // Constructed before the bank and so destroyed after it.
    static const juce::ScopedJuceInitialiser_GUI juce_lives;
    static Bank bank;
    static const std::string head = bank.state().substr(0, head_size);

    std::string state = head + std::string(reinterpret_cast<const char*>(data), size) + '\0';
    const auto text_size = std::uint32_t(size);
    // The head must give the true length of the text: 300 bytes make a state of 309, with 300
    // written at byte 4.
    std::memcpy(&state[place_of_size], &text_size, sizeof text_size);
    bank.load(state);
    bank.left.clear();
    bank.right.clear();
    for (const int samples : {512, 1, 100, 4096}) bank.play(samples);
    // A NaN fails this comparison too.
    require(peak(bank.left) + peak(bank.right) < 1e30f, "the output is a number");

    const std::string saved = bank.state();
    bank.load(saved);
    require(bank.state() == saved, "a saved project is loaded as it was");
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    const juce::ScopedJuceInitialiser_GUI juce_lives;
    std::vector<std::string> seeds;
    for (int type = 1; type < n_fx_types; ++type) {
        const std::string state = Bank(type).state();
        seeds.push_back(state.substr(head_size, state.size() - head_size - 1));
    }
    return seeds;
}
