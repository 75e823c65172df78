// The whole instrument: how much faster than real time it plays, beside a plain loop of library sines.
#include "../tests/engine/player.h"
#include "../tests/support/oscillator_player.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <fstream>
#include <memory>

namespace
{
// The base of the other setups: they call it first and then change single values, so later writes
// win over what is set here.
template <int osc_type = ot_classic> void set_plain(Player& player)
{
    SceneStorage& scene = player.patch.scene[0];
    player.set(scene.osc[0].type, osc_type);
    scene.filterunit[0].type.value.i = 2;    // low-pass, 24 dB
    for (OscillatorStorage& osc : scene.osc) // a new instance without files has no tables
        OscillatorPlayer::build(
            osc.wt, {[](double x) { return std::sin(2. * M_PI * x); }, [](double x) { return 1. - 2. * x; }});
}

// As a new instance has it: with a filter for each side.
void set_wide(Player& player)
{
    set_plain<>(player);
    player.patch.scene[0].fb_config.value.i = fc_wide;
}

// Three oscillators of seven voices each, two filters, a waveshaper, six LFOs.
template <int osc_type = ot_classic> void set_rich(Player& player)
{
    set_plain<osc_type>(player);
    SceneStorage& scene = player.patch.scene[0];
    // Index into the oscillator's parameter array p, not a number of voices. The number is the 7
    // written below.
    const int unison_voices = 6;
    for (int osc = 0; osc < n_oscs; ++osc) {
        player.set(scene.osc[osc].type, osc_type);
        player.set(scene.mixer[osc].mute, 0);
    }
    // Plays a little with the new types before p is written, so that anything processing does to p
    // after a change of type comes first.
    player.play(0.01f);
    for (OscillatorStorage& osc : scene.osc) osc.p[unison_voices].value.i = 7;
    scene.filterunit[1].type.value.i = 5;
    scene.wsunit.type.value.i = 1;
    for (int lfo = 0; lfo < n_lfos_voice; ++lfo)
        player.synth.modulation.set_modulation_depth01(
            (lfo % 2 ? scene.filterunit[0].cutoff : scene.osc[lfo / 2].pitch).id, ms_lfo1 + lfo, 0.01f);
}

// The same with wavetables, in stereo.
void set_rich_wavetable(Player& player)
{
    set_rich<ot_wavetable>(player);
    player.patch.scene[0].fb_config.value.i = fc_wide;
}

// LFOs morph the tables.
void set_morphing_wavetable(Player& player)
{
    set_rich_wavetable(player);
    // These routings come on top of those from set_rich, so LFO 0 moves both the pitch and p[0] of
    // oscillator 0.
    for (int osc = 0; osc < n_oscs; ++osc)
        player.synth.modulation.set_modulation_depth01(player.patch.scene[0].osc[osc].p[0].id, ms_lfo1 + osc,
                                                       0.5f);
}

// Raises the voice limit first, so that it allows 64 notes. Every note has its own key: 64 of them
// take keys 36 to 99.
void play_chord(Player& player, int voices)
{
    player.patch.polylimit.value.i = 64;
    for (int i = 0; i < voices; ++i) player.synth.play_note(0, 36 + i, 100, 0.f);
}

template <void (*set)(Player&)> void play(benchmark::State& state)
{
    const FlushDenormals flush;
    Player player;
    set(player);
    play_chord(player, int(state.range(0)));
    // Plays before the timing begins, which keeps the start of the notes out of the result.
    player.play(0.1f);
    for (auto _ : state) player.synth.process();
    // Seconds of sound made, which kIsRate divides by the time taken. Ten seconds of sound in half
    // a second show as 20.
    state.counters["x real time"] = benchmark::Counter(double(state.iterations()) * BLOCK_SIZE / Player::rate,
                                                       benchmark::Counter::kIsRate);
}
BENCHMARK(play<set_plain<>>)->Name("plain")->Arg(0)->Arg(1)->Arg(16)->Arg(64);
BENCHMARK(play<set_wide>)->Name("plain in Wide")->Arg(1)->Arg(16)->Arg(64);
BENCHMARK(play<set_rich<>>)->Name("rich")->Arg(1)->Arg(16)->Arg(64);
BENCHMARK(play<set_plain<ot_wavetable>>)->Name("plain wavetable")->Arg(1)->Arg(16);
BENCHMARK(play<set_rich_wavetable>)->Name("rich wavetable")->Arg(1)->Arg(16);
BENCHMARK(play<set_morphing_wavetable>)->Name("morphing wavetable")->Arg(1)->Arg(16);

// One round computes as many sines as the argument says for every sample of a block. With 64, it
// compares to 64 voices that each need one sine per sample.
void library_sines(benchmark::State& state)
{
    double phase = 0.;
    for (auto _ : state)
        for (int i = 0; i < BLOCK_SIZE * state.range(0); ++i)
            benchmark::DoNotOptimize(std::sin(phase += 0.05));
    state.counters["x real time"] = benchmark::Counter(double(state.iterations()) * BLOCK_SIZE / Player::rate,
                                                       benchmark::Counter::kIsRate);
}
BENCHMARK(library_sines)->Arg(64);

double microseconds_of_work()
{
    return double(std::clock()) * (1e6 / CLOCKS_PER_SEC); // what other programs do meanwhile doesn't count
}

// The longest block while sixteen notes start at once, beside the usual one.
template <void (*set)(Player&)> void sixteen_notes_at_once(benchmark::State& state)
{
    const FlushDenormals flush;
    Player player;
    set(player);
    // Blocks in which notes start go to first, the others to later. 200 rounds give 200 and 4000
    // times.
    std::vector<double> first, later;
    const auto measure = [&](std::vector<double>& times, int notes) {
        const double begin = microseconds_of_work();
        // Starting the notes lies between the two clock readings, so its cost counts toward the
        // block.
        if (notes) play_chord(player, notes);
        player.synth.process();
        times.push_back(microseconds_of_work() - begin);
    };
    for (auto _ : state) {
        measure(first, 16);
        for (int i = 0; i < 20; ++i) measure(later, 0);
        player.synth.all_notes_off();
    }
    // Sorting puts the longest time at the back and the median in the middle. The median keeps a
    // few odd blocks from shifting the usual figure.
    std::sort(first.begin(), first.end());
    std::sort(later.begin(), later.end());
    state.counters["longest us"] = first.back();
    state.counters["first us"] = first[first.size() / 2];
    state.counters["later us"] = later[later.size() / 2];
    // The time a block may take before playing falls behind.
    state.counters["real time us"] = BLOCK_SIZE / Player::rate * 1e6;
}
BENCHMARK(sixteen_notes_at_once<set_plain<>>)->Name("start of 16 plain notes")->Iterations(200);
BENCHMARK(sixteen_notes_at_once<set_rich<>>)->Name("start of 16 rich notes")->Iterations(200);

// Megabytes in use, where the system tells.
double resident_memory()
{
    // The first two numbers in statm are the total and the resident size in pages, counted here as
    // 4096 bytes each. 25000 resident pages give 102.4. If the file can't be opened, both stay
    // zero and so does the result.
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return double(resident) * 4096. / 1e6;
}

// How soon an instance is there, and what it and then sixteen notes take.
void new_instance(benchmark::State& state)
{
    // Keeps every instance alive until the end, so that memory isn't reused between rounds and
    // destruction isn't timed.
    std::vector<std::unique_ptr<Player>> players;
    const double before = resident_memory();
    for (auto _ : state) players.push_back(std::make_unique<Player>());
    const double idle = resident_memory();
    // Runs after the timed loop, so notes add to the memory figure but not to the opening time.
    for (const auto& player : players) {
        play_chord(*player, 16);
        player->synth.process();
    }
    const double count = double(state.iterations());
    state.counters["MB"] = (idle - before) / count;
    state.counters["MB for notes"] = (resident_memory() - idle) / count;
}
BENCHMARK(new_instance)->Name("new instance")->Iterations(10)->Unit(benchmark::kMillisecond);
}
