/*
 * Works out the picture of an LFO by playing notes on the engine's own modulation source and
 * condensing its blocks into columns. Both drawing functions choose how many blocks to play, build
 * their notes from a copy of the settings and hand them to play(), then derive the seconds from
 * the blocks. Comparing two copies of the settings tells whether a finished curve still holds.
 */
#include "gui/controls/lfo_display_curve.h"

#include "common/patch/mseg_model.h"
#include "common/storage/storage.h"
#include "engine/modulation/lfo_source.h"

#include <algorithm>
#include <cmath>

namespace
{
// Serves three uses: filling a note's values, finding synced parameters and comparing settings. A
// parameter left out would be zero in the note, and its changes would go unnoticed.
constexpr Parameter LFOStorage::*parameters[] = {
    &LFOStorage::rate,    &LFOStorage::shape,    &LFOStorage::start_phase, &LFOStorage::magnitude,
    &LFOStorage::deform,  &LFOStorage::trigmode, &LFOStorage::unipolar,    &LFOStorage::delay,
    &LFOStorage::hold,    &LFOStorage::attack,   &LFOStorage::decay,       &LFOStorage::sustain,
    &LFOStorage::release,
};
constexpr int most_columns = 1000;
constexpr float most_blocks = 2e6f;

// One note, which begins with the object.
class Note
{
public:
    Note(OvrinStorage& storage, const LFOStorage& lfo, const LfoSettings& settings)
    {
        for (const auto parameter : parameters) values[(lfo.*parameter).scene_index] = (lfo.*parameter).value;
        // Has to follow the loop, which has just copied the patch's own trigger mode.
        values[lfo.trigmode.scene_index].i = lt_note;
        source.assign(storage, lfo, values, settings.steps, settings.mseg, true);
        source.attack();
    }
    Note(const Note&) = delete;

    LfoModulationSource source;

private:
    ParameterValue values[n_scene_params] = {};
};

// Gathers the blocks of one column.
class ColumnMaker
{
public:
    void add(float value)
    {
        // The first value sets both bounds; starting from 0 would stretch a column of 0.5 to 0.7
        // down to 0.
        column.low = count ? std::min(column.low, value) : value;
        column.high = count ? std::max(column.high, value) : value;
        column.average += value;
        ++count;
    }
    LfoCurve::Column take()
    {
        // Until here average is a sum. Without an add() before, this divides by zero.
        LfoCurve::Column done = std::exchange(column, {});
        done.average /= float(std::exchange(count, 0));
        return done;
    }

private:
    LfoCurve::Column column;
    int count = 0;
};

float amplitude_of(const LFOStorage& lfo)
{
    const float value = lfo.magnitude.value.f;
    return lfo.magnitude.extend_range ? 2.f * value - 1.f : value;
}

// Plays both notes for so many blocks. They are released once the envelope has held for a while.
LfoCurve play(Note& note, Note* reference, int blocks, int held_blocks, float amplitude)
{
    // Keeps to 1000 columns or fewer: 2500 blocks go 3 to a column, into 834. The last column is
    // played in full, here 2 blocks past the end.
    const int blocks_per_column = 1 + blocks / most_columns;
    LfoCurve curve;
    curve.column_width = float(blocks_per_column) / float(blocks);
    int left = held_blocks;
    for (int first = 0; first < blocks; first += blocks_per_column) {
        ColumnMaker wave, other;
        float envelope = 0.f;
        for (int i = 0; i < blocks_per_column; ++i) {
            note.source.process_block();
            if (reference) reference->source.process_block();
            // left counts down just on blocks in which the envelope is held, and after the release
            // it is -1, which prevents a second one. The reference is released on the same block,
            // so both waves keep the same timing.
            if (left >= 0 && note.source.envelope_stage() == LfoModulationSource::env_held && left-- == 0) {
                note.source.release();
                if (reference) reference->source.release();
            }
            wave.add(note.source.get_output());
            if (reference) other.add(reference->source.get_output());
            envelope += amplitude * note.source.envelope_value();
        }
        curve.wave.push_back(wave.take());
        if (reference) curve.reference.push_back(other.take());
        curve.envelope.push_back(envelope / float(blocks_per_column));
    }
    return curve;
}
}

LfoSettings LfoSettings::now(OvrinStorage& storage, int scene, int lfo)
{
    const std::lock_guard looking(storage.patch_mutex); // a patch may be on its way
    const OvrinPatch& patch = storage.get_patch();
    return {patch.scene[scene].lfo[lfo], patch.stepsequences[scene][lfo], patch.msegs[scene][lfo],
            storage.temposyncratio, storage.samplerate};
}

bool has_temposync(const LFOStorage& lfo)
{
    return std::any_of(std::begin(parameters), std::end(parameters),
                       [&](auto parameter) { return (lfo.*parameter).temposync; });
}

bool LfoSettings::operator==(const LfoSettings& other) const
{
    const auto same = [&](auto parameter) {
        const Parameter &a = lfo.*parameter, &b = other.lfo.*parameter;
        return a.value.i == b.value.i && a.switches() == b.switches() && a.deform_type == b.deform_type;
    };
    return std::all_of(std::begin(parameters), std::end(parameters), same) && steps == other.steps &&
           mseg == other.mseg && samplerate == other.samplerate &&
           (tempo == other.tempo || !has_temposync(lfo));
}

