#include "common/oscillators/wavetable_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/oscillators/dense_steps.h"
#include "common/parameters/control_types.h"

#include <algorithm>
#include <limits>

namespace
{
enum WavetableParameter
{
    p_morph,
    p_skew_vertical,
    p_saturate,
    p_formant,
    p_skew_horizontal
};

constexpr float lost_in_cycle = 0.0402f; // 0.99 of the level is kept in a quarter of it
constexpr int endless = 7;               // that many passes or more

// The halved copy that leaves about one to two output samples for each of its own.
int mip_level_for(int size, float samples_per_cycle)
{
    const float samples_per_step = samples_per_cycle / float(size);
    int level = 0;
    while (level < 6 && samples_per_step * float(1 << level) < 0.9f && size >= 8 << level) ++level;
    return level;
}

// Smaller tables are played as four steps, too.
int steps_of(int size, int mip_level)
{
    return std::max(4, size >> mip_level);
}
}

// What the voices of one block share.
struct WavetableOscillator::Course
{
    const WavetableData& tables;
    float samples_per_cycle;
    float position, position_slope; // among the tables, for each cycle
    float formant;
    float skew_v, saturate, skew_h;
};

// ---- Set-up

// clang-format off
constinit const OscillatorDescription WavetableOscillator::description = {
    .parameters = {
        {p_morph, "Morph", ct_counted_set_position, {.value = 0.f}},
        {p_skew_vertical, "Skew Vertical", ct_percent_bipolar, {.value = 0.f}},
        {p_saturate, "Saturate", ct_percent, {.value = 0.f}},
        {p_formant, "Formant", ct_pitch_semitones_positive, {.value = 0.f}},
        {p_skew_horizontal, "Skew Horizontal", ct_percent_bipolar, {.value = 0.f}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.1f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices_wavetable, {.value = 1.f}},
    },
    .adjust = [](OscillatorStorage& osc) { osc.p[p_morph].set_user_data(&osc); }, // it counts the tables
};
// clang-format on

void WavetableOscillator::start_note(const NoteStart& start)
{
    const bool slices = osc_storage->wt.flags & WavetableHeader::one_shot_sample;
    passes = osc_storage->p[p_unison_voices].value.i;
    start_voices(slices ? 1 : passes, start);
    for (int i = 0; i < unison.voices; ++i) {
        voices[i] = {};
        voices[i].osc_state = first_phase(start);
    }
    for (OnePoleLag<float>* lag : {&morph_lag, &skew_v_lag, &saturate_lag, &skew_h_lag}) {
        *lag = {};
        lag->set_rate(0.05f);
    }
    aim_lags();
    last_position = position();
    slice = int(last_position) - 1; // the first cycle moves on to it
    table_size = osc_storage->wt.size;
}

void WavetableOscillator::aim_lags()
{
    const float saturate = limit_range(value(p_saturate), 0.f, 1.f);
    morph_lag.new_value(limit_range(value(p_morph), 0.f, 1.f));
    skew_v_lag.new_value(limit_range(value(p_skew_vertical), -1.f, 1.f));
    saturate_lag.new_value(-8.f * saturate * saturate * saturate);
    skew_h_lag.new_value(limit_range(value(p_skew_horizontal), -1.f, 1.f));
}

// Never quite the last table: it is reached from the one before.
float WavetableOscillator::position() const
{
    return float(std::max(0, osc_storage->wt.n_tables - 1)) * 0.99999f * morph_lag.value;
}

// ---- Rendering

// Another wavetable may come while the note sounds: each voice goes on at the same place in its cycle.
void WavetableOscillator::follow_table(float samples_per_cycle)
{
    const Wavetable& wt = osc_storage->wt;
    last_position = std::min(last_position, float(wt.n_tables - 1));
    if (wt.size == table_size) return;
    for (int i = 0; i < unison.voices; ++i) {
        Voice& voice = voices[i];
        const float place = float(voice.state) / float(steps_of(table_size, voice.mip_level));
        voice.mip_level = mip_level_for(wt.size, samples_per_cycle);
        voice.state = int(place * float(steps_of(wt.size, voice.mip_level)));
    }
    table_size = wt.size;
}

