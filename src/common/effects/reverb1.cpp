/*
 * Reverberates the sum of a delayed input in sixteen delay lines, whose damped outputs are mixed
 * and fed back into all of them. In each block update_room may set new lengths and start from
 * silence, and set_decay then derives the gains from those lengths, so it has to come second. The
 * lines run in groups of four, a lane for each, and four samples at a time. A room of almost no
 * size takes run_point instead, which needs no memory. Cuts, peak band and output stage follow.
 */
#include "common/effects/reverb1.h"

#include "common/dsp/approximations.h"
#include "common/dsp/block_ops.h"
#include "common/effects/shared/damping.h"

#include <cmath>

// clang-format off
constinit const EffectDescription Reverb1Effect::description = {
    .name = "reverb",
    .parameters = {
        {pre_delay, "Pre-Delay", ct_envelope_time, {.row = 1, .value = -4.f}},
        {room_shape, "Room Shape", ct_room_shape, {.row = 3, .value = 0.f}},
        {room_size, "Size", ct_percent, {.row = 3, .value = 0.5f}},
        {decay_time, "Decay Time", ct_reverb_time, {.row = 3, .value = 1.f}},
        {damping, "HF Damping", ct_percent, {.row = 3, .value = 0.2f}},
        {low_cut, "Low Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = -24.f, .activity = Activity::on}},
        {peak_frequency, "Peak Freq", ct_frequency_audible, {.row = 5, .value = 0.f}},
        {peak_gain, "Peak Gain", ct_decibel, {.row = 5, .value = 0.f}},
        {high_cut, "High Cut", ct_frequency_audible_deactivatable, {.row = 5, .value = at_maximum, .activity = Activity::on}},
        {mix, "Mix", ct_percent, {.row = 9, .value = 1.f}},
        {width, "Width", ct_decibel_narrow, {.row = 5, .value = 0.f}},
    },
    .upgrades = {
        {15, low_cut, ParameterUpgrade::set_active, 1.f},
        {15, high_cut, ParameterUpgrade::set_active, 1.f},
    },
    .headings = {{"Pre-Delay", 1}, {"Reverb", 5}, {"EQ", 15}, {"Output", 25}},
    .adjust = [](std::span<Parameter> p) {
        // A change of the room silences it: these three are no targets for modulation.
        for (const int still : {pre_delay, room_shape, room_size}) p[still].modulatable = false;
    },
};

// Lengths of the lines at half size up to 48 kHz, in 1/256 of a sample.
static constexpr int rooms[4][16] = {
    {1339934, 962710, 1004427, 1103966, 1198575, 1743348, 1033425, 933313,
     949407, 1402754, 1379894, 1225304, 1135598, 1402107, 956152, 1137737},
    {1265607, 844703, 856159, 1406425, 786608, 1163557, 1091206, 1129434,
     1270379, 896997, 1415393, 782808, 868582, 1234463, 1000336, 968299},
    {1293101, 1334867, 1178781, 1850949, 1663760, 1982922, 1211021, 1824481,
     1520266, 1351822, 1102711, 1513696, 1057618, 1671799, 1406360, 1170468},
    {1833435, 2462309, 2711583, 2219764, 1664194, 2109157, 1626137, 1434473,
     2271242, 1621375, 1831218, 2640903, 1577737, 1871624, 2439164, 1427343},
};
// clang-format on

void Reverb1Effect::init()
{
    static constexpr int apart = 80; // room to read over the end, and other places in the cache
    // The memory is fetched anew only when the sample rate asks for another size, which stays a
    // power of two for the masks in run_lines. Otherwise the old sound stays in it, and stale
    // tells how far.
    if (const int size = (1 << 15) * line_multiple(storage->samplerate); size != line_size) {
        line_size = size;
        written = stale = 0;
        memory = ZeroedArray<float>(lines * std::size_t(size + apart));
        for (int n = 0; n < lines; ++n) line[n] = memory.data() + n * (size + apart);
    }
    pre_delay_line.restart(int(5.f * storage->samplerate));
    // No wanted shape is -1, so the next update_room is sure to find a change and sets the
    // lengths.
    shape = -1;
    room_change.restart();
    peak.restart();
    cuts.restart();
    output.restart();
}

void Reverb1Effect::clear_lines()
{
    // The memory itself isn't touched here. How far the old sound reaches must be noted before
    // written goes back to 0.
    stale = std::max(stale, written);
    position = written = 0;
    std::fill_n(damped, groups, f4::zero());
    point_input = point_damped = 0.f;
}

// Megabytes would take too long at once: what a block reads before the new sound gets there is
// cleared just before.
void Reverb1Effect::clear_what_is_read()
{
    for (int n = 0; n < lines; ++n) {
        // Until a line has been written for its full length, it reads from the end of the memory.
        // With a length of 1000, nothing written and 32768 samples of memory, that is from 31768
        // on, which needs clearing only if older sound has got that far.
        const int early = length[n] - written, place = line_size - early;
        if (early > 0 && place < stale) std::fill_n(line[n] + place, std::min(early, BLOCK_SIZE), 0.f);
    }
}

// The sound fades before the room changes, for each room starts from silence.
void Reverb1Effect::update_room()
{
    const int wanted_shape = limit_range(int_value(room_shape), 0, 3);
    const float wanted_size = limited_value(room_size);
    // The size is compared with the one the lines are set to, not with that of the last block, so
    // a slow drift also counts once it exceeds 0.001.
    const bool changes = wanted_shape != shape || std::fabs(wanted_size - size) > 0.001f;
    // Until it is time, shape, size and lengths all stay those of the old room.
    if (!room_change.is_time(changes)) return;

    shape = wanted_shape;
    size = wanted_size;
    clear_lines();
    // At half size and up to 48 kHz this is 1/256, which makes the first line of the first room
    // 5235 samples long. At full size the longest line of all has 21185, still below the 32768 of
    // the memory.
    const float scale = size * float(line_multiple(storage->samplerate)) / 128.f;
    // At least four, because run_lines reads four samples before it writes the four that belong to
    // the same time.
    for (int n = 0; n < lines; ++n) length[n] = std::max(1 + int(scale * float(rooms[shape][n])), 4);
}

// Whatever its way through the lines, a sound falls by 60 dB in the decay time.
void Reverb1Effect::set_decay()
{
    // The control is in octaves of a second: 1 means 2 seconds, or 96000 samples at 48 kHz. A line
    // of 4800 samples is then passed twenty times, and its gain of about 0.708 takes 3 dB each
    // time, 60 dB in all.
    const float samples = fast_exp2(value(decay_time)) * storage->samplerate;
    for (int g = 0; g < groups; ++g)
        next_gain[g] = fast_exp2(to_float(i4::load_unaligned(length + 4 * g)) * (-9.96578428f / samples));
    // Lines that are still empty have no gain to glide from; the one left over belongs to another
    // room.
    if (written == 0) std::copy_n(next_gain, groups, gain);
    const float longest = float(*std::max_element(length, length + lines));
    const float before = seconds(pre_delay) * storage->samplerate;
    // Pre-delay, twice the decay time and the longest line, in blocks. The cap keeps the number
    // within an int.
    ringout = int(std::min((before + 2.f * samples + longest) / float(BLOCK_SIZE), 1e6f));
    damping_share.set_target(damping_at(storage->samplerate, limit_range(value(damping), 0.01f, 0.99f)));
}

// Four samples at a time, which even the shortest line is long enough for. Lanes are lines.
void Reverb1Effect::run_lines(const float* input, float* left, float* right)
{
    // The lines stand side by side from left to right.
    f4 gain_step[groups], gain_left[groups], gain_right[groups];
    // Places go from -0.495 to 0.495, and the squares of both gains add up to 1: the first line
    // has about 0.997 on the left and 0.071 on the right.
    for (int g = 0; g < groups; ++g) {
        const f4 place = (f4(0.f, 1.f, 2.f, 3.f) + float(4 * g)) * (0.99f / 15.f) - 0.495f;
        gain_step[g] = (next_gain[g] - gain[g]) * (1.f / BLOCK_SIZE);
        gain_left[g] = sqrt(0.5f - place);
        gain_right[g] = sqrt(0.5f + place);
    }

    float keep[BLOCK_SIZE];
    damping_share.store_block(keep, BLOCK_QUADS);
    // Before the first read of this block, or remains of an earlier room would be heard.
    clear_what_is_read();

    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        f4 out[groups][4], all[4], sum_left[4], sum_right[4];
        for (int n = 0; n < 4; ++n) all[n] = sum_left[n] = sum_right[n] = f4::zero();
        for (int g = 0; g < groups; ++g) {
            for (int n = 0; n < 4; ++n) {
                // The mask also brings a negative difference back into the memory, as its size is
                // a power of two.
                const int from = (position - length[4 * g + n]) & (line_size - 1);
                out[g][n] = f4::load_unaligned(line[4 * g + n] + from);
            }
            // Before this a vector holds four samples of one line, after it one sample of four
            // lines. The damping needs the latter, since each sample depends on the one before.
            transpose(out[g][0], out[g][1], out[g][2], out[g][3]);
            for (int n = 0; n < 4; ++n) {
                damped[g] = out[g][n] + keep[i + n] * (damped[g] - out[g][n]);
                out[g][n] = damped[g];
                all[n] += damped[g];
                sum_left[n] += damped[g] * gain_left[g];
                sum_right[n] += damped[g] * gain_right[g];
            }
        }
        sums(sum_left[0], sum_left[1], sum_left[2], sum_left[3]).store(left + i);
        sums(sum_right[0], sum_right[1], sum_right[2], sum_right[3]).store(right + i);

        // The factor is 2 / 16, which makes the mixing a reflection that keeps the energy of the
        // sixteen lines. If all of them give 1, the sum is 16 and each gets 1 - 2 = -1 back.
        const f4 fed = f4::load_unaligned(input + i) - 0.125f * sums(all[0], all[1], all[2], all[3]);
        const f4 in[4] = {pick<0, 0, 0, 0>(fed, fed), pick<1, 1, 1, 1>(fed, fed), pick<2, 2, 2, 2>(fed, fed),
                          pick<3, 3, 3, 3>(fed, fed)};
        for (int g = 0; g < groups; ++g) {
            for (int n = 0; n < 4; ++n) {
                // One step for each sample, so at the end of the block the gain has reached
                // next_gain.
                gain[g] += gain_step[g];
                out[g][n] = (out[g][n] + in[n]) * gain[g];
            }
            transpose(out[g][0], out[g][1], out[g][2], out[g][3]);
            for (int n = 0; n < 4; ++n) {
                float* samples = line[4 * g + n];
                out[g][n].store_unaligned(samples + position);
                // A read may begin up to three samples before the end; the first four samples,
                // repeated behind it, let it go straight on.
                if (position == 0) out[g][n].store_unaligned(samples + line_size); // reads never wrap
            }
        }
        position = (position + 4) & (line_size - 1);
    }
    // The position is back at 0 only after a full turn. From then on the maximum holds written at
    // the full size.
    written = std::max(written, position == 0 ? line_size : position);
}

