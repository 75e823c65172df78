/*
 * Renders an oscillator from waves of eight-bit steps, four phases at a time. For each block
 * render_sound() sets the steps of the voices, turns modulation into phase_offset and lets
 * render_wave() join a wave, which makes bytes of phases, to a level functor, which makes samples
 * of bytes. The render functions work on copies of the phases, so render_sound() itself moves
 * phase on at the end. start_note() has to set voices, phases and noise first.
 */
#include "common/oscillators/alias_oscillator.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/phase.h"
#include "common/parameters/control_types.h"
#include "common/patch/patch.h"

#include <algorithm>
#include <mutex>

namespace
{
enum AliasParameter
{
    p_shape,
    p_wrap,
    p_mask,
    p_threshold,
    p_bitcrush,
    p_unison_detune,
    p_unison_voices
};

struct ThresholdSteps final : CountedSetUserData
{
    int count() const override { return 255; }
};
ThresholdSteps& threshold_steps = *new ThresholdSteps; // never destroyed: hosts play on as the program ends

// ---- From phases to places and bytes, four at a time

i4 top_byte(i4 phases)
{
    // & 255 gives 0 to 255 whether or not the shift copies the sign bit: a phase of half a cycle
    // is 128, not -128.
    return (phases >> 24) & 255;
}

// How Mask, Wrap and Threshold change the way through a wave.
struct Way
{
    int mask;      // bits that are turned over
    float wrap;    // how many times the wave is passed
    int threshold; // the last place before things change

    i4 wrapped(i4 places) const { return to_int_truncated(to_float(places) * wrap) & 255; }
    i4 place(i4 phases) const
    {
        // Mask comes first, then Wrap, and the threshold is compared with the result. Places above
        // it move so that the first lands on 128: with a threshold of 100, 101 becomes 128 and 229
        // becomes 0. At 127 nothing moves.
        const i4 places = wrapped(top_byte(phases) ^ mask);
        return (places + ((places > threshold) & (127 - threshold))) & 255;
    }
};

// The bytes of four places.
i4 look_up(const std::uint8_t* wave, i4 places)
{
    // Place 0 is the last byte. Nothing checks the range, so places must be 0 to 255 already.
    alignas(16) std::int32_t at[4];
    (i4(255) - places).store_unaligned(at);
    return i4(wave[at[0]], wave[at[1]], wave[at[2]], wave[at[3]]);
}

// What a wave makes of four phases of a voice: bytes.
struct TableWave
{
    Way way;
    const AliasWave& wave;

    i4 operator()(i4 phases, int) const { return look_up(wave.data(), way.place(phases)); }
};

// Runs down again above the threshold, there with or without the mask.
struct RampWave
{
    Way way;
    int turned_above;

    i4 operator()(i4 phases, int) const
    {
        // The threshold is compared with the bare phase, before Mask and Wrap. With no mask, a
        // wrap of 1 and a threshold of 127, 127 stays, 128 turns into 127 and 255 into 0: a
        // triangle.
        const i4 top = top_byte(phases);
        return way.wrapped(top ^ way.mask ^ ((top > way.threshold) & turned_above));
    }
};

// Wraps the whole phase, so that pulses stay exact.
struct PulseWave
{
    Way way;

    i4 operator()(i4 phases, int) const
    {
        // A float holds these 24 bits exactly. The quotient runs from 0 to just under 256 times
        // the wrap and keeps its fraction, so an edge can fall between two values of the top byte.
        const f4 steps = to_float((phases >> 8) & 0xFFFFFF) * (way.wrap / 65536.f);
        return (((to_int_truncated(steps) & 255) ^ way.mask) > way.threshold) & 255;
    }
};

// The generator takes a step at each multiple of the threshold, 0 among them, on the way up from place to
// place. Wrap is its gain.
class NoiseWave
{
public:
    // Mask has no part in noise. The | 8 keeps the divisor from being zero.
    NoiseWave(const Way& way, AliasOscillator::NoiseGenerator* generators)
        : generators(generators), gain(way.wrap), per_place(1.f / float(way.threshold | 8))
    {
    }