// False when the slices of a sample have been played.
bool WavetableOscillator::begin_cycle(Voice& voice, const Course& course)
{
    voice.mip_level = mip_level_for(course.tables.size, course.samples_per_cycle);
    voice.formant = course.formant;
    voice.skew_h = course.skew_h;

    if (!(course.tables.flags & WavetableHeader::one_shot_sample)) return true;
    if (++slice <= course.tables.n_tables - WavetableData::silent_tables) return true;
    slice = 0;
    if (passes < endless) --passes;
    if (passes > 0) return true;
    voice.osc_state = std::numeric_limits<double>::infinity();
    return false;
}

// The steps of one cycle.
struct WavetableOscillator::Staircase
{
    // The cycle's length is in cycles of the played note.
    Staircase(const Voice&, float cycle, int slice, const Course&);

    bool is_settled() const { return !bent && mix_slope == 0.f && size >= 4; }
    f4 settled_levels(int step) const; // of four steps
    f4 levels(int step, f4 times) const;

    const int size, count; // of the table, and of the steps
    const float length;    // of a step that isn't skewed
    const float rest;      // that the last step lasts longer
    const f4 skew_v, saturate;
    const bool bent;
    const float *lower, *upper; // the tables
    float mix, mix_slope;       // of the upper one, for each cycle of the note

private:
    f4 load(const float* table, int step) const;
};

inline WavetableOscillator::Staircase::Staircase(const Voice& voice, float cycle, int slice,
                                                 const Course& course)
    : size(course.tables.size >> voice.mip_level), count(steps_of(course.tables.size, voice.mip_level)),
      length(cycle * voice.formant / float(count)), rest(cycle * (1.f - voice.formant)),
      skew_v(course.skew_v), saturate(course.saturate), bent(course.skew_v != 0.f || course.saturate != 0.f)
{
    // What lies beyond these two tables has to wait for the next block.
    const bool slices = course.tables.flags & WavetableHeader::one_shot_sample;
    mix_slope = slices ? 0.f : course.position_slope;
    const float start = slices ? float(slice) : course.position;
    const float now = start + mix_slope * float(voice.osc_state);
    const int table = std::clamp(int(now), 0, std::max(0, course.tables.n_tables - 2));
    lower = course.tables.table_f32(voice.mip_level, table);
    upper = course.tables.table_f32(voice.mip_level, table + 1);
    mix = start - float(table);
}

inline f4 WavetableOscillator::Staircase::settled_levels(int step) const
{
    const f4 a = f4::load_unaligned(lower + step), b = f4::load_unaligned(upper + step);
    return clamp(a + std::clamp(mix, 0.f, 1.f) * (b - a), -1.f, 1.f);
}

inline f4 WavetableOscillator::Staircase::levels(int step, f4 times) const
{
    const f4 a = load(lower, step), b = load(upper, step);
    f4 level = a + clamp(mix + mix_slope * times, 0.f, 1.f) * (b - a);
    if (bent) {
        level = level - skew_v * level * level + skew_v;
        level = level + saturate * (level * level * level - level);
    }
    return clamp(level, -1.f, 1.f);
}

inline f4 WavetableOscillator::Staircase::load(const float* table, int step) const
{
    if (size >= 4) return f4::load_unaligned(table + step);
    return select(float(step) + f4(0.f, 1.f, 2.f, 3.f) < 2.f, table[0], table[size - 1]);
}

void WavetableOscillator::render_voices(NoteClock& clock, StepBuffer& out, const Course& course)
{
    DenseSteps steps(out);
    alignas(16) float cycles[max_voices]; // all of them first, as no voice has to wait for its own then
    for (int i = 0; i < unison.voices; i += 4) cycle_lengths(i, 0.f, shortest_in_hertz).store(cycles + i);
    for (int i = 0; i < unison.voices; ++i) {
        Voice& voice = voices[i];
        if (voice.osc_state < clock.cycles()) {
            steps.set_gains(gains_of(i, out.stereo));
            do {
                if (voice.state == 0 && !begin_cycle(voice, course)) break;
            } while (play_cycle(voice, cycles[i], course, clock, steps));
        }
        voice.osc_state = std::max(0., voice.osc_state - clock.cycles());
    }
    steps.finish();
}

