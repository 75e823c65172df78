#pragma once

#include "common/base/shared_word.h"
#include "common/dsp/block_size.h"
#include "common/dsp/rate_tables.h"
#include "common/parameters/declaration.h"
#include "common/patch/sound_context.h"

#include <initializer_list>
#include <span>

struct EffectHeading
{
    static constexpr const char* name_of_member = nullptr; // the text of the slot's first parameter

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
    int (*latency)(std::span<const Parameter>, float samplerate) = nullptr; // samples; null: none

    // For a type that holds many effects behind one slot. Its first parameter, which `parameters` declares as
    // a choice, names the member; this function declares the others (label, control type, range, default,
    // user data, row) for the member that stands there. It sets no values and may run on any thread. A number
    // that no member has, from a newer version, is left as it is: the others stay without a control type, so
    // that their values survive.
    //
    // Everybody who writes a whole slot lets it be declared between the first value and the others. A member
    // that is chosen while sound plays is a new effect, built aside like one of another type: the class has
    // the constructor (SoundContext*, FxStorage*, const ParameterValue*, int member) and never
    // changes its member.
    void (*declare_member)(std::span<Parameter>) = nullptr;
};

// One effect of a slot: processes stereo blocks of 32 samples in place.
//
// Its life: a thread with time constructs it and calls `init`, which together take all memory that this
// sample rate needs; then the audio thread takes it over. Neither reads the value of a control, which may
// still be another effect's: what glides starts at the values of the first block.
class Effect
{
public:
    static constexpr int never = -1; // ringout_blocks: rests only after a long silence at both ends

    SharedWord<float> meter_values[24]; // left and right of each meter

    // values: the patch's global values, indexed by parameter id.
    Effect(SoundContext* storage, FxStorage* slot, const ParameterValue* values)
        : storage(storage), slot(slot), values(values)
    {
    }
    virtual ~Effect() = default;

    // As new, at the sample rate of now. Takes memory only where the rate wants other sizes.
    virtual void init() = 0;

    // Ends the tails: nothing of what sounded is heard again. What the player made stays, like a recording.
    virtual void reset() { init(); }

    // One that has megabytes to clear says so: while sound plays, its slot takes a new one
    // instead of a reset.
    virtual bool resets_slowly() const { return false; }

    virtual void process(float* left, float* right) = 0;
    virtual void process_controls_only() {} // keeps modulators moving while no audio is processed
    virtual int ringout_blocks() const { return never; }    // how long it is heard after its input
    virtual int fading_blocks() const { return 1; }         // the last of them: it fades out
    virtual bool sounds_by_itself() const { return false; } // it may at any time, so it doesn't rest
    int latency() const;                                    // samples that all its sound comes late

protected:
    // The value of this block.
    float value(int parameter) const { return values[slot->p[parameter].id].f; }
    int int_value(int parameter) const { return values[slot->p[parameter].id].i; }
    float limited_value(int parameter) const; // within the control's range, which modulation may leave
    bool is_on(int parameter) const { return !slot->p[parameter].deactivated; }

    // As many as last as long as these at 48 kHz; below that, the same.
    int blocks_at_48_khz(int count) const { return count * line_multiple(storage->samplerate); }

    float hertz(int parameter) const; // of a frequency, which is stored as semitones from 440 Hz

    // Times and rates are stored as powers of two; either may follow the tempo.
    float seconds(int parameter) const;
    float cycles_per_block(int parameter) const;

    SoundContext* storage;
    FxStorage* slot;
    const ParameterValue* values;
};
