#include "common/oscillators/cut_filters.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/block_size.h"
#include "common/storage/storage.h"

#include <algorithm>

static void set_cutoff(MovingHighpass& filter, double omega)
{
    filter.set_cutoff(omega);
}
static void set_cutoff(BiquadFilter& filter, double omega)
{
    filter.coeff_lowpass_corrected(omega, 0.707);
}

static void run(MovingHighpass& filter, float* left, float* right)
{
    filter.process(left, right ? right : left, BLOCK_SIZE_OVERSAMPLED);
}
static void run(BiquadFilter& filter, float* left, float* right)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += BLOCK_SIZE) {
        if (right)
            filter.process_block(left + i, right + i);
        else
            filter.process_block_mono(left + i);
    }
}

template <class Filter> void CutFilters::Cut<Filter>::set(double to)
{
    if (to != omega) set_cutoff(filter, omega = to);
}

template <class Filter> void CutFilters::Cut<Filter>::process(float* left, float* right)
{
    if (!share.is_moving()) return run(filter, left, right);
    alignas(16) float uncut[2][BLOCK_SIZE_OVERSAMPLED], gain[BLOCK_SIZE_OVERSAMPLED];
    std::copy_n(left, BLOCK_SIZE_OVERSAMPLED, uncut[0]);
    if (right) std::copy_n(right, BLOCK_SIZE_OVERSAMPLED, uncut[1]);
    run(filter, left, right);
    share.store_block(gain, BLOCK_QUADS_OVERSAMPLED);
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        left[i] = uncut[0][i] + gain[i] * (left[i] - uncut[0][i]);
        if (right) right[i] = uncut[1][i] + gain[i] * (right[i] - uncut[1][i]);
    }
}

void CutFilters::init(const OvrinStorage& storage, const Parameter& low_cut, const Parameter& high_cut)
{
    *this = {};
    low.set(omega_of_note(low_cut.value.f, storage.dsamplerate_os_inv));
    high.set(omega_of_note(high_cut.value.f, storage.dsamplerate_os_inv));
}

void CutFilters::process(const OvrinStorage& storage, const ParameterValue* values, const Parameter& low_cut,
                         const Parameter& high_cut, float* left, float* right)
{
    auto apply = [&](auto& cut, const Parameter& setting) {
        cut.share.set_target(setting.deactivated ? 0.f : 1.f);
        if (cut.share.current == 0.f && cut.share.target == 0.f) {
            cut.filter.reset();
            cut.omega = -1.;
            return;
        }
        const float note =
            limit_range(values[setting.scene_index].f, setting.min_value.f, setting.max_value.f);
        cut.set(omega_of_note(note, storage.dsamplerate_os_inv));
        cut.process(left, right);
    };
    apply(low, low_cut);
    apply(high, high_cut);
}
