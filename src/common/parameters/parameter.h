#pragma once

#include "common/base/shared_word.h"
#include "common/parameters/control_types.h"

#include <atomic>
#include <bit>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

class OvrinPatch;
class Parameter;

// One value word. Patches keep flat copies of these, so it stays four bytes.
union ParameterValue {
    float f;
    std::int32_t i;
    bool b;
};
static_assert(sizeof(ParameterValue) == 4);

// Only the first byte counts: the others may hold what was in the word before.
inline bool is_on(ParameterValue word)
{
    return word.i & 0xFF;
}

// Grows with each value that is set anywhere: who keeps copies of hundreds needn't look at each of them.
inline std::atomic<unsigned> changes_of_values{0};

// The same word where it lives: any thread may read and set it at any time.
class SharedParameterValue
{
    template <class T> class View
    {
    public:
        operator T() const
        {
            const std::int32_t bits = word.load(std::memory_order_relaxed);
            if constexpr (std::is_same_v<T, bool>)
                return is_on({.i = bits});
            else
                return std::bit_cast<T>(bits);
        }
        T operator=(T value)
        {
            if constexpr (std::is_same_v<T, bool>)
                word.store(value, std::memory_order_relaxed);
            else
                word.store(std::bit_cast<std::int32_t>(value), std::memory_order_relaxed);
            changes_of_values.fetch_add(1, std::memory_order_release);
            return value;
        }
        T operator=(const View& other) { return *this = T(other); }
        T operator+=(T by) { return *this = T(*this) + by; }
        T operator-=(T by) { return *this = T(*this) - by; }

    private:
        std::atomic<std::int32_t> word;
    };

public:
    union {
        View<float> f;
        View<std::int32_t> i;
        View<bool> b;
    };

    SharedParameterValue(ParameterValue value = {}) { i = value.i; }
    SharedParameterValue(const SharedParameterValue& other) { i = other.i; }
    SharedParameterValue& operator=(const SharedParameterValue& other)
    {
        return *this = ParameterValue(other);
    }
    SharedParameterValue& operator=(ParameterValue value)
    {
        i = value.i;
        return *this;
    }
    operator ParameterValue() const { return {.i = i}; }
};

enum class ValueKind : std::int32_t
{
    integer,
    boolean,
    floating
};
enum class ControlGroup : std::int32_t
{
    global,
    unused,
    oscillator,
    mixer,
    filter,
    envelope,
    lfo,
    effect
};
enum class DisplayKind : std::int32_t
{
    custom,
    linear,
    exponential,
    decibel,
    external
};

// ---- Behaviour that other code attaches to a parameter. The parameter only looks at these; they are static
// or owned by the patch.

struct ParamUserData
{
    virtual ~ParamUserData() = default;
};

struct CountedSetUserData : ParamUserData
{
    virtual int count() const = 0;
};

// Orders and groups the values of a discrete parameter for menus.
struct ParameterDiscreteIndexRemapper : ParamUserData
{
    virtual int position(int value) const = 0; // negative: not offered
    virtual std::string name(int value) const = 0;
    virtual bool has_groups() const { return false; }
    virtual std::string group(int) const { return {}; }
    virtual bool sorts_groups() const { return false; }
    virtual bool sorts_within_groups() const { return false; }
    virtual bool has_total_order() const { return false; }
    virtual std::vector<std::pair<int, std::string>> total_order() const { return {}; }
};

struct ParameterExternalFormatter : ParamUserData
{
    virtual std::string format(float value, int decimals) const = 0;
    virtual bool parse(std::string_view text, float& value) const = 0;
};

struct ParameterDynamicNameFunction
{
    virtual const char* name(const Parameter&) const = 0; // constant strings
protected:
    ~ParameterDynamicNameFunction() = default;
};

struct ParameterDynamicBoolFunction
{
    virtual bool value(const Parameter&) const = 0;

protected:
    ~ParameterDynamicBoolFunction() = default;
};

struct ParameterDynamicDeactivationFunction : ParameterDynamicBoolFunction
{
    virtual Parameter* driver(const Parameter&) const { return nullptr; } // whose switch decides
protected:
    ~ParameterDynamicDeactivationFunction() = default;
};