    i4 operator()(i4 phases, int voice) const
    {
        AliasOscillator::NoiseGenerator& generator = generators[voice];
        const i4 places = top_byte(phases);
        // Each lane gets the place of the sample before it; the first lane takes the last place of
        // the previous call, so calls must follow the order of time.
        const i4 before = i4(_mm_slli_si128(places, 4)) + i4(generator.place, 0, 0, 0);
        // Where the phase has wrapped, the multiples of a whole cycle and the one at 0 are added.
        // With a divisor of 127, the way from 250 to 4 gives 0 - 1 + 3 = 2 steps, for 254 and 0.
        const i4 steps = multiples_up_to(places) - multiples_up_to(before) +
                         ((before > places) & (multiples_up_to(255) + 1));
        generator.place = std::uint8_t(last_lane_everywhere(places).first());

        i4 values = generator.value;
        if (any(from_bits(steps > 0))) values = take_steps(generator, steps);
        const f4 amplified = to_float(values - 127) * gain;
        return to_int_truncated(clamp(amplified, -127.f, 126.f)) + 127;
    }

private:
    // The extra half keeps a rounded per_place from losing an exact multiple: 127.5 / 127 is
    // clearly above 1.
    i4 multiples_up_to(i4 places) const { return to_int_truncated((to_float(places) + 0.5f) * per_place); }
    static i4 take_steps(AliasOscillator::NoiseGenerator& generator, i4 steps)
    {
        alignas(16) std::int32_t lanes[4];
        steps.store_unaligned(lanes);
        for (std::int32_t& lane : lanes) {
            for (; lane > 0; --lane) generator.step();
            lane = generator.value;
        }
        return i4::load_unaligned(lanes);
    }

    AliasOscillator::NoiseGenerator* generators;
    float gain;
    float per_place; // so many multiples
};

// ---- From bytes to samples

struct EightBits
{
    f4 operator()(i4 bytes) const { return to_float(bytes - 127) * (1.f / 255.f); }
};

class FewerBits
{
public:
    explicit FewerBits(float bits) : steps(fast_exp2(bits)), size(1.f / steps) {}
    // Truncation goes towards zero, so the step around silence is twice as wide as the others.
    // With 4 bits, byte 167 gives 40 / 255 * 16 = 2.5, which is cut to 2 and becomes 0.125.
    f4 operator()(i4 bytes) const { return to_float(to_int_truncated(EightBits()(bytes) * steps)) * size; }

private:
    float steps, size;
};
}

// A shift register of four bytes: x drops out and is mixed with the old value, which z holds by
// the last line, so the order matters. Four zeros would stay zeros.
void AliasOscillator::NoiseGenerator::step()
{
    const auto t = std::uint8_t(x ^ (x << 3));
    x = y;
    y = z;
    z = value;
    value = std::uint8_t(z ^ t ^ (((z >> 3) ^ t) >> 2));
}

// ---- Set-up

// clang-format off
constinit const OscillatorDescription AliasOscillator::description = {
    .parameters = {
        {p_shape, "Shape", ct_alias_wave_type, {.value = aw_sine}},
        {p_wrap, "Wrap", ct_percent, {.value = 0.f}},
        {p_mask, "Mask", ct_bit_pattern, {.value = 0.f}},
        {p_threshold, "Threshold", ct_counted_set_position, {.value = 0.5f, .is_default = true}},
        {p_bitcrush, "Bitcrush", ct_bit_depth, {.value = 8.f}},
        {p_unison_detune, "Unison Detune", ct_detune_cents, {.value = 0.2f}},
        {p_unison_voices, "Unison Voices", ct_unison_voices, {.value = 1.f}},
    },
    .adjust = [](OscillatorStorage& osc) {
        osc.p[p_shape].set_user_data(&alias_wave_menu);
        osc.p[p_threshold].set_user_data(&threshold_steps);
    },
    .set_defaults = [](OscillatorStorage& osc) {
        osc.p[p_mask].deform_type = 0;
        osc.extra.count = alias_harmonics;
        for (int i = 0; i < alias_harmonics; ++i) osc.extra.values[i] = 1.f / float(i + 1);
    },
};
// clang-format on

void AliasOscillator::start_note(const NoteStart& start)
{
    unison.set_voices(voices_of(start, osc_storage->p[p_unison_voices].value.i));
    for (int i = 0; i < unison.voices; ++i) {
        phase[i] = to_phase(first_phase(start));
        drift_noise[i].start(start.adrift);
        // Only value becomes random. The fixed x, y and z are not zero, so no draw can leave the
        // generator stuck at four zeros.
        noise[i] = {};
        if (!start.is_display) noise[i].value = std::uint8_t(rand15());
    }
}

