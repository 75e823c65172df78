#pragma once

#include "common/wavetable/wavetable_request.h"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

// The 12 bytes in front of the samples in files and patches, little-endian.
struct WavetableHeader
{
    enum Flag : std::uint16_t
    {
        one_shot_sample = 1,
        samples_are_int16 = 4,
        halve_int16 = 8
    };

    char tag[4];
    std::uint32_t size;  // samples for each table
    std::uint16_t count; // tables
    std::uint16_t flags;

    std::size_t data_bytes() const { return std::size_t(size) * count * (flags & samples_are_int16 ? 2 : 4); }
};
static_assert(sizeof(WavetableHeader) == 12);

// A set of single-cycle tables (or slices of a sample) as floats and as 16-bit integers, each with halved
// copies for high pitches. Tables 0 to 2 can always be read once it is ready. Copies cost nothing: the
// samples never change, and all copies share them.
class WavetableData
{
public:
    static constexpr int max_tables = 512;
    static constexpr int max_size = 4096;
    static constexpr int silent_tables = 3; // behind the slices of a sample
    static constexpr int padding = 4; // samples on both sides of a 16-bit table, which go on in its circle

    bool ready = false;
    int size = 0;
    int n_tables = 0; // with the silent ones
    int levels = 0;   // of half the size each, down to 2 samples
    int size_po2 = 0;
    int flags = 0;
    float dt = 0.f; // 1 / size
    int number = 0; // copies have the same, other samples another one

    // Null where there is none. 16-bit tables begin with their padding.
    const float* table_f32(int level, int table) const
    {
        return has(level, table) ? floats + float_place(level, table) : nullptr;
    }
    const std::int16_t* table_i16(int level, int table) const
    {
        return has(level, table) ? ints + int_place(level, table) : nullptr;
    }

    // False, with nothing changed, for a header outside the limits or a source that is too short.
    bool build_from_data(std::span<const std::byte> source, const WavetableHeader&, bool append_silence);

    class Memory;

private:
    struct Samples
    {
        std::vector<float> floats;
        std::vector<std::int16_t> ints;
    };

    int table_count() const { return std::max(n_tables, 3); }
    bool has(int level, int table) const
    {
        return level >= 0 && level < levels && table >= 0 && table < table_count();
    }

    // All tables of a level lie in a row, and the levels one after the other.
    std::size_t float_place(int level, int table) const
    {
        const int length = size >> level;
        return std::size_t(2 * (size - length)) * table_count() + std::size_t(table) * length;
    }
    std::size_t int_place(int level, int table) const
    {
        return float_place(level, table) + std::size_t(2 * padding) * (level * table_count() + table);
    }

    void read_samples(Samples&, std::span<const std::byte>, int count) const;
    void halve_floats(Samples&, int level) const;
    void halve_ints(Samples&, int level) const;
    void pad(Samples&, int level, int table) const;

    std::shared_ptr<const Samples> samples;
    const float* floats = nullptr; // of the samples
    const std::int16_t* ints = nullptr;
};

// Remembers tables for as long as somebody has a copy of them.
class WavetableData::Memory
{
public:
    explicit Memory(const WavetableData& data) : frame(data), samples(data.samples) { frame.samples.reset(); }

    std::optional<WavetableData> recall() const // nothing: they have gone
    {
        WavetableData data = frame;
        data.samples = samples.lock();
        return data.samples ? std::optional(std::move(data)) : std::nullopt;
    }

private:
    WavetableData frame;
    std::weak_ptr<const Samples> samples;
};

// The tables of an oscillator, with what the editor and the storage tell each other about them.
class Wavetable : public WavetableData
{
public:
    WavetableRequest request;                // for another table
    std::string file;                        // that they are from, in UTF-8; empty: a patch brought them
    std::atomic<bool> refresh_display{true}; // another table has come

    void copy_from(const Wavetable& other)
    {
        WavetableData::operator=(other);
        file = other.file;
    }
    void swap(Wavetable& other) noexcept // never allocates
    {
        std::swap<WavetableData>(*this, other);
        file.swap(other.file);
    }
};
