/*
 * Plays one oscillator of a patch without the rest of the synthesizer, and measures what comes
 * out. A player prepares the slot and its wavetables, copies the parameters to the array that the
 * oscillator was given, and collects the rendered blocks. The functions below it take such a
 * signal and find the strength, phase or exact frequency of a sine in it, or its overall level.
 * Parameters may be changed between calls of play, but a new type or a fresh attack needs start.
 */
#pragma once

#include "chance.h"
#include "common/oscillators/oscillator_types.h"
#include "common/patch/patch.h"
#include "common/patch/slot_types.h"

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

// A type with some of its parameters set.
struct Sound
{
    struct Setting
    {
        int parameter;
        float value;
        int deform_type = 0;
    };

    const char* name;
    int type;
    std::vector<Setting> settings = {};
};

// The first oscillator of a patch, which can be set and played on its own.
struct OscillatorPlayer
{
    static constexpr double rate = 96000.; // of the samples: twice the instance's

    SoundContext context;
    // Bound by choose, which already works on context: context has to be declared before it.
    OscillatorStorage& slot;
    // Indexed by scene_index, not by the place in the slot. The oscillator gets this array when it
    // is created.
    ParameterValue values[n_scene_params] = {};
    std::unique_ptr<Oscillator> oscillator;
    float drift = 0.f, fm_depth = 0.f;
    bool stereo = false;
    std::vector<float> left, right;   // what was played
    // Null turns frequency modulation off.
    const float* fm_source = nullptr; // 64 samples, the same for each block

    explicit OscillatorPlayer(int type) : slot(choose(type, context)) {}

    // Makes the first oscillator one of this type, with something to play for those that need tables.
    static OscillatorStorage& choose(int type, SoundContext& context)
    {
        OscillatorStorage& slot = context.get_patch().scene[0].osc[0];
        context.set_samplerate(float(rate / 2.));
        seed_everything(context);
        context.get_patch().character.value.i = 1; // neutral
        slot.type.value.i = type;
        slot.retrigger.value.b = true;
        // This writes the defaults of the type that was just set, so settings of a test must come
        // later.
        declare_oscillator(slot, {.set_defaults = true});

        const Shape sine = [](double x) { return std::sin(2. * std::numbers::pi * x); };
        const Shape sawtooth = [](double x) { return 1. - 2. * x; };
        const Shape square = [](double x) { return x < 0.5 ? 1. : -1.; };
        build(slot.wt, {sine, sawtooth, square});
        const Shape triangle = [](double x) { return 1. - std::fabs(2. * x - 1.); };
        const Shape cosine = [](double x) { return 0.5 - 0.5 * std::cos(2. * std::numbers::pi * x); };
        const Shape rectangle = [](double) { return 1.; };
        build(context.window_wavetable,
              {triangle, cosine, cosine, cosine, cosine, sawtooth, cosine, rectangle, rectangle});
        return slot;
    }

    // The other constructor runs first, so these settings replace the defaults. For parameters
    // that aren't floating, the fraction is cut off: 2.9 becomes 2.
    explicit OscillatorPlayer(const Sound& sound) : OscillatorPlayer(sound.type)
    {
        for (const auto& setting : sound.settings) {
            Parameter& parameter = slot.p[setting.parameter];
            if (parameter.value_kind == ValueKind::floating)
                parameter.value.f = setting.value;
            else
                parameter.value.i = int(setting.value);
            parameter.deform_type = setting.deform_type;
        }
    }

    // Tables of 1024 samples, drawn over 0 to 1.
    using Shape = double (*)(double x);
    static void build(Wavetable& wavetable, std::initializer_list<Shape> shapes, std::uint16_t flags = 0)
    {
        // The shapes lie one after the other. The last sample of each is taken at 1023/1024, as 1
        // would already be the next period's start.
        std::vector<float> samples;
        for (const Shape shape : shapes)
            for (int i = 0; i < 1024; ++i) samples.push_back(float(shape(i / 1024.)));
        wavetable.build_from_data(std::as_bytes(std::span(samples)),
                                  {{'v', 'a', 'w', 't'}, 1024, std::uint16_t(shapes.size()), flags},
                                  flags & 1);
    }

    // Writes the floating member whatever the parameter's kind: use set_int for whole numbers.
    // Either is heard from the next start or play on, when the values are copied.
    void set(int parameter, float value) { slot.p[parameter].value.f = value; }
    void set_int(int parameter, int value) { slot.p[parameter].value.i = value; }

