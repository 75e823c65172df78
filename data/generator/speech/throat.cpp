/*
 * Chooses the codes with which a filter made of reflections, driven by a pulse or by noise, sounds
 * like a given moment. The moment is first described as power over 64 steps of frequency, and the
 * power of the excitation is divided out, which leaves the spectrum the filter has to supply. A
 * direct calculation gives the first guess at the reflections, and a search then improves it code
 * by code against a weighted error in dB. That error ignores the level, so loudness is chosen
 * separately and afterwards, from the throat that was found.
 */
#include "throat.h"

#include "common/dsp/approximations.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

using namespace quenna::speech_codes;

namespace
{
constexpr double rate = 8000.;
constexpr double full_level = 0.25;  // rms of a vowel
// At 8 kHz this is a voice of 100 Hz.
constexpr double usual_period = 80.; // samples

double squared(double x)
{
    return x * x;
}

// ---- The pulse

struct Point
{
    double x, y;
};

// Every 16th value, the highest and the lowest.
constexpr Point pulse_points[] = {
    {0, 0},     {16, 10},   {32, 48},   {48, 102},  {61, 127},  {64, 127}, {80, 83},   {96, 1},    {112, -43},
    {128, -30}, {144, -16}, {160, -35}, {176, -49}, {192, -25}, {208, -3}, {224, -29}, {240, -68}, {245, -73},
    {256, -64}, {272, -31}, {288, -19}, {304, -26}, {320, -13}, {336, 15}, {352, 21},  {368, 9},   {384, 13},
    {400, 31},  {416, 34},  {432, 22},  {448, 21},  {464, 30},  {480, 26}, {496, 12},  {512, 11},  {528, 15},
    {544, 6},   {560, -7},  {576, -7},  {592, -2},  {608, -2},  {624, -2}, {640, 0},
};

// A curve through the points that never goes beyond them.
std::vector<int> draw_pulse()
{
    const auto step = [](const Point* p) { return (p[1].y - p[0].y) / (p[1].x - p[0].x); };
    // The harmonic mean of the slopes on both sides, or 0 at the ends and where the curve turns.
    // It stays near the flatter side: at the second point, slopes of 0.625 and 2.375 give about
    // 0.99. That is what prevents overshoot.
    const auto slope = [&](const Point* p) {
        if (p == std::begin(pulse_points) || p + 1 == std::end(pulse_points)) return 0.;
        const double before = step(p - 1), after = step(p);
        return before * after > 0. ? 2. * before * after / (before + after) : 0.;
    };
    std::vector<int> values;
    // The last point only ends the curve and adds no value of its own, so there are 640 values, or
    // 20 samples of 32 values.
    for (const Point* p = pulse_points; p + 1 != std::end(pulse_points); ++p)
        for (double x = p->x; x < p[1].x; ++x) {
            // A cubic between two points that meets both heights and both slopes; t runs from 0 up
            // to 1 and u is what remains.
            const double length = p[1].x - p->x, t = (x - p->x) / length, u = 1. - t;
            values.push_back(int(u * u * (1. + 2. * t) * p->y + t * t * (3. - 2. * t) * p[1].y +
                                 length * t * u * (u * slope(p) - t * slope(p + 1))));
        }
    return values;
}

// ---- Sounds as power at each frequency

double pulse_power(double frequency)
{
    // The Fourier transform of one pulse at a single frequency, from one value per sample at 8
    // kHz.
    std::complex<double> sum;
    for (int i = 0; i < 20; ++i)
        sum += std::polar(glottal_pulse()[32 * i] / 128., -2. * std::numbers::pi * frequency / rate * i);
    return std::norm(sum);
}

// 1 far below the resonance.
double resonance(double frequency, double centre, double width)
{
    // At the centre this is (centre / width) squared: 25, or 14 dB, for 500 Hz and a width of 100.
    // Far above, it falls with the fourth power of the frequency.
    return squared(squared(centre)) /
           (squared(squared(frequency) - squared(centre)) + squared(width * frequency));
}

double power(const Moment& moment, double frequency)
{
    // A hiss has a single resonance, and the factor in front takes away the low frequencies. Its
    // formants and cover play no part here.
    if (moment.source == Source::hiss)
        return squared(frequency / moment.centre) * resonance(frequency, moment.centre, moment.width);

    const double looseness = moment.source == Source::voice ? 1. : 2.5; // open vocal folds dampen
    const auto& f = moment.formants;
    double result = resonance(frequency, f[0], 70. * looseness) *
                    resonance(frequency, f[1], 100. * looseness) *
                    resonance(frequency, f[2], 150. * looseness) * resonance(frequency, 3500., 250.) *
                    resonance(frequency, 4500., 400.);
    // Halves the power at 800 Hz and takes nearly 6 dB per octave well above.
    if (moment.source == Source::voice) result /= 1. + squared(frequency / 800.);
    // Without a cover the value is 0, which must not become a divisor.
    if (moment.cover > 0.) result /= 1. + squared(frequency / moment.cover);
    return result;
}

double excitation(Source source, double frequency)
{
    // Power per sample: a voice has one pulse in each period, while noise counts as 1 throughout.
    // The lower limit keeps dips in the spectrum of the pulse from demanding enormous peaks of the
    // throat.
    return source == Source::voice ? std::max(pulse_power(frequency), 0.02) / usual_period : 1.;
}

double frequency_of(int step)
{
    // The middle of each step, from 31.25 to 3968.75 Hz. The cosines below use the same middles,
    // so both have to change together.
    return (step + 0.5) * rate / 2. / steps;
}

// ---- Throats

const auto cosines = [] {
    std::array<Spectrum, reflections + 1> result;
    for (int i = 0; i <= reflections; ++i)
        for (int step = 0; step < steps; ++step)
            result[i][step] = float(std::cos(std::numbers::pi * i * (step + 0.5) / steps));
    return result;
}();

// What the throat does to the power at each frequency, the other way round.
Spectrum inverse_power(const Throat& throat)
{
    // Turns the reflections into the coefficients of a prediction filter, one longer with each
    // reflection. The power of that filter is the inverse of what the throat does.
    std::array<float, reflections + 1> filter = {1.f};
    for (int i = 0; i < reflections; ++i) {
        const float k = reflection[i].unit * reflection[i].values[throat[i]];
        // Each new coefficient mixes two old ones from opposite ends, so the old ones must survive
        // the loop.
        const auto shorter = filter;
        for (int j = 1; j <= i + 1; ++j) filter[j] = shorter[j] + k * shorter[i + 1 - j];
    }
    Spectrum result = {};
    for (int distance = 0; distance <= reflections; ++distance) {
        // The filter's product with itself, shifted by the distance. Every shift but 0 exists in
        // both directions and counts twice. A single reflection of 0.5 gives 1.25 and 1, which add
        // up to 2.25 at the lowest frequencies, the square of 1 + 0.5.
        float likeness = 0.f;
        for (int i = distance; i <= reflections; ++i) likeness += filter[i] * filter[i - distance];
        if (distance > 0) likeness *= 2.f;
        for (int step = 0; step < steps; ++step) result[step] += likeness * cosines[distance][step];
    }
    return result;
}
}

