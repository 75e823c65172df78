/*
 * Rebuilds sound from remembered magnitudes, in windowed frames of 4096 samples that start 1024
 * apart. Once a hop of input is full, the buffers move down by one, and the next blocks do the
 * work step by step, analysis before synthesis, one channel after the other. Analysis feeds two
 * neighbouring textures; synthesis blends two, reshapes the result and adds it to the output that
 * later hops play. The channels share one workspace, so nothing in it may be expected to last
 * until a later step.
 */
#include "common/effects/nimbus/spectral_engine.h"

#include "common/base/random.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/macro/maths.h"

#include <algorithm>
#include <cstring>

namespace
{
// Built when the module is loaded. Squares of values half a window apart add up to 1, so frames join without
// a seam. It rises a little later than a sine.
struct Window
{
    alignas(16) float value[4096];

    Window()
    {
        constexpr double later[] = {0.0178770, 0.0066329, 0.0028673, 0.0014987,
                                    0.0008477, 0.0004714, 0.0002130};
        for (int i = 0; i < 4096; ++i) {
            double x = i / 2048.;
            // These sines go through whole turns in 2048 samples, so x grows by 1 over half a
            // window. The sine below then becomes a cosine, and the two squares add up to 1.
            for (int k = 0; k < 7; ++k) x -= later[k] * std::sin(2. * std::numbers::pi * (k + 1) * i / 2048.);
            value[i] = float(std::sin(0.5 * std::numbers::pi * x));
        }
    }
};
const Window window;

// The part of a turn that is left without the whole ones, 0 to 1.
f4 part_of_turn(f4 x)
{
    return x - to_float(to_int_nearest(x - 0.5f));
}

// The angle of a point, in cycles from -1/2 to 1/2; 2e-6 near.
f4 angle(f4 x, f4 y)
{
    const f4 width = abs(x), height = abs(y);
    // The quotient stays between 0 and 1, the range of the polynomial. The floor of 1e-30 gives a
    // silent bin the angle 0 instead of 0 / 0.
    const f4 t = min(width, height) / max(max(width, height), 1e-30f), t2 = t * t;
    f4 a = t * (0.15915132f +
                t2 * (-0.05293868f +
                      t2 * (0.03080344f + t2 * (-0.01853086f + t2 * (0.00838003f - t2 * 0.00186549f)))));
    // Unfolds an eighth of a turn to the whole circle: for (-1, 1) the polynomial gives 0.125, the
    // next line makes it 0.375, and y lends its sign.
    a = select(height > width, 0.25f - a, a);
    a = select(x < f4::zero(), 0.5f - a, a);
    return a | (y & f4(-0.f));
}

float random_pm1()
{
    return 2.f * GlobalRandom::next_float() - 1.f;
}
bool one_in_16()
{
    return (GlobalRandom::next_word() >> 16 & 15) == 0;
}
}

void SpectralEngine::restart(bool is_mono)
{
    if (!is_clear) std::memset(static_cast<void*>(channels.data()), 0, sizeof(StftChannel) * channels.size());
    is_clear = true;
    channel_count = is_mono ? 1 : 2;
    textures = is_mono ? 6 : 2;
    position = 0;
    step = 4;
}

// Each frame has a whole hop's time until it is heard. So the work on it is spread over several blocks.
void SpectralEngine::process(const NimbusParameters& parameters, float* left, float* right, int frames)
{
    is_clear = false;
    // Steps 0 and 1 belong to the first channel, 2 and 3 to the second. In stereo at least four
    // blocks must fit into a hop, or the work would be cut off.
    if (step < 2 * channel_count) {
        StftChannel& channel = channels[std::size_t(step / 2)];
        if (step % 2 == 0)
            analyse(channel, parameters);
        else
            synthesise(channel, parameters);
        ++step;
    }

    float* const sides[] = {left, right};
    for (int side = 0; side < channel_count; ++side) {
        StftChannel& channel = channels[std::size_t(side)];
        std::copy_n(sides[side], frames, channel.input + size + position);
        for (int i = 0; i < frames; ++i)
            sides[side][i] = limit_range(channel.output[position + i], -2.f, 2.f);
    }
    if (channel_count == 1) std::copy_n(left, frames, right);

    position += frames;
    // Blocks must end exactly on the hop; one that lay across it would play sums that still lack a
    // frame.
    if (position < hop) return;
    position = step = 0;
    for (int side = 0; side < channel_count; ++side) {
        StftChannel& channel = channels[std::size_t(side)];
        std::copy(channel.input + hop, channel.input + size + hop, channel.input);
        std::copy(channel.output + hop, channel.output + size + hop, channel.output);
        // add_frame adds to the output up to its end, so the hop that has just become free must
        // start from silence.
        std::fill_n(channel.output + size, hop, 0.f);
    }
}

