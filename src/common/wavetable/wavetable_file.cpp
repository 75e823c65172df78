/*
 * Turns the contents of a wavetable file into the header and samples that build_from_data takes,
 * and writes finished tables back as a WAV file. The extension decides between the two readers. A
 * .wt file brings its header along, while for a .wav file the chunks are gathered first, then a
 * table size is chosen from them, and as many whole tables as fit are copied. Where no size is
 * told, the sound is cut into slices. A refusal comes back as a result without samples, in many
 * cases with a text for the user.
 */
#include "common/wavetable/wavetable_file.h"

#include "common/base/text.h"
#include "common/base/version.h"
#include "platform/files.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string_view>

namespace
{
using Bytes = std::span<const std::byte>;

WavetableFile refuse(std::string error, std::string title)
{
    WavetableFile file;
    file.error = std::move(error);
    file.error_title = std::move(title);
    return file;
}

// Zero beyond the end: short chunks are read like chunks of zeros.
template <class Number> Number number_at(Bytes bytes, std::size_t place)
{
    Number number = 0;
    if (place + sizeof number <= bytes.size()) std::memcpy(&number, bytes.data() + place, sizeof number);
    return number;
}

std::string_view text_at(Bytes bytes, std::size_t place, std::size_t length)
{
    if (place + length > bytes.size()) return {};
    return {reinterpret_cast<const char*>(bytes.data()) + place, length};
}

std::string frames_error(std::int64_t frames, std::int64_t size, const std::string& path)
{
    return "Currently, Ovrin only supports wavetables with at least a single frame, with up to 4096 samples "
           "per "
           "frame in power-of-two increments. You provided a wavetable with " +
           std::to_string(frames) + (frames == 1 ? " frame" : " frames") + " of " + std::to_string(size) +
           " samples. '" + path + "'";
}

bool is_power_of_two(std::int64_t size)
{
    // Taking 1 away flips the lowest set bit and those below it: 2048 & 2047 is 0, while 1536 &
    // 1535 leaves 1024. Lengths from a loop can be negative, hence the first test.
    return size > 0 && (size & (size - 1)) == 0;
}

// ---- .wav: samples, and the size of a frame in chunks that wavetable tools write

// Markers that divide nothing belong to a sample that plays through, whatever loop it has.
constexpr std::int64_t single_cue = -1;

// Chunks may come in any order, so read_chunks only gathers what they tell, and read_wav decides
// after the last one. The data is a view into the file's bytes, which have to outlive it.
struct WavFile
{
    bool has_format = false;
    int format = 0, channels = 0, bits = 0;
    Bytes data;
    bool from_tool = false;                                      // with frames of 2048 samples
    std::optional<std::int64_t> cue_spacing, frame, slice, loop; // samples, where the file tells them

    bool is_int16() const { return format == 1 && channels == 1 && bits == 16; }
    bool is_float() const { return format == 3 && channels == 1 && bits == 32; }

