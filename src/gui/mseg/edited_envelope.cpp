#include "gui/mseg/edited_envelope.h"

#include "gui/mseg/envelope_plot.h"

void EditedEnvelope::refresh()
{
    change([](MSEGStorage& ms) {
        if (ms.n_activeSegments <= 0) MSEGModel::create_default_envelope(ms);
        MSEGModel::rebuild_cache(ms);
        has_view(ms) ? clamp_view(ms) : show_all(ms);
    });
}
