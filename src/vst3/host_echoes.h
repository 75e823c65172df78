#pragma once

#include "vst3/parameter_ids.h"

#include "pluginterfaces/vst/vsttypes.h"

#include <array>
#include <atomic>
#include <chrono>

namespace vst3
{
// Hosts take a plug-in's sound and its window for two, and repeat to each what the other one said, a moment
// later. Here both are one, and an old value must not come back over a newer one.
class HostEchoes
{
public:
    using ParamID = Steinberg::Vst::ParamID;

    // ---- The window's side: while a control is held, the sound's side only hears of it again.
    void hold(ParamID id) { held = id; }
    void let_go() { held = Steinberg::Vst::kNoParamId; }
    bool is_held(ParamID id) const { return held == id; }

    // ---- The sound's side: while it is automated, the window only hears of that.
    void automate(ParamID id)
    {
        if (is_editable(id)) automated_at[place_among_editable(id)] = now();
    }
    void end_automation() // what the host says from now on is new
    {
        for (auto& time : automated_at) time = 0;
    }
    bool is_automated(ParamID id) const
    {
        constexpr std::uint32_t longest = 100; // ms
        return is_editable(id) && automated_at[place_among_editable(id)] != 0 &&
               now() - automated_at[place_among_editable(id)] < longest;
    }

private:
    static std::uint32_t now()
    {
        using namespace std::chrono;
        return std::uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count()) | 1;
    }

    std::atomic<ParamID> held{Steinberg::Vst::kNoParamId};
    std::array<std::atomic<std::uint32_t>, editableCount> automated_at{}; // ms; 0: never
};
}