LfoReference reference_of(const LfoSettings& settings, bool shows_full_amplitude)
{
    if (settings.lfo.rate.deactivated) return LfoReference::one_cycle;
    const Parameter& amplitude = settings.lfo.magnitude;
    // At full amplitude the second wave would coincide with the first, so there is none.
    return shows_full_amplitude && amplitude.value.f != amplitude.max_value.f ? LfoReference::full_amplitude
                                                                              : LfoReference::none;
}

LfoCurve draw_lfo(OvrinStorage& storage, const LfoSettings& settings, LfoReference kind, int width)
{
    const LFOStorage& lfo = settings.lfo;
    const MSEGStorage& mseg = settings.mseg;
    const bool is_mseg = lfo.shape.value.i == ls_mseg;
    const float blocks_per_second = settings.samplerate / BLOCK_SIZE;
    // Damaged patches have times without an end.
    const float longest = std::fmin(1000.f, most_blocks / blocks_per_second); // seconds
    // Times are powers of two in seconds: -1 is 0.5 s, or 0.25 s when synced at a tempo of 2. fmin
    // turns an endless time or NaN into the longest.
    const auto seconds = [&](const Parameter& time) {
        return std::fmin(std::exp2(time.value.f) / (time.temposync ? std::max(settings.tempo, 0.01f) : 1.f),
                         longest);
    };
    const float until_held =
        seconds(lfo.delay) + seconds(lfo.attack) + seconds(lfo.hold) + seconds(lfo.decay);
    // If the envelope is held from 1 s on and the loop ends at 3 s, this grows to 2 s.
    float held = 0.5f;
    // An envelope that loops until its release is shown to the end of its loop.
    if (is_mseg && mseg.loopMode == MSEGModel::loop_gated && mseg.editMode == MSEGModel::edit_envelope &&
        mseg.loopEnd >= 0 && mseg.loopEnd < mseg.n_activeSegments)
        held = std::fmin(std::max(held, mseg.segment_end_time[mseg.loopEnd] - until_held), longest);
    const float total = std::fmin(until_held + held + std::min(4.f, seconds(lfo.release)), longest);

    LFOStorage compared = lfo;
    if (kind == LfoReference::full_amplitude) compared.magnitude.value.f = 1.f;
    if (kind == LfoReference::one_cycle) {
        compared.rate.deactivated = false;
        compared.rate.temposync = false;
        // One cycle over the whole picture: 4 s need a rate of -2, which is 0.25 Hz, and the tempo
        // must not scale that. An MSEG of 2 s gets -1, half its speed.
        compared.rate.value.f = std::log2((is_mseg ? std::max(mseg.total_duration, 0.01f) : 1.f) / total);
        compared.start_phase.value.f = 0.f;
    }

    Note note(storage, lfo, settings);
    std::optional<Note> reference;
    if (kind != LfoReference::none) reference.emplace(storage, compared, settings);
    // Eight blocks or more for each pixel, so a short envelope is played for longer than total.
    // That is why the seconds are computed from blocks below.
    const int blocks = std::max({8 * width, int(blocks_per_second * total), 1});
    LfoCurve curve = play(note, reference ? &*reference : nullptr, blocks, int(blocks_per_second * held),
                          amplitude_of(lfo));
    curve.seconds = float(blocks) / blocks_per_second;
    return curve;
}

LfoCurve draw_step_sequence(OvrinStorage& storage, const LfoSettings& settings, int width)
{
    // Slow ones would take long to draw, and look the same.
    constexpr float least_rate = -1.2f, most_rate = 9.f; // log2 Hz
    LFOStorage lfo = settings.lfo;
    const float tempo = lfo.rate.temposync ? std::clamp(settings.tempo, 0.01f, 100.f) : 1.f;
    // A tempo below 1 raises the lower limit: at 0.5 it is -0.2, so that rate and tempo together
    // still make 2 to the power of -1.2.
    lfo.rate.value.f = std::fmin(
        std::fmax(lfo.rate.value.f, std::max(least_rate, least_rate - std::log2(tempo))), most_rate);

    const float blocks_per_step = settings.samplerate / BLOCK_SIZE / (std::exp2(lfo.rate.value.f) * tempo);
    const int blocks = std::max({8 * width, int(16.f * blocks_per_step), 1});
    Note note(storage, lfo, settings);
    LfoCurve curve = play(note, nullptr, blocks, int(4.f * blocks_per_step), amplitude_of(lfo));
    curve.seconds = float(blocks) * BLOCK_SIZE / settings.samplerate;
    // play() gives shares of the blocks played. If sixteen steps take 1600 blocks but a width of
    // 400 asks for 3200, a column of 4 blocks goes from 0.00125 to 0.0025, and the later half of
    // the columns lies after the sixteenth step.
    curve.column_width *= float(blocks) / (16.f * blocks_per_step); // of sixteen steps
    return curve;
}
