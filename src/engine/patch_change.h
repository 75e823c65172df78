#pragma once

#include <atomic>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>

// A patch file, and what the patch is called once it is loaded.
struct PatchFile
{
    std::filesystem::path path;
    std::string name, category;
};

// The way from one patch to the next. Whoever chooses a patch leaves a wish; the sound fades out, block by
// block; in the silence the loader reads the file and replaces the patch; then the sound comes back. The wish
// stays until its patch is there, so that all see it who come meanwhile.
class PatchChange
{
public:
    struct Wish
    {
        PatchFile file;
        unsigned number = 0;
    };

    // ---- For any thread but the audio thread
    void request(PatchFile); // the latest counts
    std::optional<Wish> waiting() const;
    bool is_waiting() const { return waiting().has_value(); }
    bool is_under_way() const { return state != playing; }
    bool is_silent() const { return state == silent; }

    // For whoever holds the patch. False: somebody has carried it out, or wants something else by now.
    bool end(const Wish&);
    void end_all(); // another patch has come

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
    unsigned wishes = 0; // up to now
};
