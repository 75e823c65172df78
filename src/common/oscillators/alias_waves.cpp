/*
 * Builds the 256-byte waves that the Alias oscillator reads, and the menu that names and orders
 * them. Sine, bent sines and the table of harmonics are computed once, as the program starts; the
 * wave_of functions return a new wave by value at each call and keep no state. Those that play
 * records pass numbers and texts through a MemoryWriter, whose order of calls decides which byte
 * lands at which place, and so the sound.
 */
#include "common/oscillators/alias_waves.h"

#include "common/dsp/block_size.h"
#include "common/dsp/sine_shapes.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

// ---- The menu

namespace
{
struct MenuEntry
{
    int wave;
    const char* name;
    const char* group = "";
};

constexpr const char *shaping = "Quadrant Shaping", *memory = "Memory From...";
// The order here is the order on show, independent of the stored numbers: aw_additive is 17 but
// stands at position 4.
constexpr MenuEntry menu[] = {
    {aw_sine, "Sine"},
    {aw_ramp, "Ramp"},
    {aw_pulse, "Pulse"},
    {aw_noise, "Noise"},
    {aw_additive, "Additive"},
    {aw_audio_input, "Audio In"},
    {aw_tx2, "TX 2", shaping},
    {aw_tx2 + 1, "TX 3", shaping},
    {aw_tx2 + 2, "TX 4", shaping},
    {aw_tx2 + 3, "TX 5", shaping},
    {aw_tx2 + 4, "TX 6", shaping},
    {aw_tx2 + 5, "TX 7", shaping},
    {aw_tx8, "TX 8", shaping},
    {aw_own_memory, "This Alias Instance", memory},
    {aw_oscillator_memory, "Oscillator Data", memory},
    {aw_sequence_memory, "Step Sequencer Data", memory},
    {aw_scene_memory, "Scene Data", memory},
    {aw_project_memory, "DAW Chunk Data", memory},
};
// A new wave type without an entry stops the build. Only the count is compared, so a wave listed
// twice in place of another would pass.
static_assert(std::size(menu) == n_alias_waves);

class WaveMenu final : public ParameterDiscreteIndexRemapper
{
public:
    int position(int wave) const override
    {
        const MenuEntry* entry = find(wave);
        // A number without an entry is its own position, and name() answers "ERROR" for it.
        return entry ? int(entry - menu) : wave;
    }
    std::string name(int wave) const override { return find(wave) ? find(wave)->name : "ERROR"; }
    bool has_groups() const override { return true; }
    std::string group(int wave) const override { return find(wave) ? find(wave)->group : ""; }
    bool sorts_within_groups() const override { return true; }
    bool has_total_order() const override { return true; }
    std::vector<std::pair<int, std::string>> total_order() const override
    {
        std::vector<std::pair<int, std::string>> order;
        for (const MenuEntry& entry : menu) order.emplace_back(entry.wave, entry.group);
        return order;
    }

private:
    static const MenuEntry* find(int wave)
    {
        const MenuEntry* entry = std::ranges::find(menu, wave, &MenuEntry::wave);
        return entry == std::end(menu) ? nullptr : entry;
    }
};
}

// Never destroyed: hosts play on as the program ends.
ParameterDiscreteIndexRemapper& alias_wave_menu = *new WaveMenu;

// ---- Fixed waves

const AliasWave alias_sine = [] {
    AliasWave wave;
    // The cast truncates: step 0 gives 127.5 and so 127, which is silence. Step 64 gives 255 and
    // step 192 gives 0.
    for (int i = 0; i < 256; ++i)
        wave[i] = std::uint8_t(127.5 * (1. + std::sin(2. * std::numbers::pi * i / 256.)));
    return wave;
}();

// A whole turn: the last step stands where the first does.
const std::array<AliasWave, 7> alias_tx_waves = [] {
    std::array<AliasWave, 7> waves;
    for (int i = 0; i < 256; ++i) {
        const double angle = 2. * std::numbers::pi * i / 255.;
        for (int n = 0; n < 7; ++n) {
            // waves[0] takes shape 1, so TX 2 to TX 8 are shapes 1 to 7.
            const float x = shape_from_sin_cos(float(std::sin(angle)), float(std::cos(angle)), n + 1);
            waves[n][i] = std::uint8_t((x + 1.f) * 127.5);
        }
    }
    return waves;
}();

// ---- Harmonics and the input

using WideWave = std::array<std::int16_t, 256>;

// Built from alias_sine, so it has to stay below it: variables of one source file are initialised
// from top to bottom. Harmonic h walks the sine h + 1 times as fast; for h = 2, step 200 reads 600
// % 256 = 88.
static const std::array<WideWave, alias_harmonics> harmonics = [] {
    std::array<WideWave, alias_harmonics> waves;
    for (int h = 0; h < alias_harmonics; ++h)
        for (int i = 0; i < 256; ++i) waves[h][i] = std::int16_t(alias_sine[(h + 1) * i % 256] - 127);
    return waves;
}();

