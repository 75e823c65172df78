/*
 * Renders detuned voices as steps with straight falls between them, four voices at a time. In each
 * block render_sound() moves the lags on, sets the detuning and lets take_steps() add an impulse
 * for each step that is due. finish_steps() then makes the edges and subtracts the falls. It knows
 * just one slope for the block, so delay_pitch() and delay_slopes() first give back what would
 * fall too early. The voices keep their next times, levels and slopes from block to block.
 */
#include "common/oscillators/classic_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/parameters/control_types.h"

#include <algorithm>
#include <limits>

namespace
{
enum ClassicParameter
{
    p_shape,
    p_width1,
    p_width2,
    p_sub_mix,
    p_sync
};

constexpr double never = std::numeric_limits<double>::infinity();
constexpr float lost_in_cycle = 0.02005f; // 0.995 of the level is kept in a quarter of it
}

// clang-format off
constinit const OscillatorDescription ClassicOscillator::description = {
    .parameters = {
        {p_shape, "Shape", ct_percent_bipolar, {.value = 0.f}},
        {p_width1, "Width 1", ct_percent, {.value = 0.5f, .is_default = true}},
        {p_width2, "Width 2", ct_percent, {.value = 0.5f, .is_default = true}},
        {p_sub_mix, "Sub Mix", ct_percent, {.value = 0.f}},
        {p_sync, "Sync", ct_pitch_semitones_positive, {.value = 0.f}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.1f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices, {.value = 1.f}},
    },
};
// clang-format on

void ClassicOscillator::start_note(const NoteStart& start)
{
    // First, since first_step() and the loop below need the voices it sets up.
    start_voices(osc_storage->p[p_unison_voices].value.i, start);
    for (OnePoleLag<float>* lag : {&shape_lag, &width1_lag, &width2_lag, &sub_lag, &sync_lag}) {
        *lag = {};
        lag->set_rate(0.05f);
    }
    aim_lags();
    slope_changes = {};
    slopes = {};
    last_slope_change = -1;

    for (int first = 0; first < unison.voices; first += 4) {
        double due[4];
        // Places without a voice wait for infinity, so they are never due and their lanes add
        // nothing.
        for (int i = 0; i < 4; ++i) due[i] = first + i < unison.voices ? first_step(first + i, start) : never;
        voices[first / 4] = {.next_step = DueTimes(due), .next_start = DueTimes(due)};
    }
}

void ClassicOscillator::aim_lags()
{
    shape_lag.new_value(limit_range(value(p_shape), -1.f, 1.f));
    // Away from 0 and 1, so that some time passes between any two steps: otherwise edges would
    // fall together.
    width1_lag.new_value(limit_range(value(p_width1), 0.001f, 0.999f));
    width2_lag.new_value(limit_range(value(p_width2), 0.001f, 0.999f));
    sub_lag.new_value(limit_range(value(p_sub_mix), 0.f, 1.f));
    sync_lag.new_value(std::max(0.f, value(p_sync)));
}

void ClassicOscillator::render_sound(float note, float drift, bool stereo, bool fm, float fm_depth)
{
    const float pitch = std::min(note, highest_pitch);
    aim_lags();
    for (OnePoleLag<float>* lag : {&shape_lag, &width1_lag, &width2_lag, &sub_lag, &sync_lag}) lag->process();
    set_detuning(pitch, drift);

    const float samples = samples_per_cycle(pitch);
    NoteClock clock(samples, fm ? fm_source : nullptr, fm_depth);
    StepBuffer steps = begin_steps(stereo);
    take_all_steps(clock, steps);

    // Between its steps the wave falls, always as fast as without frequency modulation: so a sawtooth carries
    // a trace of its modulator, which belongs to its sound.
    const float fall = 1.f / samples;
    // slopes must still be those of the last block here, so this comes before all_slopes(). A new
    // note has slopes of 0, so whatever last_fall holds from the one before has no effect.
    delay_pitch(steps, fall - last_fall);
    last_fall = fall;
    if (last_slope_change >= 0) delay_slopes(steps, fall);
    slopes = all_slopes(stereo);
    // In sync the wave runs through its cycles faster than the note, so the integrator's loss goes
    // by the raised pitch.
    const float synced_samples = sync_lag.value > 0.f ? samples_per_cycle(pitch + sync_lag.value) : samples;
    finish_steps(steps, kept_by_integrator(synced_samples, lost_in_cycle),
                 {fall * slopes.left, fall * slopes.right});
}

// The voices lie between the channels with their slopes as with their steps: else one side would fall more
// than it rises.
StepGains ClassicOscillator::all_slopes(bool stereo) const
{
    GainsOf<f4> slopes = {f4::zero(), f4::zero()};
    for (int i = 0; i < unison.voices; i += 4) {
        const GainsOf<f4> gains = gains_of_four(i, stereo);
        slopes.left += voices[i / 4].slope * gains.left;
        slopes.right += voices[i / 4].slope * gains.right;
    }
    return {sum(slopes.left), sum(slopes.right)};
}

