/*
 * Plays wavetable grains: each cycle of a voice's phase is one window, multiplied by a wave that
 * is read at its own speed, the formant. For each block, the controls are gathered into a shared
 * course, then every voice advances its phase, splits the block where a cycle ends and renders the
 * pieces grain by grain. A grain keeps its table, window and formant until its cycle ends, so
 * control changes wait for the next one. The voices are added to cleared outputs, and the cut
 * filters run last.
 */
#include "common/oscillators/window_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/dsp/phase.h"
#include "common/dsp/tables.h"
#include "common/parameters/control_types.h"

#include <algorithm>
#include <bit>
#include <numbers>

namespace
{
enum WindowParameter
{
    p_morph,
    p_formant,
    p_window,
    p_low_cut,
    p_high_cut,
    p_unison_detune,
    p_unison_voices
};

constexpr int most_voices = 15, last_window = 8;

// One table, in the halved copy that suits the speed at which it is read.
class TableReader
{
public:
    // A phase step is a fraction of 2^32. The level is chosen so that reading moves about 2/3 to
    // 4/3 samples of the halved copy at a time, as far as there are levels. With 1024 samples and
    // a step of 2^24, it moves 4 samples: three times that is 12, its bit width 4, so level 2,
    // where the step is 1 sample.
    TableReader(const WavetableData& tables, int table, std::uint64_t phase_step)
    {
        // Capped before the conversion, as high formants can make the product larger than an int
        // holds.
        const int samples_times_3 =
            int(std::min<std::uint64_t>(3 * phase_step >> (32 - tables.size_po2), 1 << 30));
        const int level =
            limit_range(std::bit_width(unsigned(samples_times_3)) - 2, 0, std::max(0, tables.size_po2 - 1));
        samples = tables.table_i16(level, table);
        shift = 32 - (tables.size_po2 - level);
    }

    // Pairs of products that add up to the value at a phase, times 2^28.
    i4 at(std::uint32_t phase) const
    {
        // The top bits select the sample, the next 8 the fraction between samples. With 256
        // samples the shift is 24, and phase 0x01800000 gives sample 1 and row 128, halfway. The
        // 64 bits allow a shift by 32, which a table of one sample needs.
        const std::uint64_t place = phase;
        return pair_products(sinc_table_16[place >> (shift - 8) & 255], samples + (place >> shift));
    }

private:
    const std::int16_t* samples;
    int shift;
};
constexpr float full_scale = 1.f / (1 << 28);

void add(const float* sound, float gain, float* out)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4)
        (f4::load(out + i) + f4::load(sound + i) * gain).store(out + i);
}
}

// What the voices of one block share.
struct WindowOscillator::Course
{
    const WavetableData &waves, &windows;
    // Copied into a voice when its grain begins, so later blocks don't alter a grain that is
    // sounding.
    Grain next = {};                                           // what a grain that begins now plays
    alignas(16) float modulation[BLOCK_SIZE_OVERSAMPLED] = {}; // factor of the pitch
};

// ---- Set-up

// clang-format off
constinit const OscillatorDescription WindowOscillator::description = {
    .parameters = {
        {p_morph, "Morph", ct_counted_set_position, {.value = 0.f}},
        {p_formant, "Formant", ct_pitch_semitones_wide, {.value = 0.f}},
        {p_window, "Window", ct_window_shape, {.value = 0.f}},
        {p_low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.value = at_minimum, .activity = Activity::off}},
        {p_high_cut, "High Cut", ct_frequency_audible_deactivatable, {.value = at_maximum, .activity = Activity::off}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.1f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices_wavetable, {.value = 1.f}},
    },
    .upgrades = {
        {12, p_low_cut, ParameterUpgrade::set_value, at_minimum},
        {12, p_low_cut, ParameterUpgrade::set_active, 0.f},
        {12, p_high_cut, ParameterUpgrade::set_value, at_maximum},
        {12, p_high_cut, ParameterUpgrade::set_active, 0.f},
    },
    .adjust = [](OscillatorStorage& osc) { osc.p[p_morph].set_user_data(&osc); }, // it counts the tables
    .upgrade = [](OscillatorStorage& osc, int revision) {
        // Only slots with a single voice are changed; others keep the retrigger setting they have.
        if (revision <= 15 && osc.p[p_unison_voices].value.i == 1) osc.retrigger.value.b = true;
    },
};
// clang-format on

void WindowOscillator::start_note(const NoteStart& start)
{
    unison.set_voices(voices_of(start, std::min<int>(osc_storage->p[p_unison_voices].value.i, most_voices)));
    for (int i = 0; i < unison.voices; ++i) {
        voices[i] = {};
        // From zero, the voices are spread evenly over the cycle: four of them start at 0, 1/4,
        // 1/2 and 3/4.
        voices[i].phase = start.from_zero ? to_phase(double(i) / unison.voices) : storage->rand_u32();
        drift_noise[i].start(start.adrift);
    }
    cut_filters.start(*storage, values, osc_storage->p[p_low_cut], osc_storage->p[p_high_cut]);
}

// ---- Rendering

