/*
 * Speaks by sending pulses and noise through a filter shaped like a throat. For each call follow
 * settles which frame of speech is in now, and render then makes samples of it. The throat runs at
 * its own, lower rate: next_sample is called when the clock passes 1, and its result is held until
 * the next one, with band-limited steps between. A frame therefore changes only between calls,
 * while the waves in the throat go on.
 */
#include "common/oscillators/engines/speaker.h"

#include "common/oscillators/engines/speech_data.h"

#include <array>

namespace quenna
{
constexpr int values_per_sample = 32; // of the pulse

// What a pulse has let through before each of its values, and at its end.
static const auto pulse_areas = [] {
    std::array<float, pulse_length + 1> areas = {};
    // A running sum, with one entry more than the pulse has values, so that the whole pulse can be
    // looked up too.
    for (int i = 0; i < pulse_length; ++i)
        areas[i + 1] = areas[i] + float(glottal_pulse[i]) / (128.f * values_per_sample);
    return areas;
}();

void Speaker::say(const SpeechFrame& from, const SpeechFrame& to, float share)
{
    const auto between = [share](float a, float b) { return a + share * (b - a); };
    now.whisper = between(from.whisper, to.whisper);
    now.voice = between(from.voice, to.voice);
    for (int i = 0; i < SpeechFrame::tubes; ++i)
        now.reflections[i] = between(from.reflections[i], to.reflections[i]);
}

void Speaker::start(const Speech& speech)
{
    was_struck = true;
    samples_left = 0;
    if (speech.bank == single) {
        const int chosen =
            int(8.f * (3.f * speech.timbre + speech.morph + 7.f * speech.frequency)) % consonants;
        next_frame = vowels + chosen;
        // The end is one after the only frame, so follow says the consonant once and then goes
        // back to the vowels.
        last_frame = next_frame + 1;
    }
    else {
        const SpokenWords& words = spoken_words(speech.bank);
        // A morph of 1 would give the number after the last word, so it is held back.
        const int word = std::min(int(float(words.count()) * speech.morph), words.count() - 1);
        next_frame = words.starts[word];
        last_frame = words.starts[word + 1] - 1;
    }
}

// Morph chooses the frame until something is struck: then a consonant, or a word that ends in silence.
void Speaker::follow(const Speech& speech, int size)
{
    // A frame number means nothing in another bank. This has to come before start, which sets a
    // new one.
    if (speech.bank != bank) next_frame = -1;
    bank = speech.bank;
    if (speech.trigger == Trigger::struck) start(speech);
    if (bank != single && speech.trigger == Trigger::low && !was_struck) return; // silent until it is

    const std::span<const SpeechFrame> frames =
        bank == single ? single_sounds : std::span(spoken_words(bank).frames);
    if (samples_left == 0 && next_frame < 0) {
        const int count = bank == single ? vowels : int(frames.size());
        // Just under count - 1, so that there is a next frame even at the end: with 5 frames a
        // morph of 1 gives 3.9999, which is between 3 and 4.
        const float place = (float(count) - 1.0001f) * speech.morph;
        const int whole = int(place);
        say(frames[whole], frames[whole + 1], place - float(whole));
        return;
    }
    if (samples_left == 0) {
        say(frames[next_frame], frames[next_frame], 0.f);
        // A small throat speaks faster, a large one more slowly, but not close to the middle.
        const float slower =
            -45.f * (std::min(speech.timbre - 0.4f, 0.f) + std::max(speech.timbre - 0.6f, 0.f));
        // 1200 samples in the middle, about 3394 at a timbre of 0 and 424 at 1.
        samples_left = int(1200.f * semitones_to_ratio(slower));
        // A word stays on its last frame from here on. With a first frame of 10 and a last of 13,
        // it says 10, 11, 12 and then 13 again and again.
        if (++next_frame >= last_frame) next_frame = bank == single ? -1 : last_frame;
    }
    // It stops at exactly zero, which is what the tests above wait for.
    samples_left -= std::min(samples_left, size);
}

float Speaker::pass_throat(float x)
{
    const float* k = now.reflections;
    constexpr int glottis = SpeechFrame::tubes - 1;
    x -= k[glottis] * waves[glottis];
    // From the glottis down, because each step overwrites the wave that the step before it has
    // just used.
    for (int i = glottis - 1; i > 0; --i) {
        x -= k[i] * waves[i];
        waves[i + 1] = waves[i] + k[i] * x;
    }
    // The result goes back into the waves, so the limit also bounds what loud frames can build up
    // in them.
    x = std::clamp(x - k[0] * waves[0], -2.f, 2.f);
    waves[1] = waves[0] + k[0] * x;
    return waves[0] = x;
}

// At the rate of the throat, as is the frequency.
Speaker::Sample Speaker::next_sample(float frequency)
{
    const auto pulse_now = [this] {
        return pulse_place < pulse_length ? now.voice / 128.f * float(glottal_pulse[pulse_place]) : 0.f;
    };
    pulse.advance();
    phase += frequency;
    if (phase >= 1.f) { // the last pulse is cut off, and the next one has begun
        phase -= 1.f;
        const float t = phase / frequency;
        const int begun = int(float(values_per_sample) * t);
        // The place is already that of this sample, so it goes back to the moment of the cut. With
        // t = 0.5 begun is 16: a pulse at 320 ends with its value at 304, and the new one starts
        // at 16.
        if (pulse_place < pulse_length) pulse_place -= begun;
        pulse.step(-pulse_now(), t);
        pulse_place = begun;
    }
    if (pulse_place < pulse_length) {
        pulse.next += pulse_now();
        pulse_place += values_per_sample;
    }
    const float noise = random.next_sample() > 0 ? now.whisper : -now.whisper;

    // High notes cut off what goes down in each pulse. The pressure that would be left is no sound.
    const int end = int(std::min(float(values_per_sample) / std::max(frequency, 1e-6f), float(pulse_length)));
    // The mean of the pulse over one cycle, from as many values as fit into it: at most 320 at a
    // frequency of 0.1. Taking it away leaves no constant offset.
    const float pressure = now.voice * frequency * pulse_areas[end];
    const float excitation = 1.5f * (noise + pulse.now - pressure);
    return {pass_throat(excitation), excitation};
}

void Speaker::render(const Speech& speech, float* out, float* excitation, int size)
{
    follow(speech, size);
    // With timbre from 0 to 1 the step goes from 0.059 to 0.471, so there is at most one new
    // throat sample for each output.
    const float throat = semitones_to_ratio(36.f * (speech.timbre - 0.5f)), step = throat / 6.f;
    const float frequency = std::min(5.984043f * speech.frequency / throat, 0.5f);

    ParameterRamp gain_ramp(gain, speech.gain, size);
    for (int i = 0; i < size; ++i) {
        speech_steps.advance();
        excitation_steps.advance();
        clock += step;
        if (clock >= 1.f) {
            clock -= 1.f;
            // How long ago the clock passed 1, in output samples, which puts the step between two
            // of them.
            const float t = clock / step;
            const Sample next = next_sample(frequency);
            speech_steps.step(next.speech - last.speech, t);
            excitation_steps.step(next.excitation - last.excitation, t);
            last = next;
        }
        speech_steps.next += last.speech;
        excitation_steps.next += last.excitation;

        const float level = gain_ramp.next();
        out[i] = level * speech_steps.now;
        excitation[i] = level * excitation_steps.now;
    }
}
}
