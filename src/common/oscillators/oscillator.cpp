/*
 * Takes a note from its start to finished blocks. init sets up the character filter and hands the
 * conditions of the start to the type's start_note; render_block then runs render_sound, the
 * character filter and the step fade in that order. A fade therefore leads over from sound that
 * was already filtered.
 */
#include "common/oscillators/oscillator.h"

#include "common/oscillators/recycled_memory.h"
#include "common/patch/patch.h"

#include <algorithm>
#include <utility>

void* Oscillator::operator new(std::size_t size)
{
    return recycled_memory::take(size);
}

void Oscillator::operator delete(void* memory, std::size_t size) noexcept
{
    recycled_memory::give_back(memory, size);
}

void Oscillator::init(float pitch, bool is_display, bool nonzero_init_drift)
{
    character_filter = {};
    if (has_character()) character_filter.init(storage->get_patch().character.value.i, storage->samplerate);
    start_note({.pitch = pitch,
                .is_display = is_display,
                .from_zero = is_display || osc_storage->retrigger.value.b,
                .adrift = nonzero_init_drift});
}

void Oscillator::lead_over_from(const Oscillator& before)
{
    steps.expect_another_after(before.output_left, before.output_right, BLOCK_SIZE_OVERSAMPLED);
}

void Oscillator::lead_over_to(int choice)
{
    const int before = std::exchange(last_choice, choice);
    // A new oscillator holds -1, so its first choice starts no fade; 3 followed by 35 does. The
    // outputs still hold the last block here, which is why this must run before they are cleared.
    if (before >= 0 && before != choice) lead_over_from(*this);
}

double Oscillator::first_phase(const NoteStart& start) const
{
    return start.from_zero ? 0. : storage->rand_01();
}

double Oscillator::cycles_per_sample(float note) const
{
    return storage->note_to_pitch(note) * midi_0_frequency * storage->dsamplerate_os_inv;
}

float Oscillator::semitones_of_absolute(float detuning, float pitch) const
{
    // Above 148 the pitch counts as 148, so the result stops changing there.
    return detuning * storage->note_to_pitch_inverse_ignoring_tuning(std::min(pitch, highest_pitch)) * 16.f /
           0.9443f;
}

void Oscillator::render_block(float pitch, float drift, bool stereo, bool fm, float fm_depth)
{
    const bool channels_differ = stereo && !is_mono();
    render_sound(pitch, drift, channels_differ, fm, fm_depth);
    if (channels_differ)
        character_filter.process_block(output_left, output_right, BLOCK_SIZE_OVERSAMPLED);
    else
        character_filter.process_block_mono(output_left, BLOCK_SIZE_OVERSAMPLED);
    if (steps.is_under_way())
        steps.process(output_left, channels_differ ? output_right : nullptr, BLOCK_SIZE_OVERSAMPLED);
    // Copied last, so that the right channel gets the left one filtered and faded.
    if (stereo && !channels_differ) std::copy_n(output_left, BLOCK_SIZE_OVERSAMPLED, output_right);
}
