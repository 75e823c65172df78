/*
 * Benchmarks the oscillator types from two tables of sounds. While statics are initialised, a
 * lambda hands each row to add, which declares the type in a scratch slot to learn whether it has
 * unison, then registers the row with one voice and, where unison exists, with sixteen too. When a
 * benchmark runs, play or start builds its own Voice from the row, so runs share no oscillator.
 * play lets the sound settle before it times blocks, while start times the note start together
 * with the first block. play and std_sin count the same number of samples per iteration, so their
 * rates compare directly.
 */
#include "../tests/support/oscillator_player.h"
#include "platform/threads.h"

#include <benchmark/benchmark.h>

// What each type costs, with one voice in unison and with sixteen.
//   play: a block of 64 samples at twice the rate; items_per_second counts samples
//   start: a note and its first block, as the audio thread does it for each note of a chord
//   std_sin: the yardstick, as many sines from the library in single precision

namespace
{
// Rows name only the fields that differ from these defaults. A depth of 0 also switches modulation
// off, because play passes fm_depth > 0 as the flag.
struct Playing
{
    float pitch = 60.f;
    bool stereo = false;
    float fm_depth = 0.f, drift = 0.1f;
};

struct Case
{
    Sound sound;
    Playing how = {};
};

// Goes in as the third number of a setting, after the index 2 and the value 0.5.
constexpr int sub_sine = 1024 + 2; // third wave of the modern type

// Each row holds a name, a type, optional settings that begin with a parameter index and its
// value, then how to play it. {0, 19}, {1, 0.4f} puts 19 into parameter 0 and 0.4 into parameter
// 1.
const Case played[] = {
    {{"classic", ot_classic}},
    {{"classic_stereo", ot_classic}, {.stereo = true}},
    {{"classic_fm", ot_classic}, {.fm_depth = 0.4f}},
    {{"classic_c7", ot_classic}, {.pitch = 96.f}},
    {{"wavetable", ot_wavetable}},
    {{"wavetable_stereo", ot_wavetable}, {.stereo = true}},
    {{"wavetable_fm", ot_wavetable}, {.fm_depth = 0.4f}},
    {{"window", ot_window}},
    {{"window_stereo", ot_window}, {.stereo = true}},
    {{"window_fm", ot_window}, {.fm_depth = 0.4f}},
    {{"sample_and_hold", ot_sample_hold}},
    {{"audio_input", ot_audio_input}},
    {{"sine", ot_sine}},
    {{"sine_stereo", ot_sine}, {.stereo = true}},
    {{"sine_fm", ot_sine}, {.fm_depth = 0.4f}},
    {{"sine_shape_19", ot_sine, {{0, 19}}}},
    {{"sine_feedback", ot_sine, {{1, 0.4f}}}},
    {{"sine_shape_19_feedback", ot_sine, {{0, 19}, {1, 0.4f}}}},
    {{"sine_old_behavior", ot_sine, {{2, 0}}}},
    {{"modern_saw", ot_modern}},
    {{"modern_stereo", ot_modern}, {.stereo = true}},
    {{"modern_saw_pulse_triangle", ot_modern, {{1, 0.5f}, {2, 0.5f}}}},
    {{"modern_saw_in_sync", ot_modern, {{4, 7}}}},
    {{"modern_saw_sub_sine", ot_modern, {{2, 0.5f, sub_sine}}}},
    {{"fm2", ot_fm2, {{0, 0.4f}, {2, 0.3f}}}},
    {{"fm2_feedback", ot_fm2, {{0, 0.4f}, {2, 0.3f}, {6, 0.5f}}}},
    {{"fm3", ot_fm3, {{0, 0.4f}, {2, 0.3f}, {4, 0.2f}}}},
    {{"fm3_feedback", ot_fm3, {{0, 0.4f}, {2, 0.3f}, {4, 0.2f}, {6, 0.5f}}}},
    {{"fm3_fm", ot_fm3, {{0, 0.4f}, {2, 0.3f}, {4, 0.2f}}}, {.fm_depth = 0.3f}},
    {{"string", ot_string}, {.drift = 0.f}},
    {{"string_drifting", ot_string}, {.drift = 0.5f}},
    {{"string_fm", ot_string}, {.fm_depth = 0.3f, .drift = 0.f}},
    {{"string_stiff", ot_string, {{6, 0.4f}}}, {.drift = 0.f}},
    {{"string_high", ot_string}, {.pitch = 115.f, .drift = 0.f}},
    {{"string_in_noise", ot_string, {{0, 7}}}, {.drift = 0.f}},
    {{"string_in_pink_noise", ot_string, {{0, 8}}}, {.drift = 0.f}},
    {{"twist_waveforms", ot_twist, {{0, 0}}}},
    {{"twist_waveshaper", ot_twist, {{0, 1}}}},
    {{"twist_fm", ot_twist, {{0, 2}}}},
    {{"twist_formant", ot_twist, {{0, 3}}}},
    {{"twist_harmonic", ot_twist, {{0, 4}}}},
    {{"twist_wavetable", ot_twist, {{0, 5}}}},
    {{"twist_chords", ot_twist, {{0, 6}}}},
    {{"twist_speech", ot_twist, {{0, 7}}}},
    {{"twist_singing", ot_twist, {{0, 7}, {1, -0.8f}}}},
    {{"twist_granular_cloud", ot_twist, {{0, 8}}}},
    {{"twist_filtered_noise", ot_twist, {{0, 9}}}},
    {{"twist_particle_noise", ot_twist, {{0, 10}}}},
    {{"twist_string", ot_twist, {{0, 11}}}},
    {{"twist_modal", ot_twist, {{0, 12}}}},
    {{"twist_kick", ot_twist, {{0, 13}}}},
    {{"twist_snare", ot_twist, {{0, 14}}}},
    {{"twist_hi_hat", ot_twist, {{0, 15}}}},
    {{"twist_bent", ot_twist, {{0, 2}}}, {.fm_depth = 0.3f}},
    {{"alias_sine", ot_alias}},
    {{"alias_stereo", ot_alias}, {.stereo = true}},
    {{"alias_crushed", ot_alias, {{4, 4}}}},
    {{"alias_fm", ot_alias}, {.fm_depth = 0.3f}},
    {{"alias_ramp", ot_alias, {{0, 1}}}},
    {{"alias_pulse", ot_alias, {{0, 2}}}},
    {{"alias_noise", ot_alias, {{0, 3}, {3, 0}}}},
    {{"alias_own_memory", ot_alias, {{0, 4}}}},
    {{"alias_oscillator_memory", ot_alias, {{0, 5}}}},
    {{"alias_audio_input", ot_alias, {{0, 9}}}},
    {{"alias_additive", ot_alias, {{0, 17}}}},
};

// Here only the pitch of a Playing has an effect, since start passes nothing else on. string_low
// at 12 against string at 60 shows how the cost of a start depends on pitch.
const Case started[] = {
    {{"classic", ot_classic}},
    {{"wavetable", ot_wavetable}},
    {{"window", ot_window}},
    {{"fm3", ot_fm3}},
    {{"string", ot_string}},
    {{"string_low", ot_string}, {.pitch = 12.f}},
    {{"twist_fm_low", ot_twist, {{0, 2}}}, {.pitch = 24.f}},
    {{"alias_additive", ot_alias, {{0, 17}}}},
};

// Needs a slot whose type has been declared, since the answer comes from the control type of the
// last parameter. Other types use index 6 differently: rows for fm2 and string set it to fractions
// such as 0.5 and 0.4.
bool has_unison(const Parameter& last)
{
    return last.control_type == ct_unison_voices || last.control_type == ct_unison_voices_wavetable;
}

struct Voice : OscillatorPlayer
{
    // A member, so it lasts as long as the voice. The base class is constructed before it, the
    // body of the constructor runs after it.
    const FlushDenormals as_on_the_audio_thread;

