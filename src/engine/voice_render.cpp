// The sound of a voice: oscillators, ring modulators and noise into the mixer,
// and the mixer into its filter lane.

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/noise.h"
#include "common/dsp/tables.h"
#include "common/parameters/filter_types.h"
#include "common/storage/storage.h"
#include "engine/voice.h"

#include <algorithm>
#include <utility>

void OvrinVoice::process_block()
{
    update_control_data();
    // Only the flags are cleared, not the buffers: mix() overwrites a buffer with the first source
    // of a block and adds the others to it.
    input_is_heard[0] = input_is_heard[1] = false;

    render_oscillators();
    if (audible[SceneStorage::mix_noise]) mix_noise();
    // Comes before the coefficients, which are made for the types that are set here. The flag is
    // read and cleared in one go, so a change is handled once.
    if (std::exchange(has_new_filters, false)) prepare_filters();
    make_coefficients();
    let_combs_join();

    // Counted last, so that start_filter() finds 0 during the whole first block and can tell a new
    // voice from a filter that changes while it sounds.
    ++blocks;
    if (!gate) ++released_blocks;
}

void OvrinVoice::render_oscillators()
{
    using enum SceneStorage::MixerSource;
    for (auto& oscillator : osc)
        if (oscillator) oscillator->set_gate(gate);

    // Backwards, because a modulator's output must be ready before the oscillator that it
    // modulates.
    if (osc_runs[2]) render_oscillator(2, nullptr);
    if (osc_runs[1]) render_oscillator(1, fm_routing == fm_3_to_2_to_1 ? osc[2]->output_left : nullptr);
    if (osc_runs[0]) {
        alignas(16) float both[BLOCK_SIZE_OVERSAMPLED];
        if (fm_routing == fm_both_to_1)
            add_block(osc[1]->output_left, osc[2]->output_left, both, BLOCK_QUADS_OVERSAMPLED);
        // Any routing but these two, 3 to 2 to 1 included, modulates with the second oscillator
        // alone.
        render_oscillator(0, fm_routing == fm_off         ? nullptr
                             : fm_routing == fm_both_to_1 ? both
                                                          : osc[1]->output_left);
    }
    for (int i = 0; i < n_oscs; ++i)
        if (audible[mix_o1 + i])
            mix(SceneStorage::MixerSource(mix_o1 + i), osc[i]->output_left, osc[i]->output_right);
    if (audible[mix_ring12]) mix_ring(mix_ring12, 0, 1);
    if (audible[mix_ring23]) mix_ring(mix_ring23, 1, 2);
}

void OvrinVoice::render_oscillator(int i, const float* modulator)
{
    constexpr float farthest = 1000.f; // beyond hearing in every scale
    osc[i]->set_fm_source(modulator);
    osc[i]->render_block(limit_range(oscillator_pitch(i), -farthest, farthest), local(scene.drift),
                         setup.filters.configuration == fc_wide, modulator,
                         modulator ? db_to_linear(local(scene.fm_depth)) : 0.f);
}

// In "Wide" the filters are the left and the right channel.
void OvrinVoice::mix(SceneStorage::MixerSource source, float* left, float* right)
{
    const bool wide = setup.filters.configuration == fc_wide;
    for (int filter = 0; filter < n_filters; ++filter) {
        const BlockLinearInterpolator& level = levels[source][filter];
        // A level that fades to 0 still has a current value and is mixed; a source is left out
        // only if it is silent at both ends of the ramp.
        if (level.current == 0.f && level.target == 0.f) continue;
        const float* sound = wide && filter ? right : left;
        // If no source gets this far, the flag stays false and the buffer still holds an older
        // block, so a reader has to ask the flag first.
        if (std::exchange(input_is_heard[filter], true))
            level.mac_block_to(sound, input[filter], BLOCK_QUADS_OVERSAMPLED);
        else
            level.multiply_block_to(sound, input[filter], BLOCK_QUADS_OVERSAMPLED);
    }
}

void OvrinVoice::mix_ring(SceneStorage::MixerSource source, int a, int b)
{
    // Outside "Wide" the second channel stays unset, as mix() then gives the first one to both
    // filters.
    alignas(16) float product[2][BLOCK_SIZE_OVERSAMPLED];
    mul_block(osc[a]->output_left, osc[b]->output_left, product[0], BLOCK_QUADS_OVERSAMPLED);
    if (setup.filters.configuration == fc_wide)
        mul_block(osc[a]->output_right, osc[b]->output_right, product[1], BLOCK_QUADS_OVERSAMPLED);
    mix(source, product[0], product[1]);
}

