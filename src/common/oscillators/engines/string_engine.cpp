/*
 * Plucks or dusts one of three strings and lets all of them ring, each in a lane of its own. A
 * call first settles the pitches and which string plays, then makes the excitation, then runs the
 * loops: read the line, add the excitation, remove the offset, damp, write back. Every lane is
 * calculated for each sample, but masks keep the old state of a string that takes none now. The
 * kind of string, a template argument of run, decides how the line is read.
 */
#include "common/oscillators/engines/string_engine.h"

#include "common/oscillators/engines/building_blocks.h"
#include "common/oscillators/engines/excitation.h"

#include <array>
#include <cmath>
#include <numbers>

namespace quenna
{
namespace
{
// The damper delays the lowest partial. This share of the period is left for the line, by semitones from the
// note to the damper's cutoff.
std::array<float, 130> make_line_shares()
{
    std::array<float, 130> shares;
    // With a damping of 2 the damper lags at the note by atan(note / cutoff) / pi of a period. At
    // 0 semitones that is a quarter, which leaves 0.75; at 12 it is about 0.148, which leaves
    // 0.852.
    for (int i = 0; i < 130; ++i) shares[i] = float(1. - std::atan(std::exp2(-i / 12.)) / std::numbers::pi);
    return shares;
}
const std::array<float, 130> line_shares = make_line_shares();
}

StringLoops::Taps StringLoops::read(f4 delay) const
{
    // The next sample goes to line_starts, so the newest one has a delay of 1. Loading begins one
    // place before the whole delay, to give the curve a neighbour on either side.
    const i4 whole = to_int_truncated(delay);
    std::int32_t places[4];
    ((line_starts + whole - 1) & (line_size - 1)).store_unaligned(places);
    f4 a = f4::load_unaligned(lines[0] + places[0]), b = f4::load_unaligned(lines[1] + places[1]),
       c = f4::load_unaligned(lines[2] + places[2]), d = 0.f;
    transpose(a, b, c, d);
    return {a, b, c, d, delay - to_float(whole)};
}

// A string that takes no sample now writes too, but its start stays: the next sample goes to the same place.
void StringLoops::write(f4 samples, f4 which)
{
    alignas(16) float lanes[4];
    std::int32_t places[4];
    samples.store(lanes);
    line_starts.store_unaligned(places);
    for (int i = 0; i < count; ++i) {
        lines[i][places[i]] = lanes[i];
        // A load of four from the last place, 1023, reaches 1026, so places 0 to 2 are repeated
        // there.
        if (places[i] < 3) lines[i][line_size + places[i]] = lanes[i];
    }
    // A set mask is -1 as an integer, which moves just those strings back by one.
    line_starts = (line_starts + bits_of(which)) & (line_size - 1);
}

// An all-pass that lets high partials come round earlier.
f4 StringLoops::pass_stretch(f4 samples, f4 delay, float coefficient, f4 which)
{
    // At most 0.225 of a delay of 1020 comes here, about 230 of the 256 places. The rest is room
    // for the wander.
    std::int32_t ends[4], starts[4];
    ((stretch_starts + to_int_truncated(delay)) & (stretch_size - 1)).store_unaligned(ends);
    stretch_starts.store_unaligned(starts);
    const f4 delayed(stretches[0][ends[0]], stretches[1][ends[1]], stretches[2][ends[2]], 0.f);
    const f4 in = samples + coefficient * delayed;
    alignas(16) float lanes[4];
    in.store(lanes);
    for (int i = 0; i < count; ++i) stretches[i][starts[i]] = lanes[i];
    stretch_starts = (stretch_starts + bits_of(which)) & (stretch_size - 1);
    return delayed - coefficient * in;
}

struct StringLoops::GivingBridge
{
    float depth;