    // Cue points are not among these: read_wav refuses a spacing that comes with none of the
    // three.
    bool is_size_exact() const { return from_tool || frame || loop; }
    std::optional<std::int64_t> frame_size() const
    {
        if (from_tool) return 2048;
        // A lone marker beats the frame and loop chunks, so the file becomes slices. Irregular
        // markers leave cue_spacing empty and let frame, then loop, decide. A size of 0 is still a
        // size here, and read_wav refuses it.
        if (cue_spacing == single_cue) return {};
        return cue_spacing ? cue_spacing : frame ? frame : loop;
    }
};

// Nothing when the cue points lie irregularly.
std::optional<std::int64_t> cue_spacing(Bytes chunk)
{
    const auto offset = [&](std::size_t point) {
        // A count of 4 bytes comes first, then 24 bytes for each point, with the sample offset in
        // the last 4 of them: point 1 has it at byte 48.
        return std::int64_t(number_at<std::uint32_t>(chunk, 4 + 24 * point + 20));
    };
    // The length of the chunk limits the count: 52 bytes have room for two points, whatever number
    // stands in front.
    const std::size_t points = std::min<std::size_t>(number_at<std::uint32_t>(chunk, 0), chunk.size() / 24);
    if (points < 2) return single_cue;
    const std::int64_t spacing = offset(1) - offset(0);
    for (std::size_t point = 2; point < points; ++point)
        if (offset(point) - offset(point - 1) != spacing) return {};
    return spacing;
}

std::int64_t loop_length(Bytes chunk)
{
    if (number_at<std::uint32_t>(chunk, 28) == 0) return 2048;
    const std::int64_t start = number_at<std::uint32_t>(chunk, 36 + 8);
    // The end of a loop is its last sample, so 0 to 2047 makes 2048. An end before the start can
    // give a negative length, which is_power_of_two turns down later.
    const std::int64_t length = number_at<std::uint32_t>(chunk, 36 + 12) - start + 1;
    return length == 0 ? 2048 : length;
}

void read_chunk(std::string_view id, Bytes chunk, WavFile& wav)
{
    if (id == "fmt ") {
        wav.has_format = true;
        wav.format = number_at<std::uint16_t>(chunk, 0);
        wav.channels = number_at<std::uint16_t>(chunk, 2);
        wav.bits = number_at<std::uint16_t>(chunk, 14);
    }
    else if (id == "data")
        wav.data = chunk;
    else if (id == "uhWT" || (id == "clm " && text_at(chunk, 3, 4) == "2048"))
        wav.from_tool = true;
    else if (id == "ovre")
        wav.frame = number_at<std::uint32_t>(chunk, 4);
    else if (id == "ovro")
        wav.slice = number_at<std::uint32_t>(chunk, 4);
    else if (id == "cue ") {
        if (const auto spacing = cue_spacing(chunk)) wav.cue_spacing = spacing;
    }
    else if (id == "smpl")
        wav.loop = loop_length(chunk);
}

WavFile read_chunks(Bytes rest)
{
    WavFile wav;
    while (rest.size() >= 8) {
        const std::string_view id = text_at(rest, 0, 4);
        const std::size_t size = number_at<std::uint32_t>(rest, 4);
        rest = rest.subspan(8);
        // Without its full length the next chunk can't be found either. A data chunk that is cut
        // off stays unread.
        if (size > rest.size()) break; // cut off
        read_chunk(id, rest.first(size), wav);
        // Chunks begin at even places: one of 5 bytes takes 6. The filler may be missing at the
        // end of the file.
        rest = rest.subspan(std::min(rest.size(), size + size % 2));
    }
    return wav;
}

std::string format_error(const WavFile& wav)
{
    const std::string beginning = "Currently, Ovrin only supports 16-bit PCM or 32-bit float mono ";
    const std::string bits = " You provided a " + std::to_string(wav.bits) + "-bit",
                      format = std::to_string(wav.format),
                      channels = " " + std::to_string(wav.channels) + "-channel file.";
    if (!wav.has_format) return beginning + ".wav files. " + bits + format + channels;
    return beginning + "WAV files. " + bits + " " +
           (wav.format == 1   ? "PCM"
            : wav.format == 3 ? "float"
                              : "Unknown (" + format + ")") +
           channels;
}

// A sample of unknown kind becomes slices, small enough for four of them.
std::int64_t slice_size(const WavFile& wav, std::int64_t samples)
{
    // 0 is no power of two, so a file without a slice size starts at 1024. With 1500 samples that
    // is halved to 256, which makes five slices. Halving stops at 8, so 20 samples make only two.
    std::int64_t size = wav.slice.value_or(0);
    if (!is_power_of_two(size) || size > WavetableData::max_size) size = 1024;
    while (size * 4 > samples && size > 8) size /= 2;
    return size;
}

// The player expects silent tables behind the slices; what this instrument exported has them already.
bool ends_in_silence(const WavetableFile& file)
{
    // The bytes of one table, times three. The count must be above 0 here, and the test below
    // keeps the range from beginning before the samples when there are fewer than three tables.
    const std::size_t silence = file.samples.size() / file.header.count * WavetableData::silent_tables;
    return file.header.count > WavetableData::silent_tables &&
           std::all_of(file.samples.end() - silence, file.samples.end(),
                       [](std::byte b) { return b == std::byte(); });
}
}