    Voice(const Sound& sound, std::int64_t voices) : OscillatorPlayer(sound)
    {
        // Without the check the voice count would overwrite whatever else a type keeps at index 6.
        if (has_unison(slot.p[6])) set_int(6, int(voices));
    }
};

void play(benchmark::State& state, const Case& c)
{
    alignas(16) float source[BLOCK_SIZE_OVERSAMPLED];
    // At 0.1 radian a sample, 64 samples span 6.4 radians, just over one period. The same block
    // modulates every pass.
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) source[i] = std::sin(0.1f * float(i));
    Voice voice(c.sound, state.range(0));
    voice.start(c.how.pitch);
    voice.oscillator->set_fm_source(source);
    // Warming up and timing share this call, so the sound settles under the very settings that are
    // measured.
    const auto render = [&] {
        voice.oscillator->render_block(c.how.pitch, c.how.drift, c.how.stereo, c.how.fm_depth > 0.f,
                                       c.how.fm_depth);
    };
    // 300 blocks of 64 are 19200 samples, 0.2 s of sound if the base rate is 48 kHz.
    for (int i = 0; i < 300; ++i) render(); // everything has come to rest
    for (auto _ : state) {
        render();
        // The compiler must assume that memory is read here, so it can't drop the samples a block
        // has written.
        benchmark::ClobberMemory();
    }
    // Sixteen voices still make one item per sample, so the rate falls as unison gets dearer.
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}

