#pragma once

#include <array>
#include <atomic>

// Parameters that changed from outside the editor; it shows all of them anew once more than eight did.
class ChangedParameters
{
public:
    void put(int id)
    {
        for (auto& slot : ids) {
            int expected = slot.load(std::memory_order_relaxed);
            if (expected == id) return;
            if (expected < 0 && slot.compare_exchange_strong(expected, id, std::memory_order_relaxed)) return;
        }
        overflow.store(true, std::memory_order_relaxed);
    }
    // take(id) for each; -1 stands for all parameters.
    template <class Take> void drain(Take&& take)
    {
        const bool all = overflow.exchange(false, std::memory_order_relaxed);
        if (all) take(-1);
        for (auto& slot : ids) {
            const int id = slot.exchange(-1, std::memory_order_relaxed);
            if (id >= 0 && !all) take(id);
        }
    }

private:
    std::array<std::atomic<int>, 8> ids{-1, -1, -1, -1, -1, -1, -1, -1};
    std::atomic<bool> overflow{false};
};

// What the engine leaves for an editor to find on its next look. Everything may be touched by any thread.
struct EditorSync
{
    std::atomic<bool> refresh_editor{false}; // rebuild the controls
    std::atomic<bool> patch_changed{false};
    std::atomic<bool> raw_load_applied{false}; // a project came: its view is to be shown. Under patch_mutex
    std::atomic<bool> values_replaced{false};  // by a patch, a type or its settings: to be told to the host
    std::atomic<bool> project_changed{false};  // not by the host, in what no parameter stands for
    std::atomic<int> voice_count{0};
    std::atomic<float> vu_peak[2]{};
    std::atomic<int> learn_param{-1}; // waits for a controller
    std::atomic<int> learn_macro{-1};

    // Where the host is, as of the last block
    std::atomic<double> tempo{120.}, song_position{0.}; // beats a minute, quarter notes
    std::atomic<int> time_sig_numerator{4}, time_sig_denominator{4};

    ChangedParameters changed_parameters;
};
