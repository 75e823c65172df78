/*
 * Chooses the formula that fits a filter type and subtype and lets the eight coefficients glide
 * towards its result. make_coefficients() cleans the input, follows the tuning if asked, and
 * either takes up the previous goal again or computes a new one. Both ways end in apply_targets(),
 * which smooths the goal from block to block and derives a linear step per sample. That has to
 * happen in each block, since the step is meant for one block only.
 */
#include "common/filters/coefficient_maker.h"

#include "common/dsp/block_size.h"
#include "common/filters/coefficients.h"
#include "common/filters/quad_filter.h"
#include "common/parameters/filter_types.h"
#include "common/tuning/tuning_state.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
using namespace filter_coefficients;

// "Clean", "Driven" and "Smooth" of the plain low-pass, high-pass and band-pass.
Coefficients plain(const RateTables& tables, Response response, float cutoff, float resonance, bool steep,
                   int subtype)
{
    switch (subtype) {
    case 0:
        // The state-variable band-pass has no steep form here, so 12 and 24 dB get the same
        // coefficients.
        return state_variable(tables, cutoff, resonance, steep && response != Response::bandpass);
    case 1:
        return driven(tables, response, cutoff, resonance, steep);
    default:
        return smooth(tables, response, cutoff, resonance, steep);
    }
}

Coefficients comb_of(const RateTables& tables, float cutoff, float resonance, int subtype, bool positive,
                     float offset)
{
    // A long comb takes its feedback with sign and size straight from the resonance, up to 2
    // either way. The others use 0 to 1 and get their sign from the type.
    const bool is_long = subtype & comb_long;
    const float limited = std::clamp(resonance, 0.f, 1.f);
    const float feedback = is_long ? resonance : positive ? limited : -limited;
    return comb(tables, cutoff, feedback,
                {comb_line_size(tables.samplerate, is_long), offset, (subtype & 1) != 0});
}

Response response_of(int type)
{
    switch (type) {
    case filter_lp_12:
    case filter_lp_24:
    case filter_lp_cutoff_warp:
    case filter_lp_resonance_warp:
        return Response::lowpass;
    case filter_hp_12:
    case filter_hp_24:
    case filter_hp_cutoff_warp:
    case filter_hp_resonance_warp:
        return Response::highpass;
    case filter_bp_12:
    case filter_bp_24:
    case filter_bp_cutoff_warp:
    case filter_bp_resonance_warp:
        return Response::bandpass;
    case filter_notch_cutoff_warp:
    case filter_notch_resonance_warp:
        return Response::notch;
    // Also reached by types whose formulas take no response; for them the answer goes unused.
    default:
        return Response::allpass;
    }
}
}

void FilterCoefficientMaker::reset()
{
    std::fill_n(coeff, 8, 0.f);
    std::fill_n(coeff_delta, 8, 0.f);
    target = {};
    // Makes the next request compute its coefficients anew even if it equals the last one, which
    // isn't cleared here.
    first_run = true;
}

void FilterCoefficientMaker::apply_targets(Coefficients c)
{
    goal = c;
    // The first coefficients are taken as they are, and the step comes out as zero. After that the
    // target moves a fifth of the way per block: from 1 towards 2 it goes to 1.2, then 1.36.
    if (std::exchange(first_run, false))
        std::copy_n(c.begin(), 8, coeff), target = c;
    else
        for (int i = 0; i < 8; ++i) target[i] = 0.2f * c[i] + 0.8f * target[i];
    // Starts from where coeff really is, so rounding in the voice's own steps doesn't add up over
    // the blocks. From 1 to 1.2 in 64 samples makes 0.003125 per sample.
    for (int i = 0; i < 8; ++i) coeff_delta[i] = (target[i] - coeff[i]) * (1.f / BLOCK_SIZE_OVERSAMPLED);
}