    f4 next(StringLoops& strings, f4 which) const
    {
        const f4 x = strings.read(strings.delays * (1.f - depth * strings.wander)).on_curve();
        // Only what exceeds 0.025 moves the bridge. At full bend a sample of 0.525 gives a push of
        // 1 and makes the next delay 1 % shorter, while -0.525 makes it 1.5 % longer.
        const f4 push = 2.f * max(abs(x) - 0.025f, 0.f);
        strings.wander = select(which, push * select(x > 0.f, 1.f, -1.5f), strings.wander);
        return x;
    }
};

struct StringLoops::StiffString
{
    // Has to be declared before correction, whose initial value is calculated from it.
    float stretch;           // its share of the delay
    f4 correction;           // of the line, so that the pitch stays
    float coefficient;       // of the all-pass
    float wander, quickness; // of the delay; the stiffest strings rattle
    SharedRandom& random;

    StiffString(float stiffness, float brightness, f4 period, SharedRandom& random)
        : stretch(0.225f * stiffness * (2.f - stiffness)),
          correction((0.408f - 0.308f * stretch) * clamp(period * (1.f / 300.f), 1.f, 2.1f)),
          coefficient(-0.618f * stiffness / (0.15f + stiffness)),
          quickness(0.06f + 0.94f * brightness * brightness), random(random)
    {
        // Stays 0 up to a stiffness of 0.75, then rises to 1.
        const float rattle = std::max(4.f * stiffness - 3.f, 0.f);
        wander = 0.1f * rattle * rattle;
    }

