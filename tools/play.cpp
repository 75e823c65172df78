// Plays a module into a WAV file: a short piece for many patches, a trial of one, or a MIDI file.
#include "midi_file.h"
#include "offline_host.h"
#include "piece.h"
#include "platform/files.h"
#include "wav_file.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <stdexcept>
#include <string>
#include <string_view>

using namespace host;

// Used for the host, for turning times into samples and for the WAV header, which must all agree.
static constexpr int sample_rate = 48000;
static constexpr double tail = 3.; // seconds that the last note may ring

static std::vector<std::byte> read(const std::string& name)
{
    auto data = platform::read_file(platform::path_from_utf8(name));
    if (!data) throw std::runtime_error("cannot read " + name);
    return std::move(*data);
}

// Returns the seconds at which the last message lies, relying on messages in order of time. A file
// without messages gives 0.
static double schedule_midi_file(OfflineHost& host, const std::string& name)
{
    double end = 0.;
    for (const MidiMessage& message : read_midi_file(read(name))) {
        host.midi(std::llround(message.seconds * sample_rate), message.status, message.data1, message.data2);
        end = message.seconds;
    }
    return end;
}

// A patch file is a header of 60 bytes before what the host's state holds.
static void load_patch(OfflineHost& host, const std::string& name)
{
    // The span below only looks into this buffer, which therefore has to live until load_state()
    // is done.
    const auto file = read(name);
    std::span<const std::byte> patch(file);
    // The header is optional: a file that begins with the state itself is taken as it is.
    if (patch.size() > 60 && std::memcmp(patch.data(), "CcnK", 4) == 0) patch = patch.subspan(60);
    if (patch.size() < 4 || std::memcmp(patch.data(), "kvp3", 4) != 0)
        throw std::runtime_error(name + " is no patch");
    host.load_state(patch);
}

// Prints when a new tenth is reached: after 10 the next output comes at 20 or just beyond. The
// carriage return writes over the previous figure.
static void show_progress(double share)
{
    static int shown = -1;
    const int percent = int(share * 100.);
    // -1 / 10 is 0 in integers, so without the second test the first report below 10 % would be
    // taken as already shown.
    if (percent / 10 == shown / 10 && shown >= 0) return;
    shown = percent;
    std::fprintf(stderr, "\rPlaying: %d %%%s", percent, percent == 100 ? "\n" : "");
}

// Takes the first entry of that name anywhere below the module. Whether the patch itself exists
// shows only when load_patch() reads it.
static std::string find_patch(const std::string& module, const std::string& name)
{
    for (const auto& entry : std::filesystem::recursive_directory_iterator(platform::path_from_utf8(module)))
        if (entry.path().filename() == "patches_factory")
            return platform::path_to_utf8(entry.path() / platform::path_from_utf8(name + ".fxp"));
    throw std::runtime_error(module + " has no factory patches");
}

// Uses a new host for each call, so nothing rings over from one part to the next. Level and pan of
// the part are left to the caller.
static Audio play_part(const std::string& module, const std::string& patch, const piece::Part& part,
                       const std::function<void(double)>& progress)
{
    // About 6206.9 samples. It stays a fraction and each time is rounded by itself, so errors
    // don't add up along the piece.
    constexpr double sixteenth = sample_rate * 60. / piece::tempo / 4.;
    const auto at_bar = [](double bar) { return std::llround((bar - 1.) * 16. * sixteenth); };
    OfflineHost host(platform::path_from_utf8(module), {.sample_rate = sample_rate, .tempo = piece::tempo});
    load_patch(host, patch);
    double end = 0.;
    for (const piece::Phrase& phrase : part.phrases)
        for (const piece::Note& note : piece::notes_of(phrase)) {
            // Leaves a gap before the next note: of two sixteenths, about 12414 samples, 11917 are
            // held, so a repeated key is released before it is struck again.
            constexpr double held = 0.96; // of its length
            host.note(std::llround(note.start * sixteenth), note.key, note.velocity,
                      std::llround(held * note.length * sixteenth));
            // Phrases overlap, so the last one read need not end last.
            end = std::max(end, (note.start + note.length) * sixteenth);
        }
    for (const piece::Swell& swell : part.wheel)
        for (int value = swell.from; value <= swell.to; ++value) {
            // The lower limit of 1 avoids dividing by zero when from equals to.
            const double way = double(value - swell.from) / std::max(swell.to - swell.from, 1);
            host.midi(at_bar(std::lerp(swell.from_bar, swell.to_bar, way)), 0xB0, 1, value);
        }
    return host.render(std::llround(end + tail * sample_rate), progress);
}