// What a parameter's texts need to know of the instance that it lives in: SoundContext says it.
class ParameterContext
{
public:
    virtual OvrinPatch& get_patch() = 0;
    virtual bool high_precision_readouts() const = 0;
    virtual int middle_c_octave() const = 0;     // 1 unless the user chose another
    virtual bool semitones_are_keys() const = 0; // retuned after modulation
    virtual bool is_channel_split() const = 0;
    virtual int filter_type_beside(const Parameter& subtype) const = 0;

protected:
    ~ParameterContext() = default;
};

struct ParamDisplayFormat
{
    const char* unit = "";
    const char* absolute_unit = "";
    float scale = 1.f;
    float exp_a = 1.f; // a 2^(b x)
    float exp_b = 1.f;
    int decimals = 2;
    float temposync_multiplier = 1.f;
    const char *min_label = nullptr, *default_label = nullptr, *max_label = nullptr; // in place of numbers
    bool zero_at_minimum = false;   // whatever the formula says
    bool unit_is_semitones = false; // or keys, in other scales
    bool unipolar_view = false;
    float modulation_ceiling = -1.f; // none at or below 0
    bool note_name_entry = false;
    float extend_factor = 1.f;
    float absolute_factor = 1.f;
};

struct ModulationDisplayInfo
{
    std::string value, value_plus, value_minus, delta_plus, delta_minus;
};

// What the creator of a parameter gives it once.
struct ParameterIdentity
{
    int id = -1;            // index in the patch's list
    int scene_index = 0;    // index among its scene's parameters
    const char* name = "";  // key stem in patch files
    const char* label = ""; // constant text
    int control_type = 0;
    std::string ui_identifier = {}; // connector of the built-in layout
    int pos_x = 0, pos_y = 0;
    int scene = 0; // 0 global, 1 A, 2 B
    ControlGroup group = ControlGroup::global;
    int group_entry = 0;
    bool modulatable = false;
    int control_style = 0;
    bool deactivated = true;
};

// What the user can switch about a parameter, where its control type has that switch.
struct ParameterSwitches
{
    bool temposync = false, extend_range = false, absolute = false, deactivated = false;

    bool operator==(const ParameterSwitches&) const = default;
};

// One automatable value: how it is stored, named, ranged, converted and shown.
class Parameter
{
public:
    SharedParameterValue value;
    ParameterValue default_value{}, min_value{}, max_value{};
    int id = 0;
    std::string name, storage_name, ui_identifier; // set once
    const char* first_label = "";                  // hosts list it by this while it has no meaning
    bool modulatable = false;
    ValueKind value_kind = ValueKind::integer;
    int scene = 0;
    int control_type = 0;
    int pos_x = 0, pos_y = 0;
    int pos_y_offset = 0; // rows of 10 pixels
    ControlGroup control_group = ControlGroup::global;
    int control_group_entry = 0;
    int control_style = 0;
    SharedWord<int> midictrl{0}; // learned controller, -1 none
    int scene_index = 0;
    float move_rate = 0.f;
    bool per_voice = false;
    SharedWord<bool> temposync, extend_range, absolute, deactivated;
    SharedWord<bool> porta_const_rate, porta_gliss, porta_retrigger;
    SharedWord<int> porta_curve;
    SharedWord<int> deform_type;
    DisplayKind display_kind = DisplayKind::custom;
    ParamDisplayFormat display;
    ParamUserData* user_data = nullptr;
    const ParameterDynamicNameFunction* dynamic_name = nullptr;
    const ParameterDynamicDeactivationFunction* dynamic_deactivation = nullptr;
    const ParameterDynamicBoolFunction* dynamic_bipolar = nullptr;
    ParameterContext* storage = nullptr; // null outside an instance; texts work without it

    void assign(const ParameterIdentity&);
    void set_type(int control_type);
    void set_label(const char* constant_text) { label = constant_text; } // while others read it
    void set_user_data(ParamUserData*);
    void reset_option_flags();
    ParameterSwitches switches() const { return {temposync, extend_range, absolute, deactivated}; }
    void set_switches(const ParameterSwitches&);