void OvrinVoice::mix_noise()
{
    alignas(16) float noise[2][BLOCK_SIZE_OVERSAMPLED];
    const float colour = limit_range(local(scene.noisecol), -1.f, 1.f);
    const int channels = setup.filters.configuration == fc_wide ? 2 : 1;
    const auto draw = [this] { return storage.rand_pm1(); };
    for (int channel = 0; channel < channels; ++channel) {
        auto& [out_stage, first_stage] = noise_state[channel];
        // Each value is held for two samples, so the noise runs at half the oversampled rate.
        // noise_state carries both stages over to the next block.
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 2)
            noise[channel][i] = noise[channel][i + 1] =
                correlated_noise_step_fn(out_stage, first_stage, colour, draw);
    }
    mix(SceneStorage::mix_noise, noise[0], noise[1]);
}

void OvrinVoice::prepare_filters()
{
    const bool was_wide = std::exchange(is_wide, setup.filters.configuration == fc_wide);
    for (int i = 0; i < n_filters; ++i) {
        const int type = local_int(scene.filterunit[i].type);
        const int subtype = local_int(scene.filterunit[i].subtype);
        FilterSetup& filter = filters[i];
        if (filter.type == type && filter.subtype == subtype) {
            // With the change to "Wide", units 2 and 3 come into use as the right channel. They
            // take over the state of units 0 and 1, so that the right side goes on from the same
            // sound and not from an empty filter. A filter of another type needs no copy: both its
            // units start anew below.
            if (is_wide && !was_wide) copy_filter(i, i + 2);
            continue;
        }
        filter.type = type;
        filter.subtype = subtype;
        filter.maker.reset();
        filter.maker.correctly_tuned_comb_filter = storage.get_patch().correctly_tuned_comb_filter;
        // Has to come before start_filter(), which may set it to 0 for a comb.
        filter.joined = 1.f;
        start_filter(i);
        start_filter(i + 2);
    }
}

void OvrinVoice::start_filter(int unit)
{
    units[unit] = {};
    if (!is_comb(filters[unit % 2].type)) return;
    // Other types have returned by now, so these long lines are cleared for combs only, together
    // with the tail behind them.
    std::fill_n(delay_lines[unit], comb_line_size(storage.samplerate, false) + comb_line_tail, 0.f);
    // A comb that comes up in the middle of a note begins with joined at 0; one that is there from
    // the first block keeps the 1 of prepare_filters().
    if (blocks > 0) filters[unit % 2].joined = 0.f;
}

void OvrinVoice::copy_filter(int from, int to)
{
    units[to] = units[from];
    if (is_comb(filters[from % 2].type))
        std::copy_n(delay_lines[from], comb_line_size(storage.samplerate, false) + comb_line_tail,
                    delay_lines[to]);
}

void OvrinVoice::make_coefficients()
{
    const FilterStorage& a = scene.filterunit[0];
    const float key = pitch - float(local_int(scene.ktrkroot));
    const float envelope = filter_envelope.get_output();
    // Key tracking counts from the root: pitch 72 over a root of 60 gives a key of 12, which at a
    // keytrack of 0.5 adds 6 to the cutoff.
    const float cutoff_a = key * local(a.keytrack) + local(a.cutoff) + envelope * local(a.envmod);
    filters[0].maker.make_coefficients(cutoff_a, local(a.resonance), filters[0].type, filters[0].subtype,
                                       storage, a.cutoff.extend_range);
    if (filters[1].type == filter_off) return;

    const FilterStorage& b = scene.filterunit[1];
    float cutoff_b = key * local(b.keytrack) + local(b.cutoff) + envelope * local(b.envmod);
    // The first cutoff is added as a whole, with its own key tracking and envelope: a sum of -5
    // here and 70 there give 65.
    if (local_on(scene.f2_cf_is_offset)) cutoff_b += cutoff_a;
    const float resonance_b = local(local_on(scene.f2_link_resonance) ? a.resonance : b.resonance);
    filters[1].maker.make_coefficients(cutoff_b, resonance_b, filters[1].type, filters[1].subtype, storage,
                                       b.cutoff.extend_range);
}
