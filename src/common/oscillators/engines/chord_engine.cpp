#include "common/oscillators/engines/chord_engine.h"

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/wave_grid.h"

namespace quenna
{
namespace
{
constexpr int notes = 4;

// Semitones above the key, the root first. Doubled notes are a little apart.
constexpr float chords[][notes] = {
    {0, 0.01f, 11.99f, 12}, // octaves
    {0, 7.01f, 7, 12},      // fifth
    {0, 5, 7, 12},          // suspended fourth
    {0, 3, 7, 12},          // minor
    {0, 3, 7, 10},          // minor seventh
    {0, 3, 10, 14},         // minor ninth
    {0, 3, 10, 17},         // minor eleventh
    {0, 2, 9, 16},          // six-nine
    {0, 4, 11, 14},         // major ninth
    {0, 4, 7, 11},          // major seventh
    {0, 4, 7, 12},          // major
};
constexpr int last_chord = int(std::size(chords)) - 1;

// From the middle of the control down to 0.
constexpr DivideDownOscillator::Stops registrations[] = {
    {0, 1, 0, 0, 0, 0},
    {1, 0, 0, 0, 0, 0},
    {0.5f, 0, 0.5f, 0, 0, 0},
    {0.33f, 0, 0.33f, 0, 0.33f, 0},
    {0.33f, 0, 0, 0.33f, 0, 0.33f},
    {0.5f, 0, 0, 0, 0, 0.5f},
    {0, 0.5f, 0, 0, 0, 0.5f},
    {0, 0.1f, 0.1f, 0, 0.2f, 0.6f},
};

// Which of the four sawtooths begin with each eighth of the lowest one's cycle
alignas(16) constexpr float falls[8][4] = {{1, 1, 1, 1}, {0, 0, 0, 1}, {0, 0, 1, 1}, {0, 0, 0, 1},
                                           {0, 1, 1, 1}, {0, 0, 0, 1}, {0, 0, 1, 1}, {0, 0, 0, 1}};

// Where each voice goes over from organ to waves, one after the other.
constexpr float wave_thresholds[] = {0.55f, 0.47f, 0.49f, 0.51f, 0.53f};

// Then they scan this row from the grid.
constexpr int scanned_waves[] = {177, 182, 180, 48, 49, 50, 55, 167, 166, 165, 164, 163, 162, 161, 160};

DivideDownOscillator::Stops registration(float morph)
{
    const float position = 6.999f * std::max(0.f, 1.f - 2.15f * morph);
    const int row = int(position);
    DivideDownOscillator::Stops stops;
    for (std::size_t i = 0; i < stops.size(); ++i)
        stops[i] = registrations[row][i] +
                   (position - float(row)) * (registrations[row + 1][i] - registrations[row][i]);
    return stops;
}

struct Voicing
{
    float ratio[5] = {}, amplitude[5] = {};
    bool is_root[5] = {};

