/*
 * Turns the raw sample bytes of a wavetable into a pyramid of tables, as floats and as 16-bit
 * integers. Level 0 is copied from the source and converted to the other format; each further
 * level is low-passed and halved from the one before, so levels have to be made in rising order.
 * The work happens in a local object that replaces the old one at the end. The helpers write
 * through Samples but read through that object's own pointers, which must be set first.
 */
#include "common/wavetable/wavetable.h"

#include "common/dsp/block_ops.h"

#include <atomic>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

namespace
{
constexpr int taps = 63, reach = taps / 2;

// A low-pass below a quarter of the rate, from the middle tap outwards.
constexpr float float_filter[reach + 1] = {
    0.449999601f,     0.312525421f,     0.0480238795f,    -0.0895993337f,  -0.0425114781f,
    0.0387589559f,    0.0345786512f,    -0.0153687838f,   -0.0256998315f,  0.0033832083f,
    0.0172905419f,    0.00215416308f,   -0.0103666494f,   -0.00388582028f, 0.00538481027f,
    0.00361863314f,   -0.00228296663f,  -0.00258845137f,  0.000660553516f, 0.0015252803f,
    1.20463667e-18f,  -0.000746503472f, -0.000157318354f, 0.000296451675f, 0.000123391015f,
    -8.98004146e-05f, -5.89888659e-05f, 1.77308448e-05f,  1.79627641e-05f, -1.20050913e-06f,
    -2.21651362e-06f, -9.63766311e-08f};

// Its 16-bit sibling lies half a sample later: 64 taps, of which the last is left out.
constexpr std::int16_t int_filter[reach + 1] = {
    1,   33,   -8,   -48, 31,  72,    -74,  -92,  143, 95,    -240, -66,  364,   -14,   -505, 168,
    642, -416, -748, 779, 782, -1279, -687, 1951, 375, -2874, 331,  4293, -1957, -7315, 7773, 31275};

float tap(float, int k)
{
    return float_filter[std::abs(k - reach)];
}
std::int16_t tap(std::int16_t, int k)
{
    // The table runs from the outside in: k = 31 and k = 32 share the largest weight, k = 62 gets
    // index 1, and index 0 is used once, by k = 0.
    return int_filter[std::min(k, taps - k)];
}

// Filters and takes every second sample: sums[c] is over tap(k) * source[2 c + k]. Even and odd taps are
// summed apart, which keeps 16-bit samples within 32 bits.
template <class Sample, class Sum> class Halver
{
public:
    // Takes the longer table; what lies up to 31 samples beyond its ends comes from the second source.
    template <class Around> void load(const Sample* table, int length, Around around)
    {
        for (int i = -reach; i < 0; ++i) place(i) = around(i);
        for (int i = 0; i < length; ++i) place(i) = table[i];
        for (int i = length; i < length + reach; ++i) place(i) = around(i);
    }

    void filter(int length)
    {
        for (int phase = 0; phase < 2; ++phase) {
            Sum* const sum = sums[phase];
            std::fill_n(sum, length, Sum(0));
            for (int k = phase; k < taps; k += 2) {
                // Place 0 is the sample 31 before the table, so for c = 0 the middle tap k = 31
                // reads phases[1][15], which is table[0]. Samples of one parity lie side by side
                // for the inner loop.
                const Sample* const from = phases[phase] + k / 2;
                const Sample weight = tap(Sample(), k);
                // For 16-bit samples the weights of one phase add up to at most 65431 without
                // their signs; times 32768 that is 2144043008, just within 32 bits. Larger taps
                // would overflow.
                for (int c = 0; c < length; ++c) sum[c] += Sum(weight) * from[c];
            }
        }
    }

    Sum sums[2][WavetableData::max_size / 2];

private:
    Sample& place(int i) { return phases[(i + reach) & 1][(i + reach) >> 1]; }
    Sample phases[2][(WavetableData::max_size + taps) / 2 + 1];
};
}

