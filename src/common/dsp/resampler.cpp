/*
 * Runs a stereo signal through two parallel chains of allpass sections to halve its rate, double
 * it or filter it. One f4 carries both channels through both chains at once. The constructor picks
 * the coefficients; after that each block function copies the section history, feeds run_chains()
 * one input after another and writes the history back, so that the next block goes on without a
 * seam. with_order() makes the number of sections a constant inside these loops.
 */
#include "common/dsp/resampler.h"

#include <algorithm>
#include <iterator>
#include <type_traits>

namespace
{
struct CoefficientSet
{
    int order;
    bool steep;
    float c[12]; // chain A takes the even ones, chain B the odd ones
};

// A row of order n fills 2 n places and leaves the rest zero. All the coefficients in use lie
// between 0 and 1; this keeps the sections stable, as each has its pole at minus its coefficient.
// The row of order 1 must stay last, because find_set() falls back on it.
constexpr CoefficientSet coefficient_sets[] = {
    {6,
     true,
     {0.0366815031f, 0.136547625f, 0.274631768f, 0.423138618f, 0.561098993f, 0.677540064f, 0.769741833f,
      0.839889646f, 0.89226079f, 0.931541979f, 0.962094545f, 0.987816393f}},
    {5,
     true,
     {0.0514576174f, 0.186219066f, 0.35978657f, 0.529951394f, 0.672547579f, 0.781025767f, 0.85908848f,
      0.91418159f, 0.954020977f, 0.985475004f}},
    {4,
     true,
     {0.0771150813f, 0.265968531f, 0.482070625f, 0.665104151f, 0.796820462f, 0.88410151f, 0.941251457f,
      0.982005417f}},
    {3, true, {0.127141416f, 0.400567889f, 0.652824581f, 0.820416391f, 0.917694271f, 0.976311445f}},
    {2, true, {0.120732121f, 0.390362173f, 0.663202047f, 0.890786827f}},
    {6,
     false,
     {0.0167746674f, 0.0650131926f, 0.139021486f, 0.230941296f, 0.332501113f, 0.436494231f, 0.537661076f,
      0.632960975f, 0.721418381f, 0.803780854f, 0.882185817f, 0.959968746f}},
    {5,
     false,
     {0.0236683134f, 0.0905655622f, 0.189894766f, 0.307857573f, 0.431573182f, 0.55167824f, 0.663202047f,
      0.765214682f, 0.860015571f, 0.952477276f}},
    {4,
     false,
     {0.0358327888f, 0.13409014f, 0.272040129f, 0.42432487f, 0.572057188f, 0.706292152f, 0.827124774f,
      0.941503108f}},
    {3, false, {0.0602973923f, 0.21597144f, 0.412590712f, 0.604358613f, 0.772715628f, 0.92388612f}},
    {2, false, {0.0798664242f, 0.283829331f, 0.545353651f, 0.834411919f}},
    {1, false, {0.236471027f, 0.71454215f}},
};

const CoefficientSet& find_set(int order, bool steep)
{
    for (const auto& set : coefficient_sets)
        if (set.order == order && set.steep == steep) return set;
    // Reached for order 1 with steep set, which has no row of its own. Orders 2 to 6 have both
    // kinds.
    return coefficient_sets[std::size(coefficient_sets) - 1];
}

// Runs all sections on one sample of each lane.
template <int order> inline f4 run_chains(f4 x, f4 (&last)[7], const f4* coefficient)
{
    // Each section gives y = c * (x - previous y) + previous x. last[i + 1] still holds the old
    // input of the next section, which is the previous output of this one, so one value serves
    // both. last[i] may change only after y is made. With c = 0.5 after silence, the inputs 1, 0,
    // 0 give 0.5, 0.75, -0.375.
    for (int i = 0; i < order; ++i) {
        const f4 y = coefficient[i] * (x - last[i + 1]) + last[i];
        last[i] = x;
        x = y;
    }
    // No section follows that would keep this output as its input, so it gets the place after the
    // inputs.
    return last[order] = x;
}

// The mean of chains A and B for four samples of each channel.
inline void mix_chains(const f4 (&y)[4], float* left, float* right)
{
    const f4 first = (even_lanes(y[0], y[1]) + odd_lanes(y[0], y[1])) * 0.5f; // left, right, left, right
    const f4 second = (even_lanes(y[2], y[3]) + odd_lanes(y[2], y[3])) * 0.5f;
    even_lanes(first, second).store_unaligned(left);
    odd_lanes(first, second).store_unaligned(right);
}

// Turns an order known at run time into a type that carries it as a constant, which run_chains()
// needs as its template argument. The job is compiled once for each of the six orders.
template <class Job> inline void with_order(int order, Job job)
{
    switch (order) {
    case 1:
        return job(std::integral_constant<int, 1>{});
    case 2:
        return job(std::integral_constant<int, 2>{});
    case 3:
        return job(std::integral_constant<int, 3>{});
    case 4:
        return job(std::integral_constant<int, 4>{});
    case 5:
        return job(std::integral_constant<int, 5>{});
    default:
        return job(std::integral_constant<int, 6>{});
    }
}
}