// Each part alone, then all of them together.
static Audio play_piece(const std::string& module)
{
    Audio mix;
    const auto parts = piece::parts();
    for (std::size_t i = 0; i < parts.size(); ++i) {
        // Each part counts as an equal share: with 15 parts, the fourth half done reports 3.5 /
        // 15, or 23 %.
        const Audio sound =
            play_part(module, find_patch(module, parts[i].patch), parts[i],
                      [&](double share) { show_progress((double(i) + share) / double(parts.size())); });
        mix.resize(sound.size());
        for (std::size_t channel = 0; channel < sound.size(); ++channel) {
            // Parts end at different times; the mix grows with silence to fit the longest.
            mix[channel].resize(std::max(mix[channel].size(), sound[channel].size()));
            // Pan only lowers the far side: 0.35 gives 0.65 on the left and, capped, 1 on the
            // right.
            const double side = channel == 0 ? -parts[i].pan : parts[i].pan;
            const float gain = float(std::pow(10., parts[i].decibels / 20.) * std::min(1. + side, 1.));
            for (std::size_t k = 0; k < sound[channel].size(); ++k)
                mix[channel][k] += gain * sound[channel][k];
        }
    }
    // One peak for all channels, so that scaling leaves the balance between them as it is.
    float peak = 0.f;
    for (const auto& channel : mix)
        for (const float x : channel) peak = std::max(peak, std::abs(x));
    for (auto& channel : mix)
        for (float& x : channel) x *= 0.9f / peak;
    return mix;
}

static Audio play_song(const std::string& module, const std::string& song, const std::string& patch)
{
    // Message times are already in seconds, so no tempo is needed to place them.
    OfflineHost host(platform::path_from_utf8(module), {.sample_rate = sample_rate});
    if (!patch.empty()) load_patch(host, patch);
    const double seconds = schedule_midi_file(host, song) + tail;
    return host.render(std::llround(seconds * sample_rate), show_progress);
}

int main(int argc, char** argv)
try {
    std::string module, output, song, patch;
    // Arguments are told apart by their endings, in any order, except that the module must come
    // before the patch.
    for (int i = 1; i < argc; ++i) {
        const std::string_view name = argv[i];
        if (name.ends_with(".mid") || name.ends_with(".midi"))
            song = name;
        else if (name.ends_with(".wav"))
            output = name;
        else if (module.empty())
            module = name;
        else
            patch = name;
    }
    if (module.empty() || output.empty()) {
        std::fputs("usage: play MODULE.vst3 OUTPUT.wav [SONG.mid] [PATCH.fxp]\n", stderr);
        return 2;
    }

    // The time measured includes loading modules and patches, but not writing the file.
    const auto began = std::chrono::steady_clock::now();
    // A song wins over the trial; a patch without a song plays the trial.
    const Audio audio = !song.empty()    ? play_song(module, song, patch)
                        : !patch.empty() ? play_part(module, patch, piece::trial(), show_progress)
                                         : play_piece(module);
    const double seconds = double(audio[0].size()) / sample_rate;
    const double took = std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
    if (!platform::write_file(std::filesystem::absolute(platform::path_from_utf8(output)),
                              make_wav_file(audio, sample_rate)))
        throw std::runtime_error("cannot write " + output);
    std::printf("%s: %.1f seconds, %.0f times faster than real time\n", output.c_str(), seconds,
                seconds / took);
} catch (const std::exception& error) {
    std::fprintf(stderr, "play: %s\n", error.what());
    return 1;
}
