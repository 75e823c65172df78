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

template <class Filter> void CutFilters::set(Cut<Filter>& cut, float note)
{
    const double omega = omega_of_note(note, storage->dsamplerate_os_inv);
    if (omega != cut.omega) set_cutoff(cut.filter, cut.omega = omega);
}

void CutFilters::start(const OvrinStorage& of, const ParameterValue* now, const Parameter& low_cut,
                       const Parameter& high_cut)
{
    *this = {};
    storage = &of;
    values = now;
    low.setting = &low_cut;
    high.setting = &high_cut;
    set(low, low_cut.value.f);
    set(high, high_cut.value.f);
}

template <class Filter> void CutFilters::apply(Cut<Filter>& cut, float* left, float* right)
{
    const Parameter& setting = *cut.setting;
    const auto filter = [&](float* l, float* r) {
        set(cut, limit_range(values[setting.scene_index].f, setting.min_value.f, setting.max_value.f));
        run(cut.filter, l, r);
    };
    if (cut.section.template process<BLOCK_QUADS_OVERSAMPLED>(left, right, !setting.deactivated, filter))
        return;
    cut.filter.reset();
    cut.omega = -1.;
}

void CutFilters::process(float* left, float* right)
{
    apply(low, left, right);
    apply(high, left, right);
}
