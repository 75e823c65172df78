#pragma once

#include "common/dsp/block_size.h"
#include "common/parameters/declaration.h"
#include "common/patch/records.h"

#include <initializer_list>
#include <span>

class OvrinStorage;

struct EffectHeading
{
    const char* text;
    int row; // of the panel, 10 pixels each
};

struct EffectMeter
{
    enum Kind
    {
        stereo_level,
        gain_reduction
    };
    Kind kind;
    int row;
};

// What a type of effect says of itself before there is one: the parameters of its slot and its panel. Each
// effect class has a constant of this kind; its lists live as long as it.
struct EffectDescription
{
    const char* name;
    std::initializer_list<ParameterDeclaration> parameters;
    std::initializer_list<ParameterUpgrade> upgrades = {};
    std::initializer_list<EffectHeading> headings = {};
    std::initializer_list<EffectMeter> meters = {};
    void (*adjust)(std::span<Parameter>) = nullptr; // what the table can't say of the parameters
};

// One effect of a slot: processes stereo blocks of 32 samples in place.
class Effect
{
public:
    static constexpr int never = -1; // ringout_blocks: always processes

    float meter_values[24] = {}; // left and right of each meter
    bool ui_invalidated = false; // asks the editor to rebuild the panel

    // values: the patch's global values, indexed by parameter id.
    Effect(OvrinStorage* storage, FxStorage* slot, const ParameterValue* values)
        : storage(storage), slot(slot), values(values)
    {
    }
    virtual ~Effect() = default;

    virtual void init() {} // silent, with the first coefficients
    virtual void reset() { init(); }
    virtual void after_reload() {}

    virtual void process(float* left, float* right) = 0;
    virtual void process_controls_only() {} // keeps modulators moving while no audio is processed
    virtual int ringout_blocks() const { return never; }

    // How a slot runs its effect: skips the audio once the input has been silent for ringout_blocks, and
    // keeps invalid numbers out of the effect and of what follows it. Returns whether there may be output.
    bool process_with_ringout(float* left, float* right, bool input_active);

protected:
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
