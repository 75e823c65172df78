#pragma once

#include "common/dsp/rate_tables.h"
#include "common/tuning/mts_client.h"
#include "common/tuning/tunings.h"

#include <atomic>
#include <memory>

// The tuning of one instance: its scale and keyboard mapping, how they are applied, and the pitch tables.
class TuningState : public RateTables
{
public:
    enum ApplicationMode { after_modulation = 0, at_midi_input = 1 };

    Tunings::Tuning current_tuning; // built from the two below
    Tunings::Scale current_scale;
    Tunings::KeyboardMapping current_mapping;
    bool is_standard_tuning = true, is_standard_scale = true, is_standard_mapping = true;
    int tuning_application_mode = at_midi_input;
    float tuning_pitch = 32.f; // of the mapping's reference frequency
    float tuning_pitch_inverse = 1.f / 32.f;
    bool tuning_bypassed = false;

    std::unique_ptr<MtsClient> mts_client;
    std::atomic<bool> mts_connected{false};
    int mts_poll_counter = 0;
    int oddsound_retune_mode = 0; // 1: the service is asked at note-on only

    TuningState();

    void set_samplerate(float rate); // keeps the tuning

    // The first three throw Tunings::TuningError, with nothing changed, for a scale that can't be tuned to.
    bool apply_current_tuning();
    void apply_scale(const Tunings::Scale&);
    bool apply_keyboard_mapping(const Tunings::KeyboardMapping&);
    void reset_scale();
    bool reset_keyboard_mapping();
    bool init_standard_tuning();
    void set_tuning_application_mode(int mode);
    void toggle_tuning_bypass();

    void connect_to_mts();
    void disconnect_from_mts();
    bool poll_mts(); // once for each control step; true when the connection changed

private:
    void choose_pitch_tables();

    struct Saved
    {
        Tunings::Scale scale;
        Tunings::KeyboardMapping mapping;
        bool standard_tuning, standard_scale, standard_mapping;
    };
    Saved bypass_saved;
};