void WindowOscillator::render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth)
{
    lead_over_to(osc_storage->wt.number);
    // Voices add to the outputs, so these must be cleared first. While a wavetable isn't ready,
    // the filters below are fed silence.
    std::fill_n(output_left, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if (stereo) std::fill_n(output_right, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if (osc_storage->wt.ready && storage->window_wavetable.ready) {
        Course course{osc_storage->wt, storage->window_wavetable};
        course.next.window =
            limit_range(int_value(p_window), 0, std::min(last_window, course.windows.n_tables - 1));
        // Tables are not blended here. With 4 tables, a morph of 0.5 gives table 2, and 1 would
        // give 4 but is limited to 3.
        course.next.table =
            limit_range(int(float(course.waves.n_tables) * value(p_morph)), 0, course.waves.n_tables - 1);
        course.next.formant = formant();
        if (fm) modulate(course, fm_depth);
        render_voices(course, pitch, drift, stereo, fm);
    }
    cut_filters.process(output_left, stereo ? output_right : nullptr);
}

// The speed of the wave relative to the window, in 65536ths: a ratio of 2 gives 131072. The upper
// limit makes 2^31 at most, which fits the type; the lower one keeps it above zero.
std::uint32_t WindowOscillator::formant() const
{
    const TuningState::Centre centre = storage->tuning_centre();
    const float ratio = storage->note_to_pitch(centre.note + value(p_formant)) / centre.pitch;
    return std::max(1u, std::uint32_t(std::min(ratio, 32768.f) * 65536.f));
}

// The buffer first holds the smoothed depth, then is overwritten with the pitch factor. A negative
// factor runs the phase backwards. The limits keep the later conversion to 64-bit integers in
// range, and with -1e6f as first argument of max, a NaN becomes that limit too.
void WindowOscillator::modulate(Course& course, float fm_depth)
{
    fm_depth_lag.new_value(32.f * float(std::numbers::pi) * fm_depth * fm_depth * fm_depth);
    fm_depth_lag.process_block(course.modulation);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i)
        course.modulation[i] = std::min(std::max(-1e6f, 1.f + fm_source[i] * course.modulation[i]), 1e6f);
}

void WindowOscillator::render_voices(const Course& course, float pitch, float drift, bool stereo, bool fm)
{
    Parameter& detune = osc_storage->p[p_unison_detune];
    float spread = detune.apply_extended_range(value(p_unison_detune));
    if (detune.absolute) spread = semitones_of_absolute(spread, pitch);

    for (int i = 0; i < unison.voices; ++i) {
        const float note = pitch + unison.detune(i) * spread + drift_noise[i].step() * drift;
        // At most half a cycle for each sample, however high the note.
        const auto step = std::int64_t(std::min(cycles_per_sample(note), 0.5) * whole_cycle);
        // Four spare samples, as grains are written in groups of four from any start and can run
        // up to three past the block.
        alignas(16) float sound[BLOCK_SIZE_OVERSAMPLED + 4];
        if (fm)
            play<true>(voices[i], step, course, sound);
        else
            play<false>(voices[i], step, course, sound);

        // Pans with the centre a little louder than a straight line would give: side 0 gives 1 and
        // 1, side 1 gives 0 on the left and 1.5 on the right. In mono the side is 0.
        const float side = stereo ? unison.gain_right[i] - 1.f : 0.f, centre = 1.f - 0.25f * side * side;
        add(sound, unison.attenuation * (centre - 0.75f * side), output_left);
        if (stereo) add(sound, unison.attenuation * (centre + 0.75f * side), output_right);
    }
}

template <bool modulated>
void WindowOscillator::play(Voice& voice, std::int64_t step, const Course& course, float* out)
{
    // Another wavetable with fewer tables may have come since the grain began.
    if (voice.grain.table >= course.waves.n_tables) voice.grain.table = course.next.table;
    // Zeroed because a group of four may read phases that are not yet computed. What comes of them
    // lies past the grain's end.
    std::uint32_t phases[BLOCK_SIZE_OVERSAMPLED + 4] = {};
    int played = 0;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        // Kept in 64 bits to show when it leaves the cycle at either end. From 4294967000, a step
        // of 1000 gives 4294968000, which is stored as 704; the two differ, so a grain begins.
        const std::int64_t phase =
            voice.phase + (modulated ? std::int64_t(double(step) * course.modulation[i]) : step);
        voice.phase = phases[i] = std::uint32_t(phase);
        const bool begins = phase != voice.phase; // beyond an end of the window
        if (begins || voice.grain.table < 0) {
            // The old grain is played up to this sample before it is replaced. Playing in order
            // matters: the next grain overwrites the surplus samples of the one before.
            play_grain(voice.grain, step, course, phases, played, i, out);
            voice.grain = course.next;
            played = i;
        }
    }
    // The rest of the block. The grain stays in the voice and goes on in the next block.
    play_grain(voice.grain, step, course, phases, played, BLOCK_SIZE_OVERSAMPLED, out);
}

void WindowOscillator::play_grain(const Grain& grain, std::int64_t step, const Course& course,
                                  const std::uint32_t* phases, int from, int to, float* out)
{
    // Also keeps a voice that has no grain yet from looking up a negative table: its first grain
    // begins at sample 0, so nothing precedes it.
    if (from == to) return;
    const std::uint64_t formant = grain.formant;
    const TableReader window(course.windows, grain.window, step);
    // The halved copies are chosen by the unmodulated step, even under modulation.
    const TableReader wave(course.waves, grain.table, std::uint64_t(step) * formant >> 16);
    // The product stays below 2^63, and the cast wraps it into the wave's cycle. A formant of
    // 131072 plays the wave twice in each window, 32768 only its first half.
    auto wave_phase = [=](std::uint32_t phase) { return std::uint32_t(phase * formant >> 16); };
    for (int i = from; i < to; i += 4) {
        const std::uint32_t* const p = phases + i;
        const i4 w = sums(window.at(p[0]), window.at(p[1]), window.at(p[2]), window.at(p[3]));
        const i4 x = sums(wave.at(wave_phase(p[0])), wave.at(wave_phase(p[1])), wave.at(wave_phase(p[2])),
                          wave.at(wave_phase(p[3])));
        (to_float(w) * full_scale * (to_float(x) * full_scale)).store_unaligned(out + i);
    }
}
