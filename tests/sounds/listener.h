#pragma once

#include "../support/chance.h"
#include "../support/temporary_folder.h"
#include "engine/modulation/random_source.h"
#include "engine/synthesizer.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

// Plays the factory patches and judges what is heard.

struct Stereo
{
    std::vector<float> left, right;

    std::size_t size() const { return left.size(); }
    float peak(std::size_t from = 0, std::size_t to = SIZE_MAX) const
    {
        float highest = 0.f;
        to = std::min(to, size());
        for (std::size_t i = from; i < to; ++i)
            highest = std::max({highest, std::abs(left[i]), std::abs(right[i])});
        return highest;
    }
};

inline double decibels(double power)
{
    return 10. * std::log10(power + 1e-12);
}

class Listener
{
public:
    static constexpr int rate = 48000;

    explicit Listener(const std::string& data)
        : synth(std::make_unique<OvrinSynthesizer>(OvrinStorage::Folders{data, user.path().string()}))
    {
        synth->renders_offline = true; // it waits for effects that are being built
        synth->set_samplerate(rate);
        synth->time_data.tempo = 120.;
        synth->update_tempo();
    }

    // The patch as a musician finds it, with nothing left of what was played before
    // and chance on its usual way.
    void choose(int patch)
    {
        synth->set_processing(false);
        synth->apply_requests(); // or the loader draws from chance while it ends what played
        seed_everything(synth->storage);
        for (const auto& scene : synth->storage.get_patch().scene)
            for (const int source : {ms_random_bipolar, ms_random_unipolar})
                static_cast<RandomModulationSource*>(scene.modsources[source])->set_seed(1);
        synth->patches.request(patch);
        synth->channel_controller(0, 1, 0); // the wheel stays where it was
        synth->set_processing(true);
    }

    struct Note
    {
        int key, velocity;
    };
    // Holds the notes, then listens to the rest.
    Stereo play(const std::vector<Note>& notes, double held, double afterwards)
    {
        Stereo heard;
        for (const Note& note : notes) synth->play_note(0, note.key, note.velocity, 0.f);
        listen(held, heard);
        for (const Note& note : notes) synth->release_note(0, note.key, 64);
        listen(afterwards, heard);
        return heard;
    }
    void listen(double seconds, Stereo& heard)
    {
        for (int blocks = int(seconds * rate / BLOCK_SIZE); blocks > 0; --blocks) {
            synth->time_data.song_position += BLOCK_SIZE * 2. / rate;
            synth->process();
            heard.left.insert(heard.left.end(), synth->output[0], synth->output[0] + BLOCK_SIZE);
            heard.right.insert(heard.right.end(), synth->output[1], synth->output[1] + BLOCK_SIZE);
        }
    }

    const TemporaryFolder user;
    std::unique_ptr<OvrinSynthesizer> synth;
};

struct Biquad
{
    double b0, b1, b2, a1, a2, x1 = 0., x2 = 0., y1 = 0., y2 = 0.;

    double operator()(double x)
    {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        x2 = x1, x1 = x, y2 = y1, y1 = y;
        return y;
    }
    static Biquad high_pass(double hertz, double q)
    {
        const double k = std::tan(std::numbers::pi * hertz / Listener::rate),
                     norm = 1. / (1. + k / q + k * k);
        return {norm, -2. * norm, norm, 2. * (k * k - 1.) * norm, (1. - k / q + k * k) * norm};
    }
};

// How loud the loudest fifth of a second is to an ear, which hears low notes less and high ones more.
inline double loudness(const Stereo& heard)
{
    constexpr int window = Listener::rate / 5;
    std::vector<double> power(heard.size() + 1);
    for (const auto* channel : {&heard.left, &heard.right}) {
        Biquad shelf{1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241,
                     0.73248077421585};
        Biquad low_cut{1., -2., 1., -1.99004745483398, 0.99007225036621};
        double sum = 0.;
        for (std::size_t i = 0; i < channel->size(); ++i) {
            const double x = low_cut(shelf((*channel)[i]));
            power[i + 1] += sum += x * x;
        }
    }
    double loudest = 0.;
    for (std::size_t i = window; i < power.size(); i += window / 8)
        loudest = std::max(loudest, power[i] - power[i - window]);
    return decibels(loudest / window) - 0.7;
}

// A click is heard above 4 kHz, where it is louder than the sound around it. This is the highest level there
// between two moments.
class HighBand
{
public:
    explicit HighBand(const Stereo& heard) : level(heard.size())
    {
        for (const auto* channel : {&heard.left, &heard.right}) {
            Biquad first = Biquad::high_pass(4000., 0.54), second = Biquad::high_pass(4000., 1.31);
            for (std::size_t i = 0; i < level.size(); ++i)
                level[i] = std::max(level[i], std::abs(second(first((*channel)[i]))));
        }
    }
    double peak(double from, double to) const
    {
        const auto at = [&](double seconds) {
            return level.begin() + std::min(level.size(), std::size_t(seconds * Listener::rate));
        };
        return *std::max_element(at(from), at(to));
    }

private:
    std::vector<double> level;
};

// The share of what differs between left and right.
inline double width(const Stereo& heard)
{
    double middle = 1e-12, sides = 0.;
    for (std::size_t i = 0; i < heard.size(); ++i) {
        middle += std::pow(heard.left[i] + heard.right[i], 2.);
        sides += std::pow(heard.left[i] - heard.right[i], 2.);
    }
    return decibels(sides / middle);
}