// Without a way to go all lines are alike and lose nothing: one stands for the sixteen.
void Reverb1Effect::run_point(const float* input, float* left, float* right)
{
    // The sum of the sixteen gains that run_lines would use for one channel.
    static constexpr float level = 10.529473f; // of them all in each channel
    float keep[BLOCK_SIZE];
    damping_share.store_block(keep, BLOCK_QUADS);
    for (int i = 0; i < BLOCK_SIZE; ++i) {
        point_damped = point_input + keep[i] * (point_damped - point_input);
        // With sixteen equal lines the mixing takes away twice the damped value and the line adds
        // it once, which leaves the input minus that value. It is heard with the next sample.
        point_input = input[i] - point_damped;
        left[i] = right[i] = level * point_damped;
    }
}

void Reverb1Effect::process(float* left, float* right)
{
    update_room();
    set_decay();
    cuts.set(value(low_cut), value(high_cut), storage->dsamplerate_inv);
    peak.set(hertz(peak_frequency), 2.f, value(peak_gain), storage->dsamplerate_inv);
    output.set(db_to_linear(value(width)), value(mix));

    alignas(16) float in[BLOCK_SIZE], wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    pre_delay_line.process(left, right, seconds(pre_delay) * storage->samplerate, in);
    // The fade acts on what enters the room and once more on what leaves it.
    room_change.level.multiply_block(in, BLOCK_QUADS);
    if (size < smallest_room)
        run_point(in, wet_left, wet_right);
    else
        run_lines(in, wet_left, wet_right);
    room_change.level.multiply_2_blocks(wet_left, wet_right, BLOCK_QUADS);

    cuts.process(wet_left, wet_right, is_on(low_cut), is_on(high_cut));
    peak.process(wet_left, wet_right);
    output.process(wet_left, wet_right, left, right);
}