WavetableFile read_wt(Bytes contents, const std::string& path)
{
    const char* const title = "Wavetable Loading Error";
    WavetableFile file;
    // These go back without an error text, unlike the refusals below.
    if (contents.size() < sizeof file.header || text_at(contents, 0, 4) != "mowt") return file;
    std::memcpy(&file.header, contents.data(), sizeof file.header);
    const Bytes samples = contents.subspan(sizeof file.header);
    const auto [tag, size, count, flags] = file.header;

    if (count > WavetableData::max_tables || size > WavetableData::max_size) {
        std::string message =
            "Wavetable could not be built, which means it has too many samples or frames. You provided " +
            std::to_string(count) + " frames of " + std::to_string(size) +
            "samples, while limit is 512 frames and 4096 samples. In some cases, Ovrin detects this "
            "situation inconsistently. Ovrin is now in a potentially  inconsistent state. It is "
            "recommended to restart Ovrin and not load the problematic wavetable again.";
        if (*program_issues)
            message += std::string(" If you would like, please attach the wavetable which caused this "
                                   "message to a new GitHub issue at  ") +
                       program_issues;
        return refuse(message, title);
    }
    if (count == 0 || !is_power_of_two(size)) return refuse(frames_error(count, size, path), title);
    if (samples.size() < file.header.data_bytes())
        return refuse("'" + path + "' ends too early: it holds " + std::to_string(samples.size()) +
                          " of the " + std::to_string(file.header.data_bytes()) + " bytes of its " +
                          std::to_string(count) + " frames.",
                      title);
    // Bytes behind the last table are dropped. append_silence stays false, so slices in a .wt file
    // have to bring their silent tables along.
    file.samples.assign(samples.begin(), samples.begin() + file.header.data_bytes());
    return file;
}

WavetableFile read_wav(Bytes contents, const std::string& path)
{
    const char* const title = "Wavetable Import Error";
    if (contents.size() < 12)
        return refuse("'" + path + "' does not contain a valid RIFF header chunk!", title);
    if (text_at(contents, 0, 4) != "RIFF" || text_at(contents, 8, 4) != "WAVE") {
        std::string header =
            std::string(text_at(contents, 0, 4)) + " " + std::string(text_at(contents, 8, 4));
        std::replace_if(
            header.begin(), header.end(), [](char c) { return c < ' ' || c > '~'; }, '?');
        return refuse("'" + path + "' is not a standard RIFF/WAVE file. Header is: " + header + ".", title);
    }
    const WavFile wav = read_chunks(contents.subspan(12));
    if (!wav.is_int16() && !wav.is_float()) return refuse(format_error(wav), title);

    const auto size = wav.frame_size();
    // An absent size doesn't equal 0 and goes on to become slices. A real 0 has to stop here, as
    // the table size is a divisor below.
    if (size == 0)
        return refuse("Ovrin cannot understand this particular .wav file. "
                      "Please consult the Ovrin Wiki for information on .wav file metadata.",
                      title);
    const std::int64_t bytes = wav.bits / 8, all_samples = std::int64_t(wav.data.size()) / bytes;
    const std::int64_t samples =
        std::min<std::int64_t>(all_samples, WavetableData::max_tables * WavetableData::max_size);

    const std::int64_t table = size.value_or(slice_size(wav, samples));
    // Only a size that the file tells is tested; slice_size gives powers of two up to 4096 by
    // itself.
    if (size &&
        !(wav.is_size_exact() && is_power_of_two(table) && table >= 2 && table <= WavetableData::max_size))
        return refuse(frames_error(all_samples / table, table, path), title);
    // Three places stay free for the silent tables, so slices end at 509, even when the file
    // brings its own silence.
    const int most = WavetableData::max_tables - (size ? 0 : WavetableData::silent_tables);
    // An unfinished last table is dropped: 5000 samples in frames of 2048 make two.
    const std::int64_t count = std::min<std::int64_t>(samples / table, most);
    if (count < 1) return refuse(frames_error(0, table, path), title);

    WavetableFile file;
    file.header.size = std::uint32_t(table);
    file.header.count = std::uint16_t(count);
    file.header.flags = std::uint16_t((size ? 0 : WavetableHeader::one_shot_sample) |
                                      (wav.is_int16() ? WavetableHeader::samples_are_int16 : 0));
    file.samples.assign(wav.data.begin(), wav.data.begin() + file.header.data_bytes());
    // Comes last, as ends_in_silence reads the header and samples set above. Only a file that
    // tells a slice size can do without added silence.
    file.append_silence = !size && !(wav.slice && ends_in_silence(file));
    return file;
}

