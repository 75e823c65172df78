#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// Ends the program when a thread takes much longer for one step than a musician would wait, and shows what
// all threads were doing. Other programs may keep the machine busy: what counts is the time that the thread
// itself has used. Only one that stands still for very long must be waiting for ever.
class Watchdog
{
public:
    // repetition: how to run the same again.
    explicit Watchdog(std::string repetition);
    ~Watchdog();
    Watchdog(const Watchdog&) = delete;

    // A thread, from its making on.
    class Watched
    {
    public:
        Watched(Watchdog&, std::string name);
        ~Watched();
        Watched(const Watched&) = delete;

        void begin_step() { ++steps; } // which ends the one before

    private:
        friend class Watchdog;
        double used_seconds() const;

        Watchdog& watchdog;
        const std::string name;
        int number = 0; // by which the stacks know it
        std::atomic<unsigned> steps{0};
#ifndef _WIN32
        const pthread_t thread = pthread_self();
        clockid_t clock;
#endif

        // The watchdog's: what it saw when the present step was new.
        unsigned seen_step = 0;
        double seen_used = 0., seen_at = 0.;
    };

private:
    void look(Watched&);
    [[noreturn]] void bark(const Watched&, double seconds, const char* spent);

    const std::string repetition;
    std::mutex mutex; // over the list
    std::vector<Watched*> threads;
    std::atomic<bool> stopping{false};
    std::thread thread;
};
