#pragma once

#include <cstdint>
#include <string>

// The parameters and macros as hosts know them, by the ids of the Instrument. For every thread of the host
// but the audio thread.
class HostParameters
{
public:
    // ---- Where one stands, from 0 to 1, and as hosts may show it
    virtual float get_parameter01(int synth_id) const = 0;
    virtual void set_parameter01(int synth_id, float normalised) = 0;
    virtual std::string get_parameter_string(int synth_id, float normalised) const = 0;
    virtual bool string_to_normalized(int synth_id, const std::string& text, float& normalised) const = 0;
    virtual float normalized_to_plain(int synth_id, float normalised) const = 0;
    virtual float plain_to_normalized(int synth_id, float plain) const = 0;

    // ---- What it is
    struct ParameterMeta
    {
        float default_value = 0.f; // normalised; hosts take it for the value of a new instance
    };
    virtual ParameterMeta get_parameter_meta(int synth_id) const = 0;
    virtual std::string get_parameter_name(int synth_id) const = 0;
    virtual std::string get_parameter_short_name(int synth_id) const = 0;
    // Some give others their meaning, as the type of an effect does: automate them before those, turn by
    // turn from 0. The audio thread asks this, too.
    static constexpr int turns = 3;
    virtual int turn_of(int synth_id) const = 0;

    // ---- When to ask again
    virtual std::uint64_t parameter_signature() const = 0; // another one: some have new names or defaults
    // Once after each patch, type or whole setting that the user chose: the host doesn't know its values yet.
    virtual bool take_patch_change() = 0;

protected:
    ~HostParameters() = default;
};
