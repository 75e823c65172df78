#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <utility>

// The wish for another wavetable, made on any thread. The storage's loader fulfils it; the latest wish
// counts.
class WavetableRequest
{
public:
    void load(int id) { make({id, {}}); }                        // of the storage's list
    void load(std::string path) { make({-1, std::move(path)}); } // of a file
    void load_first() { make({0, {}}, false); }                  // so that there is something to draw
    void cancel() { make({}); }                                  // and of what is on its way
    bool is_choice() const { return choice; }                    // the user's, unlike the first one

    // ---- For the loader. The first two never wait.
    struct Wish
    {
        int id = -1;
        std::string path;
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
    void make(Wish next, bool is_choice = true)
    {
        const std::lock_guard lock(guard);
        choice = is_choice;
        next.number = ++number;
        wish = std::move(next);
        waiting = wish.id >= 0 || !wish.path.empty();
    }

    std::mutex guard; // over the wish
    Wish wish;
    std::atomic<unsigned> number{0};
    std::atomic<bool> waiting{false}, choice{false};
};
