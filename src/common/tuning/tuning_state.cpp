/*
 * Keeps the chosen scale and mapping and turns them into values that the audio thread can look up.
 * A change first builds a Tuning, which may throw while nothing has changed; choose then ends the
 * bypass, select fills the tables, and choose_pitch_tables decides whether the engine follows
 * them. The mutex guards the two selections, while the lookups read atomics without it. A master
 * of the outside service overrides the own tuning in the engine.
 */
#include "common/tuning/tuning_state.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
// Note 60 is five octaves above note 0: 2 to the power of 60 / 12 is 32.
constexpr TuningState::Centre middle_c{60.f, 32.f};

std::shared_ptr<const Tunings::Tuning> build(const Tunings::Scale& scale,
                                             const Tunings::KeyboardMapping& mapping)
{
    return std::make_shared<const Tunings::Tuning>(scale, mapping);
}
}

TuningState::TuningState() : reference(middle_c)
{
    select(standard());
}

TuningState::Selection TuningState::standard()
{
    return {std::make_shared<const Tunings::Tuning>(), true, true};
}

void TuningState::set_samplerate(float rate)
{
    const std::lock_guard lock(change_mutex);
    set_rate(rate);
    // Fills the tables again without ending a bypass, which choose would do.
    select(current);
}

std::shared_ptr<const Tunings::Tuning> TuningState::current_tuning() const
{
    const std::lock_guard lock(change_mutex);
    return current.tuning;
}

TuningState::Selection TuningState::chosen_tuning() const
{
    const std::lock_guard lock(change_mutex);
    return chosen();
}

void TuningState::apply_scale(const Tunings::Scale& scale)
{
    const std::lock_guard lock(change_mutex);
    // The mapping comes from chosen(), so a bypassed one is kept rather than the standard one that
    // sounds meanwhile.
    choose({build(scale, chosen().tuning->mapping), false, chosen().standard_mapping});
}

void TuningState::apply_keyboard_mapping(const Tunings::KeyboardMapping& mapping)
{
    const std::lock_guard lock(change_mutex);
    choose({build(chosen().tuning->scale, mapping), chosen().standard_scale, false});
}

void TuningState::reset_scale()
{
    const std::lock_guard lock(change_mutex);
    Selection next = standard();
    if (!chosen().standard_mapping) {
        try {
            // Assigned only if the build succeeds; otherwise next stays standard in both parts. A
            // map of 7 keys with a formal octave of 19 degrees, for example, can't be played on 12
            // notes.
            next = {build(next.tuning->scale, chosen().tuning->mapping), true, false};
        } catch (const Tunings::TuningError&) {
            // The mapping was made for a larger scale.
        }
    }
    choose(next);
}

void TuningState::reset_keyboard_mapping()
{
    const std::lock_guard lock(change_mutex);
    choose({build(chosen().tuning->scale, {}), chosen().standard_scale, true});
}

void TuningState::init_standard_tuning()
{
    const std::lock_guard lock(change_mutex);
    choose(standard());
}

// The caller holds change_mutex, which can't be locked twice. The selection comes by value, so
// clearing held_by_bypass can't take its tuning away.
void TuningState::choose(Selection next)
{
    tuning_bypassed = false;
    held_by_bypass = {};
    select(std::move(next));
}

void TuningState::toggle_tuning_bypass()
{
    const std::lock_guard lock(change_mutex);
    if (tuning_bypassed)
        select(std::exchange(held_by_bypass, {}));
    else {
        // Must be saved before select overwrites current.
        held_by_bypass = current;
        select(standard());
    }
    tuning_bypassed = !tuning_bypassed;
}

void TuningState::set_tuning_application_mode(int mode)
{
    // Every other number counts as at_midi_input.
    tuning_application_mode = mode == after_modulation ? after_modulation : at_midi_input;
    choose_pitch_tables();
}

void TuningState::select(Selection next)
{
    current = std::move(next);
    const Tunings::Tuning& tuning = *current.tuning;

    // Far outside of hearing a scale may leave the range that equal temperament has;
    // the engine need not follow.
    std::array<double, notes> pitches;
    for (int i = 0; i < notes; ++i) {
        const double octaves = std::clamp(tuning.log_pitch_table[i], -256. / 12., 255. / 12.);
        // Entry 316 is note 60: in the standard tuning 5 octaves, so a pitch of 32 and a retuned
        // note of 60.
        pitches[i] = std::exp2(octaves);
        retuned_notes[i] = float(12. * octaves);
    }
    set_pitches(pitches);
    scale_size = tuning.scale.note_count;
    // Keeps the index below within 0 to 511, as a mapping may name any reference note.
    const int centre = std::clamp(tuning.mapping.reference_note, -256, 255);
    reference = Centre{float(centre), float(pitches[centre + 256])};

    // These must be written before choose_pitch_tables, which reads is_standard_tuning by way of
    // retunes_engine.
    is_standard_scale = current.standard_scale;
    is_standard_mapping = current.standard_mapping;
    is_standard_tuning = current.standard_scale && current.standard_mapping;
    choose_pitch_tables();
}

bool TuningState::retunes_engine() const
{
    return !is_standard_tuning && tuning_application_mode == after_modulation && !mts_connected;
}

// The control step may change its part of the answer meanwhile: the last to write has seen all parts.
void TuningState::choose_pitch_tables()
{
    bool chosen;
    // If a master appears during follow_tuning(true), the second answer is false and another round
    // puts it right.
    do follow_tuning(chosen = retunes_engine());
    while (chosen != retunes_engine());
}

float TuningState::retuned_note(float note) const
{
    const float place = std::clamp(note + 256.f, 0.f, float(notes - 1));
    // Leaves room for the upper neighbour. Note 60.5 is place 316.5, halfway between entries 316
    // and 317; place 511 uses entry 510 with a fraction of 1.
    const int below = std::min(int(place), notes - 2);
    const float fraction = place - float(below);
    return (1.f - fraction) * retuned_notes[below].load(std::memory_order_relaxed) +
           fraction * retuned_notes[below + 1].load(std::memory_order_relaxed);
}

TuningState::Centre TuningState::tuning_centre() const
{
    return retunes_engine() ? reference.load() : middle_c;
}

void TuningState::connect_to_mts()
{
    disconnect_from_mts();
    mts_client.connect();
    // Being connected isn't enough: without a master the own tuning stays in force.
    mts_connected = mts_client.has_master();
    choose_pitch_tables();
}

void TuningState::disconnect_from_mts()
{
    mts_client.disconnect();
    mts_connected = false;
    choose_pitch_tables();
}

bool TuningState::poll_mts()
{
    // Asks at every 1024th call only; calls while disconnected aren't counted.
    if (!mts_client.is_connected() || ++mts_poll_counter % 1024) return false;
    const bool connected = mts_client.has_master();
    const bool changed = mts_connected.exchange(connected) != connected;
    // A disconnect after the question above may have had its false overwritten by the older
    // answer.
    if (!mts_client.is_connected()) mts_connected = false; // disconnected meanwhile
    choose_pitch_tables();
    return changed;
}