    // Names. A dynamic name stands in for the label where the control type allows it.
    std::string get_label() const { return label_text(); }
    const char* label_text() const; // a constant: another pointer is another name
    std::string get_full_name() const;
    static std::string create_full_name(const std::string& label, ControlGroup, int entry,
                                        const char* group_text = nullptr);

    // Normalised values 0..1 exist only towards the host and the editor; integers keep a margin of 0.005.
    // What has no meaning now, and so neither control type nor range, reads as 0.
    float get_value_normalized() const;
    float get_default_value_normalized() const;
    float value_to_normalized(float value) const;
    float normalized_to_value(float normalized) const;
    void set_value_normalized(float normalized, bool snap = false);
    ParameterValue value_at(float normalized) const; // before any snapping
    float normalized(ParameterValue) const;          // its inverse
    float modulation_depth_to_normalized(float depth) const;
    float normalized_to_modulation_depth(float normalized) const;
    void snap_value(bool snap);
    float apply_extended_range(float value); // also keeps the range of the band frequencies in step
    Parameter* get_deactivation_driver() const;

    bool can_temposync() const;
    bool can_extend_range() const;
    bool can_be_absolute() const;
    bool can_deactivate() const;
    bool can_set_value_from_text() const;
    bool can_be_constant_rate() const;
    bool has_deform_type() const;
    bool is_bipolar() const;
    bool is_discrete_menu() const;
    bool change_redraws_frame() const;
    bool supports_dynamic_name() const;
    bool is_deactivated() const; // the dynamic function when there is one, else the switch if it has one

    // Texts. Modulation depths come as the synthesizer tells them: through the extended range.
    std::string get_display_text() const;
    std::string get_display_text_at(float normalized_position) const;
    std::string get_secondary_display_text() const;
    enum class ModulationText
    {
        amount,
        slider,
        range
    };
    std::string get_modulation_display_text(float depth, bool bipolar, ModulationText,
                                            ModulationDisplayInfo* = nullptr) const;
    float quantize_modulation_depth(float normalized_depth) const;
    float text_to_modulation_depth(const std::string& text, bool& valid) const;
    bool parse_text_to_value(const std::string& text, ParameterValue& out) const;
    bool set_value_from_text(const std::string& text);
    std::string get_value_as_storage_text() const;
    static std::string tempo_sync_notation(float log2_time);

private:
    struct Range
    {
        float min, max;
    };
    struct Modulation;

    bool has_range() const;
    Range float_range() const; // the band frequencies have two
    float extended(float value) const;
    float unextended(float value) const;
    float to_step(float value) const;

    // What readouts have in common
    std::string unit() const;
    std::string with_unit(float number) const;
    int decimals(int usual) const; // or the user's high precision
    int decimals() const { return decimals(display.decimals); }
    int octave_offset() const;
    bool is_shown_absolute() const;
    bool is_shown_unipolar() const; // -1 to 1 as 0 to 1
    bool is_shown_synced() const;
    float linear_factor() const;

    std::string text_of(ParameterValue) const;
    std::string integer_text(int) const;
    std::string linear_text(float) const;
    std::string exponential_text(float) const;
    std::string ratio_text(float) const;
    std::string ratio_number(float) const;

    std::string linear_modulation(const Modulation&) const;
    std::string exponential_modulation(const Modulation&) const;
    std::string synced_modulation(const Modulation&) const;
    std::string loudness_modulation(const Modulation&) const;
    std::string ratio_modulation(const Modulation&) const;
    std::string ratio_frequency_modulation(const Modulation&) const;

    std::optional<float> typed_float(const std::string&) const;
    std::optional<float> typed_ratio(const std::string&) const;
    std::optional<int> typed_int(const std::string&) const;
    float normalized_depth_of(float shown_amount) const;

    SharedWord<const char*> label{""};
};

// The decibel scale of amplitude parameters: 18 for each doubling, -192 to 96.
float amplitude_to_db(float amplitude);
