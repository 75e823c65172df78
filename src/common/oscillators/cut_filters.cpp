#include "common/oscillators/cut_filters.h"

#include "common/dsp/block_ops.h"
#include "common/dsp/block_size.h"
#include "common/storage/storage.h"

static constexpr double q = 0.707;

static void run(BiquadFilter& filter, float* left, float* right)
{
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += BLOCK_SIZE) {
        if (right)
            filter.process_block(left + i, right + i);
        else
            filter.process_block_mono(left + i);
    }
}

void CutFilters::init(const OvrinStorage& storage, const Parameter& low_cut, const Parameter& high_cut)
{
    low.coeff_instantize();
    high.coeff_instantize();
    low.coeff_highpass(low.omega = omega_of_note(low_cut.value.f, storage.dsamplerate_os_inv), q);
    high.coeff_lowpass_corrected(high.omega = omega_of_note(high_cut.value.f, storage.dsamplerate_os_inv), q);
}

void CutFilters::process(const OvrinStorage& storage, const ParameterValue* values, const Parameter& low_cut,
                         const Parameter& high_cut, float* left, float* right)
{
    auto omega = [&](const Parameter& cut) {
        const float note = limit_range(values[cut.scene_index].f, cut.min_value.f, cut.max_value.f);
        return omega_of_note(note, storage.dsamplerate_os_inv);
    };
    if (!low_cut.deactivated) {
        if (const double now = omega(low_cut); now != low.omega) low.coeff_highpass(low.omega = now, q);
        run(low, left, right);
    }
    if (!high_cut.deactivated) {
        if (const double now = omega(high_cut); now != high.omega)
            high.coeff_lowpass_corrected(high.omega = now, q);
        run(high, left, right);
    }
}
