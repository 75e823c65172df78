#pragma once

#include "common/dsp/rate_tables.h"
#include "common/tuning/mts_client.h"
#include "common/tuning/tunings.h"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

// The tuning of one instance: its scale and keyboard mapping, how they are applied, and the outside service.
//
// The editor and the patch loader change it while the audio thread plays. What that thread reads are single
// atomic values: a lookup during a change gives a pitch of the old or the new tuning, and nobody waits.
class TuningState : public RateTables
{
public:
    enum ApplicationMode
    {
        after_modulation = 0,
        at_midi_input = 1
    };

    TuningState();

    void set_samplerate(float rate); // keeps the tuning

    // ---- For every thread but the audio thread

    // Tunings are never null, and unchanging for whoever holds them.
    std::shared_ptr<const Tunings::Tuning> current_tuning() const;
    struct Selection
    {
        std::shared_ptr<const Tunings::Tuning> tuning;
        bool standard_scale, standard_mapping;
    };
    Selection chosen_tuning() const; // the user's, also while it is bypassed

    // Every choice ends the bypass. These two throw Tunings::TuningError, with nothing changed, when scale
    // and mapping can't be played together.
    void apply_scale(const Tunings::Scale&);
    void apply_keyboard_mapping(const Tunings::KeyboardMapping&);
    void reset_scale(); // resets a mapping that needs more degrees, too
    void reset_keyboard_mapping();
    void init_standard_tuning();
    void set_tuning_application_mode(int mode);
    void toggle_tuning_bypass();

    void connect_to_mts();
    void disconnect_from_mts();

    // ---- For every thread; written by the functions above

    std::atomic<bool> is_standard_tuning{true}, is_standard_scale{true}, is_standard_mapping{true};
    std::atomic<bool> tuning_bypassed{false};
    std::atomic<int> tuning_application_mode{at_midi_input};

    // The pitch of a note in the current scale, as a note of equal temperament; whatever the mode.
    float retuned_note(float note) const;

    int notes_in_scale() const { return scale_size; } // 12 in the standard scale

    // Intervals are measured from a note that no tuning moves: ratio = note_to_pitch(note +
    // interval) / pitch.
    struct Centre
    {
        float note, pitch;
    };
    Centre tuning_centre() const;

    MtsClient mts_client;
    std::atomic<bool> mts_connected{false};   // a master retunes this instance in place of its own tuning
    std::atomic<int> oddsound_retune_mode{0}; // 1: the service is asked at note-on only

    // Once for each control step, on the audio thread; true when the master came or went.
    bool poll_mts();

private:
    static Selection standard();
    const Selection& chosen() const { return tuning_bypassed ? held_by_bypass : current; }
    void choose(Selection);
    void select(Selection);
    bool retunes_engine() const;
    void choose_pitch_tables();

    mutable std::mutex change_mutex; // over both selections
    Selection current, held_by_bypass;

    std::array<std::atomic<float>, notes> retuned_notes; // entry i for note i - 256
    std::atomic<int> scale_size{12};
    std::atomic<Centre> reference;
    int mts_poll_counter = 0;
};
