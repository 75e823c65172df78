/*
 * Turns a filter type and subtype into a function pointer, either for one sample of one group or
 * for a loop over many groups. Both lookups go through UnitTable and differ in the wrapper they
 * hand it. A separate step clears lanes whose registers are no longer finite.
 */
#include "common/filters/group_loops.h"
#include "common/filters/units/two_groups.h"
#include "common/filters/units/unit_table.h"

using namespace filter_units;

namespace
{
struct OneSample
{
    using Function = FilterUnitFunction;

    template <class Unit> static f4 process(QuadFilterUnitState& state, f4 input)
    {
        return Unit::process(state, input);
    }
    template <class Unit> static constexpr Function of = process<Unit>;
};

struct AllGroups
{
    using Function = FilterLoop;

    template <class Unit> static void process(QuadFilterState* groups, int unit, f4* signal, int count)
    {
        int g = 0;
        // These two ladders take groups in pairs, and an odd one is left to the plain loop: with
        // count 5, g is 0 and 2 here, then 4 below.
        if constexpr (std::is_same_v<Unit, VintageLadder1> || std::is_same_v<Unit, VintageLadder2>)
            for (; g + 1 < count; g += 2)
                process_two<Unit>(groups[g].unit[unit], groups[g + 1].unit[unit], signal[g], signal[g + 1]);
        for (; g < count; ++g) signal[g] = Unit::process(groups[g].unit[unit], signal[g]);
    }
    template <class Unit> static constexpr Function of = process<Unit>;
};
}

FilterUnitFunction get_filter_unit_function(int type, int subtype)
{
    return UnitTable<OneSample>::find(type, subtype);
}

FilterLoop get_filter_loop(int type, int subtype)
{
    return UnitTable<AllGroups>::find(type, subtype);
}

void drop_invalid_state(QuadFilterUnitState& state)
{
    f4 sum = f4::zero(); // no number in every lane that holds none, or an infinite one
    for (const f4& reg : state.reg) sum += reg * 0.f;
    const f4 valid = sum == f4::zero();
    // The sum covers the whole set, so one bad register clears its lane entirely; the other lanes
    // keep theirs.
    for (f4& reg : state.reg) reg = reg & valid;
}