WavetableFile read_wavetable_file(const std::filesystem::path& file)
{
    const std::string path = platform::path_to_utf8(file);
    const std::string extension = lower_case(platform::path_to_utf8(file.extension()));
    if (extension != ".wt" && extension != ".wav")
        return refuse("Unable to load file with extension " + extension +
                          "! Ovrin only supports .wav and .wt wavetable files!",
                      "Error");

    const auto contents = platform::read_file(file);
    if (extension == ".wt") return contents ? read_wt(*contents, path) : WavetableFile();
    return contents ? read_wav(*contents, path)
                    : refuse("Unable to open file '" + path + "'!", "Wavetable Import Error");
}

std::vector<std::byte> wavetable_to_wav(const Wavetable& wavetable)
{
    const std::size_t frame = wavetable.size * sizeof(float);
    // Silent tables are counted and written too; ends_in_silence looks for them when the file is
    // read again.
    const std::uint32_t size = std::uint32_t(wavetable.n_tables * frame);
    const bool one_shot = wavetable.flags & WavetableHeader::one_shot_sample;
    const struct
    {
        char riff[4] = {'R', 'I', 'F', 'F'};
        // Counts what follows the first 8 bytes: 52 of the header, then the samples.
        std::uint32_t riff_size;
        char wave[4] = {'W', 'A', 'V', 'E'};
        char format[4] = {'f', 'm', 't', ' '};
        std::uint32_t format_size = 16;
        std::uint16_t float_samples = 3, channels = 1;
        std::uint32_t sample_rate = 44100, bytes_per_second = 176400;
        std::uint16_t bytes_per_sample = 4, bits_per_sample = 32;
        // The last letter tells read_chunk what the frames are: ovre stands for cycles, ovro for
        // slices. Their size comes after the version, at byte 4 of the chunk, where read_chunk
        // takes it from.
        char frames[3] = {'o', 'v', 'r'}, kind;
        std::uint32_t frames_size = 8, version = 1, samples_per_frame;
        char data[4] = {'d', 'a', 't', 'a'};
        std::uint32_t data_size;
    } header{.riff_size = 52 + size,
             .kind = one_shot ? 'o' : 'e',
             .samples_per_frame = std::uint32_t(wavetable.size),
             .data_size = size};
    // The struct goes into the file as it lies in memory, so there may be no gaps between its
    // fields.
    static_assert(sizeof header == 60);

    std::vector<std::byte> file(sizeof header + size);
    std::memcpy(file.data(), &header, sizeof header);
    for (int table = 0; table < wavetable.n_tables; ++table)
        std::memcpy(file.data() + sizeof header + table * frame, wavetable.table_f32(0, table), frame);
    return file;
}
