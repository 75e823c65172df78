// Plays a module into a WAV file: a short phrase, or a MIDI file, with its own sound or a patch.
#include "midi_file.h"
#include "offline_host.h"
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

static constexpr int sample_rate = 48000;
static constexpr double tail = 3.; // seconds that the last note may ring

static std::vector<std::byte> read(const std::string& name)
{
    auto data = platform::read_file(platform::path_from_utf8(name));
    if (!data) throw std::runtime_error("cannot read " + name);
    return std::move(*data);
}

// Two bars of broken chords over held basses.
static double schedule_phrase(OfflineHost& host)
{
    constexpr double eighth = 0.25;
    constexpr int bass[] = {45, 41, 36, 43};
    constexpr int chords[][4] = {{57, 64, 69, 72}, {57, 65, 69, 72}, {55, 64, 67, 76}, {55, 62, 67, 74}};
    const auto at = [](double eighths) { return std::int64_t(eighths * eighth * sample_rate); };
    for (int chord = 0; chord < 4; ++chord) {
        host.note(at(4 * chord), bass[chord], 90, at(3.8));
        for (int i = 0; i < 4; ++i)
            host.note(at(4 * chord + i), chords[chord][i], 80 + 10 * (i % 2), at(1.5));
    }
    return 16 * eighth;
}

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
    const auto file = read(name);
    std::span<const std::byte> patch(file);
    if (patch.size() > 60 && std::memcmp(patch.data(), "CcnK", 4) == 0) patch = patch.subspan(60);
    if (patch.size() < 4 || std::memcmp(patch.data(), "kvp3", 4) != 0)
        throw std::runtime_error(name + " is no patch");
    host.load_state(patch);
}

static void show_progress(double share)
{
    static int shown = -1;
    const int percent = int(share * 100.);
    if (percent / 10 == shown / 10 && shown >= 0) return;
    shown = percent;
    std::fprintf(stderr, "\rPlaying: %d %%%s", percent, percent == 100 ? "\n" : "");
}

int main(int argc, char** argv)
try {
    std::string module, output, song, patch;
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

    OfflineHost host(platform::path_from_utf8(module), {.sample_rate = sample_rate});
    if (!patch.empty()) load_patch(host, patch);
    const double seconds = (song.empty() ? schedule_phrase(host) : schedule_midi_file(host, song)) + tail;
    const auto began = std::chrono::steady_clock::now();
    const Audio audio = host.render(std::llround(seconds * sample_rate), show_progress);
    const double took = std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
    if (!platform::write_file(platform::path_from_utf8(output), make_wav_file(audio, sample_rate)))
        throw std::runtime_error("cannot write " + output);
    std::printf("%s: %.1f seconds, %.0f times faster than real time\n", output.c_str(), seconds,
                seconds / took);
} catch (const std::exception& error) {
    std::fprintf(stderr, "play: %s\n", error.what());
    return 1;
}
