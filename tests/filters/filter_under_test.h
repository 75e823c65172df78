/*
 * Runs one filter type and subtype on four SIMD lanes, so that tests can give each lane its own
 * cutoff and resonance. begin_block turns settings into coefficients and deltas in the shared
 * state, and operator() then puts one sample per lane through the filter function on that state.
 * Begin a block before the first sample.
 */
#pragma once

#include "common/dsp/block_size.h"
#include "common/filters/coefficient_maker.h"
#include "common/filters/quad_filter.h"
#include "common/parameters/filter_types.h"
#include "common/tuning/tuning_state.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

inline float lane_of(f4 x, int lane)
{
    alignas(16) float lanes[4];
    x.store(lanes);
    return lanes[lane];
}

inline void set_lane(f4& x, int lane, float value)
{
    alignas(16) float lanes[4];
    x.store(lanes);
    lanes[lane] = value;
    x = f4::load(lanes);
}

// A filter type with four voices, each with settings of its own, as a synthesizer drives it: block by block.
class FilterUnderTest
{
public:
    FilterUnderTest(const TuningState& tuning, int type, int subtype)
        : tuning(tuning), type(type), subtype(subtype), process(get_filter_unit_function(type, subtype))
    {
        state.line_size = comb_line_size(tuning.samplerate, subtype & comb_long);
        for (int lane = 0; lane < 4; ++lane) {
            // The tail lies beyond line_size, so the buffer is longer than the state says.
            lines[lane].resize(std::size_t(state.line_size + comb_line_tail));
            state.delay_line[lane] = lines[lane].data();
            // An active lane is a mask with every bit set, hence -1.
            state.active[lane] = -1;
        }
    }

    void begin_block(int lane, float cutoff, float resonance, bool retune = false)
    {
        FilterCoefficientMaker& maker = makers[lane];
        // The filter function may have moved the coefficients since the last block, so the maker
        // takes them back and glides from where the lane really is. The first block has nothing to
        // take back; started turns true with lane 3, so start the lanes in order.
        for (int i = 0; i < 8; ++i)
            if (started) maker.coeff[i] = lane_of(state.coeff[i], lane);
        maker.make_coefficients(cutoff, resonance, type, subtype, tuning, retune);
        for (int i = 0; i < 8; ++i) {
            set_lane(state.coeff[i], lane, maker.coeff[i]);
            set_lane(state.coeff_delta[i], lane, maker.coeff_delta[i]);
        }
        if (lane == 3) started = true;
    }
    void begin_block(float cutoff, float resonance)
    {
        for (int lane = 0; lane < 4; ++lane) begin_block(lane, cutoff, resonance);
    }

    // Lets the glide towards these settings end.
    void settle(float cutoff, float resonance)
    {
        for (int block = 0; block < 100; ++block) {
            begin_block(cutoff, resonance);
            for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) process(state, f4::zero());
        }
        state.coeff_delta[0] = f4::zero();
        std::fill_n(state.coeff_delta, 8, f4::zero());
    }

    f4 operator()(f4 x) { return process(state, x); }

    std::string name() const
    {
        return std::string(filter_type_info(type).full_name) + ", " + filter_subtype_name(type, subtype);
    }

    QuadFilterUnitState state = {};

private:
    const TuningState& tuning;
    const int type, subtype;
    const FilterUnitFunction process;
    std::array<FilterCoefficientMaker, 4> makers;
    // The state points into these buffers, so a copied object would still use those of the
    // original.
    std::array<std::vector<float>, 4> lines;
    bool started = false;
};

// Every type with every subtype.
inline std::vector<std::pair<int, int>> all_filters()
{
    std::vector<std::pair<int, int>> filters;
    // Type 0 is left out, and a type without subtypes still counts once, with subtype 0.
    for (int type = 1; type < filter_type_count; ++type)
        for (int subtype = 0; subtype < std::max(filter_type_info(type).subtype_count, 1); ++subtype)
            filters.emplace_back(type, subtype);
    return filters;
}
