#pragma once

#include "common/patch/records.h"
#include "engine/modulation/controller_source.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

class OvrinStorage;

// What the blocks play with. The patch holds at once where a value or the depth of a routing is going. Where
// that would be heard in steps, what is left of the way is one more routing, whose depth fades.
class PlayedValues
{
public:
    using Routings = std::vector<ModulationRouting>;

    explicit PlayedValues(OvrinStorage&);

    // For what the window moves: even, and longer than from one event of the mouse to the next.
    static constexpr int smoothing_of_edits = ControllerModulationSource::fast_linear;

    // From any thread: blocks follow the value that is set in this call as controllers do in this mode. Other
    // values hold at once, and so does what has steps.
    template <class Call> void set(const Parameter& parameter, std::int16_t smoothing_mode, const Call& call)
    {
        std::atomic<Setting>& setting = settings[parameter.id];
        setting = {.smoothing_mode = smoothing_mode, .is_under_way = true};
        call();
        setting = {parameter.value.i, smoothing_mode};
    }

    // ---- Under the engine_mutex
    // way: from the new depth back to the old one, normalised.
    void move_depth(const Parameter&, int source, const Routings&, float way);
    void step(); // one block
    // The patch's values before any modulation. Nobody hears from where they come: they hold at once.
    void refresh_globals(bool is_heard);
    bool refresh_scene(int scene, bool is_heard);         // true: some were set since the last time
    void refresh_effect(const FxStorage&, bool is_heard); // alone: others may be changing
    void modulate(ParameterValue*, const Routings&, std::span<ModulationSource* const>) const;

private:
    struct Setting
    {
        std::int32_t value = 0;
        std::int16_t smoothing_mode = ControllerModulationSource::direct;
        bool is_under_way = false;
    };
    struct Way
    {
        const Parameter* parameter;
        int source; // ms_off: the value itself
        const Routings* routings;
        int smoothing_mode;
        float rest; // normalised
        float whole = rest;
        int control_type = parameter->control_type; // another one: it means something else by now
    };
    bool follow(std::span<const ParameterValue>, int first_id, const Routings&);
    void go(Way);
    void end(int scene); // as Parameter has it

    OvrinStorage& storage;
    std::array<std::atomic<Setting>, n_total_params> settings;
    std::array<ParameterValue, n_total_params> last_set{};
    std::vector<Way> ways;
};
