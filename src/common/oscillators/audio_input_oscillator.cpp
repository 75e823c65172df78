/*
 * Plays the audio input as an oscillator and, in scene B, mixes in the sound of scene A. For each
 * block render_sound() has aim_gains() turn channel, gain and mix into one target per source, adds
 * the scaled sources to the outputs and sends the sum through the cut filters. start_note() has to
 * prepare gains and filters before that. Pitch, drift and modulation are ignored.
 */
#include "common/oscillators/audio_input_oscillator.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/tables.h"

#include <algorithm>

namespace
{
// These numbers index the parameters in both scenes. The three for scene A are described for scene
// B alone, and aim_gains() reads them only there.
enum AudioInputParameter
{
    p_channel,
    p_gain,
    p_scene_a_channel,
    p_scene_a_gain,
    p_scene_a_mix,
    p_low_cut,
    p_high_cut
};
}

// clang-format off
constinit const OscillatorDescription AudioInputOscillator::description = {
    .parameters = {
        {p_channel, "Audio In Channel", ct_percent_bipolar_stereo, {.value = 0.f}},
        {p_gain, "Audio In Gain", ct_decibel, {.value = 0.f}},
        {p_low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.value = at_minimum, .activity = Activity::off}},
        {p_high_cut, "High Cut", ct_frequency_audible_deactivatable, {.value = at_maximum, .activity = Activity::off}},
    },
    .scene_b_parameters = {
        {p_scene_a_channel, "Scene A Channel", ct_percent_bipolar_stereo, {.value = 0.f}},
        {p_scene_a_gain, "Scene A Gain", ct_decibel, {.value = 0.f}},
        {p_scene_a_mix, "Scene A Mix", ct_percent, {.value = 0.f}},
    },
    .upgrades = {
        {12, p_low_cut, ParameterUpgrade::set_value, at_minimum},
        {12, p_low_cut, ParameterUpgrade::set_active, 0.f},
        {12, p_high_cut, ParameterUpgrade::set_value, at_maximum},
        {12, p_high_cut, ParameterUpgrade::set_active, 0.f},
    },
};
// clang-format on

// The engine copies scene A's sound only as long as there are any of us.
AudioInputOscillator::AudioInputOscillator(SoundContext* storage, OscillatorStorage* osc_storage,
                                           const ParameterValue* values)
    : Oscillator(storage, osc_storage, values), in_scene_b(osc_storage->type.scene == 2)
{
    // The destructor takes this back, so the count matches the oscillators alive.
    ++storage->active_audio_input_oscillators;
}

AudioInputOscillator::~AudioInputOscillator()
{
    --storage->active_audio_input_oscillators;
}

void AudioInputOscillator::start_note(const NoteStart&)
{
    for (auto& gain : gains) gain.restart();
    cut_filters.start(*storage, values, osc_storage->p[p_low_cut], osc_storage->p[p_high_cut]);
}

void AudioInputOscillator::aim_gains()
{
    // A channel of -1 is the left one alone, at twice its gain.
    auto aim = [this](Source left, int channel_parameter, float gain) {
        // At 0 both sides get the plain gain; at -0.5 the left gets 1.5 times and the right 0.5
        // times as much.
        const float channel = limit_range(value(channel_parameter), -1.f, 1.f);
        gains[left].set_target((1.f - channel) * gain);
        gains[left + 1].set_target((1.f + channel) * gain);
    };
    // The input gets what the mix leaves: at 0.25 it plays at 0.75 and scene A at 0.25. Outside
    // scene B the mix is 0, so the input keeps its full gain.
    const float mix = in_scene_b ? std::max(0.f, value(p_scene_a_mix)) : 0.f;
    aim(input_left, p_channel, (1.f - mix) * db_to_linear(value(p_gain)));
    if (in_scene_b) aim(scene_a_left, p_scene_a_channel, mix * db_to_linear(value(p_scene_a_gain)));
}

void AudioInputOscillator::render_sound(float, float, bool stereo, bool, float)
{
    // The order has to match Source, since one index picks both the gain and the sound, and odd
    // ones are right channels.
    const float* const sources[n_sources] = {storage->audio_in[0], storage->audio_in[1],
                                             storage->audio_other_scene[0], storage->audio_other_scene[1]};
    aim_gains();
    std::fill_n(output_left, BLOCK_SIZE_OVERSAMPLED, 0.f);
    std::fill_n(output_right, BLOCK_SIZE_OVERSAMPLED, 0.f);
    for (int source = 0; source < (in_scene_b ? 4 : 2); ++source) {
        alignas(16) float sound[BLOCK_SIZE_OVERSAMPLED];
        gains[source].multiply_block_to(sources[source], sound, BLOCK_QUADS_OVERSAMPLED);
        // In mono, right channels are added to the left output too, so nothing of them is lost.
        accumulate_block(sound, stereo && source % 2 == 1 ? output_right : output_left,
                         BLOCK_QUADS_OVERSAMPLED);
    }
    // The filters run once, over the finished sum, so input and scene A are cut alike. In mono
    // they get no right channel.
    cut_filters.process(output_left, stereo ? output_right : nullptr);
}