    f4 next(StringLoops& strings, f4 which) const
    {
        const f4 drawn = four_random(random) - 0.5f;
        strings.wander += which & (quickness * (drawn - strings.wander));
        const f4 whole = strings.delays * (1.f + wander * strings.wander);
        // At full stiffness and a delay of 200, the all-pass gets 45 samples and the line gives up
        // 0.339 of those, about 15, so it keeps 185.
        const f4 stretched = stretch * whole, rest = whole - correction * stretched;

        // Very short strings have no room for it.
        const f4 fits = (stretched >= 4.f) & (rest >= 4.f);
        const Taps taps = strings.read(select(fits, rest, whole));
        const f4 passed = strings.pass_stretch(taps.on_line(), stretched, coefficient, which & fits);
        return select(fits, passed, taps.on_curve());
    }
};

template <class Kind>
void StringLoops::run(const Kind& kind, f4 rate, f4 delay, const f4* excitation, f4* out, int size)
{
    // A slow string takes only some of these steps in a call. The next call starts from where it
    // got, so the delay still arrives.
    const f4 delay_step = (delay - delays) * (1.f / float(size));
    for (int i = 0; i < size; ++i) {
        phases += rate;
        const f4 moves = phases > 1.f;
        phases -= moves & f4(1.f);
        delays += moves & delay_step;

        const f4 x = clamp(kind.next(*this, moves) + excitation[i], -20.f, 20.f);
        const f4 high = 0.9995833f * without_offset + x - with_offset;
        // Works on a copy, because the filter may only move on for strings that take a sample.
        TwoIntegrators<f4> moved = damper;
        const f4 damped = moved.process(high).low;
        write(damped, moves);

        with_offset = select(moves, x, with_offset);
        without_offset = select(moves, high, without_offset);
        damper.state_1 = select(moves, moved.state_1, damper.state_1);
        damper.state_2 = select(moves, moved.state_2, damper.state_2);
        // Has to come before newest changes, as the output of a slow string goes from one to the
        // other.
        previous = select(moves, newest, previous);
        newest = select(moves, damped, newest);
        out[i] = previous + phases * (newest - previous);
    }
}

void StringLoops::render(const Course& course, SharedRandom& random, const f4* excitation, f4* out, int size)
{
    // Below 1/1020 the period is cut and the rate falls instead: a frequency of 1/2040 has a share
    // of 0.5 and takes every second sample. Above 1/4 the period stays at 4.
    const f4 period = clamp(1.f / course.frequency, 4.f, 1020.f);
    const f4 share = period * course.frequency, is_whole = share >= 0.9999f;
    // With a phase and a rate of 1 the string moves at each sample, and the output is newest
    // itself instead of a mix with the sample before.
    phases = select(is_whole, 1.f, phases);

    // The damper, in semitones above the note. At the end of the control it lets almost everything pass.
    const float held = std::max(20.f * (course.damping - 0.95f), 0.f);
    float interval = std::min(12.f + 60.f * course.damping * course.damping + 24.f * course.brightness, 84.f);
    f4 cutoff = min(course.frequency * semitones_to_ratio(interval), 0.499f);
    interval += held * (128.f - interval);
    cutoff += held * (0.4999f - cutoff);
    damper.set_damping(tan_fast(cutoff), 2.f);

    const f4 rate = select(is_whole, 1.f, share), delay = period * look_up(line_shares.data(), interval);
    if (course.bend > 0.f) {
        const float brightness = course.brightness + held * (1.f - course.brightness);
        run(StiffString(course.bend, brightness, period, random), rate, delay, excitation, out, size);
    }
    else
        run(GivingBridge{0.01f * course.bend * course.bend}, rate, delay, excitation, out, size);
}

// A pluck comes a moment after its new pitch, which the string that rings on shouldn't take.
void StringEngine::follow_pitch(float frequency, bool plucks)
{
    if (plucks) {
        frequencies[playing] = last_frequencies[(call + 2) & 15]; // 14 calls ago
        // The three take turns, and the first pluck falls on string 0, as playing begins at 2.
        playing = (playing + 1) % StringLoops::count;
    }
    frequencies[playing] = last_frequencies[call] = frequency;
    call = (call + 1) & 15;
}

// A pluck is one period of noise.
void StringEngine::excite(const EngineParameters& p, f4* samples, int size)
{
    const float brightness = p.timbre * p.timbre;
    const bool dusts = p.trigger == Trigger::unconnected;
    const f4 is_playing = f4(0.f, 1.f, 2.f, 3.f) == float(playing);
    if (p.trigger != Trigger::low) {
        const float frequency = frequencies[playing], b = accented(brightness);
        // Goes from half the note's frequency at b = 0, which is 36 semitones below 4 times, to 32
        // times at b = 1.
        const float cutoff = 4.f * frequency * semitones_to_ratio(72.f * ((2.f - b) * b - 0.5f));
        const f4 g = select(is_playing, tan_dirty(std::min(cutoff, 0.499f)), pluck.g);
        pluck.set_damping(g, select(is_playing, dusts ? 1.f : 2.f, pluck.r));
        noise_left = select(is_playing, dusts ? 0.f : std::floor(1.f / frequency), noise_left);
    }

    const Dust dust(brightness);
    const float dust_level = (8.f - 6.f * dust.density) * accent;
    for (int i = 0; i < size; ++i) {
        if (dusts)
            samples[i] = is_playing & f4(dust_level * dust.next(random));
        else if (any(noise_left > 0.f)) {
            samples[i] = (noise_left > 0.f) & (2.f * four_random(random) - 1.f);
            noise_left -= 1.f;
        }
        else
            samples[i] = 0.f;
        // Runs on without noise too, so that the filter can ring out.
        samples[i] = pluck.process(samples[i]).low;
    }
}

void StringEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    follow_pitch(note_to_frequency(p.note), p.trigger == Trigger::struck);

    f4 excitation[longest_call], sounds[longest_call];
    excite(p, excitation, size);

    // Around the middle it is a plain string.
    const float below = std::min(p.harmonics - 0.24f, 0.f), above = std::max(p.harmonics - 0.26f, 0.f);
    // The bend is -1 at harmonics 0, -0.5 at 0.12, 0 from 0.24 to 0.26 and 1 at 1.
    const StringLoops::Course course = {.frequency = f4::load(frequencies),
                                        .bend = below / 0.24f + above / 0.74f,
                                        .brightness = accented(p.timbre * p.timbre),
                                        .damping = accented(p.morph)};
    strings.render(course, random, excitation, sounds, size);
    for (int i = 0; i < size; ++i) {
        out[i] = sum(sounds[i]);
        aux[i] = sum(excitation[i]);
    }
}
}
