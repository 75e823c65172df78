/*
 * Spells out the words of a bank as rows of 25 ms moments, so that together they fill exactly the
 * frames the bank allows. Phoneme names are looked up in a table and become parts, some of fixed
 * length and some that stretch. A first pass over all words adds up both kinds, which gives the
 * tempo; a second pass cuts each part into moments at that tempo. Each word then has its missing
 * formants filled in and its movements smoothed, in this order, because the gaps are marked with
 * zeros that would spoil an average.
 */
#include "phonemes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>
#include <stdexcept>

namespace
{
struct Formants
{
    // In Hz, from the lowest up. A first value of 0 marks a gap for fill_gaps, so a real place
    // needs a first formant above 0.
    double f[3];
};
constexpr Formants any = {{0., 0., 0.}}; // where the neighbours have them

// A part of a phoneme. The mouth moves evenly from one place to the other; the rest is as in Moment.
struct Part
{
    // At normal speed. For a part that doesn't stretch this is rounded to whole frames; for the
    // others it is only a share of the time that is left.
    double ms;
    bool stretches; // in slow speech, as vowels do
    Source source;
    double loudness;
    Formants from, to;
    double cover = 0., centre = 0., width = 0.;
};
using Phoneme = std::vector<Part>;

Part vowel(double ms, Formants place)
{
    return {ms, true, Source::voice, 0., place, place};
}
Part glide(double ms, Formants from, Formants to)
{
    return {ms, true, Source::voice, 0., from, to};
}
Part murmur(double ms, double loudness, Formants place, double cover)
{
    return {ms, false, Source::voice, loudness, place, place, cover};
}
Part release(double loudness, Formants place)
{
    // Exactly one frame. Stress makes it 32.5 ms, which still rounds to one.
    return {25., false, Source::voice, loudness, place, place};
}
Part closure(double ms, Formants place)
{
    return {ms, false, Source::silence, 0., place, place};
}
Part breath(double ms, double loudness)
{
    // Has no place of its own: the formants come from the neighbouring sounds, so an HH before IY
    // already has the formants of IY.
    return {ms, false, Source::breath, loudness, any, any};
}
Part hiss(double ms, double loudness, Formants place, double centre, double width)
{
    return {ms, false, Source::hiss, loudness, place, place, 0., centre, width};
}
Part burst(double loudness, Formants place, double centre, double width)
{
    return {25., false, Source::hiss, loudness, place, place, 0., centre, width};
}

// Where the tongue or the lips close, whatever comes before and after.
constexpr Formants lips = {{250, 850, 2200}}, teeth = {{250, 1750, 2650}}, palate = {{250, 2100, 2500}};

// Milliseconds, dB below a vowel, formants; what muffles a voice, or centre and width of a hiss.
const std::map<std::string, Phoneme> phonemes = {
    {"IY", {vowel(170, {{270, 2290, 3010}})}},                      // see
    {"IH", {vowel(110, {{390, 1990, 2550}})}},                      // sit
    {"EH", {vowel(130, {{550, 1840, 2480}})}},                      // set
    {"AE", {vowel(170, {{690, 1680, 2410}})}},                      // sat
    {"AA", {vowel(180, {{740, 1100, 2440}})}},                      // father
    {"AO", {vowel(170, {{570, 840, 2410}})}},                       // saw
    {"UH", {vowel(110, {{440, 1020, 2240}})}},                      // book
    {"UW", {vowel(170, {{310, 1250, 2250}})}},                      // soon
    {"AH", {vowel(120, {{640, 1200, 2390}})}},                      // sun
    {"AX", {vowel(70, {{500, 1400, 2450}})}},                       // about
    {"ER", {vowel(160, {{480, 1350, 1700}})}},                      // bird
    {"EY", {glide(200, {{500, 1850, 2500}}, {{320, 2250, 2800}})}}, // say
    {"AY", {glide(230, {{750, 1150, 2450}}, {{360, 2100, 2600}})}}, // my
    {"OY", {glide(250, {{540, 850, 2400}}, {{360, 2050, 2550}})}},  // boy
    {"OW", {glide(200, {{530, 1100, 2400}}, {{360, 880, 2300}})}},  // go
    {"AW", {glide(230, {{750, 1250, 2450}}, {{400, 850, 2250}})}},  // now

    {"L", {murmur(70, -5, {{350, 1050, 2800}}, 0)}},
    {"R", {murmur(60, -4, {{330, 1250, 1650}}, 0)}},
    {"W", {murmur(70, -5, {{290, 640, 2200}}, 0)}},
    {"Y", {murmur(60, -5, {{260, 2250, 3000}}, 0)}},
    {"M", {murmur(60, -7, {{270, 1000, 2200}}, 1000)}},
    {"N", {murmur(60, -7, {{270, 1650, 2600}}, 1000)}},
    {"NG", {murmur(90, -7, {{270, 2200, 2700}}, 1000)}},

    {"F", {hiss(100, -20, lips, 3000, 4000)}},
    {"TH", {hiss(100, -22, {{300, 1400, 2550}}, 3500, 3000)}},
    {"S", {hiss(100, -10, teeth, 3900, 1000)}},
    {"SH", {hiss(100, -9, {{300, 1900, 2600}}, 2600, 700)}},
    {"HH", {breath(60, -15)}},
    {"V", {murmur(70, -10, lips, 700)}},
    {"DH", {murmur(50, -10, {{270, 1400, 2550}}, 700)}},
    {"Z", {murmur(40, -12, teeth, 400), hiss(70, -15, teeth, 3900, 1000)}},
    {"ZH", {murmur(40, -12, {{280, 1900, 2600}}, 400), hiss(60, -14, {{280, 1900, 2600}}, 2600, 700)}},

    {"P", {closure(60, lips), burst(-16, lips, 900, 1200), breath(30, -18)}},
    {"T", {closure(60, teeth), burst(-10, teeth, 3700, 1200), breath(30, -18)}},
    {"K", {closure(60, palate), burst(-10, palate, 1900, 600), breath(35, -17)}},
    {"B", {murmur(60, -16, lips, 200), release(-5, {{350, 900, 2250}})}},
    {"D", {murmur(50, -16, teeth, 200), release(-6, {{330, 1700, 2650}})}},
    {"G", {murmur(50, -16, palate, 200), release(-6, {{330, 2000, 2400}})}},
    {"CH", {closure(60, teeth), hiss(80, -9, {{300, 1900, 2600}}, 2700, 700)}},
    {"JH", {murmur(50, -16, teeth, 200), hiss(50, -11, {{300, 1900, 2600}}, 2700, 700)}},
};

constexpr double frame = 25.; // ms

int frames_of(double ms)
{
    // To the nearest frame: 60 ms become 2 frames, 70 ms become 3. A fixed part shorter than 12.5
    // ms would vanish.
    return int(std::lround(ms / frame));
}

// Names are separated by white space, and an apostrophe in front of one stresses that phoneme
// alone. Even an empty text gives the two silent parts at the end, so no word is without moments.
std::vector<Part> parts_of(const std::string& text)
{
    std::vector<Part> parts;
    std::istringstream names(text);
    for (std::string name; names >> name;) {
        const bool stressed = name.front() == '\'';
        // As a number, stressed is 0 or 1, which is just the count of characters to skip.
        const auto found = phonemes.find(name.substr(stressed));
        if (found == phonemes.end()) throw std::runtime_error("no phoneme is called " + name);
        for (Part part : found->second) {
            if (stressed) {
                // Applies to every part of the phoneme. A stressed IY asks for 221 ms instead of
                // 170 and so takes a larger share of the time; a stressed closure of 60 ms grows
                // to 78 ms, from 2 frames to 3.
                part.ms *= 1.3;
                part.loudness += 2.;
            }
            parts.push_back(part);
        }
    }
    // Two frames of silence end each word. They count as fixed time, and their formants stay where
    // the last sound left them.
    parts.push_back({frame, false, Source::silence, 0., any, any});
    parts.push_back({frame, false, Source::silence, 0., any, any});
    return parts;
}

// Where nothing is said of the formants, they are already on their way to what comes.
void fill_gaps(std::vector<Moment>& moments)
{
    // Copies formants from each moment to the next one if that has none, so a value travels
    // through a gap of any length. The first step is taken before the end is checked, which needs
    // at least one moment.
    const auto fill = [](auto begin, auto end) {
        for (auto previous = begin++; begin != end; previous = begin++)
            if (begin->formants[0] == 0.) std::copy_n(previous->formants, 3, begin->formants);
    };
    // Backwards first, so that a gap takes the formants of what follows. Only gaps at the end of a
    // word are left for the forward pass, such as the breath of a final T and the silence after
    // it.
    fill(moments.rbegin(), moments.rend());
    fill(moments.begin(), moments.end());
}

// A mouth takes some time to move.
void smooth(std::vector<Moment>& moments)
{
    // The averages must come from the unsmoothed values; without the copy, each moment would drag
    // along what was already averaged before it.
    const std::vector<Moment> steps = moments;
    for (std::size_t i = 0; i < steps.size(); ++i)
        for (int f = 0; f < 3; ++f) {
            // At both ends of a word the moment itself stands in for the missing neighbour. Second
            // formants of 850, 850 and 2290 Hz give 1330 Hz in the middle.
            const double before = steps[i > 0 ? i - 1 : i].formants[f],
                         after = steps[std::min(i + 1, steps.size() - 1)].formants[f];
            moments[i].formants[f] = (before + steps[i].formants[f] + after) / 3.;
        }
}
}

