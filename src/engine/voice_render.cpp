// The sound of a voice: oscillators, ring modulators and noise into the mixer, and the mixer into its filter
// lane.

#include "common/dsp/block_ops.h"
#include "common/dsp/noise.h"
#include "common/dsp/tables.h"
#include "common/storage/storage.h"
#include "engine/voice.h"

#include <algorithm>

namespace
{
float& in_lane(f4& lanes, int lane)
{
    return reinterpret_cast<float*>(&lanes)[lane];
}

// A ramp of 64 samples from where the last block ended.
void ramp_lane(f4& value, f4& delta, int lane, float& last, float target)
{
    in_lane(value, lane) = last;
    in_lane(delta, lane) = (target - last) * (1.f / BLOCK_SIZE_OVERSAMPLED);
    last = target;
}
}

bool OvrinVoice::process_block(QuadFilterState& group, int lane)
{
    update_control_data(&group, lane);
    for (float* channel : input) clear_block(channel, BLOCK_QUADS_OVERSAMPLED);

    render_oscillators();
    if (audible[SceneStorage::mix_noise]) mix_noise();
    ramps[pre_filter_gain].multiply_2_blocks(input[0], input[1], BLOCK_QUADS_OVERSAMPLED);

    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        in_lane(group.input_l[i], lane) = input[0][i];
        in_lane(group.input_r[i], lane) = input[1][i];
    }
    set_filter_lane(&group, lane);

    ++blocks;
    if (!gate) ++released_blocks;
    return keep_playing;
}

void OvrinVoice::render_oscillators()
{
    using enum SceneStorage::MixerSource;
    for (auto& oscillator : osc)
        if (oscillator) oscillator->set_gate(gate);

    if (osc_runs[2]) render_oscillator(2, false);
    if (osc_runs[1]) render_oscillator(1, fm_mode == fm_3_to_2_to_1);
    if (osc_runs[0]) {
        if (fm_mode == fm_both_to_1)
            add_block(osc[1]->output_left, osc[2]->output_left, fm_buffer, BLOCK_QUADS_OVERSAMPLED);
        render_oscillator(0, fm_mode != fm_off);
    }
    for (int i = 0; i < n_oscs; ++i)
        if (audible[mix_o1 + i])
            mix(SceneStorage::MixerSource(mix_o1 + i), osc[i]->output_left, osc[i]->output_right);
    if (audible[mix_ring12]) mix_ring(mix_ring12, 0, 1);
    if (audible[mix_ring23]) mix_ring(mix_ring23, 1, 2);
}

void OvrinVoice::render_oscillator(int i, bool fm)
{
    osc[i]->render_block(oscillator_pitch(i), local(scene.drift), local_int(scene.fb_config) == fc_wide, fm,
                         fm ? db_to_linear(local(scene.fm_depth)) : 0.f);
}

// Adds a source to the filters that its route names. "Wide" has one stereo path instead of two.
void OvrinVoice::mix(SceneStorage::MixerSource source, float* left, float* right)
{
    alignas(16) float scaled[2][BLOCK_SIZE_OVERSAMPLED];
    const bool wide = local_int(scene.fb_config) == fc_wide;
    const BlockLinearInterpolator& level = ramps[source];
    if (wide)
        level.multiply_2_blocks_to(left, right, scaled[0], scaled[1], BLOCK_QUADS_OVERSAMPLED);
    else
        level.multiply_block_to(left, scaled[0], BLOCK_QUADS_OVERSAMPLED);

    if (wide || route[source] < 2) accumulate_block(scaled[0], input[0], BLOCK_QUADS_OVERSAMPLED);
    if (wide || route[source] > 0) accumulate_block(scaled[wide], input[1], BLOCK_QUADS_OVERSAMPLED);
}

void OvrinVoice::mix_ring(SceneStorage::MixerSource source, int a, int b)
{
    alignas(16) float product[2][BLOCK_SIZE_OVERSAMPLED];
    mul_block(osc[a]->output_left, osc[b]->output_left, product[0], BLOCK_QUADS_OVERSAMPLED);
    if (local_int(scene.fb_config) == fc_wide)
        mul_block(osc[a]->output_right, osc[b]->output_right, product[1], BLOCK_QUADS_OVERSAMPLED);
    mix(source, product[0], product[1]);
}

void OvrinVoice::mix_noise()
{
    alignas(16) float noise[2][BLOCK_SIZE_OVERSAMPLED];
    const float colour = limit_range(local(scene.noisecol), -1.f, 1.f);
    const int channels = local_int(scene.fb_config) == fc_wide ? 2 : 1;
    const auto draw = [this] { return storage.rand_pm1(); };
    for (int channel = 0; channel < channels; ++channel) {
        auto& [out_stage, first_stage] = noise_state[channel];
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 2)
            noise[channel][i] = noise[channel][i + 1] =
                correlated_noise_step_fn(out_stage, first_stage, colour, draw);
    }
    mix(SceneStorage::mix_noise, noise[0], noise[1]);
}