// With six textures a position of 0.5 gives 2.5, so first is 2 and share 0.5. At 1 the cap keeps
// first at 4 with a share of 1, so that first + 1 exists.
SpectralEngine::Blend::Blend(float position, int textures)
    : first(std::min(int(position * float(textures - 1)), textures - 2)),
      share(position * float(textures - 1) - float(first))
{
}

void SpectralEngine::analyse(StftChannel& channel, const NimbusParameters& parameters)
{
    if (parameters.is_frozen) return;
    Workspace& w = workspace[0];
    for (int i = 0; i < size; i += 4)
        (f4::load_unaligned(channel.input + i) * f4::load(window.value + i)).store(w.frame + i);
    w.fft.forward(w.frame, w.spectrum);

    for (int k = 0; k < bins; k += 4) {
        // The imaginary part is negated here and again in write_spectrum, so an angle means the
        // same on both ways.
        const f4 re = f4::load(w.spectrum.re + k), im = f4::load(w.spectrum.im + k), phase = angle(re, -im);
        sqrt(re * re + im * im).store(w.magnitudes + k);
        part_of_turn(phase - f4::load(channel.phases + k)).store(channel.turns + k);
        phase.store(channel.phases + k);
    }
    w.magnitudes[0] = 0.f;
    remember(channel, Blend(parameters.position, textures), parameters.density);
}

// Density below the middle replaces few bins at a time, above it adds to what is there ever longer.
void SpectralEngine::remember(StftChannel& channel, const Blend& blend, float density)
{
    const float* magnitudes = workspace[0].magnitudes;
    float* const remembered[] = {channel.textures[blend.first], channel.textures[blend.first + 1]};
    const float shares[] = {1.f - blend.share, blend.share};
    const float refresh = 0.01f + 0.99f * density;
    if (refresh < 0.5f) {
        // A refresh of 0.25 renews about a quarter of the bins. Towards 0.5 the chance nears 1,
        // where the other branch takes over with full replacement.
        const float chance = 4.f * refresh * refresh;
        for (int k = 0; k < bins; ++k)
            if (GlobalRandom::next_float() < chance)
                for (int n = 0; n < 2; ++n)
                    remembered[n][k] += shares[n] * (magnitudes[k] - remembered[n][k]);
        return;
    }
    const float smear = 2.f * refresh - 1.f, long_smear = 0.7f * (smear - 0.5f);
    for (int n = 0; n < 2; ++n) {
        // Up to a smear of 0.5 as much is added as is taken away. Beyond it more is added: at 1,
        // 0.15 goes and 0.745 comes, so a steady sound piles up to about five times its magnitude.
        const float replaced = shares[n] * (smear < 0.5f ? 1.f - smear : 0.5f - long_smear);
        const float added = smear < 0.5f ? replaced : shares[n] * (0.5f + 2.f * long_smear * long_smear);
        for (int k = 0; k < bins; k += 4) {
            const f4 old = f4::load(remembered[n] + k);
            ((1.f - replaced) * old + added * f4::load(magnitudes + k)).store(remembered[n] + k);
        }
    }
}