bool WavetableData::build_from_data(std::span<const std::byte> source, const WavetableHeader& header,
                                    bool append_silence)
{
    // The silent tables count towards the limit: 509 slices still fit with them, 510 don't. A size
    // of 0 fails too, as it has no single bit.
    const int all_tables = header.count + (append_silence ? silent_tables : 0);
    if (header.size > max_size || !std::has_single_bit(header.size) || header.count == 0 ||
        all_tables > max_tables || source.size() < header.data_bytes())
        return false;

    WavetableData built;
    built.flags = header.flags;
    built.size = int(header.size);
    built.n_tables = all_tables;
    built.size_po2 = std::countr_zero(header.size);
    built.levels = std::max(1, built.size_po2);
    built.dt = 1.f / float(built.size);
    const auto room = std::make_shared<Samples>();
    // The place of the first level that doesn't exist is the length of all the others: with 4
    // samples, levels of 4 and 2 take 6 floats for each table. The zeros from resize remain as the
    // silent tables, and fill up a set of fewer than three.
    room->floats.resize(built.float_place(built.levels, 0) + padding); // also the last is read four at a time
    room->ints.resize(built.int_place(built.levels, 0));
    built.samples = room;
    built.floats = room->floats.data();
    built.ints = room->ints.data();

    built.read_samples(*room, source, header.count);
    for (int level = 1; level < built.levels; ++level) {
        built.halve_floats(*room, level);
        built.halve_ints(*room, level);
    }
    static std::atomic<int> number{0};
    built.number = ++number;
    built.ready = true;
    *this = std::move(built);
    return true;
}

void WavetableData::read_samples(Samples& to, std::span<const std::byte> source, int count) const
{
    const bool from_int16 = flags & WavetableHeader::samples_are_int16;
    const std::size_t bytes = std::size_t(size) * (from_int16 ? 2 : 4);
    for (int table = 0; table < count; ++table) {
        float* const to_float = to.floats.data() + float_place(0, table);
        std::int16_t* const to_int = to.ints.data() + int_place(0, table) + padding;
        const std::byte* const from = source.data() + table * bytes;
        if (from_int16) {
            std::memcpy(to_int, from, bytes);
            if (flags & WavetableHeader::halve_int16) halve_int16_block(to_int, to_int, size);
            int16_to_float_block(to_int, to_float, size);
        }
        else {
            std::memcpy(to_float, from, bytes);
            // Written so that NaN, for which the comparison is false, is replaced as well as
            // infinities and huge values, before they reach the 16-bit conversion.
            std::replace_if(
                to_float, to_float + size, [](float x) { return !(std::abs(x) < 1e6f); }, 0.f);
            float_to_int16_block(to_float, to_int, size);
        }
        pad(to, 0, table);
    }
}

void WavetableData::pad(Samples& of, int level, int table) const
{
    const int length = size >> level;
    std::int16_t* const ring = of.ints.data() + int_place(level, table) + padding;
    for (int i = 0; i < padding; ++i) {
        // The remainder matters for tables shorter than the padding: samples a b get a b a b on
        // either side.
        ring[-1 - i] = ring[length - 1 - i % length];
        ring[length + i] = ring[i % length];
    }
}

void WavetableData::halve_floats(Samples& of, int level) const
{
    Halver<float, float> halver;
    const int length = size >> level, longer = 2 * length;
    const bool slices = flags & WavetableHeader::one_shot_sample;
    for (int table = 0; table < n_tables; ++table) {
        // A slice goes on in the next one, a cycle in itself.
        halver.load(table_f32(level - 1, table), longer, [&](int i) {
            // The shift rounds down: with 1024 samples, i = -1 finds the last sample of the slice
            // before and i = 1024 the first of the next. Short levels reach further, at 4 samples
            // up to eight slices back.
            const int from = slices ? table + (i >> (size_po2 - level + 1)) : table;
            return from >= 0 && from < n_tables ? table_f32(level - 1, from)[i & (longer - 1)] : 0.f;
        });
        halver.filter(length);
        float* const to = of.floats.data() + float_place(level, table);
        for (int c = 0; c < length; ++c) to[c] = halver.sums[0][c] + halver.sums[1][c];
    }
}

void WavetableData::halve_ints(Samples& of, int level) const
{
    Halver<std::int16_t, std::int32_t> halver;
    const int length = size >> level, longer = 2 * length;
    for (int table = 0; table < n_tables; ++table) {
        const std::int16_t* const from = table_i16(level - 1, table) + padding;
        halver.load(from, longer, [&](int i) { return from[i & (longer - 1)]; });
        halver.filter(length);
        std::int16_t* const to = of.ints.data() + int_place(level, table) + padding;
        for (int c = 0; c < length; ++c) {
            // Either sum may be close to the 32-bit limit, so they are added in 64. All taps
            // together make 65569, so the shift by 16 nearly keeps the level; a table full of
            // 32767 would give 32783 and needs the clamp.
            const std::int64_t sum = (std::int64_t(halver.sums[0][c]) + halver.sums[1][c]) >> 16;
            to[c] = std::int16_t(std::clamp<std::int64_t>(sum, -32768, 32767));
        }
        pad(of, level, table);
    }
}
