#pragma once

#include "common/dsp/block_size.h"
#include "common/parameters/declaration.h"
#include "common/patch/records.h"

#include <memory>
#include <span>

class OvrinStorage;

// One effect of a slot: processes stereo blocks of 32 samples in place.
// Instances without storage and values only declare the parameters of their slot and touch nothing else.
class Effect
{
public:
    static constexpr int never = -1; // ringout_blocks: always processes

    struct Heading
    {
        const char* text;
        int row; // of the panel, 10 pixels each
    };

    float meter_values[24] = {}; // left and right of each meter
    bool ui_invalidated = false; // asks the editor to rebuild the panel

    // values: the patch's global values, indexed by parameter id.
    Effect(OvrinStorage* storage, FxStorage* slot, const ParameterValue* values)
        : storage(storage), slot(slot), values(values)
    {
    }
    virtual ~Effect() = default;

    virtual const char* type_name() const = 0;
    virtual void init() {} // silent, with the first coefficients
    virtual void reset() { init(); }
    virtual void after_reload() {}

    virtual void process(float* left, float* right) = 0;
    virtual void process_controls_only() {} // keeps modulators moving while no audio is processed
    virtual int ringout_blocks() const { return never; }

    // How a slot runs its effect: skips the audio once the input has been silent for ringout_blocks, and
    // keeps invalid numbers out of the effect and of what follows it. Returns whether there may be output.
    bool process_with_ringout(float* left, float* right, bool input_active);

    // Set-up and panel, from the type's tables.
    void init_ctrltypes();
    void set_default_values();
    void apply_revision_fixups(int patch_revision, int current_revision);
    const char* group_name(int group) const; // null where there is no heading
    int group_name_row(int group) const;
    virtual int vu_meter_type(int) const { return 0; }
    virtual int vu_meter_row(int meter) const { return meter; }

protected:
    virtual std::span<const ParameterDeclaration> parameters() const { return {}; }
    virtual std::span<const ParameterUpgrade> upgrades() const { return {}; }
    virtual std::span<const Heading> headings() const { return {}; }
    virtual void attach_functions() {} // dynamic names and deactivation, after the types are set

    // The value of this block.
    float value(int parameter) const { return values[slot->p[parameter].id].f; }
    int int_value(int parameter) const { return values[slot->p[parameter].id].i; }
    float limited_value(int parameter) const; // within the control's range, which modulation may leave
    bool is_on(int parameter) const { return !slot->p[parameter].deactivated; }

    float hertz(int parameter) const; // of a frequency, which is stored as semitones from 440 Hz

    // Times and rates are stored as powers of two; either may follow the tempo.
    float seconds(int parameter) const;
    float cycles_per_block(int parameter) const;

    OvrinStorage* storage;
    FxStorage* slot;
    const ParameterValue* values;

    static constexpr int long_silent = 10000000;
    int silent_blocks = long_silent; // at the input, up to now
};

// The values of a slot's type.
enum EffectType
{
    fxt_off,
    fxt_delay,
    fxt_reverb1,
    fxt_phaser,
    fxt_rotary,
    fxt_distortion,
    fxt_eq,
    fxt_freqshift,
    fxt_conditioner,
    fxt_chorus,
    fxt_vocoder,
    fxt_reverb2,
    fxt_flanger,
    fxt_ring_modulator,
    fxt_strandel,
    fxt_neuron,
    fxt_graphic_eq,
    fxt_resonator,
    fxt_tarn,
    fxt_exciter,
    fxt_ensemble,
    fxt_combulator,
    fxt_nimbus,
    fxt_tape,
    fxt_treemonster,
    n_fx_types
};

std::unique_ptr<Effect> create_effect(int type, OvrinStorage*, FxStorage*,
                                      const ParameterValue* values); // null: no effect