const std::vector<int>& glottal_pulse()
{
    static const std::vector<int> pulse = draw_pulse();
    return pulse;
}

Spectrum wanted_from_throat(const Moment& moment)
{
    Spectrum result;
    for (int i = 0; i < steps; ++i) {
        const double frequency = frequency_of(i);
        // In dB. Dividing by the excitation leaves only what the filter itself must do.
        result[i] = float(10. * std::log10(power(moment, frequency) / excitation(moment.source, frequency)));
    }
    return result;
}

// Formants count more than the valleys between them.
float misfit(const Spectrum& wanted, const Throat& throat)
{
    const Spectrum inverse = inverse_power(throat);
    const float highest = *std::ranges::max_element(wanted);
    float weights = 0.f, sum = 0.f, squares = 0.f;
    for (int i = 0; i < steps; ++i) {
        // 3.0103 times the binary logarithm is 10 times the decimal one. The inverse is added
        // because its logarithm has the opposite sign; the limit keeps rounding errors from
        // reaching the logarithm as 0 or less.
        const float difference = wanted[i] + 3.0103f * fast_log2(std::max(inverse[i], 1e-6f));
        // The highest step weighs 1, one that lies 30 dB lower about 0.53.
        const float weight = 1.f / (1.f + 0.03f * (highest - wanted[i]));
        weights += weight;
        sum += weight * difference;
        squares += weight * difference * difference;
    }
    // The weighted variance: a difference that is the same at all steps costs nothing, as the
    // loudness code makes up for it.
    return squares / weights - float(squared(sum / weights));
}

