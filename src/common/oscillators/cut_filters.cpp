#include "common/oscillators/cut_filters.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/block_size.h"
#include "common/storage/storage.h"

#include <algorithm>

static constexpr double q = 0.707;

void CutFilters::Filter::process(float* left, float* right)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += BLOCK_SIZE) {
        if (right)
            biquad.process_block(left + i, right + i);
        else
            biquad.process_block_mono(left + i);
    }
}

void CutFilters::Filter::fade(float* left, float* right)
{
    alignas(16) float uncut[2][BLOCK_SIZE_OVERSAMPLED], cut[BLOCK_SIZE_OVERSAMPLED];
    std::copy_n(left, BLOCK_SIZE_OVERSAMPLED, uncut[0]);
    if (right) std::copy_n(right, BLOCK_SIZE_OVERSAMPLED, uncut[1]);
    process(left, right);
    share.store_block(cut, BLOCK_QUADS_OVERSAMPLED);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        left[i] = uncut[0][i] + cut[i] * (left[i] - uncut[0][i]);
        if (right) right[i] = uncut[1][i] + cut[i] * (right[i] - uncut[1][i]);
    }
}

void CutFilters::init(const OvrinStorage& storage, const Parameter& low_cut, const Parameter& high_cut)
{
    low = high = {};
    low.omega = omega_of_note(low_cut.value.f, storage.dsamplerate_os_inv);
    high.omega = omega_of_note(high_cut.value.f, storage.dsamplerate_os_inv);
    low.biquad.coeff_highpass(low.omega, q);
    high.biquad.coeff_lowpass_corrected(high.omega, q);
}

void CutFilters::process(const OvrinStorage& storage, const ParameterValue* values, const Parameter& low_cut,
                         const Parameter& high_cut, float* left, float* right)
{
    auto apply = [&](Filter& filter, const Parameter& cut, auto set_coefficients) {
        filter.share.set_target(cut.deactivated ? 0.f : 1.f);
        if (filter.share.current == 0.f && filter.share.target == 0.f) {
            filter.biquad.reset();
            filter.omega = -1.;
            return;
        }
        const float note = limit_range(values[cut.scene_index].f, cut.min_value.f, cut.max_value.f);
        if (const double omega = omega_of_note(note, storage.dsamplerate_os_inv); omega != filter.omega)
            (filter.biquad.*set_coefficients)(filter.omega = omega, q);
        if (filter.share.is_moving())
            filter.fade(left, right);
        else
            filter.process(left, right);
    };
    apply(low, low_cut, &BiquadFilter::coeff_highpass);
    apply(high, high_cut, &BiquadFilter::coeff_lowpass_corrected);
}