// Only the chosen voices get the new time, which was a float. The others keep their doubles and so
// their exact tuning.
void ClassicOscillator::DueTimes::move(f4 chosen, f4 to)
{
    first = select(wide_mask(chosen), to_double(to), first);
    // The upper two lanes are brought down first, as only the lower two are widened.
    last = select(wide_mask(high_lanes(chosen, chosen)), to_double(high_lanes(to, to)), last);
}

void ClassicOscillator::DueTimes::pass(double block, f4 put_off)
{
    // Times count from the start of a block, so its length comes off. A voice due at 0.9, put off
    // by 0.5 in a block of 1.2 cycles, is next due at 0.2.
    first += to_double(put_off) - block;
    last += to_double(high_lanes(put_off, put_off)) - block;
}

// The wave in this block. Its steps are numbered from 1.
struct ClassicOscillator::Wave
{
    f4 start;                 // the level that the first step leads to
    f4 second, third, fourth; // the heights of the others
    f4 width1, width2;
    f4 fall; // in a cycle of the note

    // With shape and sub at 0 only the first and third steps have a height: a sawtooth that starts
    // at 0.5 and falls by 1 in a cycle. Shape at -1 has no fall and gives a pulse with steps of
    // -1, 1 and -1. Shape at 1 gives four rises of 1 and a fall of 2 in a cycle, an octave higher.
    // Sub at 1 leaves only the second and fourth steps, -1 and 1, once in two cycles.
    Wave(float shape, float sub, float width1, float width2)
        : start(((width1 - 1.f) * shape + 0.5f * (shape + 1.f)) * (1.f - sub) + 0.5f * (2.f - width2) * sub),
          second(shape * (1.f - sub) - sub), third(1.f - sub), fourth(shape * (1.f - sub) + sub),
          width1(width1), width2(width2), fall((shape + 1.f) * (1.f - sub))
    {
    }
};

void ClassicOscillator::take_all_steps(NoteClock& clock, StepBuffer& out)
{
    // The second width runs to 2, as it divides two cycles of the note.
    const Wave wave(shape_lag.value, sub_lag.value, width1_lag.value, 2.f * width2_lag.value);
    CollectedSteps steps(out);
    for (int first = 0; first < unison.voices; first += 4) take_steps(first, wave, clock, steps);
    steps.write();
}

void ClassicOscillator::take_steps(int first, const Wave& wave, NoteClock& clock, CollectedSteps& steps)
{
    FourVoices& v = voices[first / 4];
    const bool synced = sync_lag.value > 0.f;
    const f4 end = clock.cycles(), first_start = synced ? v.next_start.in_block() : f4(float(never));
    f4 origin = v.next_step.in_block(), passed = f4::zero(); // since then: the first step, or the last start
    f4 starts_passed = f4::zero(), starts_anew = f4::zero();

    // When nothing is due in the group, the cycle lengths aren't needed and its times just move
    // on.
    if (any(min(origin, first_start) < end)) {
        const f4 cycle = cycle_lengths(first, sync_lag.value), slope = wave.fall / cycle,
                 reference_cycle = synced ? cycle_lengths(first, 0.f) : cycle;
        const GainsOf<f4> gains = gains_of_four(first, steps.stereo());
        // Each round takes at most one step of each voice, and voices that are done add zeros
        // until the last is. Every share and cycle is above 0, so the rounds come to an end.
        while (true) {
            f4 time = origin + passed;
            if (synced) {
                // A start counts only if it comes before the voice's next step. If both are due
                // together, as when a note begins, the step goes first and the start follows in
                // the next round, with a first step of about 0.
                const f4 start = first_start + starts_passed, begins = start < min(time, end);
                // last_level looks ahead to the next step, but the wave is cut off sooner and
                // hasn't fallen so far. With a slope of 1, a step at 0.9 and a start at 0.7, it is
                // 0.2 higher.
                v.last_level += begins & ((time - start) * v.slope);
                v.odd = select(begins, f4::zero(), v.odd);
                v.late = select(begins, f4::zero(), v.late);
                time = select(begins, start, time);
                origin = select(begins, start, origin);
                passed = select(begins, f4::zero(), passed);
                // The wave spans two cycles, so it starts anew after two cycles of the voice
                // without sync.
                starts_passed += begins & (2.f * reference_cycle);
                starts_anew = starts_anew | begins;
            }
            const f4 due = time < end;
            if (!any(due)) break;

            // The first step leads to a fixed level, not by a fixed height. So it makes up for any
            // change of shape or width since the last one, and errors can't pile up.
            const f4 height = select(v.odd, select(v.late, wave.fourth, wave.second),
                                     select(v.late, wave.third, wave.start - v.last_level));
            // The mask comes before the clock, as voices without a step may hold infinity. A time
            // below 0 counts as the start of the block.
            const f4 samples = clock.samples_at(max(time & due, f4::zero()));
            steps.add(samples, height, gains, due);
            change_slopes(samples, due & (slope - v.slope), gains);
            v.slope = select(due, slope, v.slope);

            // The widths hold from the first step to the fourth: only then do the four shares add
            // up to two cycles, even while a control moves.
            const f4 goes_on = v.odd | v.late; // or a cycle begins
            v.width1 = select(goes_on, v.width1, wave.width1);
            v.width2 = select(goes_on, v.width2, wave.width2);
            // With widths of 0.3 and 1.2 the shares are 0.36, 0.56, 0.24 and 0.84, which make 2.
            const f4 share =
                select(v.odd, 1.f - v.width1, v.width1) * // of the cycle, until the step after this
                select(v.odd ^ v.late, 2.f - v.width2, v.width2);
            v.last_level += due & (height - share * wave.fall);
            passed += due & (share * cycle);
            // The two masks count the steps, late changing on every second one. It must come
            // first, as it needs odd from before the step.
            v.late = v.late ^ (due & v.odd);
            v.odd = v.odd ^ due;
        }
    }
    // The new origin has to be in place before pass(), which adds the time passed since then.
    if (any(starts_anew)) v.next_step.move(starts_anew, origin);
    v.next_step.pass(end.first(), passed);
    if (synced) v.next_start.pass(end.first(), starts_passed);
}

