/*
 * Turns a filter type and subtype into a pointer to the function that runs it. find switches on
 * the type and leaves the subtype to a helper, which picks one unit from a short list; Form then
 * makes the pointer from that unit. Response, slope and stage count are template arguments, so
 * they are settled here, by the choice of pointer.
 */
#pragma once

#include "common/filters/quad_filter.h"
#include "common/filters/units/classic.h"
#include "common/filters/units/comb.h"
#include "common/filters/units/ladders.h"
#include "common/filters/units/multimode.h"
#include "common/filters/units/warp.h"
#include "common/parameters/filter_types.h"

#include <algorithm>

namespace filter_units
{
// Which unit serves a filter type and subtype. Form makes of it what the caller needs: Form::of<Unit> is a
// function pointer of type Form::Function.
template <class Form> class UnitTable
{
public:
    using Function = typename Form::Function;

    // Null for no filter. Subtypes past a type's last one get the last one, except where the type has a hole.
    static Function find(int type, int subtype)
    {
        // Has to come before the cast, so that the switch sees only declared types.
        if (type < 0 || type >= filter_type_count) return nullptr;
        switch (FilterType(type)) { // the compiler warns of a type that isn't here
        case filter_lp_12:
            return plain<Response::lowpass, 1>(subtype);
        case filter_lp_24:
            return plain<Response::lowpass, 2>(subtype);
        case filter_hp_12:
            return plain<Response::highpass, 1>(subtype);
        case filter_hp_24:
            return plain<Response::highpass, 2>(subtype);
        case filter_bp_12:
            // This is the hole: subtypes from 3 up get null here, while negative ones still get
            // the first unit.
            return subtype > 2 ? nullptr : plain<Response::bandpass, 1>(subtype);
        case filter_bp_24:
            // From subtype 3 up this is the lattice with one section, not two.
            return subtype > 2 ? one<Lattice<1>> : plain<Response::bandpass, 2>(subtype);
        // Both types get the same pointer, so it can't tell them apart.
        case filter_notch_12:
        case filter_allpass:
            return one<Lattice<1>>;
        case filter_notch_24:
            return one<Lattice<2>>;
        case filter_lp_legacy_ladder:
            return ladder<LegacyLadder>(subtype);
        case filter_comb_positive:
        case filter_comb_negative:
            return one<Comb>;
        case filter_sample_and_hold:
            return one<SampleAndHold>;

        case filter_lp_vintage_ladder:
            // Out-of-range subtypes give null here instead of the nearest unit. 0 and 1 share one
            // function, 2 and 3 the other.
            if (subtype < 0 || subtype > 3) return nullptr;
            return subtype < 2 ? one<VintageLadder1> : one<VintageLadder2>;
        case filter_lp_kestrix_12:
            return one<Kestrix12<Response::lowpass>>;
        case filter_hp_kestrix_12:
            return one<Kestrix12<Response::highpass>>;
        case filter_notch_kestrix_12:
            return one<Kestrix12<Response::notch>>;
        case filter_bp_kestrix_12:
            return one<Kestrix12<Response::bandpass>>;
        case filter_lp_kestrix_24:
            return ladder<Kestrix24>(subtype);
        case filter_lp_k35:
            return choose<K35<Response::lowpass, false>, K35<Response::lowpass, true>>(subtype);
        case filter_hp_k35:
            return choose<K35<Response::highpass, false>, K35<Response::highpass, true>>(subtype);
        case filter_lp_diode_ladder:
            return ladder<DiodeLadder>(subtype);

        case filter_lp_cutoff_warp:
        case filter_hp_cutoff_warp:
        case filter_notch_cutoff_warp:
        case filter_bp_cutoff_warp:
        case filter_allpass_cutoff_warp:
            // The order of the shapes is part of the subtype's meaning: 13 is shape 3, Sine, with
            // two stages.
            return warp<CutoffWarp, Tanh, SoftClip, Halden, Sine>(subtype);
        case filter_lp_resonance_warp:
        case filter_hp_resonance_warp:
        case filter_notch_resonance_warp:
        case filter_bp_resonance_warp:
        case filter_allpass_resonance_warp:
            // With two shapes, subtypes from 8 up stay at SoftClip but keep their stage count: 9
            // gives two stages.
            return warp<ResonanceWarp, Tanh, SoftClip>(subtype);
        case filter_off:
        case filter_type_count:
            break;
        }
        return nullptr;
    }

private:
    template <class Unit> static constexpr Function one = Form::template of<Unit>;

    template <class... Units> static Function choose(int subtype)
    {
        static constexpr Function functions[] = {one<Units>...};
        // Negative subtypes get the first unit.
        return functions[std::clamp(subtype, 0, int(sizeof...(Units)) - 1)];
    }

    // Only the state variable unit is told the response; the other two know just their number of
    // sections.
    template <Response response, int sections> static Function plain(int subtype)
    {
        return choose<StateVariable<response, sections>, CoupledForm<sections>, Lattice<sections>>(subtype);
    }

    // The subtype becomes the ladder's slope, 0 to 3, which selects the stage that is heard.
    template <template <int> class Ladder> static Function ladder(int subtype)
    {
        return choose<Ladder<0>, Ladder<1>, Ladder<2>, Ladder<3>>(subtype);
    }

    // The lowest two bits count the stages, the next two choose the shape.
    template <template <int, class> class Warp, class... Shapes> static Function warp(int subtype)
    {
        // Subtype 6 gives shape 1 and, from its low bits 2, three stages.
        const int shape = subtype >> 2;
        // The stage count is a template argument, so each count needs its own call.
        switch (subtype & 3) {
        case 0:
            return choose<Warp<1, Shapes>...>(shape);
        case 1:
            return choose<Warp<2, Shapes>...>(shape);
        case 2:
            return choose<Warp<3, Shapes>...>(shape);
        default:
            return choose<Warp<4, Shapes>...>(shape);
        }
    }
};
}