    // At timbre 0 the chord is two octaves down. Each twentieth of the way lifts one note by an octave: it
    // fades into the voice that the note before has left.
    Voicing(const float (&chord)[notes], float timbre)
    {
        const float position = 20.f * timbre;
        const int moves = int(position), rotation = moves / notes, moving = moves % notes;
        const float share = position - float(moves);
        for (int note = 0; note < notes; ++note) {
            const int voice = (5 + note - rotation) % 5, next = (voice + 4) % 5;
            const float octave = 0.25f * float(1 << (moves + 3 - note) / 4);
            const float pitch = octave * semitones_to_ratio(chord[note]);
            const auto put = [&](int where, float ratio, float level) {
                this->ratio[where] = ratio;
                amplitude[where] = 0.25f * level;
                is_root[where] = note == 0;
            };
            if (note == moving) {
                put(voice, pitch, 1.f - share);
                put(next, 2.f * pitch, share);
            }
            else
                put(note < moving ? next : voice, pitch, 1.f);
        }
    }
};
}

void DivideDownOscillator::add(float frequency, const Stops& stops, float gain, float* to, int size)
{
    // A clock that would be too fast goes down by octaves, and the stops go up as many.
    float step = 8.f * frequency;
    std::size_t shift = 0;
    for (; step > 0.5f; step *= 0.5f) shift += 2;
    if (shift >= 8) return;
    float s[7] = {};
    for (std::size_t i = shift; i < 7; ++i) s[i] = i - shift < stops.size() ? stops[i - shift] : 0.f;

    // A square is twice a sawtooth less that of the octave above.
    const f4 levels(s[0] + 2.f * s[1], s[2] - s[1] + 2.f * s[3], s[4] - s[3] + 2.f * s[5], s[6] - s[5]);
    ParameterRamp phase_step(frequency_now, step, size);
    Ramp<f4> levels_now(gains, levels * gain, size);

    const f4 per_cycle(1.f / 8.f, 1.f / 4.f, 1.f / 2.f, 1.f);
    const i4 cycle_start(0, 4, 6, 7); // bits of the segment in which each sawtooth began
    SampleWithEdges sample{0.f, next_sample};
    for (int i = 0; i < size; ++i) {
        sample.advance();
        const float now = phase_step.next();
        const f4 g = levels_now.next();
        phase += now;
        int whole = int(phase);
        if (whole != segment) {
            if (whole == 8) {
                phase -= 8.f;
                whole = 0;
            }
            segment = whole;
            sample.step(-sum(g * f4::load(falls[whole])), (phase - float(whole)) / now);
        }
        to[i] += 2.f * sample.now;
        sample.next += sum(g * ((phase - to_float(i4(whole) & cycle_start)) * per_cycle - 0.5f));
    }
    next_sample = sample.next;
}

void IntegratedWaveOscillator::add(float frequency, float amplitude, float place, float* to, int size)
{
    const auto sum_at = [this](float which) {
        const float sample = float(WaveGrid::length) * phase;
        const int whole = int(sample), wave = int(which);
        const float rest = sample - float(whole);
        const float *a = wave_grid.sums[scanned_waves[wave]] + whole,
                    *b = wave_grid.sums[scanned_waves[wave + 1]] + whole;
        const float near = a[0] + rest * (a[1] - a[0]), far = b[0] + rest * (b[1] - b[0]);
        return near + (which - float(wave)) * (far - near);
    };
    const float to_wave = 13.9999f * place;
    if (frequency_now == 0.f) { // else the first slope would be a click
        place_now = to_wave;
        last_sum = sum_at(to_wave);
    }

    const bool moves = to_wave != place_now;
    frequency = std::min(frequency, 0.25f);
    ParameterRamp phase_step(frequency_now, frequency, size);
    ParameterRamp gain(amplitude_now, amplitude * (1.f - 2.f * frequency) * (0.95f - frequency), size);
    ParameterRamp position(place_now, to_wave, size);
    for (int i = 0; i < size; ++i) {
        const float wave = position.next();
        if (moves) last_sum = sum_at(wave); // the way to another wave is no slope

        const float step = phase_step.next(), cutoff = std::min(256.f * step, 1.f);
        phase += step;
        if (phase >= 1.f) phase -= 1.f;

        const float sum = sum_at(wave);
        slope += cutoff * ((sum - last_sum) / step - slope);
        last_sum = sum;
        smooth += 0.5f * cutoff * (slope - smooth);
        to[i] += gain.next() * smooth;
    }
}

void ChordEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    morph = morph < 0.f ? p.morph : morph + 0.1f * (p.morph - morph);
    timbre = timbre < 0.f ? p.timbre : timbre + 0.1f * (p.timbre - timbre);
    chord = quantize_with_hysteresis(10.2f * p.harmonics, chord, last_chord);

    const Voicing voicing(chords[chord], timbre);
    const DivideDownOscillator::Stops stops = registration(morph);
    const float key = 0.998f * note_to_frequency(p.note), place = std::max(0.f, 2.15f * (morph - 0.535f));
    std::fill_n(out, size, 0.f);
    std::fill_n(aux, size, 0.f);
    for (int voice = 0; voice < voices; ++voice) {
        const float frequency = key * voicing.ratio[voice], amplitude = voicing.amplitude[voice];
        const float wave_share = std::clamp(50.f * (morph - wave_thresholds[voice]), 0.f, 1.f);
        const float organ_share = (1.f - wave_share) * std::clamp(4.f - 32.f * frequency, 0.f, 1.f);
        float* const to = voicing.is_root[voice] ? aux : out;
        if (wave_share > 0.f || waves[voice].sounds())
            waves[voice].add(1.004f * frequency, wave_share * amplitude, place, to, size);
        if (organ_share > 0.f || organ[voice].sounds())
            organ[voice].add(frequency, stops, organ_share * amplitude, to, size);
    }
    for (int i = 0; i < size; ++i) {
        out[i] += aux[i];
        aux[i] *= 3.f;
    }
}
}
