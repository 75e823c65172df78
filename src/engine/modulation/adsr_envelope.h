#pragma once

#include "engine/modulation/local_values.h"
#include "engine/modulation/modulation_source.h"

// The amplitude or filter envelope of a voice. "Digital" follows curves of chosen shapes; "Analog" charges
// and discharges a capacitor.
class AdsrEnvelope final : public ModulationSource
{
public:
    // values: the voice's, by scene index. All must live as long as the envelope is used.
    void assign(SoundContext&, const ADSRStorage&, const ParameterValue* values);

    void attack() override;
    void release() override;
    void fast_release(); // within some 10 ms, whatever the settings
    void process_block() override;

    bool is_gated() const { return stage <= decay; } // not released yet
    bool has_ended() const { return ended && rest <= 0.f; }

private:
    enum Stage
    {
        attacking,
        decay, // and sustain, which it follows
        releasing,
        releasing_fast,
        idle
    };

    void start_release(Stage);
    float digital_level();
    float decay_toward_sustain();
    float fall(float rate);
    float analog_level();

    LocalValues local;
    const ADSRStorage* settings = nullptr;
    Stage stage = idle;
    bool ended = false;        // silent for the rest of the note
    float phase = 0.f;         // 0 to 1
    float release_level = 1.f; // where the release began
    float rest = 0.f;          // of what is struck anew: it would tick if it ended at once

    // The capacitor
    float charge = 0.f, last_charge = 0.f;
    bool discharges = false; // towards the sustain level, once it was full
};
