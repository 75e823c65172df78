#pragma once

#include "common/base/shared_word.h"
#include "common/patch/records.h"

#include <array>
#include <atomic>

// A control that is dragged in the window moves in steps, which would be heard. The patch holds each new
// value at once; what the blocks play with follows evenly.
class EditGlides
{
public:
    void start(const Parameter&, float way); // from any thread: its value has just moved by so much

    // ---- On the audio thread, or while that stands still
    void step(float samplerate);                                // one block
    void lead(ParameterValue* values, int first_id, int count); // from what is set to what is heard
    void finish(int first_id, int count);                       // nobody hears the rest of their way

private:
    std::array<std::atomic<float>, n_total_params> started{}; // ways that no block knows yet
    std::array<SharedWord<float>, n_total_params> targets;    // what was set; other values hold at once
    std::atomic<bool> any_started{false};
    std::array<float, n_total_params> rest{}, speed{}; // that is left of the way; gone in one block
    bool any = false;
};