void ClassicOscillator::change_slopes(f4 samples, f4 changes, GainsOf<f4> gains)
{
    if (!any(abs(changes) > f4::zero())) return; // most voices go on as they were
    std::int32_t sample[4];
    alignas(16) float left[4], right[4];
    to_int_truncated(samples).store_unaligned(sample);
    (changes * gains.left).store(left);
    (changes * gains.right).store(right);
    for (int i = 0; i < 4; ++i) {
        // The slope changes at the middle of the impulse, where the edge is. This may lie in the
        // next block. Voices that aren't due add 0 at sample 0.
        const int place = sample[i] + Impulse::length / 2;
        slope_changes.left[place] += left[i];
        slope_changes.right[place] += right[i];
        last_slope_change = std::max(last_slope_change, place);
    }
}

// Impulses reach their middle late, and until then the wave falls as in the last block. Else it would end far
// beside its middle when the pitch of a synced, steep one leaps.
void ClassicOscillator::delay_pitch(StepBuffer& steps, float steeper)
{
    // The two lines below cover just these six samples: a whole group of four and half of another.
    static_assert(Impulse::length / 2 == 6);
    const auto give_back = [](float* to, float too_much) {
        (f4::load(to) + too_much).store(to);
        (f4::load(to + 4) + f4(too_much, too_much, 0.f, 0.f)).store(to + 4);
    };
    // If the fall goes from 0.01 to 0.02 at a slope of 1, each of the six samples gets 0.01 back
    // and falls by 0.01 as before.
    give_back(steps.left, slopes.left * steeper);
    if (steps.stereo) give_back(steps.right, slopes.right * steeper);
}

// The wave falls with the new slopes throughout the block: where that is too early, it is given back.
void ClassicOscillator::delay_slopes(StepBuffer& steps, float fall)
{
    const auto give_back = [=, this](const float* changes, float* to) {
        f4 all = f4::zero();
        for (int i = 0; i <= last_slope_change; i += 4) all += f4::load(changes + i);
        // Changes past the end of the block count too, as the slopes that finish_steps() subtracts
        // already contain them.
        f4 to_come = sum(all);
        for (int i = 0; i <= std::min(last_slope_change, BLOCK_SIZE_OVERSAMPLED - 1); i += 4) {
            // What is still to come after each sample. A single change of 0.5 at place 10 gives
            // samples 0 to 9 half of the fall back, and none from 10 on.
            const f4 still = to_come - running_sum(f4::load(changes + i));
            (f4::load(to + i) + fall * still).store(to + i);
            to_come = last_lane_everywhere(still);
        }
    };
    give_back(slope_changes.left, steps.left);
    if (steps.stereo) give_back(slope_changes.right, steps.right);
    // Both channels move on, even in mono, where change_slopes() fills the right one as well.
    // Otherwise old changes would turn up once the scene is wide.
    for (float* changes : {slope_changes.left, slope_changes.right}) {
        std::copy_n(changes + BLOCK_SIZE_OVERSAMPLED, Impulse::length, changes);
        std::fill_n(changes + Impulse::length, BLOCK_SIZE_OVERSAMPLED, 0.f);
    }
    // Below 0 if all changes lay in this block. Otherwise it is the place of the last one in the
    // next, which keeps delay_slopes() running there without new steps.
    last_slope_change -= BLOCK_SIZE_OVERSAMPLED;
}
