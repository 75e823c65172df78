// Four voices go through the filters together: what they have becomes the lanes of a group, and comes back.

#include "common/storage/storage.h"
#include "engine/voice.h"

#include <algorithm>

namespace
{
// An f4 has four floats, and float k of each belongs to voices[k]. So a group takes one to four
// voices, and take_from_group needs the same ones in the same order as fill_group.
constexpr int lanes = 4;

// Any count of words from 4 on: the last four may be done twice.
template <class Step> void each_four_words(int count, const Step& step)
{
    // The bound leaves the last four to the call below: count 8 gives steps at 0 and 4, count 10
    // gives 0, 4 and 6, so that words 6 and 7 are copied again. That does no harm as long as a
    // step only copies from one side to the other. Below 4 the last step would begin before the
    // array.
    for (int i = 0; i + 4 < count; i += 4) step(i);
    step(count - 4);
}

// word i of each voice to word i of the group
void to_lanes(const float* const (&voices)[lanes], f4* group, int count)
{
    const float *const a = voices[0], *const b = voices[1], *const c = voices[2], *const d = voices[3];
    each_four_words(count, [=](int i) {
        f4 w = f4::load_unaligned(a + i), x = f4::load_unaligned(b + i), y = f4::load_unaligned(c + i),
           z = f4::load_unaligned(d + i);
        // w goes in as a0 a1 a2 a3 and comes out as a0 b0 c0 d0. Done twice it gives the start
        // back, so from_lanes uses the same call.
        transpose(w, x, y, z);
        group[i] = w, group[i + 1] = x, group[i + 2] = y, group[i + 3] = z;
    });
}

void from_lanes(const f4* group, float* const (&voices)[lanes], int count)
{
    float *const a = voices[0], *const b = voices[1], *const c = voices[2], *const d = voices[3];
    each_four_words(count, [=](int i) {
        f4 w = group[i], x = group[i + 1], y = group[i + 2], z = group[i + 3];
        transpose(w, x, y, z);
        w.store_unaligned(a + i), x.store_unaligned(b + i), y.store_unaligned(c + i),
            z.store_unaligned(d + i);
    });
}

// The stage is copied as one run of floats that begins at gain, so the group has to keep the same
// fields in the same order, an f4 for each float.
constexpr int stage_words = sizeof(FilterStageWords<float>) / sizeof(float);
}

// The same four words of each voice; where there is none, of somebody silent.
template <class Word, class Get>
static void each_lane(std::span<OvrinVoice* const> voices, Word* nobody, Word* (&out)[lanes], const Get& get)
{
    for (std::size_t lane = 0; lane < lanes; ++lane)
        out[lane] = lane < voices.size() ? get(*voices[lane]) : nobody;
}

void OvrinVoice::fill_group(QuadFilterState& group, std::span<OvrinVoice* const> voices)
{
    const auto fill = [&](f4* words, int count, const auto& get) {
        const float* from[lanes];
        each_lane<const float>(voices, silence, from, get);
        to_lanes(from, words, count);
    };
    fill(&group.gain, stage_words, [](const OvrinVoice& voice) { return &voice.stage.gain; });
    for (int side = 0; side < 2; ++side) {
        f4* const input = side == 0 ? group.input_l : group.input_r;
        const auto is_heard = [side](const OvrinVoice* voice) { return voice->input_is_heard[side]; };
        // One voice with input is enough for the whole fill. With none, zeros are written
        // directly, without any transposing.
        if (std::any_of(voices.begin(), voices.end(), is_heard))
            fill(input, BLOCK_SIZE_OVERSAMPLED,
                 [side](const OvrinVoice& voice) { return voice.heard_input(side); });
        else
            std::fill_n(input, BLOCK_SIZE_OVERSAMPLED, f4::zero());
    }
    // The first voice speaks for all of them: its used units, filter types and line size count for
    // each lane, so voices can share a group only where these agree.
    for (int u = 0; u < voices[0]->used_units(); ++u) {
        QuadFilterUnitState& unit = group.unit[u];
        // Units u and u + 2 share the settings of one filter, hence u & 1: units 1 and 3 both use
        // filters[1]. take_from_group skips units by the same test.
        if (voices[0]->filters[u & 1].type == 0) continue;
        fill(unit.coeff, 8, [u](const OvrinVoice& voice) { return voice.filters[u & 1].maker.coeff; });
        fill(unit.coeff_delta, 8,
             [u](const OvrinVoice& voice) { return voice.filters[u & 1].maker.coeff_delta; });
        unit.line_size = comb_line_size(voices[0]->storage.samplerate, false);
        fill(unit.reg, unit.registers, [u](const OvrinVoice& voice) { return voice.units[u].reg; });
        for (std::size_t lane = 0; lane < voices.size(); ++lane) {
            unit.position[lane] = voices[lane]->units[u].position;
            // Just the pointer goes over. The line stays the voice's own, and only the position
            // has to be brought back.
            unit.delay_line[lane] = voices[lane]->delay_lines[u];
        }
    }
    // -1 has all its bits set and 0 has none: three voices give -1, -1, -1, 0.
    for (QuadFilterUnitState& unit : group.unit)
        for (std::size_t lane = 0; lane < lanes; ++lane) unit.active[lane] = lane < voices.size() ? -1 : 0;
}

void OvrinVoice::take_from_group(const QuadFilterState& group, std::span<OvrinVoice* const> voices)
{
    // Takes the words of lanes without a voice, and is not read afterwards.
    float nobody[QuadFilterUnitState::registers];
    const auto take = [&](const f4* words, int count, const auto& get) {
        float* to[lanes];
        each_lane<float>(voices, nobody, to, get);
        from_lanes(words, to, count);
    };
    for (std::size_t lane = 0; lane < voices.size(); ++lane) {
        const auto word = [lane](const f4& lanes) { return reinterpret_cast<const float*>(&lanes)[lane]; };
        FilterStageWords<float>& stage = voices[lane]->stage;
        stage.ws_lowpass = word(group.ws_lowpass);
        stage.feedback_line_l = word(group.feedback_line_l);
        stage.feedback_line_r = word(group.feedback_line_r);
    }
    for (int u = 0; u < voices[0]->used_units(); ++u) {
        const QuadFilterUnitState& unit = group.unit[u];
        if (voices[0]->filters[u & 1].type == 0) continue;
        // Units 2 and 3 use the makers of units 0 and 1, so coefficients come back once for each
        // filter, but registers and position for each unit.
        if (u < n_filters)
            take(unit.coeff, 8, [u](OvrinVoice& voice) { return voice.filters[u].maker.coeff; });
        take(unit.reg, unit.registers, [u](OvrinVoice& voice) { return voice.units[u].reg; });
        for (std::size_t lane = 0; lane < voices.size(); ++lane)
            voices[lane]->units[u].position = unit.position[lane];
    }
}
