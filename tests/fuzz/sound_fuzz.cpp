/*
 * Loads the input as a project's state into a new synthesizer, then plays and releases notes on
 * it. Each sample that comes out must be finite, or the process aborts. The seeds are the XML
 * parts of the factory patches.
 */
#include "engine/synthesizer.h"
#include "fuzz.h"
#include "platform/dialogs.h"
#include "platform/threads.h"

#include "../support/temporary_folder.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

// Projects, played: whatever their numbers are, notes take no longer than a musician would wait.

namespace
{
// The flushing of denormals lasts as long as the player does, so it covers loading as well as
// playing.
struct Player
{
    const FlushDenormals flush;
    OvrinSynthesizer synth;

    explicit Player(const std::string& user_folder) : synth({FACTORY_DATA, user_folder})
    {
        synth.set_samplerate(48000.f);
        synth.set_processing(true);
    }
    void play(int blocks)
    {
        for (; blocks > 0; --blocks) {
            synth.process();
            for (const auto& side : synth.output)
                for (const float sample : side)
                    if (!std::isfinite(sample)) {
                        std::fputs("A sample is no number\n", stderr);
                        std::abort();
                    }
        }
    }
};
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // The folder is shared by all inputs; just the synthesizer is new.
    static const TemporaryFolder user;
    PlatformDialogs::set_log([](auto&&...) {});
    Player player(user.path().string()); // a new one, which remembers nothing of the input before
    const auto* bytes = reinterpret_cast<const std::byte*>(data);
    player.synth.load_state({bytes, bytes + size});
    player.play(2);
    // Low, middle and high keys, 30 blocks apart. The second 60 strikes a key that is still held.
    for (const int key : {24, 60, 100, 60}) {
        player.synth.play_note(0, key, 100, 0.f);
        player.play(30);
    }
    for (const int key : {24, 60, 100}) player.synth.release_note(0, key, 0);
    player.play(30);
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    std::vector<std::string> seeds;
    for (const std::string& patch : factory_files(".fxp")) {
        // From the first < to the end of the last </patch>, whose length is the 8; whatever
        // follows the XML is left out.
        const auto begin = patch.find('<'), end = patch.rfind("</patch>") + 8;
        seeds.push_back(patch.substr(begin, end - begin)); // without sizes that changes would make wrong
    }
    return seeds;
}