void SpectralEngine::synthesise(StftChannel& channel, const NimbusParameters& parameters)
{
    Workspace& w = workspace[0];
    const Blend blend(parameters.position, textures);
    const float *first = channel.textures[blend.first], *second = channel.textures[blend.first + 1];
    for (int k = 0; k < bins; k += 4) {
        const f4 a = f4::load(first + k), b = f4::load(second + k);
        (a + blend.share * (b - a)).store(w.magnitudes + k);
    }

    const float ratio = semitones_to_ratio(parameters.pitch);
    // warp reads the magnitudes and writes moved, and transpose_magnitudes goes back the other
    // way, so both are needed, in this order.
    warp(parameters.size);
    transpose_magnitudes(ratio);
    // The glitch is drawn anew for each frame until the freeze, so a frozen sound keeps one way of
    // breaking up.
    if (parameters.is_frozen)
        break_up(channel.glitch);
    else
        channel.glitch = int(GlobalRandom::next_word() >> 16 & 3);
    quantise(parameters.texture);
    turn_phases(channel, ratio);
    write_spectrum(parameters.density);
    w.fft.inverse(w.spectrum, w.frame);
    add_frame(channel);
}

// Bends the frequency scale: size in the middle leaves it alone.
void SpectralEngine::warp(float size_control)
{
    static constexpr float curves[6][4] = {
        {10.5882f, -14.8824f, 5.29412f, 0.f},
        {-7.3333f, 9.f, -1.79167f, 0.125f},
        {0.f, 0.f, 1.f, 0.f},
        {0.f, 0.5f, 0.5f, 0.f},
        {-7.3333f, 9.5f, -2.416667f, 0.25f},
        {-7.3333f, 9.5f, -2.416667f, 0.25f},
    };
    Workspace& w = workspace[0];
    // The cube makes the middle flat: 0.75 gives a place of 2.25, a quarter of the way from the
    // third row, which changes nothing, to the fourth. At 1 the place is 4, and the repeated last
    // row serves as its neighbour.
    const float centred = size_control - 0.5f, place = 4.f * (4.f * centred * centred * centred + 0.5f);
    float c[4];
    for (int i = 0; i < 4; ++i) {
        const int row = int(place);
        c[i] = curves[row][i] + (place - float(row)) * (curves[row + 1][i] - curves[row][i]);
    }
    w.moved[0] = 0.f;
    for (int k = 1; k < bins; ++k) {
        const float x = float(k) / float(bins), bent = ((c[0] * x + c[1]) * x + c[2]) * x + c[3];
        w.moved[k] = look_up(w.magnitudes, limit_range(bent * float(bins), 0.f, float(bins - 1)));
    }
}

void SpectralEngine::transpose_magnitudes(float ratio)
{
    Workspace& w = workspace[0];
    if (ratio >= 1.f) {
        for (int k = 1; k < bins; ++k) w.magnitudes[k] = look_up(w.moved, 1.f + float(k - 1) / ratio);
        return;
    }
    std::fill_n(w.magnitudes, bins, 0.f);
    // Downwards the bins are handed on instead of fetched, so none is skipped: an octave down, bin
    // 102 lands at 51.5 and gives half each to 51 and 52.
    for (int k = 1; k < bins; ++k) {
        const float place = 1.f + float(k - 1) * ratio;
        const int to = int(place);
        const float share = place - float(to);
        w.magnitudes[to] += (1.f - share) * w.moved[k];
        w.magnitudes[to + 1] += share * w.moved[k];
    }
}

// Transposed partials keep the phases of the bins that they come to, which makes them rough. While the
// spectrum is frozen, every bin goes on turning as it did last, faster or slower at another pitch.
void SpectralEngine::turn_phases(StftChannel& channel, float ratio)
{
    for (int k = 0; k < bins; k += 4) {
        const f4 phase = f4::load(channel.phases + k);
        phase.store(workspace[0].phases + k);
        part_of_turn(phase + ratio * f4::load(channel.turns + k)).store(channel.phases + k);
    }
}

