#pragma once

#include "common/patch/records.h"

#include <memory>
#include <string>
#include <vector>

class OvrinStorage;

// The instance's own clipboard: a scene, an oscillator or an LFO, as often as wanted into any place of the
// same kind. For the UI thread.
class Clipboard
{
public:
    enum Kind
    {
        nothing,
        whole_scene,
        oscillator,
        lfo,
        oscillator_with_modulation // kept as an oscillator
    };

    explicit Clipboard(OvrinStorage& storage) : storage(storage) {}

    int type() const { return kind; }

    // index: of the oscillator or LFO in its scene.
    void copy(int kind, int scene, int index);
    void paste(int kind, int scene, int index); // nothing happens unless this kind was copied

private:
    struct ParameterCopy
    {
        explicit ParameterCopy(const Parameter&, int first_id);
        void write_to(Parameter&) const;

        int offset; // from the first parameter of the copied part
        ParameterValue value;
        bool temposync, extend_range, absolute, deactivated;
        bool porta_const_rate, porta_gliss, porta_retrigger;
        int porta_curve, deform_type;
    };

    struct OscillatorCopy
    {
        OscillatorExtraData extra;
        std::unique_ptr<Wavetable> table; // null: none was copied
        std::string table_name;
    };

    std::unique_ptr<Wavetable> copy_table(const OscillatorCopy&) const;
    void copy_oscillator(const OscillatorStorage&, OscillatorCopy&, bool with_table);
    void paste_table(OscillatorStorage&, const OscillatorCopy&, std::unique_ptr<Wavetable>&);
    void copy_routings(const Parameter& first, int scene, bool all);
    void paste_routings(const Parameter& first, int scene);

    OvrinStorage& storage;
    int kind = nothing;
    std::vector<ParameterCopy> parameters;
    // Their destinations count from the first parameter.
    std::vector<ModulationRouting> scene_routings, voice_routings;
    OscillatorCopy oscillators[n_oscs];
    std::vector<StepSequencerStorage> step_sequences; // of all LFOs, or of the one copied when it uses it
    std::vector<MSEGStorage> msegs;
    int mono_voice_priority = 0, hardclip_mode = 0; // of the scene
};