AliasWave wave_of_harmonics(AliasHarmonics amplitudes)
{
    // An infinite or NaN amplitude would spoil the sum for all harmonics, so it counts as 0.
    const auto amplitude = [&](int h) { return std::isfinite(amplitudes[h]) ? double(amplitudes[h]) : 0.; };
    double power = 0.;
    for (int h = 0; h < alias_harmonics; ++h) power += amplitude(h) * amplitude(h);
    // With all amplitudes at 0, a root of 1 avoids 0 / 0, and the wave is 127 throughout.
    const double root = power > 0. ? std::sqrt(power) : 1.;

    // In whole numbers, each harmonic rounded down: that is part of the sound.
    WideWave sum = {};
    for (int h = 0; h < alias_harmonics; ++h) {
        // No amplitude exceeds the root, so levels stay within 127 and the products, at most 127 *
        // 128, fit 16 bits. A fundamental alone has level 127 and, after the shift, runs from -64
        // to 63.
        const auto level = std::int16_t(amplitude(h) * 127. / root);
        for (int i = 0; i < 256; ++i) sum[i] += std::int16_t(level * harmonics[h][i]) >> 8;
    }
    AliasWave wave;
    // Several harmonics can add up to more than a byte holds; without the clamp the cast would
    // wrap peaks round.
    for (int i = 0; i < 256; ++i) wave[i] = std::uint8_t(std::clamp<std::int16_t>(sum[i], -127, 127) + 127);
    return wave;
}

AliasWave wave_of_input(const float* left, const float* right)
{
    // 64 bits leave room for the sign and for input beyond 1, and the cast keeps the low byte: 0.5
    // gives 127, 1 gives 255 and -0.25 gives 192.
    const auto byte = [](float x) { return std::uint8_t(std::int64_t(x * 4294967295.) >> 24); };
    AliasWave wave;
    // Each sample fills two of four neighbouring places, so a block has to be 64 samples: more
    // would write past the wave, fewer would leave places unset.
    for (int i = 0; i < BLOCK_SIZE_OVERSAMPLED; ++i) {
        wave[4 * i] = wave[4 * i + 2] = byte(left[i]);
        wave[4 * i + 1] = wave[4 * i + 3] = byte(right[i]);
    }
    return wave;
}

// ---- Records

namespace
{
// Takes what fits.
class MemoryWriter
{
public:
    void add(const void* bytes, std::size_t count)
    {
        // used never passes the size, so the difference cannot wrap. Once the wave is full, count
        // is 0 and later calls change nothing.
        count = std::min(count, wave.size() - used);
        std::memcpy(wave.data() + used, bytes, count);
        used += count;
    }
    template <class Number> void add(Number number)
    {
        static_assert(sizeof(number) == 4);
        add(&number, 4);
    }
    AliasWave finish() const { return wave; }

private:
    AliasWave wave = {};
    std::size_t used = 0;
};
}

AliasWave wave_of_oscillator(const OscillatorStorage& osc)
{
    MemoryWriter memory;
    const auto add = [&](const Parameter& parameter) {
        // Each parameter takes 16 bytes. word.i passes on the bits as they are, of a float as
        // well.
        for (const ParameterValue word : {ParameterValue(parameter.value), parameter.default_value,
                                          parameter.min_value, parameter.max_value})
            memory.add(word.i);
    };
    for (const Parameter* parameter : {&osc.type, &osc.octave, &osc.pitch}) add(*parameter);
    for (const Parameter& parameter : osc.p) add(parameter);
    for (const Parameter* parameter : {&osc.keytrack, &osc.retrigger}) add(*parameter);
    for (const float value : osc.extra.values) memory.add(value);
    return memory.finish();
}

AliasWave wave_of_values(std::span<const ParameterValue> values)
{
    MemoryWriter memory;
    memory.add(values.data(), values.size_bytes());
    return memory.finish();
}

AliasWave wave_of_project(const DawExtraState& project)
{
    const DawExtraState::EditorState& editor = project.editor;
    MemoryWriter memory;
    // The flags become int so that each takes four bytes like the other numbers.
    for (const int number :
         {int(project.populated), editor.instanceZoomFactor, editor.current_scene, editor.current_fx,
          editor.current_osc[0], editor.current_osc[1], editor.modsource, editor.modsource_editor[0],
          editor.modsource_editor[1], int(editor.isMSEGOpen), int(editor.mseg_state_populated)})
        memory.add(number);
    for (const auto& scene : editor.mseg_time_edit_mode)
        for (const int mode : scene) memory.add(mode);
    for (const int number : {int(project.mpeEnabled), project.mpePitchBendRange, int(project.hasTuning),
                             int(project.hasMapping)})
        memory.add(number);
    // Texts follow each other without a closing zero or a length, and are cut where the wave ends.
    for (const std::string* text : {&project.tuningContents, &project.mappingContents, &project.mappingName})
        memory.add(text->data(), text->size());
    return memory.finish();
}

AliasWave wave_of_sequences(std::span<const StepSequencerStorage> sequences)
{
    MemoryWriter memory;
    for (const StepSequencerStorage& sequence : sequences) {
        for (const float step : sequence.steps) memory.add(step);
        memory.add(sequence.loop_start);
        memory.add(sequence.loop_end);
        memory.add(sequence.shuffle);
        memory.add(0);
        // The mask has 64 bits and add() takes four bytes, so it goes in as two halves, the low
        // one first.
        memory.add(std::uint32_t(sequence.trigmask));
        memory.add(std::uint32_t(sequence.trigmask >> 32));
    }
    return memory.finish();
}
