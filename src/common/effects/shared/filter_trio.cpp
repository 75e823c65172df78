/*
 * Feeds each channel through three filters at once, one per lane of an f4, with the coefficients
 * of the fourth lane at zero. The makers compute coefficients and their steps; process copies
 * these into both units, runs the block and hands the glided coefficients back as the start for
 * the next one. So set_type comes before set, which uses the type, and process comes last.
 */
#include "common/effects/shared/filter_trio.h"

#include <algorithm>

void FilterTrio::restart()
{
    for (auto& maker : makers) maker.reset();
    for (auto& unit : units) {
        std::fill_n(unit.reg, std::size(unit.reg), f4::zero());
        std::fill_n(unit.position, 4, 0);
        std::fill_n(unit.active, 3, -1);
    }
}

void FilterTrio::attach_delay_lines(float* memory, int size)
{
    // Left lanes first, then right: six stretches of size + comb_line_tail floats. The memory
    // stays the caller's.
    for (auto& unit : units) {
        unit.line_size = size;
        for (int lane = 0; lane < 3; ++lane, memory += size + comb_line_tail) unit.delay_line[lane] = memory;
    }
}

void FilterTrio::set_type(int new_type, int new_subtype)
{
    type = new_type;
    subtype = new_subtype;
}

void FilterTrio::set(int filter, float cutoff, float resonance, const TuningState& tuning, bool retune)
{
    makers[filter].make_coefficients(cutoff, resonance, type, subtype, tuning, retune);
}

void FilterTrio::set_correctly_tuned_combs(bool correct)
{
    for (auto& maker : makers) maker.correctly_tuned_comb_filter = correct;
}

float FilterTrio::longest_delay() const
{
    float longest = 0.f;
    for (const FilterCoefficientMaker& maker : makers) {
        // A delay glides in a straight line, so its longest is at one of the ends. After process
        // the start has moved on, so ask before it.
        const float start = maker.coeff[0], end = start + BLOCK_SIZE_OVERSAMPLED * maker.coeff_delta[0];
        longest = std::max({longest, start, end});
    }
    return longest;
}

void FilterTrio::process(const float* left, const float* right, Outputs& out)
{
    const FilterUnitFunction filter = get_filter_unit_function(type, subtype);
    for (auto& unit : units)
        for (int i = 0; i < 8; ++i) {
            unit.coeff[i] = f4(makers[0].coeff[i], makers[1].coeff[i], makers[2].coeff[i], 0.f);
            unit.coeff_delta[i] =
                f4(makers[0].coeff_delta[i], makers[1].coeff_delta[i], makers[2].coeff_delta[i], 0.f);
        }

    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        out[0][i] = filter(units[0], left[i]);
        out[1][i] = filter(units[1], right[i]);
    }

    for (int i = 0; i < 8; ++i) {
        alignas(16) float glided[4];
        // Both units took the same steps from the same coefficients, so one speaks for both.
        units[0].coeff[i].store(glided);
        for (int lane = 0; lane < 3; ++lane) makers[lane].coeff[i] = glided[lane];
    }
    for (auto& unit : units) drop_invalid_state(unit);
}
