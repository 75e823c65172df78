#include "common/tuning/tunings.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

namespace Tunings
{
namespace
{
using Step = std::int64_t; // mappings hold any int, and notes are added to it

Step floor_divide(Step value, Step divisor)
{
    return value / divisor - (value % divisor < 0);
}

// How the keys lie on a scale, in octaves above its root, which the middle note plays.
struct KeyLayout
{
    const Scale& scale;
    const KeyboardMapping& mapping;

    double of_degree(Step degree) const
    {
        const Step period = floor_divide(degree, scale.note_count), rest = degree - period * scale.note_count;
        return double(period) * (scale.tones.back().value - 1.) +
               (rest ? scale.tones[rest - 1].value - 1. : 0.);
    }

    // A map of its own octave repeats by that; others run on through the scale.
    bool has_octave() const
    {
        return mapping.map_size > 0 && mapping.formal_octave_degree > 0 &&
               mapping.formal_octave_degree != mapping.map_size;
    }

    // Nothing for an unmapped key.
    std::optional<double> of_key(Step keys_above_middle) const
    {
        const Step size = mapping.map_size;
        if (size == 0) return of_degree(keys_above_middle);
        const Step round = floor_divide(keys_above_middle, size);
        const int degree = mapping.keys[keys_above_middle - round * size];
        if (degree < 0) return {};
        if (!has_octave()) return of_degree(round * size + degree);
        return double(round) * of_degree(mapping.formal_octave_degree) + of_degree(degree);
    }

    void check() const
    {
        if (scale.note_count <= 0)
            throw TuningError("Unable to tune to a scale with no notes. Your scale provided " +
                              std::to_string(scale.note_count) + " notes.");
        if (!has_octave()) return;
        const int highest = std::max(mapping.formal_octave_degree, *std::ranges::max_element(mapping.keys));
        if (highest > scale.note_count)
            throw TuningError("Unable to tune to this keyboard mapping. It asks for degree " +
                              std::to_string(highest) + " of a scale with " +
                              std::to_string(scale.note_count) + " notes.");
    }
};
}

Tuning::Tuning() : Tuning(even_temperament_12_scale(), KeyboardMapping()) {}

Tuning::Tuning(const Scale& scale, const KeyboardMapping& mapping) : scale(scale), mapping(mapping)
{
    const KeyLayout layout{scale, mapping};
    layout.check();

    const auto octaves_above_middle = [&](Step note) { return layout.of_key(note - mapping.middle_note); };
    const double reference = std::log2(mapping.reference_pitch);
    // An unmapped reference note counts as the degree below the root.
    const double offset = octaves_above_middle(mapping.reference_note).value_or(layout.of_degree(-1));

    std::array<std::optional<double>, notes> places;
    for (int i = 0; i < notes; ++i)
        places[i] = i - 256 == mapping.reference_note ? offset : octaves_above_middle(i - 256);

    // Unmapped keys lie between their neighbours, as bends and glides cross them.
    const auto place_of = [&](int i) {
        if (places[i]) return *places[i];
        int below = i - 1, above = i + 1;
        while (below >= 0 && !places[below]) --below;
        while (above < notes && !places[above]) ++above;
        if (below < 0 || above == notes) return offset - 1.; // it has none: half the reference frequency
        return std::lerp(*places[below], *places[above], double(i - below) / double(above - below));
    };
    for (int i = 0; i < notes; ++i) {
        const double octaves = reference + (place_of(i) - offset);
        log_pitch_table[i] = std::clamp(octaves, -1000., 1000.); // finite for every scale
        pitch_table[i] = std::exp2(log_pitch_table[i]);
    }
}
}
