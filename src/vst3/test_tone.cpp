// A sine for each key, in the synthesizer's place until the engine is there.
#include "common/patch/records.h"
#include "engine/instrument.h"

#include <cmath>
#include <cstring>

namespace
{
// Each key has a level and a sample counter, and sounds while its level is above 0. Parameters are
// kept and saved but don't change the sound.
class TestTone final : public Instrument
{
public:
    // The angle grows by 2764.6015 / rate per sample for key 69: at 44100 that is 0.0627, a cycle
    // in about 100 samples, or 440 Hz. Twelve keys higher, exp2 doubles it. The level is tested in
    // the inner loop's condition, so a silent key costs one test and its counter stands still.
    void process() override
    {
        // The keys are added onto the buffer, so it has to start from silence.
        std::memset(output, 0, sizeof output);
        for (int key = 0; key < 128; ++key)
            for (int i = 0; level[key] > 0.f && i < BLOCK_SIZE; ++i, ++phase[key])
                for (auto& channel : output)
                    channel[i] +=
                        0.1f * level[key] *
                        float(std::sin(phase[key] * 2764.6015 * std::exp2((key - 69) / 12.) / rate));
    }
    void set_host_name(const std::string&) override {}
    bool extra_outputs_active() const override { return false; }
    void set_samplerate(float r) override { rate = r; }
    // Stopping silences held keys, so none of them sounds on when processing starts again.
    void set_processing(bool active) override { active ? void() : all_notes_off(); }
    void update_tempo() override {}
    void play_note(int, int key, int velocity, float) override
    {
        // Velocity 127 gives level 1 and thus a peak of 0.1, so ten such keys together reach at
        // most 1. The counter restarts so that the sine begins at zero.
        level[key] = float(velocity) / 127.f, phase[key] = 0;
    }
    void release_note(int, int key, int) override { level[key] = 0.f; }
    void poly_aftertouch(int, int, int) override {}
    void channel_aftertouch(int, int) override {}
    void channel_controller(int, int, int) override {}
    void pitch_bend(int, int) override {}
    void all_notes_off() override { std::memset(level, 0, sizeof level); }
    float get_parameter01(int id) const override { return known(id) ? value[id] : 0.f; }
    void set_parameter01(int id, float v, bool, bool) override { known(id) ? void(value[id] = v) : void(); }
    ParameterMeta get_parameter_meta(int) const override { return {}; }
    std::string get_parameter_name(int id) const override { return "Parameter " + std::to_string(id); }
    std::string get_parameter_short_name(int id) const override { return std::to_string(id); }
    std::string get_parameter_string(int, float v) const override { return std::to_string(v); }
    bool string_to_normalized(int, const std::string&, float&) const override { return false; }
    float normalized_to_plain(int, float v) const override { return v; }
    float plain_to_normalized(int, float v) const override { return v; }
    std::vector<std::byte> save_state() override
    {
        // The first four bytes are the tag that the processor's setState looks for before it
        // passes a state on; the raw parameter values follow.
        std::vector<std::byte> state(4 + sizeof value);
        std::memcpy(state.data(), "kvp3", 4);
        std::memcpy(state.data() + 4, value, sizeof value);
        return state;
    }
    void load_state(std::vector<std::byte> state, bool) override
    {
        // A state of another length leaves the values as they are.
        if (state.size() == 4 + sizeof value) std::memcpy(value, state.data() + 4, sizeof value);
    }
    DawExtraState& daw_extra_state() override { return extra; }

private:
    static bool known(int id) { return id >= 0 && id < n_total_params; }
    double rate = 44100.;
    float level[128] = {};
    int phase[128] = {};
    float value[n_total_params] = {};
    DawExtraState extra;
};
} // namespace

std::unique_ptr<Instrument> create_instrument(InstrumentOwner*)
{
    return std::make_unique<TestTone>();
}