HalfbandResampler::HalfbandResampler(int order, bool steep) : order(std::clamp(order, 1, 6))
{
    // The member is meant, not the parameter of the same name, which may be out of range: an order
    // of 9 has become 6 here.
    const auto& set = find_set(this->order, steep);
    for (int i = 0; i < 6; ++i) {
        const float a = set.c[2 * i], b = set.c[2 * i + 1];
        coefficient[i] = f4(a, b, a, b);
    }
    reset();
}

void HalfbandResampler::reset()
{
    std::fill_n(even.last, 7, f4::zero());
    std::fill_n(odd.last, 7, f4::zero());
    previous = f4::zero();
}

// An output needs chain B of an even sample and chain A of the odd one after it: nothing else is computed.
void HalfbandResampler::downsample_block(float* left, float* right, int count_in, float* left_out,
                                         float* right_out)
{
    // Settled before the lambda copies the pointers. In place, the writes stay behind the reads:
    // at i = 8, samples 8 to 15 are read and 4 to 7 written.
    if (!left_out) left_out = left;
    if (!right_out) right_out = right;
    with_order(order, [=, this](auto sections) {
        Chains chains = even;
        for (int i = 0; i < count_in; i += 8) {
            f4 y[4];
            for (int half = 0; half < 2; ++half) {
                const f4 l = f4::load_unaligned(left + i + 4 * half);
                const f4 r = f4::load_unaligned(right + i + 4 * half);
                // The samples of each pair are swapped, so that the lanes of chain A get sample 1
                // and those of chain B sample 0, for both channels. Four such steps turn eight
                // inputs into four outputs.
                y[2 * half] = run_chains<sections>(pick<1, 0, 1, 0>(l, r), chains.last, coefficient);
                y[2 * half + 1] = run_chains<sections>(pick<3, 2, 3, 2>(l, r), chains.last, coefficient);
            }
            mix_chains(y, left_out + i / 2, right_out + i / 2);
        }
        even = chains;
    });
}

// Between the input samples stand zeros, which leave zeros: even outputs are chain A's, odd ones chain B's.
void HalfbandResampler::upsample_block(const float* left, const float* right, float* left_out,
                                       float* right_out, int count_out)
{
    with_order(order, [=, this](auto sections) {
        Chains chains = even;
        for (int i = 0; i < count_out; i += 8) {
            // Outputs must not overlap the inputs: the first round writes places 0 to 7, while
            // inputs 4 to 7 are read only in the second.
            const f4 l = f4::load_unaligned(left + i / 2) * 0.5f,
                     r = f4::load_unaligned(right + i / 2) * 0.5f;
            const f4 y0 = run_chains<sections>(pick<0, 0, 0, 0>(l, r), chains.last, coefficient);
            const f4 y1 = run_chains<sections>(pick<1, 1, 1, 1>(l, r), chains.last, coefficient);
            const f4 y2 = run_chains<sections>(pick<2, 2, 2, 2>(l, r), chains.last, coefficient);
            const f4 y3 = run_chains<sections>(pick<3, 3, 3, 3>(l, r), chains.last, coefficient);
            // The low lanes of y0 hold left outputs 0 and 1, those of y1 outputs 2 and 3. The high
            // lanes hold the same for the right channel.
            low_lanes(y0, y1).store_unaligned(left_out + i);
            low_lanes(y2, y3).store_unaligned(left_out + i + 4);
            high_lanes(y0, y1).store_unaligned(right_out + i);
            high_lanes(y2, y3).store_unaligned(right_out + i + 4);
        }
        even = chains;
    });
}

// The mean of chain A and of chain B one sample earlier.
void HalfbandResampler::filter_block(float* left, float* right, int count)
{
    with_order(order, [=, this](auto sections) {
        Chains even_chains = even, odd_chains = odd;
        f4 last = previous;
        // The comparison yields a mask that is set in the lanes of chain A.
        const f4 is_chain_a = f4(1.f, 0.f, 1.f, 0.f) > f4::zero();
        for (int i = 0; i < count; i += 4) {
            const f4 l = f4::load_unaligned(left + i), r = f4::load_unaligned(right + i);
            const f4 y0 = run_chains<sections>(pick<0, 0, 0, 0>(l, r), even_chains.last, coefficient);
            const f4 y1 = run_chains<sections>(pick<1, 1, 1, 1>(l, r), odd_chains.last, coefficient);
            const f4 y2 = run_chains<sections>(pick<2, 2, 2, 2>(l, r), even_chains.last, coefficient);
            const f4 y3 = run_chains<sections>(pick<3, 3, 3, 3>(l, r), odd_chains.last, coefficient);
            // Chain A comes from the current sample and chain B from the one before it. For the
            // first sample of a block that is the last output of the block before, which is why
            // previous has to outlive the call.
            const f4 aligned[4] = {select(is_chain_a, y0, last), select(is_chain_a, y1, y0),
                                   select(is_chain_a, y2, y1), select(is_chain_a, y3, y2)};
            mix_chains(aligned, left + i, right + i);
            last = y3;
        }
        even = even_chains;
        odd = odd_chains;
        previous = last;
    });
}
