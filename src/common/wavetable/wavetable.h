#pragma once

#include "common/wavetable/wavetable_request.h"

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// The 12 bytes in front of the samples in files and patches, little-endian.
struct WavetableHeader
{
    enum Flag : std::uint16_t { one_shot_sample = 1, samples_are_int16 = 4, halve_int16 = 8 };

    char tag[4];
    std::uint32_t size;  // samples for each table
    std::uint16_t count; // tables
    std::uint16_t flags;

    std::size_t data_bytes() const { return std::size_t(size) * count * (flags & samples_are_int16 ? 2 : 4); }
};
static_assert(sizeof(WavetableHeader) == 12);

// A set of single-cycle tables (or slices of a sample) as floats and as 16-bit integers, each with halved copies
// for high pitches. Tables 0 to 2 can always be read once it is ready.
class Wavetable
{
public:
    static constexpr int max_tables = 512;
    static constexpr int max_size = 4096;
    static constexpr int max_levels = 16;

    bool ready = false;
    int size = 0;
    int n_tables = 0; // with the silent ones
    int size_po2 = 0;
    int flags = 0;
    float dt = 0.f; // 1 / size

    // Null where there is none. 16-bit tables begin with 4 samples of padding.
    const float* table_f32(int level, int table) const { return float_tables[level][table]; }
    const std::int16_t* table_i16(int level, int table) const { return int_tables[level][table]; }

    WavetableRequest request;                 // for another table
    std::atomic<int> current_id{-1};          // index in the storage's list, -1 for tables from elsewhere
    std::atomic<bool> refresh_display{true};  // another table has come

    Wavetable();
    Wavetable(const Wavetable&) = delete;
    Wavetable& operator=(const Wavetable&) = delete;

    // False, with nothing changed, for a header outside the limits or a source that is too short.
    bool build_from_data(std::span<const std::byte> samples, const WavetableHeader&, bool append_silence);
    void copy_from(const Wavetable&);
    void swap(Wavetable&); // the tables only, not the requests

private:
    using FloatTables = std::array<std::array<float*, max_tables>, max_levels>;
    using IntTables = std::array<std::array<std::int16_t*, max_tables>, max_levels>;
    FloatTables float_tables{};
    IntTables int_tables{};
    std::vector<float> data_f32;
    std::vector<std::int16_t> data_i16;
};