void start(benchmark::State& state, const Case& c)
{
    // Built once outside the loop: each pass restarts the same oscillator, and its construction
    // isn't timed.
    Voice voice(c.sound, state.range(0));
    for (auto _ : state) {
        voice.start(c.how.pitch);
        // Rendering belongs to the measurement, so work that a type puts off until its first block
        // is counted too.
        voice.oscillator->render_block(c.how.pitch);
    }
}

void std_sin(benchmark::State& state)
{
    float phase[16] = {}, out[BLOCK_SIZE_OVERSAMPLED];
    // Lets the addresses escape, without which ClobberMemory would not cover these local arrays.
    benchmark::DoNotOptimize(&phase);
    benchmark::DoNotOptimize(&out);
    for (auto _ : state) {
        for (float& x : out) {
            x = 0.f;
            for (int i = 0; i < state.range(0); ++i) {
                x += std::sin(phase[i]);
                phase[i] += 0.02f;
                // One subtraction is enough because a step is only 0.02: 3.16 becomes about -3.12.
                // The phase stays small, so single precision doesn't wear out over a long run.
                if (phase[i] > 3.1415927f) phase[i] -= 6.2831853f;
            }
        }
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * BLOCK_SIZE_OVERSAMPLED);
}
BENCHMARK(std_sin)->Arg(1)->Arg(16);

void add(const char* what, void (*run)(benchmark::State&, const Case&), const Case& c)
{
    // Serves only to ask about unison; the benchmark builds its own slot later.
    OscillatorStorage slot;
    slot.type.value.i = c.sound.type;
    declare_oscillator(slot, {});
    // The temporary string may die after this statement, as the library keeps its own copy of the
    // name. The argument becomes part of it, as in play/classic/1.
    auto* entry = benchmark::RegisterBenchmark((std::string(what) + c.sound.name).c_str(), run, c)->Arg(1);
    if (has_unison(slot.p[6])) entry->Arg(16);
}

// Initialising this constant registers the benchmarks before main runs. It must stay below both
// tables, since statics of one file are initialised in order of definition.
[[maybe_unused]] const bool registered = [] {
    for (const Case& c : played) add("play/", play, c);
    for (const Case& c : started) add("start/", start, c);
    return true;
}();
}
