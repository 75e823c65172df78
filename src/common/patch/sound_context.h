#pragma once

#include "common/base/random.h"
#include "common/base/shared_word.h"
#include "common/dsp/block_size.h"
#include "common/patch/records.h"
#include "common/tuning/tuning_state.h"

#include <atomic>
#include <memory>
#include <mutex>

class OvrinPatch;

// All that sound is made of and with: the patch, the sample rate and tuning, the song's tempo, what comes in,
// and chance. Oscillators and effects know no more of the instance that they play in.
class SoundContext : public TuningState, public ParameterContext
{
public:
    SoundContext();
    SoundContext(const SoundContext&) = delete;
    virtual ~SoundContext();

    OvrinPatch& get_patch() final { return *patch; }
    const OvrinPatch& get_patch() const { return *patch; }

    // ---- Locks, to be taken in this order.
    // Whoever looks at more of the patch than values holds the first: types, texts, routings and effects stay
    // as they are meanwhile. The audio thread never waits for it; changes wait for the next block instead.
    mutable std::recursive_mutex patch_mutex;
    // The audio thread waits for this one: it is for changes of what sounds, never held for long.
    std::recursive_mutex engine_mutex;  // routings, step sequences, envelopes; control step, voices
    mutable std::mutex wavetable_mutex; // held while a wavetable is replaced or drawn

    Wavetable window_wavetable; // the shapes of the Window oscillator; size 0 when they are missing

    // ---- Written by the engine before each block
    alignas(16) float audio_in[2][BLOCK_SIZE_OVERSAMPLED] = {}; // side chain at twice the rate
    alignas(16) float audio_in_non_os[2][BLOCK_SIZE] = {};
    alignas(16) float audio_other_scene[2][BLOCK_SIZE_OVERSAMPLED] = {}; // scene A, as scene B's input
    std::atomic<int> active_audio_input_oscillators{0};
    SharedWord<float> temposyncratio = 1.f; // tempo / 120; displays follow it
    float temposyncratio_inv = 0.f;         // 0 until the host reports a tempo
    double songpos = 0.;
    void follow_tempo(double beats_a_minute) // hosts may report what no song has: then it is 120
    {
        const bool is_possible = beats_a_minute >= 0.001 && beats_a_minute < 1e9;
        temposyncratio = is_possible ? float(beats_a_minute / 120.) : 1.f;
        temposyncratio_inv = 1.f / temposyncratio;
    }

    static constexpr float vu_falloff = 0.997f; // of meters, in each block

    // ---- Random numbers of the audio thread
    MinimalStandard rand_engine;
    float rand_01() { return rand_engine.next_01(); }
    float rand_pm1() { return rand_engine.next_pm1(); }
    int rand_int() { return int(rand_engine.next() & 32767); }
    std::uint32_t rand_u32() { return rand_engine.next() << 16 ^ rand_engine.next(); }
    SharedRandom engine_random; // of all macro engines: with one each, voices would play the same noise

    // ---- What parameters ask. The user's preferences are those of a new user here.
    bool high_precision_readouts() const override { return false; }
    int middle_c_octave() const override { return 1; }
    bool semitones_are_keys() const final;
    bool is_channel_split() const final;
    int filter_type_beside(const Parameter& subtype) const final;

private:
    std::unique_ptr<OvrinPatch> patch;
};
