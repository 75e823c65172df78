/*
 * Turns the integer value of a choice into its name. A table ties each control type to a list of
 * names and to a rule for values outside that list; value_name finds the row, then indexes the
 * list or applies the rule. Filter types bypass the table and take their names from
 * filter_type_info. A control type without a row gives no result at all, which tells
 * Parameter::integer_text to format the number itself. All tables are constants, and the build
 * fails if a list and highest_choice disagree about the number of values.
 */
#include "common/parameters/value_names.h"

#include "common/parameters/control_types.h"
#include "common/parameters/filter_types.h"
#include "common/parameters/highest_choice.h"

#include <algorithm>
#include <iterator>
#include <span>

namespace
{
using Names = const char* const[];

// In this and the following lists the position is the value: 0 is "Burst Noise", 14 is "Audio In".
// A name put in the middle renames every value after it, so new ones belong at the end.
constexpr Names exciter_modes = {
    "Burst Noise",       "Burst Pink Noise", "Burst Sine",      "Burst Triangle",      "Burst Ramp",
    "Burst Square",      "Burst Sweep",      "Constant Noise",  "Constant Pink Noise", "Constant Sine",
    "Constant Triangle", "Constant Ramp",    "Constant Square", "Constant Sweep",      "Audio In"};
// After the digital delay at 0, the stages double with each value: 1 is 128, 6 is 4096.
constexpr Names ensemble_delays = {"Digital Delay",   "BBD 128 Stages",  "BBD 256 Stages", "BBD 512 Stages",
                                   "BBD 1024 Stages", "BBD 2048 Stages", "BBD 4096 Stages"};
constexpr Names twist_engines = {"Waveforms",       "Waveshaper",     "2-Operator FM",  "Formant/PD",
                                 "Harmonic",        "Wavetable",      "Chords",         "Vowels/Speech",
                                 "Granular Cloud",  "Filtered Noise", "Particle Noise", "Inharmonic String",
                                 "Modal Resonator", "Analog Kick",    "Analog Snare",   "Analog Hi-Hat"};
// The TX waves stand at their number plus 8: "TX 2 Wave" is value 10 and "TX 8 Wave" is 16.
constexpr Names alias_waves = {"Sine",      "Ramp",      "Pulse",         "Noise",        "Alias Mem",
                               "Osc Mem",   "Scene Mem", "DAW Chunk Mem", "Step Seq Mem", "Audio In",
                               "TX 2 Wave", "TX 3 Wave", "TX 4 Wave",     "TX 5 Wave",    "TX 6 Wave",
                               "TX 7 Wave", "TX 8 Wave", "Additive"};

constexpr Names envelope_curves = {"Linear", "Quadratic", "Cubic"};
// Not in step with envelope_curves: a value of 1 is "Linear" here but "Quadratic" there.
constexpr Names attack_curves = {"Convex", "Linear", "Concave"};
constexpr Names envelope_modes = {"Digital", "Analog"};
// The code in lfo_functions.cpp compares the same shape value with ls_step_sequencer and its like,
// so this order has to follow those constants.
constexpr Names lfo_shapes = {
    "Sine",          "Triangle", "Square",         "Sawtooth", "Noise",
    "Sample & Hold", "Envelope", "Step Sequencer", "MSEG",     "Function (work in progress!)"};
constexpr Names lfo_triggers = {"Freerun", "Keytrigger", "Random"};
constexpr Names oscillators = {"Classic", "Sine",   "Wavetable", "S&H Noise", "Audio In", "FM3",
                               "FM2",     "Window", "Modern",    "String",    "Twist",    "Alias"};
constexpr Names effects = {"Off",        "Delay",      "Reverb 1",   "Phaser",      "Rotary",
                           "Distortion", "EQ",         "Freq Shift", "Conditioner", "Chorus",
                           "Vocoder",    "Reverb 2",   "Flanger",    "Ring Mod",    "Strandel",
                           "Neuron",     "Graphic EQ", "Resonator",  "TARN",        "Exciter",
                           "Ensemble",   "Combulator", "Nimbus",     "Tape",        "Treemonster"};
// The order matches left_out in bypassed_slots: nothing left out, then the sends, then sends and
// globals, then all eight slots.
constexpr Names bypasses = {"All FX", "No Send FX", "No Send And Global FX", "All FX Off"};
constexpr Names filter_configurations = {"Serial 1", "Serial 2", "Serial 3", "Dual 1",
                                         "Dual 2",   "Stereo",   "Ring",     "Wide"};
constexpr Names fm_routings = {"Off", "2 > 1", "3 > 2 > 1", "2 > 1 < 3"};
// Shared by two control types. ct_waveshaper_type uses the whole list, ct_waveshaper_model skips
// "Off", so value 0 is "Off" for one and "Soft" for the other. A new name extends both.
constexpr Names waveshapers = {"Off", "Soft", "Hard", "Asymmetric", "Sine", "Digital"};
constexpr Names window_shapes = {"Triangle", "Cosine", "Blend 1", "Blend 2",  "Blend 3",
                                 "Sawtooth", "Sine",   "Square",  "Rectangle"};
constexpr Names scene_modes = {"Single", "Key Split", "Dual", "Channel Split"};
constexpr Names play_modes = {"Poly",
                              "Mono",
                              "Mono (Single Trigger)",
                              "Mono (Fingered Portamento)",
                              "Mono (Single Trigger + Fingered Portamento)",
                              "Latch (Monophonic)"};
constexpr Names filter_routes = {"Filter 1", "Both", "Filter 2"};
constexpr Names characters = {"Warm", "Neutral", "Bright"};
constexpr Names feedback_modes = {"Legacy (<v1.6.2)", "Same as FM2/3"};
constexpr Names comb_mixes = {"Dry + Combs", "Combs Only", "Dry + Arp Combs", "Arp Combs Only"};
constexpr Names modulator_waves = {"Sine", "Triangle", "Sawtooth", "Noise", "Sample & Hold", "Square"};
constexpr Names channel_modes = {"Monosum", "Left Only", "Right Only", "Stereo"};
constexpr Names filter_modes = {"Lowpass", "Bandpass", "Bandpass+Notch", "Highpass"};
constexpr Names granular_modes = {"Granularizer", "Pitch Shifter", "Looping Delay", "Spectral Madness"};
constexpr Names granular_qualities = {"32k 16-bit Stereo", "32k 16-bit Mono", "16k 8-bit Stereo",
                                      "16k 8-bit Mono"};

// What a value that isn't in the list reads as.
enum class Outside
{
    // The first name for negative values, the last one for values that are too high.
    nearest,
    number,
    // An empty text, which still counts as a result: the caller shows it and doesn't fall back to
    // the number.
    nothing,
    unknown,
    error,
    // The value is added to the text: a twist engine of 16, one past the list, reads "Error 16".
    numbered_error
};

struct Choices
{
    int control_type;
    Outside outside;
    // A view that owns nothing. The lists are constants of static storage duration, so it stays
    // valid for the whole run.
    std::span<const char* const> names;
};

// The search takes the first row that fits, so a control type should stand here once. A new type
// needs its row and a matching highest_choice.
constexpr Choices choices[] = {
    {ct_envelope_curve_shape, Outside::number, envelope_curves},
    {ct_attack_curve_shape, Outside::number, attack_curves},
    {ct_envelope_mode, Outside::nearest, envelope_modes},
    {ct_lfo_shape, Outside::nearest, lfo_shapes},
    {ct_lfo_trigger_mode, Outside::nearest, lfo_triggers},
    {ct_oscillator_type, Outside::nearest, oscillators},
    {ct_fx_type, Outside::nearest, effects},
    {ct_fx_bypass, Outside::nearest, bypasses},
    {ct_filter_configuration, Outside::nearest, filter_configurations},
    {ct_fm_routing, Outside::nearest, fm_routings},
    {ct_waveshaper_type, Outside::nearest, waveshapers},
    {ct_window_shape, Outside::nearest, window_shapes},
    {ct_scene_mode, Outside::nearest, scene_modes},
    {ct_play_mode, Outside::nearest, play_modes},
    {ct_filter_route, Outside::nothing, filter_routes},
    {ct_character, Outside::nearest, characters},
    {ct_feedback_mode, Outside::nearest, feedback_modes},
    {ct_waveshaper_model, Outside::nothing, std::span(waveshapers).subspan(1)},
    {ct_comb_mix_mode, Outside::nothing, comb_mixes},
    {ct_modulator_waveform, Outside::nothing, modulator_waves},
    {ct_channel_mode, Outside::nothing, channel_modes},
    {ct_filter_mode, Outside::nothing, filter_modes},
    {ct_granular_mode, Outside::nothing, granular_modes},
    {ct_granular_quality, Outside::nearest, granular_qualities},
    {ct_exciter_mode, Outside::unknown, exciter_modes},
    {ct_ensemble_delay_type, Outside::error, ensemble_delays},
    {ct_twist_engine, Outside::numbered_error, twist_engines},
    {ct_alias_wave_type, Outside::nearest, alias_waves},
};
static_assert(std::ranges::all_of(choices,
                                  [](const Choices& row) {
                                      // Values start at 0, so seven names go with a highest choice
                                      // of 6. A name added on one side alone stops the build.
                                      return int(row.names.size()) == highest_choice(row.control_type) + 1;
                                  }),
              "each value has a name");
}

std::optional<std::string> value_name(int control_type, int value)
{
    if (control_type == ct_filter_type) return filter_type_info(value).full_name;
    const auto* row = std::ranges::find(choices, control_type, &Choices::control_type);
    // Not an error: the type's values are numbers, or are named by the caller.
    if (row == std::end(choices)) return {};
    if (value >= 0 && value < int(row->names.size())) return row->names[value];
    switch (row->outside) {
    case Outside::nearest:
        // An effect type of -1 reads "Off" and one of 25 reads "Treemonster". The lists must not
        // be empty for this.
        return value < 0 ? row->names.front() : row->names.back();
    case Outside::number:
        return std::to_string(value);
    case Outside::unknown:
        return "Unknown";
    case Outside::error:
        return "Error";
    case Outside::numbered_error:
        return "Error " + std::to_string(value);
    case Outside::nothing:
        break;
    }
    return "";
}
