#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <string>

// The way from one patch to the next. Whoever chooses a patch leaves a wish; the sound fades out, block by
// block; in the silence the loader takes the wish and replaces the patch; then the sound comes back.
class PatchChange
{
public:
    struct Wish
    {
        int index = -1;   // of the storage's list
        std::string file; // UTF-8, when it is none of the list
    };

    // ---- For any thread but the audio thread
    void request(Wish); // the latest counts
    bool is_waiting() const;
    int waiting_index() const; // -1: nothing waits, or a file
    bool is_under_way() const { return state != playing; }
    bool is_silent() const { return state == silent; }

    // For the loader, again and again: once there is nothing left, the sound comes back.
    std::optional<Wish> take();

    // ---- For the audio thread: how loud the next block is. 0: it is time to load, or somebody does.
    float next_gain();

private:
    enum State
    {
        playing,
        fading,
        silent
    };
    std::atomic<State> state{playing};
    float level = 1.f; // of the fade; the audio thread's

    mutable std::mutex guard; // over the wish and what follows from it
    std::optional<Wish> wish;
};
