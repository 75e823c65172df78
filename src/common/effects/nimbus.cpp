/*
 * Runs a granular processor that works at a fixed sample rate of its own. Each host block is
 * converted to that rate and queued; whole blocks are taken from the queue, processed, converted
 * back and put into a second queue, from which the output is served. Since one host block may
 * yield no processed block or several, playing begins only when the second queue holds a reserve,
 * and stops if it runs short. The helpers at the top let names, polarity and availability of some
 * controls follow the mode.
 */
#include "common/effects/nimbus.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/macro/frames.h"
#include "common/effects/shared/slot_functions.h"

#include <algorithm>

// What some controls do depends on the mode.
namespace
{
constexpr int modes = 4;

int mode_beside(const Parameter& parameter)
{
    // The mode has index 0 in the description below. A parameter without such a neighbour is
    // treated as being in mode 0.
    const Parameter* mode = parameter_beside(parameter, 0);
    return mode ? mode->value.i : 0;
}

// One object answers both questions about a control, so it is attached to the parameter twice,
// once for each interface.
struct MeaningByMode final : ParameterDynamicNameFunction, ParameterDynamicBoolFunction
{
    const char* names[modes];
    bool bipolar[modes];

    constexpr MeaningByMode(const char* const (&names_)[modes], const bool (&bipolar_)[modes])
    {
        // The arrays passed in are temporaries, so their elements are copied rather than referred
        // to.
        std::copy_n(names_, modes, names);
        std::copy_n(bipolar_, modes, bipolar);
    }
    const char* name(const Parameter& parameter) const override
    {
        const int mode = mode_beside(parameter);
        // The mode is the raw value of the parameter, so it is checked before it serves as an
        // index.
        return mode >= 0 && mode < modes ? names[mode] : "";
    }
    bool value(const Parameter& parameter) const override
    {
        const int mode = mode_beside(parameter);
        return mode >= 0 && mode < modes && bipolar[mode];
    }
};

struct SpreadDeactivator final : ParameterDynamicDeactivationFunction
{
    // True means deactivated: the control is available in mode 0 alone.
    bool value(const Parameter& parameter) const override { return mode_beside(parameter) != 0; }
};
}

// clang-format off
constinit const EffectDescription NimbusEffect::description = {
    .name = "Nimbus",
    .parameters = {
        {mode, "Mode", ct_granular_mode, {.row = 1, .value = 0.f}},
        {quality, "Quality", ct_granular_quality, {.row = 1, .value = 0.f}},
        {position, "Position", ct_percent, {.row = 3, .value = 0.f}},
        {size, "Size", ct_percent_bipolar_dynamic, {.row = 3, .value = 0.5f, .is_default = true}},
        {pitch, "Pitch", ct_pitch_semitones_large, {.row = 3, .value = 0.f}},
        {density, "Density", ct_percent_bipolar_dynamic, {.row = 3, .value = 0.7f}},
        {texture, "Texture", ct_percent_bipolar_dynamic, {.row = 3, .value = 0.f}},
        {spread, "Spread", ct_percent, {.row = 3, .value = 0.f}},
        {freeze, "Freeze", ct_float_toggle, {.row = 5, .value = 0.f}},
        {feedback, "Feedback", ct_percent, {.row = 5, .value = 0.f}},
        {reverb, "Reverb", ct_percent, {.row = 7, .value = 0.f}},
        {mix, "Mix", ct_percent, {.row = 7, .value = 0.5f, .is_default = true}},
    },
    .headings = {{"Configuration", 1}, {"Grain", 7}, {"Playback", 21}, {"Output", 27}},
    .adjust = [](std::span<Parameter> p) {
        // The parameters keep pointers to these objects, which must outlive the call and are
        // therefore static. The empty braces make the size one-sided in all modes.
        static constexpr MeaningByMode size_meaning({"Size", "Size", "Size", "Warp"}, {});
        static constexpr MeaningByMode density_meaning({"Density", "Diffusion", "Diffusion", "Smear"},
                                                       {true, false, false, true});
        static constexpr MeaningByMode texture_meaning({"Texture", "Filter", "Filter", "Texture"},
                                                       {false, true, true, true});
        static constexpr SpreadDeactivator only_for_grains;

        const auto attach = [p](int index, const MeaningByMode& meaning) {
            p[index].dynamic_name = &meaning;
            p[index].dynamic_bipolar = &meaning;
        };
        attach(size, size_meaning);
        attach(density, density_meaning);
        attach(texture, texture_meaning);
        p[spread].dynamic_deactivation = &only_for_grains;
    },
};
// clang-format on

