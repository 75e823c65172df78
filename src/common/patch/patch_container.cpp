/*
 * Packs a patch into one block of bytes and unpacks it again. Saving measures first: it makes the
 * XML, notes the size of each wavetable to be stored in the header, allocates the block once and
 * fills it from front to back through Filler. Loading cuts the block apart in the same order, or
 * takes it as bare XML if it doesn't start with the tag. The XML has to be loaded before the
 * wavetables, since load_xml empties the wavetable of each oscillator.
 */
#include "common/patch/patch.h"

#include <array>
#include <cstring>

// The container of patch files and host states: a header, the patch's XML, then the wavetables of the
// oscillators that play one. Numbers are little-endian, as everywhere that this program runs.

namespace
{
struct ContainerHeader
{
    std::array<char, 4> tag = {'k', 'v', 'p', '3'};
    std::uint32_t xml_size = 0;
    std::uint32_t wavetable_size[n_scenes][n_oscs] = {}; // 0: none
};
// The struct's bytes are written and read as they stand, so its layout is the format: 4 bytes of
// tag, 4 for the XML's size and six wavetable sizes of 4 bytes make 32.
static_assert(sizeof(ContainerHeader) == 32);

template <class Record> Record read_record(std::span<const std::byte> data)
{
    // Copied, not cast, since a record may stand at any address in the data. The caller has to
    // check first that enough bytes are there.
    Record record;
    std::memcpy(&record, data.data(), sizeof record);
    return record;
}

WavetableHeader header_of(const Wavetable& wavetable)
{
    // The samples have been halved already, should their file have asked for it.
    const int flags = (wavetable.flags & ~WavetableHeader::halve_int16) | WavetableHeader::samples_are_int16;
    return {{}, std::uint32_t(wavetable.size), std::uint16_t(wavetable.n_tables), std::uint16_t(flags)};
}

// For a damaged one, the first of the list comes.
void read_wavetable(OscillatorStorage& osc, std::span<const std::byte> block)
{
    if (block.size() < sizeof(WavetableHeader)) return;
    const auto header = read_record<WavetableHeader>(block);
    if (!osc.wt.build_from_data(block.subspan(sizeof header), header, false)) return;
    osc.wt.request.cancel();
    osc.wt.file.clear();
    osc.wt.refresh_display = true;
    // The XML, read before this, may have brought a name; only an empty one is replaced.
    if (!*osc.wavetable_display_name)
        std::strcpy(osc.wavetable_display_name,
                    osc.wt.flags & WavetableHeader::one_shot_sample ? "(Patch Sample)" : "(Patch Wavetable)");
}

// Fills a block of memory from its beginning on.
class Filler
{
public:
    explicit Filler(std::span<std::byte> out) : rest(out) {}

    void add(const void* data, std::size_t size)
    {
        // The space isn't checked here: save_patch_data has to count exactly the bytes that it
        // adds later.
        std::memcpy(rest.data(), data, size);
        rest = rest.subspan(size);
    }

private:
    std::span<std::byte> rest;
};

void write_wavetable(const Wavetable& wavetable, Filler& out)
{
    const WavetableHeader header = header_of(wavetable);
    out.add(&header, sizeof header);
    for (int table = 0; table < wavetable.n_tables; ++table)
        out.add(wavetable.table_i16(0, table) + Wavetable::padding, wavetable.size * sizeof(std::int16_t));
}
}

bool OvrinPatch::load_patch_data(std::span<const std::byte> data, LoadOptions options)
{
    const auto text = [](std::span<const std::byte> bytes) {
        return std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    };
    if (data.size() < 5) return false;
    if (!text(data).starts_with("kvp3")) return load_xml(text(data), options);
    if (data.size() < sizeof(ContainerHeader)) return false;

    const auto header = read_record<ContainerHeader>(data);
    auto rest = data.subspan(sizeof header);
    // load_xml fails only before it changes anything, so the patch is still untouched when this
    // returns false.
    if (header.xml_size > rest.size() || !load_xml(text(rest.first(header.xml_size)), options)) return false;

    rest = rest.subspan(header.xml_size);
    for (int s = 0; s < n_scenes; ++s)
        for (int o = 0; o < n_oscs; ++o) {
            const std::uint32_t size = header.wavetable_size[s][o];
            if (size > rest.size()) return true; // cut off: the patch plays, with the wavetables that came
            if (size > 0) read_wavetable(scene[s].osc[o], rest.first(size));
            rest = rest.subspan(size);
        }
    return true;
}

std::vector<std::byte> OvrinPatch::save_patch_data(const PatchDescription& description) const
{
    const std::string text = save_xml(description);
    ContainerHeader header;
    header.xml_size = std::uint32_t(text.size());
    std::size_t total = sizeof header + text.size();
    for (int s = 0; s < n_scenes; ++s)
        for (int o = 0; o < n_oscs; ++o) {
            const OscillatorStorage& osc = scene[s].osc[o];
            if (!osc.plays_wavetable() || !osc.wt.ready) continue;
            header.wavetable_size[s][o] =
                std::uint32_t(sizeof(WavetableHeader) + header_of(osc.wt).data_bytes());
            total += header.wavetable_size[s][o];
        }

    std::vector<std::byte> container(total);
    Filler out(container);
    out.add(&header, sizeof header);
    out.add(text.data(), text.size());
    // Blocks carry no number of their own. Scenes outside and oscillators inside is the order in
    // which load_patch_data hands them out again.
    for (int s = 0; s < n_scenes; ++s)
        for (int o = 0; o < n_oscs; ++o)
            if (header.wavetable_size[s][o]) write_wavetable(scene[s].osc[o].wt, out);
    return container;
}
