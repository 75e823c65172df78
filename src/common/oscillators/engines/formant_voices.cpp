/*
 * Two voices that turn the same Singing parameters into sung or spoken vowels, each writing its
 * raw excitation as a second sound. One sends pulses through five resonant filters whose settings
 * are blended from a table of vowels and voices. The other adds three sines that restart with each
 * cycle of the note, with frequencies and levels from a table of phonemes. Both ask their
 * Consonant once per call, since asking is also what counts its time down.
 */
#include "common/oscillators/engines/formant_voices.h"

#include <array>

namespace quenna
{
namespace
{
// ---- Five vowels of five voices

struct Formant
{
    int note, level; // 33 = 55 Hz; 255 = 1
};
struct SungVowel
{
    Formant formants[5];
};
// The outer index of the table is the vowel, chosen by Morph, and the inner one the voice, chosen
// by Timbre. Neighbours get blended, so their order is audible.
constexpr int vowels = 5, voices = 5;
// clang-format off
constexpr SungVowel sung_vowels[vowels][voices] = {
    {{{{74, 255}, {83, 114}, {97, 90}, {98, 90}, {100, 25}}},
     {{{75, 255}, {84, 128}, {100, 114}, {101, 101}, {103, 20}}},
     {{{76, 255}, {85, 128}, {100, 18}, {102, 16}, {104, 3}}},
     {{{79, 255}, {85, 161}, {101, 25}, {104, 4}, {110, 0}}},
     {{{79, 255}, {85, 128}, {101, 6}, {106, 25}, {110, 0}}}},
    {{{{67, 255}, {91, 64}, {98, 90}, {101, 64}, {102, 32}}},
     {{{67, 255}, {92, 51}, {99, 64}, {103, 51}, {105, 25}}},
     {{{69, 255}, {93, 51}, {100, 32}, {102, 25}, {103, 25}}},
     {{{67, 255}, {91, 16}, {100, 8}, {103, 4}, {110, 0}}},
     {{{65, 255}, {95, 25}, {101, 45}, {105, 2}, {110, 0}}}},
    {{{{59, 255}, {92, 8}, {99, 40}, {102, 20}, {104, 10}}},
     {{{61, 255}, {94, 45}, {101, 32}, {103, 25}, {105, 8}}},
     {{{60, 255}, {93, 16}, {101, 16}, {104, 4}, {105, 4}}},
     {{{65, 255}, {92, 25}, {100, 8}, {105, 4}, {110, 0}}},
     {{{60, 255}, {96, 64}, {101, 12}, {106, 12}, {110, 1}}}},
    {{{{67, 255}, {78, 72}, {98, 22}, {99, 25}, {101, 2}}},
     {{{67, 255}, {79, 80}, {99, 64}, {101, 64}, {102, 12}}},
     {{{68, 255}, {79, 80}, {100, 12}, {102, 20}, {103, 5}}},
     {{{69, 255}, {79, 90}, {101, 40}, {104, 10}, {110, 0}}},
     {{{69, 255}, {79, 72}, {101, 20}, {106, 20}, {110, 0}}}},
    {{{{65, 255}, {74, 25}, {98, 6}, {100, 10}, {101, 4}}},
     {{{65, 255}, {74, 25}, {100, 36}, {101, 51}, {103, 12}}},
     {{{66, 255}, {75, 25}, {100, 18}, {102, 8}, {104, 5}}},
     {{{63, 255}, {77, 64}, {99, 8}, {104, 2}, {110, 0}}},
     {{{63, 255}, {77, 40}, {100, 4}, {106, 2}, {110, 0}}}},
};
// clang-format on

// As the filters take them.
struct Throat
{
    f4 semitones[2], levels[2]; // above 55 Hz
};
// Note 74 becomes 41 semitones above 55 Hz, about 587 Hz. The fifth formant fills all lanes of the
// second vector, which gives the spare lanes a valid frequency, and their levels of 0 keep them
// silent.
Throat throat_of(const SungVowel& vowel)
{
    const auto& f = vowel.formants;
    const auto semitones = [&](int i) { return float(f[i].note - 33); };
    const auto level = [&](int i) { return float(f[i].level) * (1.f / 256.f); };
    return {{f4(semitones(0), semitones(1), semitones(2), semitones(3)), f4(semitones(4))},
            {f4(level(0), level(1), level(2), level(3)), f4(level(4), 0.f, 0.f, 0.f)}};
}
// Blending semitones instead of frequencies makes the formants glide evenly in pitch. A share of 0
// gives a, 1 gives b.
Throat between(const Throat& a, const Throat& b, float share)
{
    Throat result;
    for (int i = 0; i < 2; ++i) {
        result.semitones[i] = a.semitones[i] + share * (b.semitones[i] - a.semitones[i]);
        result.levels[i] = a.levels[i] + share * (b.levels[i] - a.levels[i]);
    }
    return result;
}

const auto throats = [] {
    std::array<std::array<Throat, voices>, vowels> all;
    for (int vowel = 0; vowel < vowels; ++vowel)
        for (int voice = 0; voice < voices; ++voice) all[vowel][voice] = throat_of(sung_vowels[vowel][voice]);
    return all;
}();

// Blends the four table entries around the point, first between voices, then between vowels. The
// factor 3.999 keeps row + 1 and column + 1 inside the table: at 1 the column is 3 and the share
// 0.999. Both controls must stay within 0 to 1.
Throat throat_at(float timbre, float morph)
{
    const float vowel = 3.999f * morph, voice = 3.999f * timbre;
    const int row = int(vowel), column = int(voice);
    const float to_next_voice = voice - float(column);
    const auto of_vowel = [&](int row) {
        return between(throats[row][column], throats[row][column + 1], to_next_voice);
    };
    return between(of_vowel(row), of_vowel(row + 1), vowel - float(row));
}

// ---- Phonemes: three sines each, in units of 8 Hz and in steps of 1.6 dB

struct Phoneme
{
    // For each sine the frequency, then an index into sine_levels.
    int formants[3][2];
};
// The vowels come first in the table, so a consonant is found at spoken_vowels plus its number.
constexpr int spoken_vowels = 9, spoken_consonants = 8;
constexpr Phoneme phonemes[spoken_vowels + spoken_consonants] = {
    {{{60, 15}, {90, 13}, {200, 1}}},  {{{40, 13}, {114, 12}, {139, 6}}}, {{{33, 14}, {155, 12}, {209, 7}}},
    {{{22, 13}, {189, 10}, {247, 8}}}, {{{51, 15}, {99, 12}, {195, 1}}},  {{{29, 13}, {65, 8}, {180, 0}}},
    {{{13, 12}, {103, 3}, {182, 0}}},  {{{20, 15}, {114, 3}, {213, 0}}},  {{{13, 7}, {164, 3}, {222, 14}}},

    {{{13, 9}, {121, 9}, {254, 0}}},   {{{40, 12}, {112, 10}, {114, 5}}}, {{{24, 13}, {54, 8}, {157, 0}}},
    {{{33, 14}, {155, 12}, {166, 7}}}, {{{36, 14}, {83, 8}, {249, 1}}},   {{{40, 14}, {114, 12}, {139, 6}}},
    {{{13, 5}, {58, 5}, {182, 5}}},    {{{13, 7}, {164, 10}, {222, 14}}},
};

// Index 0 is quiet but not silent.
constexpr float sine_levels[16] = {
    0.03125f,   0.03756299f, 0.04515131f, 0.05427259f, 0.06523652f, 0.07841532f, 0.09425646f, 0.1132978f,
    0.1361857f, 0.1636974f,  0.1967668f,  0.2365168f,  0.284297f,   0.3417295f,  0.4107642f,  0.4937451f};

// In cycles per sample: 60 stands for 480 Hz, which is 0.01 at 48 kHz. The fourth lane stands
// still, and levels() mutes it.
f4 frequencies(const Phoneme& phoneme)
{
    const auto& f = phoneme.formants;
    return f4(float(f[0][0]), float(f[1][0]), float(f[2][0]), 0.f) * (8.f / sample_rate);
}
f4 levels(const Phoneme& phoneme)
{
    const auto& f = phoneme.formants;
    return f4(sine_levels[f[0][1]], sine_levels[f[1][1]], sine_levels[f[2][1]], 0.f);
}
}

// The slope of a sawtooth: one smooth pulse for each cycle.
void FormantFilterVoice::pulses(float target, float* out, int size)
{
    ParameterRamp step(frequency, target, size);
    for (int i = 0; i < size; ++i) {
        saw.advance();
        phase += step.next();
        if (phase >= 1.f) {
            phase -= 1.f;
            // The second argument is the part of a sample that has passed since the wrap: with a
            // step of 0.01 and a phase now at 0.002, it is 0.2. The step can't be 0 here, as it
            // has just carried the phase past 1.
            saw.step(-1.f, phase / step.value());
        }
        saw.next += phase;
        // The difference is taken backwards, so the fall of the saw gives a positive pulse and its
        // slow rise a small negative offset. The factor 0.25 rounds the pulse off.
        pulse += 0.25f * (last_sample - saw.now - pulse);
        last_sample = saw.now;
        out[i] = 4.f * pulse_filter.process(4.f * pulse).band;
    }
}

void FormantFilterVoice::render(const Singing& note, float* out, float* excitation, int size)
{
    // While the consonant lasts, the note and the first formant both drop by an octave; the other
    // four formants stay.
    const float octave = consonant.lasts(note.is_struck, size) ? 0.5f : 1.f;
    pulses(std::clamp(octave * note.frequency, 0.000001f, 0.25f), excitation, size);

    const Throat throat = throat_at(note.timbre, note.morph);
    const f4 lowered[2] = {f4(octave, 1.f, 1.f, 1.f), 1.f};
    for (int half = 0; half < 2; ++half) {
        const f4 octaves = throat.semitones[half] * (1.f / 12.f);
        formants[half].set_damping(tan_dirty(lowered[half] * 0.001148889f * fast_exp2(octaves)), 0.05f);
    }
    // The filters run on local copies, which must be written back after the loop, or the next call
    // would resume from an old state.
    TwoIntegrators<f4> four = formants[0], fifth = formants[1];
    for (int i = 0; i < size; ++i) {
        const f4 x = excitation[i];
        out[i] = sum(throat.levels[0] * four.process(x).band + throat.levels[1] * fifth.process(x).band);
    }
    formants[0] = four;
    formants[1] = fifth;
}

void SyncedFormantVoice::render(const Singing& note, float* out, float* excitation, int size)
{
    const float target = std::min(note.frequency, 0.0625f);
    // The same pitch and controls give the same consonant. With a target of 0.005 and both
    // controls at 0.5 the sum is 32.12, so it is number 0. It is chosen at the strike only and
    // holds while the controls move.
    if (note.is_struck)
        chosen_consonant = int(8.f * (3.f * target + note.morph + 7.f * note.timbre)) % spoken_consonants;

    f4 formants, sines;
    if (consonant.lasts(note.is_struck, size)) {
        const Phoneme& phoneme = phonemes[spoken_vowels + chosen_consonant];
        formants = frequencies(phoneme);
        sines = levels(phoneme);
    }
    else {
        // The factor keeps whole at 7 or below, so that the upper neighbour is at most the last
        // vowel and never a consonant. Morph at 0.3 gives 2.4: vowels 2 and 3, with a share of
        // 0.4.
        const float place = 7.9999f * note.morph;
        const int whole = int(place);
        const float share = place - float(whole);
        const Phoneme &a = phonemes[whole], &b = phonemes[whole + 1];
        formants = frequencies(a) + share * (frequencies(b) - frequencies(a));
        sines = levels(a) + share * (levels(b) - levels(a));
    }
    // Up to 3.5 times higher, for consonants as well.
    formants *= 1.f + 2.5f * note.timbre;

    ParameterRamp step(frequency, target, size);
    for (int i = 0; i < size; ++i) {
        saw.advance();
        phase += step.next();
        formant_phase += formants;
        if (phase >= 1.f) {
            phase -= 1.f;
            const float t = phase / step.value();
            // Replaces what was added above: the sines start from 0 at the moment of the wrap and
            // have run for only t samples since.
            formant_phase = t * formants;
            saw.step(-1.f, t);
        }
        formant_phase -= to_float(to_int_truncated(formant_phase));
        saw.next += phase;

        const float x = saw.now - 0.5f;
        excitation[i] = x - offset;
        // A slow average of the saw, subtracted to centre it. It follows faster for higher notes,
        // and the limit of 1 keeps it from overshooting.
        offset += std::min(1.f, 16.f * step.value()) * (x - offset);
        // The fade reaches 0 as the phase reaches 1, and the sines begin at 0, so the restart
        // makes no jump that would need a correction as the saw does.
        out[i] = (1.f - phase) * sum(sines * fast_sin_2pi(formant_phase));
    }
}
}