void FilterCoefficientMaker::make_coefficients(float cutoff, float resonance, int type, int subtype,
                                               const TuningState& tuning, bool retune)
{
    // Modulation may send anything, and an invalid number would stay in the glide for good.
    if (!std::isfinite(cutoff)) cutoff = 0.f;
    // Has to come before the clamp, which would hand a NaN back unchanged.
    if (!std::isfinite(resonance)) resonance = 0.f;
    resonance = std::clamp(resonance, -2.f, 2.f);
    // The tuning counts notes with A 440 Hz at 69, the cutoff counts from that A, hence the shift
    // there and back.
    if (retune && tuning.tuning_application_mode == TuningState::after_modulation)
        cutoff = tuning.retuned_note(cutoff + 69.f) - 69.f;

    // Most filters stand still most of the time. In another tuning the same cutoff may mean something new.
    const Request request{cutoff, resonance, type, subtype, tuning.is_retuned(), correctly_tuned_comb_filter};
    // Even an unchanged request has to pass its goal on, or the target would stop short of it. The
    // 12 dB band-pass is left out because it applies two goals and only the second is remembered.
    // A request doesn't hold the sample rate, so a new rate calls for a reset().
    if (request == last_request && !first_run && type != filter_bp_12 && !request.is_retuned)
        return apply_targets(goal);
    // Leaves before the request is remembered. Otherwise its repetition would match above and
    // bring back the goal of another type.
    if (!get_filter_unit_function(type, subtype)) return;
    last_request = request;

    const float comb_offset = correctly_tuned_comb_filter ? 0.f : 6.f;
    const Response response = response_of(type);
    switch (FilterType(type)) { // the compiler warns of a type that isn't here
    case filter_lp_12:
    case filter_hp_12:
        return apply_targets(plain(tuning, response, cutoff, resonance, false, subtype));
    case filter_bp_12:
        // Settles between the two curves, and glides faster than the others: patches are voiced for it.
        apply_targets(plain(tuning, response, cutoff, resonance, false, subtype));
        // The second call smooths what the first has just smoothed: a target t becomes 0.64 t +
        // 0.16 a + 0.2 b, with a from the first curve and b from the second. It settles at about
        // 0.44 a + 0.56 b. Its step replaces the first one, as coeff hasn't moved in between.
        [[fallthrough]];
    case filter_lp_24:
    case filter_hp_24:
    case filter_bp_24:
        return apply_targets(plain(tuning, response, cutoff, resonance, true, subtype));
    case filter_notch_12:
    case filter_notch_24:
        return apply_targets(notch(tuning, cutoff, resonance, subtype != 0));
    case filter_allpass:
        return apply_targets(allpass(tuning, cutoff, resonance));
    case filter_lp_legacy_ladder:
        return apply_targets(legacy_ladder(tuning, cutoff, resonance));
    case filter_sample_and_hold:
        return apply_targets(sample_and_hold(tuning, cutoff, resonance));
    case filter_comb_positive:
    case filter_comb_negative:
        return apply_targets(
            comb_of(tuning, cutoff, resonance, subtype, type == filter_comb_positive, comb_offset));

    case filter_lp_vintage_ladder:
        // Subtypes 0 and 1 belong to the first model, the rest to the second; the odd ones, 1 and
        // 3, are compensated.
        if (subtype < 2) return apply_targets(vintage_ladder_1(tuning, cutoff, resonance, subtype == 1));
        return apply_targets(vintage_ladder_2(tuning, cutoff, resonance, subtype == 3));
    case filter_lp_kestrix_12:
    case filter_hp_kestrix_12:
    case filter_notch_kestrix_12:
    case filter_bp_kestrix_12:
        return apply_targets(kestrix_12(tuning, cutoff, resonance, subtype != 0));
    case filter_lp_kestrix_24:
        return apply_targets(kestrix_24(tuning, cutoff, resonance));
    case filter_lp_k35:
    case filter_hp_k35:
        return apply_targets(k35(tuning, cutoff, resonance, subtype));
    case filter_lp_diode_ladder:
        return apply_targets(diode_ladder(tuning, cutoff, resonance));

    case filter_lp_cutoff_warp:
    case filter_hp_cutoff_warp:
    case filter_notch_cutoff_warp:
    case filter_bp_cutoff_warp:
    case filter_allpass_cutoff_warp:
        return apply_targets(cutoff_warp(tuning, response, cutoff, resonance, subtype));
    case filter_lp_resonance_warp:
    case filter_hp_resonance_warp:
    case filter_notch_resonance_warp:
    case filter_bp_resonance_warp:
    case filter_allpass_resonance_warp:
        return apply_targets(resonance_warp(tuning, response, cutoff, resonance));
    case filter_off:
    case filter_type_count:
        break;
    }
}