std::vector<std::vector<Moment>> pronounce(const WordBank& bank)
{
    // All words are taken apart before any moment is made, as the tempo depends on the whole bank.
    std::vector<std::vector<Part>> words;
    double stretching = 0.;
    int fixed = 0; // frames
    for (const auto& word : bank.words)
        for (const Part& part : words.emplace_back(parts_of(word.phonemes)))
            if (part.stretches)
                stretching += part.ms;
            else
                fixed += frames_of(part.ms);
    // What the fixed parts leave is shared among the stretching ones. With 100 frames, 40 of them
    // fixed, and 1500 ms to stretch, a vowel of 170 ms gets 6.8 frames. The bank needs at least
    // one stretching part, and more frames than the fixed parts take.
    const double frames_per_ms = (bank.frames - fixed) / stretching;

    std::vector<std::vector<Moment>> result;
    double time = 0.; // of what stretches, in frames of the whole bank: none gets lost in rounding
    for (const auto& parts : words) {
        std::vector<Moment>& moments = result.emplace_back();
        for (const Part& part : parts) {
            const double start = time;
            if (part.stretches) time += part.ms * frames_per_ms;
            // The difference of two rounded times, not a rounded difference: two vowels of 2.4
            // frames end at 2.4 and 4.8 and get 2 and 3 frames, 5 together, where rounding each
            // alone would give 4.
            const int count =
                part.stretches ? int(std::lround(time) - std::lround(start)) : frames_of(part.ms);
            for (int i = 0; i < count; ++i) {
                Moment moment{part.source, part.loudness, {}, part.cover, part.centre, part.width};
                // Taken at the middle of each frame: over 4 frames the first formant of EY starts
                // at 477.5 Hz, not at 500. Between two zeros the result is exactly 0, so gaps
                // remain recognizable.
                for (int f = 0; f < 3; ++f)
                    moment.formants[f] = std::lerp(part.from.f[f], part.to.f[f], (i + 0.5) / count);
                moments.push_back(moment);
            }
        }
        fill_gaps(moments);
        smooth(moments);
    }
    return result;
}
