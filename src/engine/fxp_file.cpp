/*
 * Reads and writes patch files by copying fields at fixed offsets of a byte buffer. read sorts a
 * file into unreadable, foreign, damaged or good, and only a good one brings its container. write
 * builds the whole file in memory before handing it over.
 */
#include "engine/fxp_file.h"

#include "platform/files.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace
{
constexpr std::size_t header_size = 60;
constexpr std::size_t name_size = 28;

// Offsets in the header. The byte size at 4 and everything not named here is ignored on reading.
constexpr std::size_t at_chunk_magic = 0, at_preset_magic = 8, at_format_version = 12, at_fx_id = 16,
                      at_fx_version = 20, at_program_count = 24, at_name = 28, at_chunk_size = 56;

void put_text(std::byte* at, const char* text, std::size_t length)
{
    std::memcpy(at, text, length);
}

void put_number(std::byte* at, std::uint32_t number)
{
    // The highest byte goes first whatever the machine's own order: 258 becomes 0, 0, 1, 2.
    for (int i = 0; i < 4; ++i) at[i] = std::byte(number >> (24 - 8 * i));
}

std::uint32_t get_number(const std::byte* at)
{
    std::uint32_t number = 0;
    for (int i = 0; i < 4; ++i) number = number << 8 | std::uint32_t(at[i]);
    return number;
}
}

fxp::Contents fxp::read(const std::filesystem::path& path)
{
    auto file = platform::read_file(path);
    if (!file) return {Contents::unreadable, {}};
    // The size is tested first, since the comparisons and the subtraction below need a full
    // header.
    if (file->size() < header_size || std::memcmp(file->data() + at_chunk_magic, "CcnK", 4) != 0 ||
        std::memcmp(file->data() + at_preset_magic, "FPCh", 4) != 0 ||
        std::memcmp(file->data() + at_fx_id, "kvt3", 4) != 0)
        return {Contents::foreign, {}};

    const std::uint32_t size = get_number(file->data() + at_chunk_size);
    if (size > file->size() - header_size) return {Contents::damaged, {}};
    file->erase(file->begin(), file->begin() + header_size);
    // Bytes behind the stated size are dropped: of a 200-byte file that states 100, bytes 60 to
    // 159 remain.
    file->resize(size);
    return {Contents::good, std::move(*file)};
}

std::error_code fxp::write(const std::filesystem::path& path, const std::string& name,
                           std::span<const std::byte> container)
{
    // The vector starts as zeros, which fill the unwritten size at 4 and the rest of a short name.
    std::vector<std::byte> file(header_size + container.size());
    put_text(&file[at_chunk_magic], "CcnK", 4);
    put_text(&file[at_preset_magic], "FPCh", 4);
    put_number(&file[at_format_version], 1);
    put_text(&file[at_fx_id], "kvt3", 4);
    put_number(&file[at_fx_version], 1);
    put_number(&file[at_program_count], 1);
    // A name of 28 bytes or more fills its field with no zero at the end.
    put_text(&file[at_name], name.data(), std::min(name.size(), name_size));
    put_number(&file[at_chunk_size], std::uint32_t(container.size()));
    std::copy(container.begin(), container.end(), file.begin() + header_size);
    std::error_code why;
    platform::write_file(path, file, &why);
    return why;
}
