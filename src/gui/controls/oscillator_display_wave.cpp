#include "gui/controls/oscillator_display_wave.h"

#include "common/oscillators/oscillator_types.h"
#include "common/storage/file_list.h"
#include "common/storage/storage.h"

#include <cmath>
#include <numeric>

namespace
{
// A cycle of it has the same number of samples at every rate, and in every tuning.
float display_pitch(const OvrinStorage& storage)
{
    const float pitch = 42.15f + 12.f * std::log2(storage.samplerate / 44100.f);
    if (storage.is_standard_tuning) return pitch;
    const float target = OvrinStorage::note_to_pitch_ignoring_tuning(pitch);
    for (int key = 0; key < 128; ++key) {
        const float below = storage.note_to_pitch(float(key)), above = storage.note_to_pitch(float(key + 1));
        if (below < target && target < above) return float(key) + (target - below) / (above - below);
    }
    return pitch;
}
}

std::vector<float> draw_oscillator(OvrinStorage& storage, int scene, int index, int width)
{
    // The audio thread waits for neither.
    const std::lock_guard looking(storage.patch_mutex);
    OscillatorStorage& osc = storage.get_patch().scene[scene].osc[index];
    std::unique_lock drawing(storage.wavetable_mutex, std::defer_lock);
    if (osc.plays_wavetable()) drawing.lock();

    ParameterValue values[n_scene_params] = {}; // the pitch is 0 among them
    for (const Parameter& parameter : osc.p) values[parameter.scene_index] = parameter.value;
    const auto oscillator = create_oscillator(osc.type.value.i, &storage, &osc, values);
    const bool lacks_table = osc.plays_wavetable() && (!osc.wt.ready || storage.wt_list()->entries.empty());
    if (lacks_table || !oscillator->has_waveform_display()) return {};

    const float pitch = display_pitch(storage);
    oscillator->init(pitch, true, true);
    std::vector<float> wave;
    const std::size_t points = std::size_t(4 * std::max(width, 0));
    while (wave.size() < points) {
        oscillator->render_block(pitch);
        // Each is the mean of four samples; the fifth is passed over.
        for (const float* at = oscillator->output_left; at + 4 <= std::end(oscillator->output_left); at += 5)
            wave.push_back(std::accumulate(at, at + 4, 0.f) / 4.f);
    }
    wave.resize(points);
    return wave;
}
