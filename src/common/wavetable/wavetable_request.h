#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <utility>

// The wish for another wavetable, made on any thread. The storage's loader fulfils it;
// the latest wish counts.
class WavetableRequest
{
public:
    // Files are named in UTF-8. The second is for an oscillator that still plays wavetables by then.
    void load(std::string file) { make({std::move(file), Wish::play}); }
    void exchange(std::string file) { make({std::move(file), Wish::replace}); }
    void load_first() { make({{}, Wish::begin}); } // of the storage's list
    void cancel() { make({}); }                    // also what is on its way
    bool is_choice() const { return choice; }      // the user's, unlike the first one

    // ---- For the loader. The first two never wait.
    struct Wish
    {
        std::string file;
        enum Purpose
        {
            none,
            play, // which makes the oscillator one that plays wavetables
            replace,
            begin
        } purpose = none;
        unsigned number = 0; // grows with every wish and every cancelling
    };
    bool is_waiting() const { return waiting; }
    unsigned latest_number() const { return number; }
    Wish take()
    {
        const std::lock_guard lock(guard);
        waiting = false;
        return std::exchange(wish, {});
    }

private:
    void make(Wish next)
    {
        const std::lock_guard lock(guard);
        next.number = ++number;
        wish = std::move(next);
        choice = wish.purpose == Wish::play || wish.purpose == Wish::replace;
        waiting = wish.purpose != Wish::none;
    }

    std::mutex guard; // over the wish
    Wish wish;
    std::atomic<unsigned> number{0};
    std::atomic<bool> waiting{false}, choice{false};
};