// ---- Rendering

void AliasOscillator::render_sound(float pitch, float drift, bool stereo, bool fm, float fm_depth)
{
    const int type = int_value(p_shape);
    lead_over_to(type & 31);
    set_steps(pitch, drift);
    std::uint32_t pushed = 0;
    // The render functions add phase_offset in either case, so without modulation it has to be
    // zeroed, or the pushes of an earlier block would return.
    if (fm)
        pushed = follow_modulation(fm_depth);
    else
        std::fill_n(phase_offset, BLOCK_SIZE_OVERSAMPLED, 0);

    const float bits = limit_range(value(p_bitcrush), 1.f, 8.f);
    if (bits < 8.f)
        render_wave(type, FewerBits(bits), stereo);
    else
        render_wave(type, EightBits(), stereo);

    // Unsigned sums wrap at 2^32, a whole cycle, so the phase stays right however many cycles a
    // block covers.
    for (int i = 0; i < unison.voices; ++i) phase[i] += BLOCK_SIZE_OVERSAMPLED * step[i] + pushed;
}

void AliasOscillator::set_steps(float pitch, float drift)
{
    const float spread = osc_storage->p[p_unison_detune].apply_extended_range(value(p_unison_detune));
    for (int i = 0; i < unison.voices; ++i) {
        const float note = pitch + drift * drift_noise[i].step() + spread * unison.detune(i);
        step[i] = to_phase(cycles_per_sample(note));
    }
}

// Another oscillator pushes the phases, from each sample to the next. Returns how far in the whole block.
std::uint32_t AliasOscillator::follow_modulation(float fm_depth)
{
    alignas(16) float depth[BLOCK_SIZE_OVERSAMPLED];
    fm_depth_lag.new_value(16.f * fm_depth * fm_depth * fm_depth); // cycles
    fm_depth_lag.process_block(depth);
    i4 so_far = 0;
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
        const i4 pushes = to_phase(f4::load_unaligned(fm_source + i) * f4::load(depth + i));
        // Each offset leaves out the push of its own sample. Pushes of 1, 2, 3 and 4 sum to 1, 3,
        // 6 and 10, are stored as 0, 1, 3 and 6, and leave so_far at 10.
        const i4 sums = so_far + running_sum(pushes);
        (sums - pushes).store_unaligned(phase_offset + i);
        so_far = last_lane_everywhere(sums);
    }
    return std::uint32_t(so_far.first());
}

template <class Levels> void AliasOscillator::render_wave(int type, Levels levels, bool stereo)
{
    // A mask below -1/255 is held at -1, which & 255 turns into all eight bits. Wrap runs from 1
    // to 16. A threshold of 0.5 gives 127, where TableWave moves no place.
    const Way way{.mask = int(limit_range(255.f * value(p_mask), -1.f, 255.f)) & 255,
                  .wrap = 1.f + 15.f * limit_range(value(p_wrap), 0.f, 1.f),
                  .threshold = int(255.f * limit_range(value(p_threshold), 0.f, 1.f))};
    switch (type) {
    case aw_ramp: {
        // In RampWave, mask ^ 255 cancels the mask above the threshold: top ^ mask ^ mask ^ 255 is
        // top ^ 255.
        const bool drops_mask = osc_storage->p[p_mask].deform_type != 0;
        return render_voices(RampWave{way, drops_mask ? way.mask ^ 255 : 255}, levels, stereo);
    }
    case aw_pulse:
        return render_voices(PulseWave{way}, levels, stereo);
    case aw_noise:
        return render_voices(NoiseWave(way, noise), levels, stereo);
    case aw_own_memory:
        return render_own_memory(way, levels, stereo);
    default:
        return render_voices(TableWave{way, current_wave(type)}, levels, stereo);
    }
}

template <class Wave, class Levels>
void AliasOscillator::render_voices(const Wave& wave, Levels levels, bool stereo)
{
    alignas(16) float samples[BLOCK_SIZE_OVERSAMPLED];
    // add_voice() adds each voice to what is there, so the sums start from zero.
    std::fill_n(output_left, BLOCK_SIZE_OVERSAMPLED, 0.f);
    if (stereo) std::fill_n(output_right, BLOCK_SIZE_OVERSAMPLED, 0.f);
    for (int voice = 0; voice < unison.voices; ++voice) {
        i4 phases = four_phases(phase[voice], step[voice]);
        for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; i += 4) {
            levels(wave(phases + i4::load_unaligned(phase_offset + i), voice)).store(samples + i);
            phases = phases + i4(4 * step[voice]);
        }
        unison.add_voice(voice, samples, output_left, stereo ? output_right : nullptr,
                         BLOCK_QUADS_OVERSAMPLED);
    }
}