// As linear prediction finds them in a recording: each reflection explains what the ones before it left.
static void predict(const Spectrum& wanted, int count, Throat& throat)
{
    // The autocorrelation that a sound with this spectrum would have, up to a constant factor that
    // cancels out in k.
    std::array<double, reflections + 1> likeness = {}, filter = {1.};
    for (int step = 0; step < steps; ++step)
        for (int i = 0; i <= reflections; ++i)
            likeness[i] += std::pow(10., 0.1 * wanted[step]) * cosines[i][step];
    // The power that is still unexplained. A reflection of 0.9 leaves 0.19 of it.
    double rest = likeness[0];
    for (int i = 0; i < count; ++i) {
        double sum = 0.;
        for (int j = 0; j <= i; ++j) sum += filter[j] * likeness[i + 1 - j];
        const double k = -sum / rest;
        const auto& r = reflection[i];
        throat[i] = 0;
        for (int code = 1; code < 1 << r.bits; ++code)
            if (std::abs(r.unit * r.values[code] - k) < std::abs(r.unit * r.values[throat[i]] - k))
                throat[i] = code;
        // Continues with the exact reflection, not with the rounded one of its code; the search in
        // fit deals with the rounding.
        const auto shorter = filter;
        for (int j = 1; j <= i + 1; ++j) filter[j] = shorter[j] + k * shorter[i + 1 - j];
        rest *= 1. - k * k;
    }
}

// Close to the prediction there is often something better: one code after the other is tried, until none
// helps.
Throat fit(const Spectrum& wanted, int count, Throat throat)
{
    predict(wanted, count, throat);
    // The doubled start lets the first round run. Rounds go on as long as one lowers the misfit by
    // more than a thousandth, and since only improvements are accepted, it can't get worse.
    for (float best = misfit(wanted, throat), before = 2.f * best; best < 0.999f * before;) {
        before = best;
        for (int i = 0; i < count; ++i) {
            // Differs from the best throat in one code only, so it stays valid when a better one
            // is stored halfway through the loop.
            Throat other = throat;
            for (other[i] = 0; other[i] < 1 << reflection[i].bits; ++other[i])
                if (const float rest = misfit(wanted, other); rest < best) {
                    best = rest;
                    throat = other;
                }
        }
    }
    return throat;
}

int loudness_code(const Moment& moment, const Throat& throat)
{
    const Spectrum inverse = inverse_power(throat);
    double given = 0.;
    // The mean power that comes out of this throat at unit gain, so the codes of the throat must
    // be final.
    for (int i = 0; i < steps; ++i) given += excitation(moment.source, frequency_of(i)) / inverse[i] / steps;
    constexpr double full_excitation = 1.5;
    const double level = full_level * std::pow(10., moment.loudness / 20.);
    const double wanted = level / std::sqrt(given) / full_excitation / loudness_unit;
    // Starts at 1 and stays below end_of_word. It moves up while the wanted value exceeds the
    // geometric mean of two neighbours, so closeness is a matter of ratio: between 10 and 40 the
    // border would be 20, not 25.
    int code = 1;
    while (code + 1 < end_of_word && squared(wanted) > double(loudness[code]) * loudness[code + 1]) ++code;
    return code;
}
