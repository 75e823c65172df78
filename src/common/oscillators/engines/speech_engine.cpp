/*
 * Blends three singing voices along the harmonics control and leaves its upper part to words. Up
 * to a sixth of the range the filters sing, up to a third the speaker does, and both are mixed
 * with the sines. The filters or the speaker have to fill the buffers first, since the mix changes
 * them in place.
 */
#include "common/oscillators/engines/speech_engine.h"

#include "common/oscillators/engines/speech_data.h"

namespace quenna
{
void SpeechEngine::render(const EngineParameters& p, float* out, float* aux, int size)
{
    const float frequency = note_to_frequency(p.note), voice = 6.f * p.harmonics;
    const bool sings = voice <= 2.f;
    if (!sings) words = quantize_with_hysteresis(1.375f * (voice - 2.f), words, word_banks);

    // Words that are struck have a loudness of their own, and end by themselves.
    const bool speaks_words = !sings && words > 0;
    enveloped = speaks_words && p.trigger != Trigger::unconnected;

    const Singing note = {p.trigger == Trigger::struck, frequency, p.timbre, p.morph};
    if (voice <= 1.f)
        filter_voice.render(note, out, aux, size);
    else
        speaker.render({.bank = speaks_words ? words - 1 : Speaker::single,
                        .frequency = frequency,
                        .timbre = p.timbre,
                        .morph = p.morph,
                        .gain = enveloped ? accent : 1.f,
                        .trigger = p.trigger},
                       out, aux, size);
    if (!sings) return;

    alignas(16) float sines[longest_call], pulses[longest_call];
    sine_voice.render(note, sines, pulses, size);
    const auto smooth = [](float x) { return x * x * (3.f - 2.f * x); };
    // The share is 0 at voice 0, 1 at voice 1 and 0 again at 2, so filters and speaker change
    // places while only the sines are heard.
    const float share = smooth(smooth(voice <= 1.f ? voice : 2.f - voice));
    for (int i = 0; i < size; ++i) {
        out[i] += share * (sines[i] - out[i]);
        aux[i] += share * (pulses[i] - aux[i]);
    }
}
}