void SpectralEngine::break_up(int glitch)
{
    float* const m = workspace[0].magnitudes;
    switch (glitch) {
    case 0: { // holds single bins over those above them
        float held = 0.f;
        for (int k = 0; k < bins; ++k) {
            if (one_in_16()) held = m[k];
            m[k] = held;
            held *= 1.01f;
        }
        break;
    }
    case 1: { // squeezes the spectrum, several times over
        const float step = 1.f + 0.25f * float(GlobalRandom::next_word() >> 16 & 7);
        float from = 0.f;
        for (int k = 0; k < bins; ++k) {
            from += step;
            if (from >= float(bins)) from = 0.f;
            // Reads ahead of what it writes until from starts over, and from then on finds bins
            // that are squeezed already. With a step of 2 this happens at bin 1015.
            m[k] = m[int(from)];
        }
        break;
    }
    case 2: // the second loudest in place of the loudest
        *std::max_element(m, m + bins) = 0.f;
        *std::max_element(m, m + bins) *= 8.f;
        break;
    default: // sparks
        for (int k = 0; k < bins; ++k)
            if (one_in_16()) m[k] *= float(k) * 0.0625f;
    }
}

// Texture below the middle leaves ever fewer steps of loudness, above it brings out what is
// neither loud nor soft.
void SpectralEngine::quantise(float texture)
{
    float* const m = workspace[0].magnitudes;
    if (texture <= 0.48f) {
        // Texture 0 gives 4 / 512, which is a step of 128: a magnitude of 300 becomes 256, and one
        // of 100 vanishes.
        const float steps =
            semitones_to_ratio(108.f * (4.f * texture * texture - 1.f)) * (16384.f / float(size));
        for (int k = 0; k < bins; k += 4)
            (to_float(to_int_truncated(steps * f4::load(m + k))) * (1.f / steps)).store(m + k);
    }
    else if (texture >= 0.52f) {
        // The 1e-9 keeps a silent spectrum from a division by zero.
        const float loudest = *std::max_element(m, m + bins) + 1e-9f, amount = 2.f * (texture - 0.52f);
        for (int k = 0; k < bins; k += 4) {
            // The curve is highest at a quarter of the loudest: at texture 1 a bin there rises
            // from 0.25 to about 0.415, while the loudest falls to 0.04.
            const f4 x = f4::load(m + k) * (1.f / loudest), rest = 1.f - x;
            (loudest * (x + amount * (4.f * x * rest * rest * rest - x))).store(m + k);
        }
    }
}

// Density far from the middle scatters the phases.
void SpectralEngine::write_spectrum(float density)
{
    Workspace& w = workspace[0];
    const float centred = density - 0.5f;
    // Zero for densities from about 0.35 to 0.65 and held at 1 at both ends, where a phase may
    // stray a full turn either way. The channel's own phases aren't touched.
    const float scatter = limit_range(1.06f * (4.2f * centred * centred - 0.1f), 0.f, 1.f);
    if (scatter > 0.f)
        for (int k = 0; k < bins; ++k) w.phases[k] += scatter * scatter * random_pm1();

    // break_up may have moved sound into bin 0.
    w.magnitudes[0] = 0.f;
    for (int k = 0; k < bins; k += 4) {
        f4 sine, cosine;
        fast_sin_cos_2pi(f4::load(w.phases + k), sine, cosine);
        const f4 magnitude = f4::load(w.magnitudes + k);
        (magnitude * cosine).store(w.spectrum.re + k);
        (-magnitude * sine).store(w.spectrum.im + k);
    }
    // analyse uses the same spectrum and leaves its own values up here, which would sound
    // otherwise.
    std::fill_n(w.spectrum.re + bins, all_bins - bins, 0.f);
    std::fill_n(w.spectrum.im + bins, all_bins - bins, 0.f);
}

void SpectralEngine::add_frame(StftChannel& channel)
{
    const float* frame = workspace[0].frame;
    for (int i = 0; i < size; i += 4) {
        float* to = channel.output + hop + i;
        // The window comes on a second time after analyse. Four frames overlap at a hop of a
        // quarter, and there its squares add up to 2.
        const f4 x = f4::load(frame + i) * f4::load(window.value + i) * (1.f / float(size));
        (f4::load_unaligned(to) + x).store_unaligned(to);
    }
}
