// Two instances of the whole plug-in beside each other, each in a host that does whatever a host may do. No
// invalid sample, no note that never ends, and nothing for a sanitizer to find.
#include "window_thread.h"

#include "../support/temporary_folder.h"
#include "platform/dialogs.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>

int main(int count, char** arguments)
{
    double seconds = 10.;
    unsigned seed = std::random_device()();
    // Options come in pairs; a last one without its value is passed over.
    for (int i = 1; i + 1 < count; i += 2) {
        if (std::strcmp(arguments[i], "--seconds") == 0) seconds = std::atof(arguments[i + 1]);
        if (std::strcmp(arguments[i], "--seed") == 0) seed = unsigned(std::strtoul(arguments[i + 1], {}, 10));
    }
    // Flushed at once, so that even a crash leaves the seed behind. Instances and windows take the
    // four numbers after it, which gives each its own sequence.
    std::printf("--seed %u\n", seed);
    std::fflush(stdout);
    Watchdog watchdog("--seed " + std::to_string(seed));
    // Both windows act on this thread, so they share its one step counter.
    Watchdog::Watched window_thread(watchdog, "The window thread");

    PlatformDialogs::set_log([](auto&&...) {});
    const TemporaryFolder user;
    const OvrinStorage::Folders folders{FACTORY_DATA, user.path().string()};
    int failures = 0;
    {
        // The windows refer to the instances and are declared after them, so they are destroyed
        // first. The block ends all four while the folder still exists.
        PlayedInstance instances[] = {{seed + 1, folders, watchdog}, {seed + 2, folders, watchdog}};
        WindowThread windows[] = {{seed + 3, instances[0], window_thread},
                                  {seed + 4, instances[1], window_thread}};

        Dice dice(seed);
        using Clock = std::chrono::steady_clock;
        // A third of the time, but at most 10 s: 10 s are cut into parts of 3.33 s, 60 s into
        // parts of 10 s.
        const auto part = std::chrono::duration_cast<Clock::duration>(
            std::chrono::duration<double>(std::min(seconds / 3., 10.)));
        const auto begin = Clock::now();
        // The time is compared only between parts. A part that has begun gets its checks, even if
        // the run then takes longer than asked.
        for (auto next_pause = begin + part; Clock::now() - begin < std::chrono::duration<double>(seconds);
             next_pause = Clock::now() + part)
        {
            while (Clock::now() < next_pause) {
                windows[dice.below(2)].act();
                if (dice.one_in(10)) std::this_thread::sleep_for(std::chrono::milliseconds(dice.below(5)));
            }
            for (int i = 0; i < 2; ++i) {
                if (!windows[i].falls_silent()) ++failures, std::puts("a note never ends");
                if (!instances[i].is_sane()) ++failures, std::puts("a sample is no number");
            }
            if (failures > 0) break;
        }
    }
    PlatformDialogs::set_log({});
    return failures > 0;
}
