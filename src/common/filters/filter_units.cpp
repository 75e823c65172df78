#include "common/filters/filter_type.h"
#include "common/filters/quad_filter.h"
#include "common/filters/units/classic.h"
#include "common/filters/units/comb.h"
#include "common/filters/units/ladders.h"
#include "common/filters/units/multimode.h"
#include "common/filters/units/warp.h"

#include <algorithm>
#include <utility>

using namespace filter_units;

namespace
{
template <class Unit> f4 process_sample(QuadFilterUnitState& state, f4 input)
{
    return Unit::process(state, input);
}

// The unit for a subtype; those past the end get the last one.
template <class... Units> FilterUnitFunction choose(int subtype)
{
    static constexpr FilterUnitFunction functions[] = {process_sample<Units>...};
    return functions[std::clamp(subtype, 0, int(sizeof...(Units)) - 1)];
}

template <template <int> class Ladder> FilterUnitFunction choose_slope(int subtype)
{
    return choose<Ladder<0>, Ladder<1>, Ladder<2>, Ladder<3>>(subtype);
}

template <template <int, class> class Warp, class... Shapes> FilterUnitFunction choose_warp(int subtype)
{
    const int shape = std::clamp(subtype >> 2, 0, int(sizeof...(Shapes)) - 1);
    const FilterUnitFunction of_stages[] = {
        choose<Warp<1, Shapes>...>(shape), choose<Warp<2, Shapes>...>(shape),
        choose<Warp<3, Shapes>...>(shape), choose<Warp<4, Shapes>...>(shape)};
    return of_stages[subtype & 3];
}

template <Response response, int sections> FilterUnitFunction choose_plain(int subtype)
{
    return choose<StateVariable<response, sections>, CoupledForm<sections>, Lattice<sections>>(subtype);
}
}

FilterUnitFunction get_filter_unit_function(int type, int subtype)
{
    switch (type) {
    case filter_lp_12:
        return choose_plain<Response::lowpass, 1>(subtype);
    case filter_lp_24:
        return choose_plain<Response::lowpass, 2>(subtype);
    case filter_hp_12:
        return choose_plain<Response::highpass, 1>(subtype);
    case filter_hp_24:
        return choose_plain<Response::highpass, 2>(subtype);
    case filter_bp_12:
        return subtype > 2 ? nullptr : choose_plain<Response::bandpass, 1>(subtype);
    case filter_bp_24:
        return subtype > 2 ? process_sample<Lattice<1>> : choose_plain<Response::bandpass, 2>(subtype);
    case filter_notch_12:
    case filter_allpass:
        return process_sample<Lattice<1>>;
    case filter_notch_24:
        return process_sample<Lattice<2>>;
    case filter_lp_legacy_ladder:
        return choose_slope<LegacyLadder>(subtype);
    case filter_comb_positive:
    case filter_comb_negative:
        return subtype & comb_long ? process_sample<Comb<comb_line_long>>
                                   : process_sample<Comb<comb_line_short>>;
    case filter_sample_and_hold:
        return process_sample<SampleAndHold>;

    case filter_lp_vintage_ladder:
        if (subtype < 0 || subtype > 3) return nullptr;
        return subtype < 2 ? process_sample<VintageLadder1> : process_sample<VintageLadder2>;
    case filter_lp_kestrix_12:
        return process_sample<Kestrix12<Response::lowpass>>;
    case filter_hp_kestrix_12:
        return process_sample<Kestrix12<Response::highpass>>;
    case filter_notch_kestrix_12:
        return process_sample<Kestrix12<Response::notch>>;
    case filter_bp_kestrix_12:
        return process_sample<Kestrix12<Response::bandpass>>;
    case filter_lp_kestrix_24:
        return choose_slope<Kestrix24>(subtype);
    case filter_lp_k35:
        return choose<K35<Response::lowpass, false>, K35<Response::lowpass, true>>(subtype);
    case filter_hp_k35:
        return choose<K35<Response::highpass, false>, K35<Response::highpass, true>>(subtype);
    case filter_lp_diode_ladder:
        return choose_slope<DiodeLadder>(subtype);

    case filter_lp_cutoff_warp:
    case filter_hp_cutoff_warp:
    case filter_notch_cutoff_warp:
    case filter_bp_cutoff_warp:
    case filter_allpass_cutoff_warp:
        return choose_warp<CutoffWarp, Tanh, SoftClip, Halden, Sine>(subtype);
    case filter_lp_resonance_warp:
    case filter_hp_resonance_warp:
    case filter_notch_resonance_warp:
    case filter_bp_resonance_warp:
    case filter_allpass_resonance_warp:
        return choose_warp<ResonanceWarp, Tanh, SoftClip>(subtype);
    default:
        return nullptr;
    }
}

void drop_invalid_state(QuadFilterUnitState& state)
{
    f4 sum = f4::zero(); // becomes no number in every lane that holds none, or an infinite one
    for (const f4& reg : state.reg) sum += reg * 0.f;
    const f4 valid = sum == f4::zero();
    for (f4& reg : state.reg) reg = reg & valid;
}
