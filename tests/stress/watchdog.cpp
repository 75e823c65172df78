/*
 * Polls the registered threads from a thread of its own and ends the program with exit code 1 when
 * a step has used too much processor time or stood still too long. A Watched registers the thread
 * that makes it; begin_step raises its counter, and look compares this with what it saw before. If
 * a limit is passed, bark prints the figures and the stacks. Crash signals end in much the same
 * way through end_of_crash.
 */
#include "watchdog.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#ifndef _WIN32
#include <pthread.h>
#include <unistd.h>
#endif
#ifdef __linux__
#include <sys/prctl.h>
#endif

namespace
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr double slowness = 20.; // of everything
#else
constexpr double slowness = 1.;
#endif
constexpr double longest_standstill = 60. * (slowness > 1. ? 3. : 1.); // seconds

// OVRIN_STEP_LIMIT=0.05 finds what makes a window stutter.
double longest_step()
{
    const char* text = std::getenv("OVRIN_STEP_LIMIT");
    return text ? std::atof(text) : slowness;
}

double now()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void print_stacks()
{
#ifdef __linux__
    // The debugger will be a descendant of this process, and Linux may refuse to let it attach
    // unless the process permits that.
    prctl(PR_SET_PTRACER, PR_SET_PTRACER_ANY);
    const std::string command = "PATH=/usr/bin:/bin; command -v gdb >/dev/null && gdb --batch -nx -p " +
                                std::to_string(getpid()) +
                                " -ex 'thread apply all backtrace 30' 2>/dev/null | grep -v '^.New'";
    if (std::system(command.c_str()) != 0) std::puts("(With gdb there would be the stacks of all threads.)");
#endif
}

#ifndef _WIN32
// Holds the stuck thread where the signal met it, so that the stack to be shown is still there.
// The loop is needed because pause returns after a handled signal.
void stay(int)
{
    for (;;) pause();
}
#endif

[[noreturn]] void end_of_crash(int signal)
{
    std::printf("Signal %d\n", signal);
    std::fflush(stdout);
    print_stacks();
    std::fflush(stdout);
    std::_Exit(1);
}
}

Watchdog::Watchdog(std::string how) : repetition(std::move(how))
{
    if (slowness == 1.) // sanitizers show more
        for (const int signal : {SIGSEGV, SIGFPE, SIGILL, SIGABRT}) std::signal(signal, end_of_crash);
    thread = std::thread([this] {
        // Twenty looks within each limit. The destructor may have to wait for one such pause.
        const std::chrono::duration<double> pause(longest_step() / 20.);
        for (; !stopping; std::this_thread::sleep_for(pause)) {
            const std::lock_guard lock(mutex);
            for (Watched* watched : threads) look(*watched);
        }
    });
}

Watchdog::~Watchdog()
{
    stopping = true;
    thread.join();
}

void Watchdog::look(Watched& watched)
{
    // A step is timed from the look that first sees it, about one pause late at most: 0.05 s with
    // a limit of 1 s.
    const unsigned step = watched.steps;
    const double used = watched.used_seconds(), time = now();
    if (step != watched.seen_step) {
        watched.seen_step = step;
        watched.seen_used = used;
        watched.seen_at = time;
    }
    static const double limit = longest_step();
    if (used - watched.seen_used > limit) bark(watched, used - watched.seen_used, "worked");
    if (time - watched.seen_at > longest_standstill) bark(watched, time - watched.seen_at, "waited");
}

void Watchdog::bark(const Watched& watched, double seconds, const char* spent)
{
    std::printf("%s (%d) has %s for %.2f s at one step. %s\n", watched.name.c_str(), watched.number, spent,
                seconds, repetition.c_str());
    std::fflush(stdout);
#ifndef _WIN32
    std::signal(SIGUSR1, stay); // until it has been looked at
    pthread_kill(watched.thread, SIGUSR1);
#endif
    print_stacks();
    std::fflush(stdout);
    std::_Exit(1);
}

Watchdog::Watched::Watched(Watchdog& dog, std::string name_of_thread)
    : watchdog(dog), name(std::move(name_of_thread))
{
#ifndef _WIN32
    pthread_getcpuclockid(thread, &clock);
#endif
#ifdef __linux__
    number = gettid();
#endif
    seen_used = used_seconds();
    seen_at = now();
    // Entered last, when the seen values are filled in; look would otherwise measure from zero.
    const std::lock_guard lock(watchdog.mutex);
    watchdog.threads.push_back(this);
}

Watchdog::Watched::~Watched()
{
    // The watchdog looks at its threads under the same lock, so this one can't vanish while it is
    // being read.
    const std::lock_guard lock(watchdog.mutex);
    std::erase(watchdog.threads, this);
}

// Where no thread can ask for another one's time, only a standstill is noticed.
double Watchdog::Watched::used_seconds() const
{
#ifdef _WIN32
    return 0.;
#else
    timespec time;
    return clock_gettime(clock, &time) == 0 ? double(time.tv_sec) + 1e-9 * double(time.tv_nsec) : 0.;
#endif
}
