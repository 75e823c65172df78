#include "common/oscillators/cut_filters.h"

#include "common/dsp/block_ops.h"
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
        const auto filter = [&](float* l, float* r) {
            const float note =
                limit_range(values[setting.scene_index].f, setting.min_value.f, setting.max_value.f);
            cut.set(omega_of_note(note, storage.dsamplerate_os_inv));
            run(cut.filter, l, r);
        };
        if (cut.section.template process<BLOCK_QUADS_OVERSAMPLED>(left, right, !setting.deactivated, filter))
            return;
        cut.filter.reset();
        cut.omega = -1.;
    };
    apply(low, low_cut);
    apply(high, high_cut);
}
