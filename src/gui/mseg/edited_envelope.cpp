/*
 * Brings the shown envelope up to date after outside changes, and gives one without segments or
 * view usable defaults.
 */
#include "gui/mseg/edited_envelope.h"

#include "gui/mseg/envelope_plot.h"

void EditedEnvelope::refresh()
{
    renew([](MSEGStorage& ms) {
        MSEGModel::rebuild_cache(ms);
        clamp_view(ms);
    });
}

void EditedEnvelope::complete(MSEGStorage& ms)
{
    if (ms.n_activeSegments <= 0) MSEGModel::create_default_envelope(ms);
    if (has_view(ms)) return;
    MSEGModel::rebuild_cache(ms);
    show_all(ms);
}