void OvrinVoice::set_filter_lane(QuadFilterState* group, int lane)
{
    const int configuration = local_int(scene.fb_config);
    const float balance = local(scene.f_balance);
    const bool parallel = configuration >= fc_dual1 && configuration <= fc_stereo;
    const float mix_a = parallel ? 0.5f - 0.5f * balance : std::min(1.f - balance, 1.f);
    const float mix_b = parallel ? 0.5f + 0.5f * balance : std::min(1.f + balance, 1.f);

    const float drive = db_to_linear(scene.wsunit.drive.apply_extended_range(local(scene.wsunit.drive)));
    const float velocity_loss = (1.f - velocity_source.get_output()) * local(scene.vca_velsense);
    const float gain = db_to_linear(velocity_loss + local(scene.vca_level)) * amp_envelope.get_output();
    const float feedback = local(scene.feedback);

    lane_group = group;
    lane_index = lane;
    if (!group) {
        last.gain = gain;
        last.feedback = feedback;
        last.mix_a = mix_a;
        last.mix_b = mix_b;
        last.drive = drive;
        return;
    }
    ramp_lane(group->gain, group->gain_delta, lane, last.gain, gain);
    ramp_lane(group->feedback, group->feedback_delta, lane, last.feedback, feedback);
    ramp_lane(group->mix_a, group->mix_a_delta, lane, last.mix_a, mix_a);
    ramp_lane(group->mix_b, group->mix_b_delta, lane, last.mix_b, mix_b);
    ramp_lane(group->drive, group->drive_delta, lane, last.drive, drive);
    in_lane(group->ws_lowpass, lane) = last.ws_lowpass;
    in_lane(group->feedback_line_l, lane) = last.feedback_line_l;
    in_lane(group->feedback_line_r, lane) = last.feedback_line_r;
    for (QuadFilterUnitState& unit : group->unit) unit.active[lane] = -1;

    prepare_filters();
    const FilterStorage& a = scene.filterunit[0];
    const FilterStorage& b = scene.filterunit[1];
    const float key = pitch - float(local_int(scene.ktrkroot));
    const float envelope = filter_envelope.get_output();
    const float cutoff_a = key * local(a.keytrack) + local(a.cutoff) + envelope * local(a.envmod);
    float cutoff_b = key * local(b.keytrack) + local(b.cutoff) + envelope * local(b.envmod);
    if (local_on(scene.f2_cf_is_offset)) cutoff_b += cutoff_a;
    const float resonance_b = local(local_on(scene.f2_link_resonance) ? a.resonance : b.resonance);

    filters[0].maker.make_coefficients(cutoff_a, local(a.resonance), filters[0].type, filters[0].subtype,
                                       storage, a.cutoff.extend_range);
    filters[1].maker.make_coefficients(cutoff_b, resonance_b, filters[1].type, filters[1].subtype, storage,
                                       b.cutoff.extend_range);

    const int used_units = configuration == fc_wide ? 4 : 2;
    for (int unit = 0; unit < used_units; ++unit)
        if (filters[unit & 1].type != 0) load_unit(group->unit[unit], unit, lane);
}

void OvrinVoice::load_unit(QuadFilterUnitState& state, int unit, int lane)
{
    const FilterSetup& filter = filters[unit & 1];
    for (int i = 0; i < 8; ++i) {
        in_lane(state.coeff[i], lane) = filter.maker.coeff[i];
        in_lane(state.coeff_delta[i], lane) = filter.maker.coeff_delta[i];
    }
    for (int i = 0; i < 16; ++i) in_lane(state.reg[i], lane) = units[unit].reg[i];
    state.position[lane] = units[unit].position;
    state.delay_line[lane] = delay_lines[unit];
}

void OvrinVoice::write_back_filter_lane()
{
    QuadFilterState& group = *lane_group;
    const int used_units = local_int(scene.fb_config) == fc_wide ? 4 : 2;
    for (int unit = 0; unit < used_units; ++unit) {
        FilterSetup& filter = filters[unit & 1];
        if (filter.type == 0) continue;
        QuadFilterUnitState& state = group.unit[unit];
        if (unit < n_filters)
            for (int i = 0; i < 8; ++i) filter.maker.coeff[i] = in_lane(state.coeff[i], lane_index);
        for (int i = 0; i < 16; ++i) units[unit].reg[i] = in_lane(state.reg[i], lane_index);
        units[unit].position = state.position[lane_index];
    }
    last.ws_lowpass = in_lane(group.ws_lowpass, lane_index);
    last.feedback_line_l = in_lane(group.feedback_line_l, lane_index);
    last.feedback_line_r = in_lane(group.feedback_line_r, lane_index);
}