// As far as the block goes. True when it goes on after this cycle.
bool WavetableOscillator::play_cycle(Voice& voice, float cycle, const Course& course, NoteClock& clock,
                                     DenseSteps& steps)
{
    const Staircase staircase(voice, cycle, slice, course);
    const auto levels = [=](int step, f4 times) { return staircase.levels(step, times); };
    const auto settled_levels = [=](int step, f4) { return staircase.settled_levels(step); };
    if (voice.skew_h != 0.f || clock.is_modulated())
        play_unevenly(voice, staircase, clock, steps);
    else if (staircase.is_settled()) // as most are: this takes a quarter less
        play_evenly(voice, staircase, clock, steps, settled_levels);
    else
        play_evenly(voice, staircase, clock, steps, levels);
    if (voice.state == staircase.count) {
        voice.state = 0;
        voice.osc_state += staircase.rest;
    }
    return voice.osc_state < clock.cycles();
}

// Steps of the same length.
template <class Levels>
void WavetableOscillator::play_evenly(Voice& voice, const Staircase& staircase, NoteClock& clock,
                                      DenseSteps& steps, Levels levels_at)
{
    const float time = float(voice.osc_state), length = staircase.length;
    const float due = (clock.cycles() - time) / length; // endless for the shortest formants
    int played = std::min(staircase.count - voice.state, DenseSteps::most);
    if (due < float(played)) played = 1 + int(due);
    int step = voice.state;
    f4 last_level = voice.last_level, times = time + length * f4(0.f, 1.f, 2.f, 3.f);
    steps.add_evenly(clock.sample_at(time), clock.sample_at(length), played, [=]() mutable {
        const f4 levels = levels_at(step, times), before = shift_in(last_level, levels);
        last_level = last_lane_everywhere(levels);
        times += 4.f * length;
        step += 4;
        return levels - before;
    });
    voice.state += played;
    voice.osc_state += double(played) * double(length); // not rounded, or the pitch would waver
    voice.last_level = levels_at(voice.state - 1, time + float(played - 1) * length).first();
}

void WavetableOscillator::play_unevenly(Voice& voice, const Staircase& staircase, NoteClock& clock,
                                        DenseSteps& steps)
{
    const f4 block_end = clock.cycles(), four(0.f, 1.f, 2.f, 3.f);
    f4 time = float(voice.osc_state), last_level = voice.last_level;
    for (int step = voice.state;; step += 4) { // four at a time
        const f4 x = (float(step) + four + 0.5f) * (1.f / float(staircase.count));
        const f4 skewed = 1.f + voice.skew_h * (x * (x - 1.f) * (x + x - 1.f));
        const f4 ends = running_sum(staircase.length * skewed), times = time + shift_lanes<1>(ends);
        const f4 levels = staircase.levels(step, times), before = shift_in(last_level, levels);
        const f4 due = (times < block_end) & (four < float(staircase.count - step));
        const int played = lane_bits(due) == 15 ? 4 : count(due);
        steps.add(clock.samples_at(times), levels - before, played);

        if (played < 4) {
            voice.state = step + played;
            voice.osc_state = lane(times, played);
            voice.last_level = lane(before, played);
            break;
        }
        last_level = last_lane_everywhere(levels);
        time += last_lane_everywhere(ends);
    }
}

void WavetableOscillator::render_sound(float note, float drift, bool stereo, bool fm, float fm_depth)
{
    lead_over_to(osc_storage->wt.number);
    const float pitch = std::min(note, highest_pitch), samples = samples_per_cycle(pitch);
    aim_lags();
    for (OnePoleLag<float>* lag : {&morph_lag, &skew_v_lag, &saturate_lag, &skew_h_lag}) lag->process();
    set_detuning(pitch, drift);

    StepBuffer steps = begin_steps(stereo);
    if (osc_storage->wt.ready) {
        follow_table(samples);
        NoteClock clock(samples, fm ? fm_source : nullptr, fm_depth);
        const float next_position = position(), formant = value(p_formant);
        const Course course{.tables = osc_storage->wt,
                            .samples_per_cycle = samples,
                            .position = last_position,
                            .position_slope = (next_position - last_position) / clock.cycles(),
                            .formant = formant > 0.f ? std::min(1.f, ratio(-formant)) : 1.f, // odd scales
                            .skew_v = 0.5f * skew_v_lag.value,
                            .saturate = saturate_lag.value,
                            .skew_h = 10.3923048f * skew_h_lag.value}; // its curve then swings by 1
        render_voices(clock, steps, course);
        last_position = next_position;
    }
    finish_steps(steps, kept_by_integrator(samples, lost_in_cycle));
}