// Plays the bytes of its own left output while it writes them: one sample after the other, with four voices
// side by side.
template <class Way, class Levels>
void AliasOscillator::render_own_memory(const Way& way, Levels levels, bool stereo)
{
    struct
    {
        // These zeros answer for places 255 down to 240, and byte 0 is a low level, not silence.
        // The other 240 places reach the first 60 samples.
        alignas(16) std::uint8_t header[16];
        float samples[BLOCK_SIZE_OVERSAMPLED];
    } memory = {};
    // output_left must not be cleared before this: what it still holds is the wave until new
    // samples replace it.
    std::copy_n(output_left, BLOCK_SIZE_OVERSAMPLED, memory.samples);
    const auto* wave = reinterpret_cast<const std::uint8_t*>(&memory);

    i4 phases[max_voices / 4];
    alignas(16) float gain_left[max_voices] = {}, gain_right[max_voices] = {};
    // Rounded up, so five voices take two quads. Lanes past the last voice run along, but their
    // gains stay 0.
    const int quads = (unison.voices + 3) / 4;
    for (int q = 0; q < quads; ++q) phases[q] = i4::load_unaligned(phase + 4 * q);
    for (int i = 0; i < unison.voices; ++i) {
        gain_left[i] = unison.attenuation * (stereo ? unison.gain_left[i] : 1.f);
        gain_right[i] = unison.attenuation * unison.gain_right[i];
    }
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        f4 left = f4::zero(), right = f4::zero();
        for (int q = 0; q < quads; ++q) {
            const f4 samples = levels(look_up(wave, way.place(phases[q] + i4(phase_offset[i]))));
            left += samples * f4::load(gain_left + 4 * q);
            right += samples * f4::load(gain_right + 4 * q);
            phases[q] = phases[q] + i4::load_unaligned(step + 4 * q);
        }
        memory.samples[i] = sum(left);
        output_right[i] = sum(right);
    }
    std::copy_n(memory.samples, BLOCK_SIZE_OVERSAMPLED, output_left);
}

// What can change is looked up for each block, harmonics for every 21st. The display waits until no block is
// being played; for the audio thread the lock is its own already.
const AliasWave& AliasOscillator::current_wave(int type)
{
    if (type == aw_sine) return alias_sine;
    if (type >= aw_tx2 && type <= aw_tx8) return alias_tx_waves[type - aw_tx2];

    const std::lock_guard unchanged(storage->engine_mutex);
    const bool plays_harmonics = type == aw_additive;
    // A fresh wave serves its own block and 20 more. The types below overwrite moving_wave and so
    // set the count to 0, and a return to harmonics computes them at once.
    if (plays_harmonics && blocks_with_harmonics > 0) {
        --blocks_with_harmonics;
        return moving_wave;
    }
    blocks_with_harmonics = plays_harmonics ? 20 : 0;

    OvrinPatch& patch = storage->get_patch();
    switch (type) {
    case aw_additive:
        moving_wave = wave_of_harmonics(AliasHarmonics(osc_storage->extra.values, alias_harmonics));
        break;
    case aw_audio_input:
        moving_wave = wave_of_input(storage->audio_in[0], storage->audio_in[1]);
        break;
    case aw_oscillator_memory:
        moving_wave = wave_of_oscillator(*osc_storage);
        break;
    case aw_scene_memory:
        moving_wave = wave_of_values({patch.scene_values(0), n_scene_params});
        break;
    case aw_sequence_memory:
        moving_wave = wave_of_sequences(patch.stepsequences[0]);
        break;
    case aw_project_memory:
        // This does not wait: while patch_mutex is taken elsewhere, moving_wave plays on as it
        // was.
        if (const std::unique_lock unseen(storage->patch_mutex, std::try_to_lock); unseen)
            moving_wave = wave_of_project(patch.daw_extra_state);
        break;
    default:
        moving_wave.fill(127);
    }
    return moving_wave;
}