    void start(float pitch)
    {
        // The values must be in place before the oscillator is made and initialized with them.
        copy_values();
        oscillator = create_oscillator(slot.type.value.i, &context, &slot, values);
        oscillator->init(pitch);
        left.clear();
        right.clear();
    }
    void play(float pitch, int blocks)
    {
        // Only the first call starts the oscillator. Later ones go on from where it was and add to
        // left and right, which start empties.
        if (!oscillator) start(pitch);
        copy_values();
        for (int i = 0; i < blocks; ++i) {
            oscillator->set_fm_source(fm_source);
            oscillator->render_block(pitch, drift, stereo, fm_source != nullptr, fm_depth);
            left.insert(left.end(), oscillator->output_left,
                        oscillator->output_left + BLOCK_SIZE_OVERSAMPLED);
            // In mono, right stays empty.
            if (stereo)
                right.insert(right.end(), oscillator->output_right,
                             oscillator->output_right + BLOCK_SIZE_OVERSAMPLED);
        }
    }

private:
    void copy_values()
    {
        for (const Parameter& p : slot.p) values[p.scene_index] = p.value;
    }
};

// Amplitude of the sine of that frequency in a signal, and its phase. Sines that are more than four periods
// of the signal's length away stay 90 dB down (Blackman-Harris window).
struct Partial
{
    double amplitude, phase;
};
inline Partial partial(const std::vector<float>& signal, double frequency,
                       double rate = OscillatorPlayer::rate)
{
    using Complex = std::complex<double>;
    const double cycle = 2. * std::numbers::pi, n = double(signal.size());
    const Complex step = std::polar(1., cycle * frequency / rate), window_step = std::polar(1., cycle / n);
    // Both phasors advance by one multiplication per sample instead of a sine and cosine each. The
    // window's begins half a sample in, which makes the window symmetric.
    Complex now = 1., window_now = std::polar(1., 0.5 * cycle / n), sum = 0.;
    for (const float x : signal) {
        const double c = window_now.real();
        // The brackets are the cosines of twice and three times the angle, made from c alone. The
        // weights are scaled so that the window's mean is 1 and the sum needs no correction for
        // it.
        const double window =
            1. - 1.3610871 * c + 0.3938118 * (2. * c * c - 1.) - 0.0325575 * (4. * c * c - 3.) * c;
        sum += window * x * now;
        now *= step;
        window_now *= window_step;
    }
    // A sine of amplitude 0.5 sums to about n / 4, which gives 0.5 again. Real and imaginary part
    // are swapped in atan2 so that a sine, not a cosine, has phase 0 at the first sample.
    return {2. * std::abs(sum) / n, std::atan2(sum.real(), sum.imag())};
}

// The frequency of the partial near a guess, from how its phase moves between two halves. 0: there is none.
inline double measure_frequency(const std::vector<float>& signal, double guess,
                                double rate = OscillatorPlayer::rate)
{
    // An odd last sample is left out, as both halves must be equally long.
    const size_t half = signal.size() / 2;
    const std::vector<float> first(signal.begin(), signal.begin() + half),
        second(signal.begin() + half, signal.begin() + 2 * half);
    for (int pass = 0; pass < 3; ++pass) {
        const double cycle = 2. * std::numbers::pi, seconds = double(half) / rate;
        const double turn = partial(second, guess, rate).phase - partial(first, guess, rate).phase;
        // The phase should turn by cycle * guess * seconds from one half to the next; what it
        // turns beyond that is the error. For one second of signal, a guess of 440 and a partial
        // at 440.5, half a second leaves a quarter turn over, which is 0.5 Hz. Whole turns can't
        // be seen, so a pass moves the guess by at most half a period of a half's length, here 1
        // Hz.
        guess += std::remainder(turn - cycle * guess * seconds, cycle) / (cycle * seconds);
    }
    double power = 0.;
    for (const float x : signal) power += double(x) * x;
    const double level = std::sqrt(power / double(signal.size()));
    // The partial must exceed about -70 dB of the signal's level. Silence gives 0 as well, since 0
    // isn't greater than 0.
    return partial(signal, guess, rate).amplitude > 3e-4 * level ? guess : 0.;
}

inline double frequency_of(double note)
{
    // Notes may be fractions: 69 gives 440, 81 gives 880.
    return 440. * std::exp2((note - 69.) / 12.);
}
inline double decibels(double ratio)
{
    // The small addend keeps a ratio of 0 finite, at -240 dB.
    return 20. * std::log10(ratio + 1e-12);
}
inline double rms(const std::vector<float>& signal)
{
    // Summed in double, so that long signals lose little to rounding. A sine of amplitude 1 gives
    // about 0.707; the signal must not be empty.
    double power = 0.;
    for (const float x : signal) power += double(x) * x;
    return std::sqrt(power / double(signal.size()));
}