void NimbusEffect::init()
{
    to_processor.restart();
    from_processor.restart();
    processor.restart();
    // Setting the counts to 0 is enough to empty the queues; old samples behind them are not read.
    incoming.count = outgoing.count = 0;
    has_started = false;
    mix_gain.restart();
}

NimbusParameters NimbusEffect::current_parameters() const
{
    // Maps -1 to 0, 0 to 0.5 and 1 to 1; the default density of 0.7 becomes 0.85.
    const auto from_bipolar = [this](int index) { return limit_range(0.5f * value(index) + 0.5f, 0.f, 1.f); };
    // The quality packs two choices into one number: odd values are mono, values from 2 up are low
    // fidelity. So 0 is neither, 1 mono, 2 low fidelity and 3 both.
    return {
        .mode = limit_range(int_value(mode), 0, modes - 1),
        .is_mono = int_value(quality) % 2 != 0,
        .is_low_fidelity = int_value(quality) >= 2,
        .position = limited_value(position),
        .size = limit_range(value(size), 0.f, 1.f),
        .pitch = limit_range(value(pitch), -48.f, 48.f),
        .density = from_bipolar(density),
        .texture = from_bipolar(texture),
        .spread = limited_value(spread),
        .feedback = limited_value(feedback),
        .reverb = limited_value(reverb),
        .is_frozen = value(freeze) > 0.5f,
    };
}

// The queue must hold at least a block. Frames are interleaved, so a block takes up 2 * BLOCK_SIZE
// floats.
void NimbusEffect::Queue::take_block(float* left, float* right)
{
    deinterleave(samples, left, right, BLOCK_SIZE);
    // What remains moves to the front, so that the next block starts at samples again. The count
    // is lowered afterwards, because end() must still mean the old end here.
    std::copy(samples + 2 * BLOCK_SIZE, end(), samples);
    count -= BLOCK_SIZE;
}

// At the processor's rate there may be none, one or several blocks to play now.
void NimbusEffect::play(const float* left, const float* right)
{
    // Host frames for each frame of the processor. At 1.5, three host blocks make two blocks for
    // the processor, so some calls run the loop below and others do not.
    const double ratio = storage->dsamplerate / NimbusProcessor::rate;
    alignas(16) float frames[2 * BLOCK_SIZE];
    interleave(left, right, frames, BLOCK_SIZE);
    // The converter may write only as many frames as the queue has room for. Once it has read
    // them, the frames array is free for use in the loop.
    incoming.count +=
        to_processor.process(frames, BLOCK_SIZE, incoming.end(), Queue::room - incoming.count, 1. / ratio);

    // Read once, so all blocks processed in this call share the same settings.
    const NimbusParameters parameters = current_parameters();
    while (incoming.count >= BLOCK_SIZE) {
        alignas(16) float block_left[BLOCK_SIZE], block_right[BLOCK_SIZE];
        incoming.take_block(block_left, block_right);
        processor.process(parameters, block_left, block_right);
        interleave(block_left, block_right, frames, BLOCK_SIZE);
        outgoing.count +=
            from_processor.process(frames, BLOCK_SIZE, outgoing.end(), Queue::room - outgoing.count, ratio);
    }

    // Until the next block of the processor is there, and a few for the converters
    const int enough = BLOCK_SIZE + int(ratio * BLOCK_SIZE) + 4;
    // With blocks of 32 frames and a ratio of 1.5, playing starts at 32 + 48 + 4 = 84 frames. It
    // then goes on below that mark and ends only when less than a block is left, so that it does
    // not switch on and off all the time.
    if (outgoing.count >= enough) has_started = true;
    // This also guarantees take_block() the full block it needs.
    if (outgoing.count < BLOCK_SIZE) has_started = false;
}

void NimbusEffect::process(float* left, float* right)
{
    // Until both converters are ready the input passes through unchanged, whatever the mix says.
    if (!to_processor.is_ready() || !from_processor.is_ready()) return;
    play(left, right);
    // Stays silent while the reserve builds up, so only the dry share of the mix is heard then.
    alignas(16) float wet_left[BLOCK_SIZE] = {}, wet_right[BLOCK_SIZE] = {};
    if (has_started) outgoing.take_block(wet_left, wet_right);
    mix_gain.set_target_smoothed(limited_value(mix));
    mix_gain.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
}
