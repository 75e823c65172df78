/*
 * Runs a block through a low cut and then a high cut, each following its current value within the
 * range of its parameter. start() must come first, as it stores the pointers that process() reads.
 */
#include "common/oscillators/cut_filters.h"

#include "common/dsp/block_ops.h"

void CutFilters::set(Cut& cut, float note)
{
    const double omega = omega_of_note(note, rate->dsamplerate_os_inv);
    if (omega == cut.omega) return;
    cut.omega = omega;
    // The address tells which kind of cut it is, so this must get low or high itself, not a copy.
    if (&cut == &low)
        cut.filter.set_low_cut(omega);
    else
        cut.filter.set_high_cut(omega);
}

void CutFilters::start(const RateTables& at_rate, const ParameterValue* now, const Parameter& low_cut,
                       const Parameter& high_cut)
{
    *this = {};
    rate = &at_rate;
    values = now;
    low.setting = &low_cut;
    high.setting = &high_cut;
    set(low, low_cut.value.f);
    set(high, high_cut.value.f);
}

void CutFilters::apply(Cut& cut, float* left, float* right)
{
    const Parameter& setting = *cut.setting;
    const auto begin = [&] {
        cut.filter.reset();
        // No frequency matches -1, so the next set() reaches the filter that was just reset.
        cut.omega = -1.;
    };
    const auto filter = [&](float* l, float* r) {
        set(cut, limit_range(values[setting.scene_index].f, setting.min_value.f, setting.max_value.f));
        cut.filter.process(l, r ? r : l, BLOCK_SIZE_OVERSAMPLED);
    };
    cut.section.process<BLOCK_QUADS_OVERSAMPLED>(left, right, !setting.deactivated, begin, filter);
}

void CutFilters::process(float* left, float* right)
{
    apply(low, left, right);
    apply(high, left, right);
}
